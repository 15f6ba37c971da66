/*
 * Runs real Node processes against one session file, to see what survives when a writer is killed
 * or two write at once. Each writer prints a number after a message has been persisted; the tests
 * compare these numbers with the entries they read from the file afterwards.
 */
import { spawn, type ChildProcessByStdio } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { setTimeout } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { createSession, sessionPaths } from '.';
import { bundleForNode } from '../../../tests/support/bundle-for-node';
import { SessionFile } from './session-file';

/** Appends messages to the folder's session and prints after each one how many have been persisted. */
const WRITER = `
  import { writeSync } from 'node:fs';
  const [module, folder, size, most] = process.argv.slice(1);
  const { createSession, openSession, sessionPaths } = await import(module);
  const [path] = sessionPaths(folder);
  const session = path ? await openSession(path, folder) : createSession(folder, folder);
  const known = session.getEntries().length;
  for (let n = known + 1; n <= known + Number(most); n++) {
    session.appendMessage({ role: 'assistant', content: 'x'.repeat(Number(size)) });
    session.persist();
    writeSync(1, n + '\\n');
  }`;

/**
 * The writers are plain Node processes without the test runner's TypeScript support, so they
 * import a bundle.
 */
const module = await bundleForNode(join(import.meta.dirname, 'index.ts'));

function startWriter(folder: string, size: number, most: number): ChildProcessByStdio<null, Readable, null> {
  // With `-e` there is no script path in `process.argv`, so the writer's own arguments begin at
  // index 1.
  const args = ['--input-type=module', '-e', WRITER, module, folder, String(size), String(most)];
  return spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
}

test('a killed writer loses no confirmed message, and no line that it cut short swallows the next', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'killed-'));
  let confirmed = 0;
  for (let round = 0; round < 6; round++) {
    // Large messages make it likely that the kill falls into the middle of a write. `Infinity`
    // survives the way through a string, so the loop ends by the kill alone.
    const writer = startWriter(folder, 300_000, Infinity);
    let said = '';
    writer.stdout.on('data', (chunk) => (said += chunk));
    await once(writer.stdout, 'data');
    await setTimeout(Math.random() * 30);
    writer.kill('SIGKILL');
    // Unlike "exit", "close" waits for the end of stdout, so `said` is complete.
    await once(writer, 'close');

    const [path = ''] = sessionPaths(folder);
    const entries = (await SessionFile.open(path, folder)).getEntries();
    const promised = Number(said.trim().split('\n').at(-1));
    // There may be one entry more than promised, when the kill came between persisting and
    // printing.
    expect(entries.length).toBeGreaterThanOrEqual(promised);
    expect(promised).toBeGreaterThan(confirmed);
    expect(entries.map((entry) => entry.parentId)).toEqual([
      null,
      ...entries.slice(0, -1).map(({ id }) => id),
    ]);
    confirmed = entries.length;
  }
  rmSync(folder, { recursive: true, force: true });
}, 30_000);

test('two programs that write to one conversation keep every line of both', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'shared-'));
  const session = createSession(folder, folder);
  // The file must exist before the writers start; otherwise each could create a session of its
  // own.
  session.persist();
  const writers = [startWriter(folder, 2000, 300), startWriter(folder, 9000, 300)];
  // Nobody reads the numbers here, but without `resume` the unread output would hold back "close".
  await Promise.all(writers.map((writer) => once(writer.stdout.resume(), 'close')));
  expect((await SessionFile.open(session.path, folder)).getEntries()).toHaveLength(600);
  rmSync(folder, { recursive: true, force: true });
}, 30_000);
