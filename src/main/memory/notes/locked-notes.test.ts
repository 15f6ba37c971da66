/*
 * Plays a failing disk by replacing renameSync, the last step of writing a note, and checks what
 * remains of the memory. A change by the person must fail as a whole, while a memory saved by the
 * AI tool is kept and its note is written later.
 */
import * as fs from 'node:fs';

import { afterEach, expect, test, vi } from 'vitest';

import { ask, memoryItem, openMemory } from '../../../../tests/support/played-memory';
import { IPC_CHANNELS as CHANNELS } from '../../../shared/ipc-channels';
import { saveMemoryTool } from '../../ai-tools/memory-tools';

// The spy option keeps the real functions running until a test replaces one.
vi.mock('node:fs', { spy: true });
afterEach(() => vi.mocked(fs.renameSync).mockRestore());

const list = async () => (await ask(CHANNELS.MEMORY_LIST)).map(({ content }) => content);

test('a memory whose note another program has locked stays as it is, and the person is told', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  // The real function is needed here, because the mocked one would call itself without end.
  const { renameSync } = await vi.importActual<typeof fs>('node:fs');
  vi.mocked(fs.renameSync).mockImplementation((from, to) => {
    // Only targets in the memory folder fail; other renames still work.
    if (String(to).startsWith(memory.folder)) throw new Error('EBUSY: resource busy or locked, rename');
    renameSync(from, to);
  });
  await expect(ask(CHANNELS.MEMORY_UPDATE, 'a', { content: 'Likes rum' })).rejects.toThrow('EBUSY');
  vi.mocked(fs.renameSync).mockRestore();
  await memory.reopen();
  expect(await list()).toEqual(['Likes tea']);
});

test.each(['with the next memory', 'at the next start'])(
  'a note for which the disk had no room is written %s',
  async (moment) => {
    const memory = await openMemory();
    // Only the first rename fails, so the later attempt can succeed.
    vi.mocked(fs.renameSync).mockImplementationOnce(() => {
      throw new Error('ENOSPC: no space left on device, rename');
    });
    await saveMemoryTool.execute('call', { content: 'Likes tea' });
    expect(memory.notes()).toEqual([]);
    if (moment === 'with the next memory') await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rum'));
    else await memory.reopen();
    // Polls, since the note may be written after the call has returned.
    await expect.poll(memory.notes).toContainEqual(expect.stringContaining('Likes-tea'));
  },
);
