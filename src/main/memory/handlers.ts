/*
 * Connects the IPC channels of memory to the functions that do the work, and starts the follow-up
 * work when settings change. One registrar serves the memory screen; the other serves search,
 * index upkeep, settings and consolidation. Reads that go through `attempt` answer with an empty
 * fallback after a failure, whereas migration, the embedding checks and a manual consolidation put
 * the masked error text into their answer. Manual runs keep their progress in `dreamStatus`, which
 * the status request merges with what the consolidation service reports.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { DreamRunAnswer, DreamStatus, EmbeddingTestAnswer, HybridHit } from '../../shared/types/memory';
import type { MemorySystemConfig } from '../../shared/types/settings';
import { messageOf } from '../../shared/values';
import { answerOrElse } from '../ipc/answer-or-else';
import { handle } from '../ipc/handle';
import { log } from '../logging/logger';
import { beforeConversationDeleted } from '../sessions/delete-conversation';
import { requireCurrentVault } from '../vault/files/vault-folder';
import { dreamFullRun, isDreamRunning, startDreamCronScheduler } from './consolidation/dream-service';
import { forgetConversationTurns, forgetTurnsWhenOff } from './consolidation/extract-buffer';
import { describeMemories } from './memory-context';
import {
  createMemories,
  createMemory,
  deleteMemory,
  listMemories,
  migrateList,
  toggleMemory,
  updateMemory,
} from './memory-screen';
import {
  getActiveEmbeddingModelId,
  getHybridFuseOpts,
  getMemorySystemConfig,
  setMemorySystemConfig,
} from './memory-settings';
import { memoryReady, withMemoryStore } from './memory-system';
import { maskKeys, measureDims, probeAndCacheDims } from './search/embedding-service';
import { adoptDims, rebuildIndex, updateIndex } from './search/memory-index';
import { buildRecalledMemories, hybridSearch } from './search/recall';
import type { MemoryDb } from './store/memory-db';

const logger = log.scope('memory');

/** Requests of the memory screen. */
export function registerMemoryHandlers(): void {
  beforeConversationDeleted(forgetConversationTurns);
  handle(IPC_CHANNELS.MEMORY_LIST, () => {
    // Stands outside `attempt` on purpose: an error thrown here goes on to `handle` and is not
    // turned into an empty list, which would look like a vault without memories.
    requireCurrentVault();
    return attempt('MEMORY_LIST failed', [], listMemories);
  });
  handle(IPC_CHANNELS.MEMORY_CREATE, createMemory);
  handle(IPC_CHANNELS.MEMORY_UPDATE, updateMemory);
  handle(IPC_CHANNELS.MEMORY_DELETE, deleteMemory);
  handle(IPC_CHANNELS.MEMORY_TOGGLE, toggleMemory);
  handle(IPC_CHANNELS.MEMORY_BULK_CREATE, createMemories);
  handle(IPC_CHANNELS.MEMORY_GET_CONTEXT, () => attempt('MEMORY_GET_CONTEXT failed', '', describeMemories));
}

/** Search, settings, maintenance and consolidation. */
export function registerVectorMemoryHandlers(): void {
  handle(IPC_CHANNELS.MEMORY_SEARCH, (query) =>
    attempt('MEMORY_SEARCH failed', [], () => search(query, (_db, hits) => hits)),
  );
  handle(IPC_CHANNELS.MEMORY_RECALL, (query) =>
    attempt('MEMORY_RECALL failed', [], () => search(query, buildRecalledMemories)),
  );
  handle(IPC_CHANNELS.MEMORY_REINDEX, () => {
    requireCurrentVault();
    return attempt('MEMORY_REINDEX failed', { total: 0, embedded: 0 }, rebuildIndex);
  });
  handle(IPC_CHANNELS.MEMORY_DREAM_RUN, runDream);
  // `running` also covers a run that was not started by hand, but `lastRunAt` and `lastError` tell
  // of manual runs only.
  handle(IPC_CHANNELS.MEMORY_DREAM_STATUS, () => ({
    ...dreamStatus,
    running: dreamStatus.running || isDreamRunning(),
  }));
  handle(IPC_CHANNELS.MEMORY_GET_CONFIG, getMemorySystemConfig);
  handle(IPC_CHANNELS.MEMORY_SET_CONFIG, changeSettings);
  handle(IPC_CHANNELS.MEMORY_MIGRATE_FROM_JSON, async () => {
    try {
      return { migrated: await migrateList() };
    } catch (error) {
      logger.warn('MEMORY_MIGRATE failed', error);
      return { migrated: 0, error: toMaskedText(error) };
    }
  });
  handle(IPC_CHANNELS.EMBEDDING_TEST, async (modelId): Promise<EmbeddingTestAnswer> => {
    try {
      const dims = await measureDims(modelId);
      // Adopted only after the measurement has succeeded, and not awaited, so the test answers
      // without waiting for it.
      void adoptDims(modelId, dims);
      return { ok: true, dims };
    } catch (error) {
      return { ok: false, dims: null, error: toMaskedText(error) };
    }
  });
  handle(IPC_CHANNELS.EMBEDDING_PROBE_DIMS, async (modelId) => {
    try {
      return { dims: await probeAndCacheDims(modelId) };
    } catch (error) {
      return { dims: null, error: toMaskedText(error) };
    }
  });
}

/**
 * Both search channels share this path and differ only in `toAnswer`, which runs inside the
 * callback while `db` is at hand. Without a store or with an empty query the answer is an empty
 * list. Settings are read at each search, so a newly chosen model counts from the next one.
 */
async function search<Answer>(
  query: string,
  toAnswer: (db: MemoryDb, hits: HybridHit[]) => Answer[],
): Promise<Answer[]> {
  return withMemoryStore(async (db) => {
    if (!db || !query) return [];
    const settings = getMemorySystemConfig();
    const options = getHybridFuseOpts(settings);
    return toAnswer(db, await hybridSearch(db, query, getActiveEmbeddingModelId(settings), options));
  });
}

/** Applies changes immediately: embedding model, on and off, and schedule. */
function changeSettings(config: MemorySystemConfig): MemorySystemConfig {
  const before = getMemorySystemConfig();
  setMemorySystemConfig(config);
  // Read back rather than taken from `config`, so that the comparisons below and the answer rest
  // on what the settings now return.
  const now = getMemorySystemConfig();
  forgetTurnsWhenOff();
  // Not awaited: the screen gets its answer while the index is still being updated.
  if (getActiveEmbeddingModelId(now) !== getActiveEmbeddingModelId(before)) void updateIndex();
  if (scheduleOf(now) !== scheduleOf(before)) startDreamCronScheduler();
  return now;
}

/**
 * Joined into a string because `!==` on two arrays would compare identity and restart the
 * scheduler at each change. A cron text that goes from "0 3 * * *" to "0 4 * * *" gives a
 * different string; a new embedding model does not.
 */
const scheduleOf = ({ enabled, dream }: MemorySystemConfig): string =>
  JSON.stringify([enabled, dream.deep.enabled, dream.deep.scheduleCron]);

/** Status of manual runs. */
const dreamStatus: DreamStatus = { running: false, lastRunAt: null, lastError: null };

/**
 * The flag is set before the first `await`, so a second request that arrives during a run sees it
 * and is skipped.
 */
async function runDream(): Promise<DreamRunAnswer> {
  if (dreamStatus.running) return { skipped: 'already-running' };
  Object.assign(dreamStatus, { running: true, lastRunAt: Date.now(), lastError: null });
  try {
    await memoryReady();
    const { extract, rem, deep } = await dreamFullRun();
    // These two stages report failure in their result instead of throwing. Throwing it here sends
    // it through the same masking and status update as other errors; if both failed, the one from
    // `extract` is told.
    const failure = extract.error ?? rem.error;
    if (failure !== undefined) throw new Error(failure);
    const { archived, promoted, conflictsMarked: conflicts } = deep.governance;
    return { extract, rem, deep: { archived, promoted, conflicts, aggregates: deep.aggregates } };
  } catch (error) {
    dreamStatus.lastError = toMaskedText(error);
    return { error: dreamStatus.lastError };
  } finally {
    // Has to happen after a failure too, or later manual runs would be answered with
    // "already-running".
    dreamStatus.running = false;
  }
}

/**
 * Error texts can repeat parts of a request, so keys are masked before a text is kept in the
 * status or sent to the window.
 */
const toMaskedText = (error: unknown): string => maskKeys(messageOf(error));

const attempt = <Answer>(failure: string, fallback: Answer, run: () => Answer | Promise<Answer>) =>
  answerOrElse(run, { logger, failure, fallback: () => fallback });
