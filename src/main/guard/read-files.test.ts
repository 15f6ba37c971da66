/*
 * Checks, against a second process that replaces a picture without pause, that every hash
 * `readFile` has returned still leads to its content through `linkedFile`.
 */
import { spawn } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { copyRoom, linkedFile, readFile } from './read-files';

test('the copy of a photo outlasts that a command replaces it while it is read once more', () => {
  const vault = makeVault();
  const links = join(vault, '.links');
  mkdirSync(links);
  // In kilobytes, rounded up for each copy: 40,000 bytes take 40 and 40,001 take 41, so there is
  // room for thousands.
  copyRoom[0] = 500_000;
  writeFileSync(join(vault, '1.jpg'), Buffer.alloc(40_000));
  const script = `
const fs = require('node:fs');
for (let size = 40_001; ; size++) { fs.writeFileSync('next', Buffer.alloc(size)); fs.renameSync('next', '1.jpg'); }`;
  const writer = spawn(process.execPath, ['-e', script], { cwd: vault });
  const kept = new Set<string>();
  const until = Date.now() + 1000;
  while (Date.now() < until) {
    for (let time = 0; time < 3; time++) {
      const file = readFile(vault, links, '1.jpg');
      if (file) kept.add(file.hash);
    }
  }
  writer.kill();
  // Each replacement has another size and so another hash. With only a few of them the next check
  // would prove little.
  expect(kept.size).toBeGreaterThan(10);
  expect([...kept].filter((hash) => !linkedFile(links, hash))).toEqual([]);
});
