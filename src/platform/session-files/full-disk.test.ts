import { mkdtempSync, readFileSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { createSession } from './open-sessions';
import { SessionFile } from './session-file';

vi.mock('node:fs', async (load) => {
  const fs = await load<typeof import('node:fs')>();
  return { ...fs, writeSync: vi.fn(fs.writeSync) };
});

test('a full disk throws and changes nothing; the unsaved entries are written once there is space', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'full-'));
  const session = createSession(folder, folder);
  const say = (content: string) => {
    session.appendMessage({ role: 'user', content });
    session.persist();
  };
  say('one');
  const before = readFileSync(session.path, 'utf8');

  const { writeSync: reallyWrite } = await vi.importActual<typeof import('node:fs')>('node:fs');
  vi.mocked(writeSync)
    .mockImplementationOnce((file, bytes) => reallyWrite(file, Buffer.from(bytes).subarray(0, 10)))
    .mockImplementationOnce(() => {
      throw new Error('ENOSPC: no space left on device, write');
    });
  expect(() => say('two')).toThrow('ENOSPC');
  expect(readFileSync(session.path, 'utf8')).toBe(before);

  say('three');
  const reopened = await SessionFile.open(session.path, folder);
  expect(reopened.buildContext().map(({ content }) => content)).toEqual(['one', 'two', 'three']);
});
