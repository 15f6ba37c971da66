import { setTimeout as sleep } from 'node:timers/promises';

import { createTaskQueue } from '../../shared/task-queue';
import type { MemoryEntry } from '../../shared/types/memory';
import { tryTo } from '../../shared/values';
import { log } from '../logging/logger';
import {
  EmbeddingRefused,
  embedText,
  probeAndCacheDims,
  resolveEmbeddingProvider,
} from './embedding-service';
import { getMemoryDb, getMemoryEntry, type MemoryDb } from './memory-db';
import { getActiveEmbeddingModelId, getMemorySystemConfig } from './memory-settings';
import { memoryThread } from './memory-thread';

/**
 * Keeps the search index in line with the memories. A memory has a vector and a search text only while it is enabled,
 * and both come from its present text and the present model. Whatever changes a memory removes them; whoever lacks them
 * gets them here, in the background.
 */

export interface IndexReport {
  total: number;
  embedded: number;
}

/** An endpoint that refuses this many texts in a row will refuse the others, too. */
const MAX_REFUSALS = 3;
/** A question waits this long for what could not be embedded while the endpoint was out of reach. */
const CATCH_UP_MS = 1000;

const logger = log.scope('memory');

let stopping = new AbortController();
const enqueue = createTaskQueue();
let nextUpdate: Promise<void> | undefined;
let rebuild: Promise<IndexReport> | undefined;
/** Set when the endpoint has failed, so that its next answer starts an update. */
let isBehind = false;

/** Embeds what has no vector yet. Nothing happens without an open store and an active model. */
export function updateIndex(): Promise<void> {
  nextUpdate ??= enqueue(async () => {
    nextUpdate = undefined;
    try {
      await bringUpToDate();
    } catch (error) {
      if (!stopping.signal.aborted) logger.warn('Embedding the memories failed:', error);
    }
  });
  return nextUpdate;
}

/** After a test has measured the vectors of a model. People mistype their length in the model's dialog. */
export function adoptDims(modelId: string, dims: number): Promise<void> {
  const adopted = enqueue(async () => {
    const db = getMemoryDb();
    const model = getActiveModel();
    if (db && model?.id === modelId) await memoryThread(db)('prepareIndex', dims, model.name);
  }).catch((error) => logger.warn('The index could not be changed:', error));
  return adopted.then(updateIndex);
}

/** Makes the whole index anew. A second call joins the running one. */
export function rebuildIndex(): Promise<IndexReport> {
  rebuild ??= enqueue(async () => {
    const db = getMemoryDb();
    const model = getActiveModel();
    if (!db || !model) return { total: 0, embedded: 0 };
    await prepareIndex(db, model.id);
    const entries = await memoryThread(db)('listEntryIds');
    return reindexAll(db, entries, model.id);
  }).finally(() => (rebuild = undefined));
  return rebuild;
}

/** Ends at once what is being embedded. */
export async function stopIndexing(): Promise<void> {
  stopping.abort();
  await enqueue(() => {});
  stopping = new AbortController();
  isBehind = false;
}

/** Empties the index and embeds every memory again. When the endpoint fails, the rest follows once it answers again. */
export async function reindexAll(
  db: MemoryDb,
  entries: readonly Pick<MemoryEntry, 'id'>[],
  embeddingModelId: string,
): Promise<IndexReport> {
  await memoryThread(db)('emptyIndex');
  const ids = entries.map(({ id }) => id);
  return { total: ids.length, embedded: await embedEach(db, ids, embeddingModelId) };
}

async function bringUpToDate(): Promise<void> {
  const db = getMemoryDb();
  const model = getActiveModel();
  if (!db || !model) return;
  isBehind = false;
  const wasRebuilt = await prepareIndex(db, model.id);
  if (wasRebuilt) logger.info('向量表已重建（dims/metric 迁移），触发 reindex');
  const ids = await memoryThread(db)('listUnindexed');
  const embedded = await embedEach(db, ids, model.id, () => rebuild === undefined);
  if (ids.length > 0) logger.info(`reindex done: embedded ${embedded}/${ids.length}`);
  if (!stopping.signal.aborted && getActiveModel()?.name !== model.name) void updateIndex();
}

/** Makes the vector table fit the model; returns whether it had to be made anew. */
async function prepareIndex(db: MemoryDb, modelId: string): Promise<boolean> {
  const ask = memoryThread(db);
  const { dims: ownDims, model } = resolveEmbeddingProvider(modelId);
  try {
    // Some endpoints shorten the vectors of a known model. What a test has measured and the store uses stays.
    const isMeasured = ownDims !== null && ownDims === (await ask('readDims'));
    const dims = isMeasured ? ownDims : await probeAndCacheDims(modelId, stopping.signal);
    const wasRebuilt = await ask('prepareIndex', dims, model);
    logger.info(`memory.db ready (dims=${dims})`);
    return wasRebuilt;
  } catch (error) {
    isBehind = true;
    throw error;
  }
}

async function embedEach(
  db: MemoryDb,
  ids: readonly string[],
  modelId: string,
  isWanted = () => true,
): Promise<number> {
  const model = getActiveModel()?.name;
  let embedded = 0;
  let refusals = 0;
  for (const id of ids) {
    if (stopping.signal.aborted || getActiveModel()?.name !== model || !isWanted()) break;
    const entry = getMemoryEntry(db, id);
    if (!entry || !isSearchable(entry)) continue;
    try {
      if (await embedAndStore(db, entry, modelId)) embedded += 1;
      refusals = 0;
    } catch (error) {
      if (stopping.signal.aborted) break;
      logger.warn(`reindex 失败: ${id}`, error);
      refusals += 1;
      if (error instanceof EmbeddingRefused && refusals < MAX_REFUSALS) continue;
      isBehind = true;
      break;
    }
  }
  return embedded;
}

/** Embeds one memory after it was written. Returns whether it can be found now; throws when the endpoint fails. */
export async function indexEntry(db: MemoryDb, entry: MemoryEntry, modelId: string): Promise<boolean> {
  if (!isSearchable(entry)) return false;
  const isStored = await noticeFailures(() => embedAndStore(db, entry, modelId));
  if (!isStored) void updateIndex(); // it was changed meanwhile, or another model has been chosen
  return isStored;
}

/** Embeds a question. After an outage it also waits a moment for the memories that were saved meanwhile. */
export async function embedQuery(query: string, modelId: string, signal?: AbortSignal): Promise<number[]> {
  const wasBehind = isBehind;
  const signals = [stopping.signal, ...(signal ? [signal] : [])];
  const vector = await noticeFailures(() => embedText(query, modelId, AbortSignal.any(signals)));
  if (wasBehind) await Promise.race([updateIndex(), sleep(CATCH_UP_MS, undefined, { ref: false })]);
  return vector;
}

const isSearchable = ({ enabled, content }: MemoryEntry): boolean => enabled && content.trim() !== '';

async function embedAndStore(db: MemoryDb, { id, content }: MemoryEntry, modelId: string): Promise<boolean> {
  const { model } = resolveEmbeddingProvider(modelId);
  const vector = await embedText(content, modelId, stopping.signal);
  return memoryThread(db)('indexEntry', id, content, Float32Array.from(vector), model);
}

/** The first answer after a failure tells that the endpoint is back. */
async function noticeFailures<Result>(embed: () => Promise<Result>): Promise<Result> {
  try {
    const result = await embed();
    if (isBehind) void updateIndex();
    return result;
  } catch (error) {
    isBehind = true;
    throw error;
  }
}

function getActiveModel(): { id: string; name: string } | undefined {
  const id = getActiveEmbeddingModelId(getMemorySystemConfig());
  return id ? tryTo(() => ({ id, name: resolveEmbeddingProvider(id).model })) : undefined;
}
