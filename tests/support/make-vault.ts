import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

/** Writes files into a fresh vault, which is removed together with the home folder of the tests; answers its path. */
export function makeVault(files: Record<string, string> = {}): string {
  const vault = mkdtempSync(join(homedir(), 'vault-'));
  putFiles(vault, files);
  return vault;
}

export function putFiles(vault: string, files: Record<string, string>): void {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(vault, path)), { recursive: true });
    writeFileSync(join(vault, path), content);
  }
}
