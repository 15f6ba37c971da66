/*
 * Kills a process while it writes a session, six times on the same file, and checks after each
 * kill what can be read back. The writer prints a message's number only once `persist` has
 * returned, so the last number printed is the least that the file must hold. Each later round
 * continues the file that the one before left, possibly with a line cut short at its end.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { bundleForNode } from '../../../tests/support/bundle-for-node';
import { SessionFile } from './session-file';

/** Says how many messages are safe after each one. */
const WRITER = `
  import { writeSync } from 'node:fs';
  const [module, folder, path] = process.argv.slice(1);
  const { createSession, openSession } = await import(module);
  const session = path ? await openSession(path, folder) : createSession(folder, folder);
  for (let n = session.getEntries().length + 1; ; n++) {
    session.appendMessage({ role: 'assistant', content: [{ type: 'text', text: n + 'x'.repeat(300_000) }] });
    session.persist();
    writeSync(1, n + '\\n');
  }`;

test('a killed writer loses no confirmed message, and no line that it cut short swallows the next', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'killed-'));
  const module = await bundleForNode(join(import.meta.dirname, 'index.ts'));
  let confirmed = 0;
  for (let round = 0; round < 6; round++) {
    const known = readdirSync(folder).map((name) => join(folder, name));
    const args = ['--input-type=module', '-e', WRITER, module, folder, ...known];
    const writer = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
    let said = '';
    writer.stdout.on('data', (chunk) => (said += chunk));
    // Waits for one confirmed message, then for a random time, so that the kills fall at different
    // points of a write.
    await once(writer.stdout, 'data');
    await setTimeout(Math.random() * 30);
    writer.kill('SIGKILL');
    // `close` comes only after the output has ended, so `said` is complete.
    await once(writer, 'close');

    const [path = ''] = readdirSync(folder).map((name) => join(folder, name));
    const entries = (await SessionFile.open(path, folder)).getEntries();
    const promised = Number(said.trim().split('\n').at(-1));
    // There may be one more, when the kill falls between the write and its number.
    expect(entries.length).toBeGreaterThanOrEqual(promised);
    expect(promised).toBeGreaterThan(confirmed);
    expect(entries.map((entry) => entry.parentId)).toEqual([
      null,
      ...entries.slice(0, -1).map(({ id }) => id),
    ]);
    confirmed = entries.length;
  }
  const [file = ''] = readdirSync(folder);
  // The header and the empty string after the last line break add 2 to the entries; each of the 6
  // kills may leave one broken line.
  expect(readFileSync(join(folder, file), 'utf8').split('\n').length).toBeLessThanOrEqual(confirmed + 2 + 6);
  rmSync(folder, { recursive: true, force: true });
}, 30_000);
