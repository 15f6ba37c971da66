import * as fs from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { afterEach, expect, test, vi } from 'vitest';

import { ask, memoryItem, openMemory } from '../../../../tests/support/played-memory';
import { IPC_CHANNELS as CHANNELS } from '../../../shared/ipc-channels';
import { saveMemoryTool } from '../../ai-tools/memory-tools';
import { isWatchingNotes } from './watch-notes';

vi.mock('node:fs', { spy: true });
afterEach(() => vi.mocked(fs.rmSync).mockRestore());

const list = async () => (await ask(CHANNELS.MEMORY_LIST)).map(({ content }) => content);

test('an old note that another program has locked, and saves again later, brings no old text back', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await expect.poll(isWatchingNotes).toBe(true);
  await sleep(300); // its first scan
  const [name = ''] = memory.notes();
  const old = fs.readFileSync(join(memory.folder, name));
  const { rmSync } = await vi.importActual<typeof fs>('node:fs');
  vi.mocked(fs.rmSync).mockImplementation((path, options) => {
    if (String(path).includes('Likes-tea')) throw new Error('EBUSY: resource busy or locked, rm');
    rmSync(path, options);
  });
  await ask(CHANNELS.MEMORY_UPDATE, 'a', { content: 'Likes rum' });
  expect(memory.notes()).toHaveLength(2);
  fs.writeFileSync(join(memory.folder, name), old);
  await sleep(1500); // until it is reported
  expect(await list()).toEqual(['Likes rum']);
  await memory.reopen();
  expect(await list()).toEqual(['Likes rum']);

  vi.mocked(fs.rmSync).mockImplementation(rmSync);
  await memory.reopen();
  const names = () => memory.notes().filter((note) => note.includes('Likes'));
  await expect.poll(names).toEqual([expect.stringContaining('Likes-rum')]);
});

test.each(['at its next use', 'at the next start'])(
  'a note for which the disk had no room is written %s',
  async (moment) => {
    const memory = await openMemory();
    vi.mocked(fs.renameSync).mockImplementationOnce(() => {
      throw new Error('ENOSPC: no space left on device, rename');
    });
    await saveMemoryTool.execute('call', { content: 'Likes tea' });
    expect(memory.notes()).toEqual([]);
    if (moment === 'at its next use') await list();
    else await memory.reopen();
    await expect.poll(memory.notes).toContainEqual(expect.stringContaining('Likes-tea'));
  },
);
