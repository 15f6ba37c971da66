/*
 * Runs `withLockFile` on real files in new temporary folders: first with two processes competing
 * for one counter, then with a leftover lock dated in the future.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { bundleForNode } from '../../../tests/support/bundle-for-node';
import { withLockFile } from './lock-file';

const module = await bundleForNode(join(import.meta.dirname, 'index.ts'));
/**
 * With `-e`, `process.argv` holds no script path, so the arguments start at index 1. Reading and
 * writing share one lock: otherwise both processes could read 7 and write 8.
 */
const COUNTER = `
  import { readFileSync } from 'node:fs';
  const [module, path] = process.argv.slice(1);
  const { withLockFile, writeFileAtomicSync } = await import(module);
  for (let n = 0; n < 40; n++) {
    withLockFile(path, () => writeFileAtomicSync(path, String(Number(readFileSync(path, 'utf8')) + 1)));
  }`;

test('no change of two processes at the same moment is lost, and a lock that was left behind is ignored', async () => {
  const path = join(mkdtempSync(join(tmpdir(), 'lock-')), 'count');
  writeFileSync(path, '0');
  writeFileSync(`${path}.lock`, '');
  utimesSync(`${path}.lock`, 1, 1);
  const start = () =>
    spawn(process.execPath, ['--input-type=module', '-e', COUNTER, module, path], { stdio: 'inherit' });
  await Promise.all([start(), start()].map((child) => once(child, 'exit')));
  // Each process adds 40, so a single lost update would leave less than 80.
  expect(withLockFile(path, () => readFileSync(path, 'utf8'))).toBe('80');
});

test('a lock that was left behind by a clock that was ahead does not block for ever', () => {
  const path = join(mkdtempSync(join(tmpdir(), 'lock-')), 'count');
  const started = Date.now();
  writeFileSync(`${path}.lock`, '');
  utimesSync(`${path}.lock`, started / 1000 + 10, started / 1000 + 10);
  let now = 0;
  // Each reading moves this clock on by a second, while `Date.now` below still measures real time.
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000));
  expect(withLockFile(path, () => 'changed')).toBe('changed');
  expect(Date.now() - started).toBeLessThan(5000);
});
