/*
 * Drives the memory from the outside, through its IPC channels and the tool of the agent, against
 * a store opened for the test and a played embedding endpoint. A test steers the endpoint while it
 * runs: `answer` replaces its reply, `hold` delays it, `refused` turns down matching texts, and
 * `texts` collects what it was asked to embed. Emptying `texts` before a step shows what that step
 * alone has sent. Indexing goes on in the background after a change, so results that depend on it
 * are polled and not read once.
 */
import { setTimeout as sleep } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { ask, memoryItem, openMemory, playEmbeddings } from '../../../tests/support/played-memory';
import { IPC_CHANNELS as CHANNELS } from '../../shared/ipc-channels';
import { saveMemoryTool } from '../ai-tools/memory-tools';
import { getModels, saveModels } from '../settings/config-store';
import { readPinnedMemories } from '../system-prompt/sections/memory-pinned';
import { getMemorySystemConfig } from './memory-settings';
import { buildProgressiveRecall, hybridSearch } from './search/recall';
import { readMark } from './store/memory-db';
import { computeContentHash } from './store/memory-entry-utils';

const recall = async (query: string) =>
  (await ask(CHANNELS.MEMORY_RECALL, query)).map(({ content }) => content);
/**
 * The changes are laid over the current config, so that the channel gets a whole one and the
 * settings that are not named keep their values.
 */
const settings = (changes: object) =>
  ask(CHANNELS.MEMORY_SET_CONFIG, { ...getMemorySystemConfig(), ...changes });
const contents = async () => (await ask(CHANNELS.MEMORY_LIST)).map(({ content }) => content);

/** Saves as the agent does. */
async function remember(content: string, category?: string): Promise<Answer> {
  // The tool answers with JSON inside its first text part, which is unpacked here so that the
  // tests can compare fields.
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
  // The id comes from the hash of the content, so saving the same sentence again leads to the same
  // id. The steps below depend on this.
  expect(id).toBe(`agent-${computeContentHash('The user lives in Berlin')}`);
  expect(await recall('lives in Berlin')).toEqual(['The user lives in Berlin']);

  await ask(CHANNELS.MEMORY_UPDATE, id, { content: 'The user lives in Munich' });
  // The id of this sentence is still taken by the entry that now says Munich. The agent's sentence
  // therefore gets the suffix `-2` and does not overwrite the correction.
  expect(await remember('The user lives in Berlin')).toMatchObject({ saved: true, id: `${id}-2` });
  expect(memory.entry(id)?.content).toBe('The user lives in Munich');

  await ask(CHANNELS.MEMORY_TOGGLE, `${id}-2`);
  expect(await remember('The user lives in Berlin')).toMatchObject({
    saved: false,
    reason: 'The user has switched this memory off',
  });
  // Munich has to be embedded again after the correction, hence the poll. Berlin would match these
  // words as well, but is switched off.
  await expect.poll(() => recall('lives in')).toEqual(['The user lives in Munich']);

  await ask(CHANNELS.MEMORY_DELETE, id);
  expect(await recall('lives in Munich')).toEqual([]);
  await memory.reopen();
  // The list still shows a memory that is switched off, so Berlin remains and has the one note
  // that is left. Munich must not come back from a note when the store is opened again.
  expect(await contents()).toEqual(['The user lives in Berlin']);
  expect(memory.notes()).toHaveLength(1);
});

test('what the agent saves again counts as the newest, and its note stays as it is', async () => {
  const memory = await openMemory();
  const diet = ['The user eats no meat', 'The user eats meat'] as const;
  for (const content of diet) await remember(content, 'preference');
  const isOf = (content: string) => (name: string) => memory.read(name).includes(`\n${content}\n`);
  const name = memory.notes().find(isOf(diet[0])) ?? '';
  const note = memory.read(name);
  // The newest comes first, so the order is the reverse of the one in which the two were saved.
  expect(readPinnedMemories().user).toEqual(['- The user eats meat', '- The user eats no meat']);
  // `saved: false` means that no second entry was made. The repeated save still moves the memory
  // to the front, and the new order must outlast the reopening although the note has not changed.
  expect(await remember(diet[0])).toMatchObject({ saved: false });
  expect(readPinnedMemories().user).toEqual(['- The user eats no meat', '- The user eats meat']);
  expect(memory.read(name)).toBe(note);
  await memory.reopen();
  expect(readPinnedMemories().user).toEqual(['- The user eats no meat', '- The user eats meat']);
});

test('what the system prompt tells is recalled only to show what is newer', async () => {
  const memory = await openMemory();
  const told = ['Works as a teacher', 'Speaks Danish'];
  const ids: string[] = [];
  for (const content of [...told, 'Works as an editor']) ids.push((await remember(content, 'project')).id);
  const recallOnly = (...places: number[]) => {
    // The scores are all equal, so that the order of the result can't come from them.
    const hits = places.map((place) => ({
      entryId: ids[place] ?? '',
      score: 1,
      rawScore: 1,
      vecScore: 1,
      textScore: 1,
    }));
    // These stand for the lines the system prompt already has. They must have the same form as the
    // recalled text, category included, to be recognised.
    const lines = new Set(told.map((content) => `- [project] ${content}`));
    return buildProgressiveRecall(memory.db, hits, 1000, lines).memories.map(({ text }) => text);
  };
  // The teacher is already told, but the editor is newer and not told, so both are given, the
  // newest first. With places 0 and 1 everything is told already and nothing is left to show.
  expect(recallOnly(0, 2)).toEqual(['Works as an editor', 'Works as a teacher']);
  expect(recallOnly(0, 1)).toEqual([]);
});

test('another model takes effect at once, with vectors of the same length or another', async () => {
  const endpoint = await playEmbeddings();
  const memory = await openMemory();
  await remember('The user drinks green tea');
  await remember('The garden faces south');
  // No model has been chosen yet, so nothing is recalled even though the words match.
  expect(await recall('green tea')).toEqual([]);

  const found = () => recall('drinks green tea');
  // The vectors of one model mean nothing to another, even at equal length, so a switch has to
  // embed everything anew. The garden is no part of the question: its text can reach the endpoint
  // only through that rebuild.
  for (const embeddingModelId of ['words', 'twin', 'short']) {
    endpoint.texts.length = 0;
    await settings({ enabled: true, embeddingModelId });
    await expect.poll(found).toContain('The user drinks green tea');
    await expect.poll(() => readMark(memory.db, 'embedding_model')).toBe(`endpoint-${embeddingModelId}`);
    expect(endpoint.texts).toContain('The garden faces south');
  }
  expect(readMark(memory.db, 'dims')).toBe('8');

  endpoint.texts.length = 0;
  expect(await ask(CHANNELS.MEMORY_REINDEX)).toEqual({ total: 2, embedded: 2 });
  await memory.reopen();
  expect(await found()).toContain('The user drinks green tea');
  expect(endpoint.texts.filter((text) => text.includes('garden'))).toHaveLength(1); // by the rebuild, not by the start
});

test('what was saved while the endpoint failed is found once it answers again', async () => {
  const endpoint = await playEmbeddings();
  await openMemory('words');
  await remember('The cat is called Miso');
  endpoint.answer = { status: 401, body: '{"error":{"message":"no such key: key-0123456789"}}' };
  expect(await remember('The dog is called Ramen')).toMatchObject({ saved: true, embedded: false });
  // `indexEntry` writes the words and the vector of a memory together, so one without a vector is
  // not found by its words either.
  expect(await recall('called Ramen')).toEqual([]);
  // The message of the provider is passed on to the user, but the key it quotes must be blanked
  // out first.
  expect(await ask(CHANNELS.EMBEDDING_TEST, 'words')).toEqual({
    ok: false,
    dims: null,
    error: 'embedding 请求失败 401 Unauthorized: no such key: [REDACTED]',
  });
  // From here the endpoint embeds normally again. The memory is not saved a second time, so it
  // must be picked up from those that have no vector yet.
  endpoint.answer = undefined;
  await expect.poll(() => recall('The dog is called Ramen')).toContain('The dog is called Ramen');
});

// These replies come without an error status, so the failure has to be noticed in the body. The
// memory itself is saved in each case, just without a vector.
test.each([
  ['a text', 'no JSON'],
  ['a number that is none', '{"data":[{"embedding":[1,null,3]}]}'],
  ['nothing but zeros', '{"data":[{"embedding":[0,0]}]}'],
])('an endpoint that answers with %s has failed', async (_, body) => {
  const endpoint = await playEmbeddings();
  await openMemory('words');
  endpoint.answer = { body };
  expect(await remember('The user likes order')).toMatchObject({ saved: true, embedded: false });
  expect(await recall('The user likes order')).toEqual([]);
});

test('a wrong length of the vectors silences nothing, neither typed in the settings nor changed by the provider', async () => {
  const endpoint = await playEmbeddings();
  const memory = await openMemory('words');
  await remember('The user likes order');
  const found = () => recall('The user likes order');
  // 77 is deliberately wrong. The endpoint gives vectors of 256, and after the reopening this
  // length must also replace the typed one in the settings.
  saveModels(getModels().map((other) => (other.id === 'words' ? { ...other, embeddingDims: 77 } : other)));
  await memory.reopen();
  await expect.poll(found).toEqual(['The user likes order']);
  await expect.poll(() => getModels()[0]?.embeddingDims).toBe(256);

  // The provider now gives 8 numbers in place of 256. Saving one memory must rebuild the index for
  // the new length, and the older memory must be embedded again to be found.
  endpoint.dimensions = 8;
  expect(await remember('The garden faces south')).toMatchObject({ embedded: true });
  await expect.poll(found).toContain('The user likes order');
  expect(readMark(memory.db, 'dims')).toBe('8');
  endpoint.dimensions = 16;
  expect(await ask(CHANNELS.MEMORY_REINDEX)).toEqual({ total: 2, embedded: 2 });
  expect(await ask(CHANNELS.EMBEDDING_TEST, 'words')).toEqual({ ok: true, dims: 16 });
});

test('a model that does not answer leaves the index of the one before it alone', async () => {
  const endpoint = await playEmbeddings();
  const memory = await openMemory('words');
  await remember('The user likes order');
  endpoint.answer = { status: 404, body: 'no such model' };
  for (const embeddingModelId of ['twin', 'short']) {
    endpoint.texts.length = 0;
    await settings({ embeddingModelId });
    // Waits until the new model has really been asked. Otherwise the next switch could come before
    // the failure that is to be tested.
    await expect.poll(() => endpoint.texts).not.toEqual([]);
  }
  endpoint.answer = undefined;
  await settings({ embeddingModelId: 'words' });
  await memory.reopen();
  endpoint.texts.length = 0;
  expect(await recall('likes order')).toEqual(['The user likes order']);
  // Only the question was sent, so the memory was found with the vector from before the failed
  // switches.
  expect(endpoint.texts).toEqual(['likes order']);
});

test('a silent endpoint holds up the first question for two seconds, and the next ones hardly, until it answers in time', async () => {
  const endpoint = await playEmbeddings();
  const memory = await openMemory('words');
  await remember('The user likes order');
  /** In tenths of a second. */
  const askFor = async (question: string) => {
    const started = performance.now();
    const hits = await hybridSearch(memory.db, question, 'words', {}, AbortSignal.timeout(20_000));
    return [Math.floor((performance.now() - started) / 100), hits.length];
  };
  // This promise never settles, so the search can end only by its own time limit.
  endpoint.hold = new Promise(() => {});
  const [tenths, count] = await askFor('order');
  expect(count).toBe(1); // by its own words
  // Tenths are rounded down, so a wait of 1.99 seconds counts as 19.
  expect(tenths).toBeGreaterThanOrEqual(19);
  expect(tenths).toBeLessThan(60); // a busy machine adds to it
  expect((await askFor('order'))[0]).toBeLessThan(10);
  endpoint.hold = sleep(600);
  // An answer after 600 ms is too late for this question. `order` alone was found by its words,
  // but `Which` stands in no memory, so without a vector there is no hit.
  expect((await askFor('Which order?'))[1]).toBe(0);
  // Gives the late answer time to arrive before the next question is asked.
  await sleep(600);
  endpoint.hold = sleep(600);
  expect((await askFor('likes order?'))[1]).toBe(1);
});

test('a rebuild without an answer from the model leaves the index as it is', async () => {
  const endpoint = await playEmbeddings();
  await openMemory('words');
  await remember('The user likes order');
  endpoint.answer = { status: 500 };
  expect(await ask(CHANNELS.MEMORY_REINDEX)).toEqual({ total: 1, embedded: 0 });
  endpoint.answer = undefined;
  // The pattern matches the memory, which ends in `likes order`, but not the question `likes`. The
  // hit must therefore come from the index that was there before.
  endpoint.refused = /likes order$/; // so that nothing is embedded anew
  expect(await recall('likes')).toEqual(['The user likes order']);
});

test('what was of use long ago is found by its own words, behind what was so yesterday', async () => {
  await playEmbeddings();
  const memory = await openMemory('words');
  await remember('The user drinks green tea');
  await remember('The user drinks green tea at night');
  await recall('The user drinks green tea');
  const days = (count: number) => Date.now() - count * 86_400_000;
  const change = memory.db.prepare('UPDATE memory_entries SET last_recalled_at = ? WHERE content = ?');
  change.run(days(80), 'The user drinks green tea');
  change.run(days(1), 'The user drinks green tea at night');
  // The question is word for word the older memory, yet that one comes second: a use 80 days ago
  // weighs less than one of yesterday. It must still not fall out of the result.
  expect(await recall('The user drinks green tea')).toEqual([
    'The user drinks green tea at night',
    'The user drinks green tea',
  ]);
});

test('a memory that answers a question in other words is found, and only a clear hit counts as a recall', async () => {
  await playEmbeddings();
  const memory = await openMemory('words');
  const { id } = await remember('The user is allergic to nuts');
  for (const [question, recalls] of [
    ['Is this cake fine for the user?', 0],
    ['allergic to nuts', 1],
  ] as const) {
    expect(await recall(question)).toHaveLength(1);
    // The count adds up over both questions. It stays 0 after the first, although the memory was
    // found, and would be 2 at the end if that hit had counted.
    expect(memory.entry(id)?.recall_count).toBe(recalls);
  }
});

test('a server that is loading its model gets to answer, though the question has gone on without memories', async () => {
  const endpoint = await playEmbeddings();
  const memory = await openMemory('words');
  let answerNow = () => {};
  endpoint.hold = new Promise<void>((resolve) => (answerNow = resolve));
  let isOver = false;
  const search = hybridSearch(memory.db, 'tea', 'words', {}, AbortSignal.timeout(10)).finally(
    () => (isOver = true),
  );
  // Both have to run side by side: the search is rejected only after `answerNow`, so waiting for
  // it first would never end. After 200 ms the limit of 10 ms is long past, but the request is
  // still open.
  await Promise.all([
    expect(search).rejects.toThrow('timeout'),
    sleep(200).then(() => {
      expect(isOver).toBe(false);
      answerNow();
    }),
  ]);
});

test('a late vector does not bring back an old text', async () => {
  const endpoint = await playEmbeddings();
  await openMemory('words');
  let answerNow = () => {};
  endpoint.hold = new Promise<void>((resolve) => (answerNow = resolve));
  const saving = remember('The user lives in Berlin');
  // The request must be on its way with the old text before the memory is changed, or there would
  // be no late vector.
  await expect.poll(() => endpoint.texts).toContain('The user lives in Berlin');
  const [item] = await ask(CHANNELS.MEMORY_LIST);
  await ask(CHANNELS.MEMORY_UPDATE, item?.id ?? '', { content: 'The user moved to Munich' });
  answerNow();
  // The content no longer equals the text that was embedded, so the vector is dropped and the save
  // reports `embedded: false`.
  expect(await saving).toMatchObject({ saved: true, embedded: false });
  await expect.poll(() => recall('The user moved to Munich')).toEqual(['The user moved to Munich']);
});

test('a list of memories is stored whole, however slow the endpoint is', async () => {
  const endpoint = await playEmbeddings();
  const memory = await openMemory('words');
  let answerNow = () => {};
  endpoint.hold = new Promise<void>((resolve) => (answerNow = resolve));
  const items = [memoryItem('cat', 'Has a cat called Miso'), memoryItem('dog', 'Has a dog called Ramen')];
  const creating = ask(CHANNELS.MEMORY_BULK_CREATE, items);
  // The last item must be in the store while the endpoint still holds back its first answer, so
  // storing does not wait for embedding.
  await expect.poll(() => memory.entry('dog'), { timeout: 5000 }).not.toBeNull();
  answerNow();
  await creating;
  expect(await recall('Has a dog called Ramen')).toContain('Has a dog called Ramen');
});

test('memories that are too long for the model hold up no other', async () => {
  const endpoint = await playEmbeddings();
  await openMemory('words');
  await remember('The cat is called Miso');
  // Unindexed memories are taken with the newest change first, so these four stand ahead of the
  // cat in the rebuild. Being refused, they must not keep it from its turn.
  for (const place of ['sea', 'lake', 'river', 'pond']) await remember(`A long story about the ${place}`);
  endpoint.refused = /long story/;
  await settings({ embeddingModelId: 'twin' });
  await expect.poll(() => recall('The cat is called Miso')).toContain('The cat is called Miso');
});

test('an endpoint that is out of reach is asked once, not for every memory', async () => {
  const endpoint = await playEmbeddings();
  const memory = await openMemory('words');
  for (const content of ['The cat is called Miso', 'The dog is called Ramen']) await remember(content);
  endpoint.hold = new Promise(() => {});
  const rebuilding = ask(CHANNELS.MEMORY_REINDEX);
  const again = ask(CHANNELS.MEMORY_REINDEX);
  endpoint.texts.length = 0;
  // Two rebuilds over two memories could send four texts. One request is out, and the others wait
  // for its outcome.
  await expect.poll(() => endpoint.texts).toHaveLength(1);
  endpoint.server.close();
  // Once the server is closed, both calls get the same result, and the count of one below shows
  // that the second memory was not tried after the failure.
  expect(await Promise.all([rebuilding, again])).toEqual(Array(2).fill({ total: 2, embedded: 0 }));
  expect(endpoint.texts).toHaveLength(1);
  await memory.close();
});
