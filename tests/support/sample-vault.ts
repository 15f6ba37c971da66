import { cpSync, mkdtempSync, readdirSync, statSync, utimesSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { writeSampleConversations } from './sample-conversations';

const SAMPLE = fileURLToPath(new URL('sample-vault', import.meta.url));
const DAY_MS = 24 * 3_600_000;

/** Copies the sample vault, with conversations, to a temporary folder, which the caller has to delete. */
export function copySampleVault(): string {
  // The folder's name is what the window shows as the vault's.
  const vault = join(mkdtempSync(join(tmpdir(), 'marigrove-vault-')), 'Notes');
  cpSync(SAMPLE, vault, { recursive: true });
  const files = readdirSync(vault, { recursive: true, encoding: 'utf8' }).map((name) => join(vault, name));
  for (const [place, file] of files.filter((path) => statSync(path).isFile()).entries()) {
    const changed = new Date(Date.now() - ((place * 7) % 40) ** 1.5 * DAY_MS); // most of them recently, some long ago
    utimesSync(file, changed, changed);
  }
  writeSampleConversations(vault);
  return vault;
}
