import { createTaskQueue } from '../../../shared/task-queue';
import type { MemoryEntry } from '../../../shared/types/memory';
import { tryTo } from '../../../shared/values';
import { endsWithin } from '../../../shared/wait-at-most';
import { log } from '../../logging/logger';
import { getActiveEmbeddingModelId, getMemorySystemConfig } from '../memory-settings';
import { getMemoryDb, getMemoryEntry, type MemoryDb } from '../store/memory-db';
import { memoryThread } from '../store/memory-thread';
import { EmbeddingRefused, embedText, measureDims, resolveEmbeddingProvider } from './embedding-service';

/**
 * Keeps the search index up to date. An enabled memory has a vector and a full-text row, made from its current text with
 * the current model. Changing or disabling it deletes both; this module creates missing ones in the background.
 */

export interface IndexReport {
  total: number;
  embedded: number;
}

/** After an outage, a search waits this long for the memories that were saved during it. */
const CATCH_UP_MS = 1000;

const logger = log.scope('memory');

let stopping = new AbortController();
const enqueue = createTaskQueue();
let nextUpdate: Promise<void> | undefined;
let rebuild: Promise<IndexReport> | undefined;
/** Set after a failure; the next successful request then starts an update. */
let isBehind = false;

/** Embeds the memories without a vector. Does nothing without an open store and an active model. */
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

/** Applies the dimension that a connection test has measured, since the configured one may be wrong. */
export function adoptDims(modelId: string, dims: number): Promise<void> {
  const adopted = enqueue(async () => {
    const db = getMemoryDb();
    const model = getActiveModel();
    if (db && model?.id === modelId) await memoryThread(db)('prepareIndex', dims, model.name);
  }).catch((error) => logger.warn('The index could not be changed:', error));
  return adopted.then(updateIndex);
}

/** Rebuilds the whole index. A second call returns the result of the running one. */
export function rebuildIndex(): Promise<IndexReport> {
  rebuild ??= enqueue(async () => {
    const db = getMemoryDb();
    const model = getActiveModel();
    if (!db || !model) return { total: 0, embedded: 0 };
    const entries = await memoryThread(db)('listEntryIds');
    try {
      await adoptMeasured(db, model.id);
    } catch (error) {
      logger.warn('The index stays as it is, because the model does not answer:', error);
      return { total: entries.length, embedded: 0 };
    }
    return reindexAll(db, entries, model.id);
  }).finally(() => (rebuild = undefined));
  return rebuild;
}

/** Aborts running requests and waits for their end. */
export async function stopIndexing(): Promise<void> {
  stopping.abort();
  await enqueue(() => {});
  stopping = new AbortController();
  isBehind = false;
}

/** Clears the index and embeds all memories again. After a failure, the remaining ones follow in the background. */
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

/**
 * Adapts the vector table to the model. Returns whether it was rebuilt. Another model has to answer first: one that is
 * mistyped or not loaded must not delete the index of the working one.
 */
async function prepareIndex(db: MemoryDb, modelId: string): Promise<boolean> {
  const { dims, model } = resolveEmbeddingProvider(modelId);
  try {
    const ask = memoryThread(db);
    const isKnown = dims !== null && (await ask('isIndexFor', dims, model));
    return isKnown ? await ask('prepareIndex', dims, model) : await adoptMeasured(db, modelId);
  } catch (error) {
    isBehind = true;
    throw error;
  }
}

/** Measures the length of the vectors before any is deleted, because the configured one may be wrong. */
async function adoptMeasured(db: MemoryDb, modelId: string): Promise<boolean> {
  const dims = await measureDims(modelId, stopping.signal);
  const wasRebuilt = await memoryThread(db)('prepareIndex', dims, resolveEmbeddingProvider(modelId).model);
  logger.info(`memory.db ready (dims=${dims})`);
  return wasRebuilt;
}

async function embedEach(
  db: MemoryDb,
  ids: readonly string[],
  modelId: string,
  isWanted = () => true,
): Promise<number> {
  const model = getActiveModel()?.name;
  let embedded = 0;
  for (const id of ids) {
    if (stopping.signal.aborted || getActiveModel()?.name !== model || !isWanted()) break;
    const entry = getMemoryEntry(db, id);
    if (!entry || !isSearchable(entry)) continue;
    try {
      if (await embedAndStore(db, entry, modelId)) embedded += 1;
    } catch (error) {
      if (stopping.signal.aborted) break;
      logger.warn(`reindex 失败: ${id}`, error);
      const isOnlyThisText = error instanceof EmbeddingRefused && (await isAvailable(modelId));
      if (isOnlyThisText) continue; // for example too long for the model
      isBehind = true;
      break;
    }
  }
  return embedded;
}

const isAvailable = (modelId: string): Promise<boolean> =>
  embedText('?', modelId, stopping.signal).then(
    () => true,
    () => false,
  );

/** Embeds a memory that was just saved. Returns whether it was indexed; throws when the endpoint fails. */
export async function indexEntry(db: MemoryDb, entry: MemoryEntry, modelId: string): Promise<boolean> {
  if (!isSearchable(entry)) return false;
  const isStored = await noticeFailures(() => embedAndStore(db, entry, modelId));
  if (!isStored) void updateIndex(); // the memory or the model has changed during the request
  return isStored;
}

/** Embeds a search query. After an outage it also waits briefly for the memories that were saved during it. */
export async function embedQuery(query: string, modelId: string): Promise<number[]> {
  const wasBehind = isBehind;
  const vector = await noticeFailures(() => embedToFit(query, modelId));
  if (wasBehind) await endsWithin(CATCH_UP_MS, updateIndex());
  return vector;
}

/**
 * Embeds a text, and adapts the index to vectors of another length: a length typed in the settings may be wrong, and some
 * providers shorten their vectors.
 */
async function embedToFit(text: string, modelId: string): Promise<number[]> {
  const db = getMemoryDb();
  const vector = await embedText(text, modelId, stopping.signal);
  if (!db || vector.length === (await memoryThread(db)('readDims'))) return vector;
  const dims = await measureDims(modelId, stopping.signal);
  if (vector.length !== dims)
    throw new EmbeddingRefused(`The vector has ${vector.length} numbers, not ${dims}`);
  await memoryThread(db)('prepareIndex', dims, resolveEmbeddingProvider(modelId).model);
  void updateIndex();
  return vector;
}

const isSearchable = ({ enabled, content }: MemoryEntry): boolean => enabled && content.trim() !== '';

async function embedAndStore(db: MemoryDb, { id, content }: MemoryEntry, modelId: string): Promise<boolean> {
  const { model } = resolveEmbeddingProvider(modelId);
  const vector = await embedToFit(content, modelId);
  return memoryThread(db)('indexEntry', id, content, Float32Array.from(vector), model);
}

/** Detects when a failed endpoint is available again. */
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
