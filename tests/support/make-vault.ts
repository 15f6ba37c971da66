import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { afterAll } from 'vitest';

const vaults: string[] = [];
afterAll(() => {
  for (const vault of vaults) rmSync(vault, { recursive: true, force: true, maxRetries: 10 }); // a watcher may still end
});

/** Writes files into a fresh vault, which goes at the end of the test file; answers its path. */
export function makeVault(files: Record<string, string> = {}): string {
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  vaults.push(vault);
  putFiles(vault, files);
  return vault;
}

export function putFiles(vault: string, files: Record<string, string>): void {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(vault, path)), { recursive: true });
    writeFileSync(join(vault, path), content);
  }
}
