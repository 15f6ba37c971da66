import { ftruncateSync, mkdtempSync, readFileSync, renameSync, writeFileSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { createSession } from './open-sessions';
import { SessionFile } from './session-file';

vi.mock('node:fs', async (load) => {
  const fs = await load<typeof import('node:fs')>();
  return { ...fs, writeSync: vi.fn(fs.writeSync), ftruncateSync: vi.fn(fs.ftruncateSync) };
});

const { writeSync: reallyWrite } = await vi.importActual<typeof import('node:fs')>('node:fs');

function begin() {
  const folder = mkdtempSync(join(tmpdir(), 'full-'));
  const session = createSession(folder, folder);
  const say = (...texts: string[]) => {
    for (const content of texts) session.appendMessage({ role: 'user', content });
    session.persist();
  };
  say('one');
  return { folder, session, say };
}

/** The next write ends after so many bytes. */
function fillDisk(free: number): void {
  vi.mocked(writeSync)
    .mockImplementationOnce((file, bytes) => reallyWrite(file, Buffer.from(bytes).subarray(0, free)))
    .mockImplementationOnce(() => {
      throw new Error('ENOSPC: no space left on device, write');
    });
}

test('a full disk throws and changes nothing; the unsaved entries are written once there is space', async () => {
  const { folder, session, say } = begin();
  const before = readFileSync(session.path, 'utf8');
  fillDisk(10);
  expect(() => say('two')).toThrow('ENOSPC');
  expect(readFileSync(session.path, 'utf8')).toBe(before);

  say('three');
  const reopened = await SessionFile.open(session.path, folder);
  expect(reopened.buildContext().map(({ content }) => content)).toEqual(['one', 'two', 'three']);
});

test('what could not be written is written by itself once that is possible, and nothing twice', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const [full, gone, merged] = [begin(), begin(), begin()];
  fillDisk(10);
  expect(() => full.say('two', 'three')).toThrow('ENOSPC');
  fillDisk(250); // the first line and a half
  vi.mocked(ftruncateSync).mockImplementationOnce(() => {
    throw new Error('EIO: the disk was unplugged');
  });
  expect(() => gone.say('two', 'three')).toThrow('EIO');
  fillDisk(10);
  expect(() => merged.say('two', 'three')).toThrow('ENOSPC');
  const { path } = merged.session;
  const theirs = JSON.stringify({
    type: 'message',
    id: 'theirs',
    message: { role: 'user', content: 'theirs' },
  });
  writeFileSync(`${path}.new`, `${readFileSync(path, 'utf8')}${theirs}\n`);
  renameSync(`${path}.new`, path);

  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  const textsIn = ({ session }: typeof full) =>
    Array.from(readFileSync(session.path, 'utf8').matchAll(/"content":"(\w+)"}}\n/g), ([, text]) => text);
  await expect
    .poll(() => [full, gone, merged].map(textsIn))
    .toEqual([
      ['one', 'two', 'three'],
      ['one', 'two', 'three'],
      ['one', 'theirs', 'two', 'three'],
    ]);
});
