import { expect, test } from 'vitest';

import { ask, openMemory, playEmbeddings } from '../../../tests/support/played-memory';
import { IPC_CHANNELS as CHANNELS } from '../../shared/ipc-channels';
import { saveMemoryTool } from '../ai-tools/memory-tools';
import { computeContentHash } from './memory-entry-utils';

const recall = async (query: string) =>
  (await ask(CHANNELS.MEMORY_RECALL, query)).map(({ content }) => content);
const contents = async () => (await ask(CHANNELS.MEMORY_LIST)).map(({ content }) => content);

/** Saves as the agent does. */
async function remember(content: string, category?: string): Promise<Answer> {
  const { content: parts } = await saveMemoryTool.execute('call', { content, category });
  return JSON.parse(parts[0]?.type === 'text' ? parts[0].text : '');
}

interface Answer {
  id: string;
  saved: boolean;
  reason?: string;
}

test('what is corrected, switched off and deleted on the screen stays so, whatever the agent saves', async () => {
  await playEmbeddings();
  const memory = await openMemory('words');
  const { id } = await remember('The user lives in Berlin');
  expect(id).toBe(`agent-${computeContentHash('The user lives in Berlin')}`);
  expect(await recall('lives in Berlin')).toEqual(['The user lives in Berlin']);

  await ask(CHANNELS.MEMORY_UPDATE, id, { content: 'The user lives in Munich' });
  expect(await remember('The user lives in Berlin')).toMatchObject({ saved: true, id: `${id}-2` });
  expect(memory.entry(id)?.content).toBe('The user lives in Munich');

  await ask(CHANNELS.MEMORY_TOGGLE, `${id}-2`);
  expect(await remember('The user lives in Berlin')).toMatchObject({
    saved: false,
    reason: 'The user has switched this memory off',
  });
  await expect.poll(() => recall('lives in')).toEqual(['The user lives in Munich']);

  await ask(CHANNELS.MEMORY_DELETE, id);
  expect(await recall('lives in Munich')).toEqual([]);
  await memory.reopen();
  expect(await contents()).toEqual(['The user lives in Berlin']);
  expect(memory.notes()).toHaveLength(1);
});
