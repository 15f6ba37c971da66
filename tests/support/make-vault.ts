import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { afterAll } from 'vitest';

const vaults: string[] = [];
afterAll(() => {
  // With retries, because a file watcher may still be closing.
  for (const vault of vaults) rmSync(vault, { recursive: true, force: true, maxRetries: 10 });
});

/** Creates a temporary vault with these files and returns its path. It is deleted after the test file. */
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
