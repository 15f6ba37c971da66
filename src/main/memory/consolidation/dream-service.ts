import { Cron } from 'croner';

import { isUnreachable } from '../../../platform/llm';
import { startOf } from '../../../shared/cut-text';
import { FAILURES, errorOf, isFailure } from '../../../shared/failures';
import { estimateTokens } from '../../../shared/tokens';
import { isRecord, messageOf, textOr, tryTo } from '../../../shared/values';
import { log } from '../../logging/logger';
import { askOnce } from '../../model/ask-once';
import { chooseChatModel } from '../../model/choose-model';
import { resolveDreamChatModel } from '../../model/model-access';
import { askForWindowLanguage } from '../../settings/window-language';
import { markMemory, upsertMemoryEntry } from '../memories';
import { getActiveEmbeddingModelId, getMemorySystemConfig } from '../memory-settings';
import { getMemoryFsContext } from '../notes/memory-notes';
import { writeAggregates } from '../notes/overview-files';
import { isFolderLost, takeInAllNotes } from '../notes/take-in-notes';
import {
  getMemoryDb,
  getMemoryEntriesByIds,
  readMark,
  upsertMemorySummary,
  writeMark,
  type MemoryDb,
  type RemEntry,
} from '../store/memory-db';
import { computeContentHash, estimateTokenCount, groupByCategory } from '../store/memory-entry-utils';
import { memoryThread } from '../store/memory-thread';
import { buildSaveMemoryEntry } from '../store/save-memory-entry';
import { whenUnlocked } from '../store/when-unlocked';
import {
  closeExtractBuffer,
  getConsolidationTime,
  hasExtractTurns,
  setConsolidationTime,
  takeExtractTurns,
  type UnreadTurn,
} from './extract-buffer';
import { buildExtractPrompt, parseExtractEntries, parseJsonArray } from './extract-service';
import type { GovernanceReport } from './memory-governance';

/**
 * Consolidation, called "dream" throughout: extracts memories from recent conversations, summarises each category, and
 * applies the governance rules. Starts manually, by cron schedule, after idle time, and after enough new memories. Only
 * one run is active at a time.
 */
export interface DreamRunResult {
  extract: { extracted: number; skipped: boolean; error?: string };
  rem: { summaries: number; skipped: boolean; error?: string };
  deep: { governance: GovernanceReport; aggregates: boolean };
}

export interface RemSummary {
  category: string;
  summary: string;
  entryIds: string[];
}

const THRESHOLD_NEW_ENTRIES = 20;
/** Share of the model's context window that a prompt may fill. */
const PROMPT_SHARE = 0.5;
/**
 * Limit for the contents of each prompt of an automatic run, which starts after every pause. Its two prompts, with their
 * rules, stay below 16,000 tokens together.
 */
const MAX_TRIGGERED_TOKENS = 7500;
/** Limit for the memories that the extraction is told, so that it does not extract them again. */
const KNOWN_TOKENS = 2000;
/** The start of the program comes first. */
const CATCH_UP_AFTER_MS = 30_000;
/** Limit of `setTimeout`: longer timers fire immediately. */
const MAX_TIMER_MS = 2 ** 31 - 1;
/** Whether a model could not be reached, as opposed to one that refused. */
const wasNotAsked = (error: unknown): boolean =>
  isUnreachable(messageOf(error)) ||
  isFailure(
    error,
    FAILURES.noKey,
    FAILURES.noModel,
    FAILURES.noProvider,
    FAILURES.silence,
    FAILURES.requestFailed,
    FAILURES.connectionLost,
  ) ||
  /^(?:408\b|429\b|5\d\d\b|Request was aborted|terminated)/.test(messageOf(error));

/** Key for the hash of the last answered prompt, which is not sent again every night when its answer was unusable. */
const ANSWERED_PROMPT = 'answered_prompt';

const NOTHING_GOVERNED: GovernanceReport = { archived: 0, promoted: 0, conflictsMarked: 0 };

const logger = log.scope('memory');

let newEntries = 0;
let idleTimer: NodeJS.Timeout | undefined;
let catchUpTimer: NodeJS.Timeout | undefined;
let cronJob: Cron | undefined;
let run: Promise<DreamRunResult> | undefined;
let stopping = new AbortController();

export const isDreamRunning = (): boolean => run !== undefined;

/**
 * Runs all phases that are enabled. An automatic run skips the categories that have not changed since their last summary,
 * to save model calls.
 */
export async function dreamFullRun({ isTriggered = false } = {}): Promise<DreamRunResult> {
  if (run) {
    logger.debug('dream-full skipped: already running');
    return {
      extract: { extracted: 0, skipped: true },
      rem: { summaries: 0, skipped: true },
      deep: { governance: NOTHING_GOVERNED, aggregates: false },
    };
  }
  const now = Date.now();
  run = (async () => ({
    extract: await dreamExtractFromBatch(isTriggered),
    rem: await dreamRemRun(now, isTriggered),
    deep: await dreamDeepRun(now),
  }))();
  try {
    const result = await run;
    if (!stopping.signal.aborted) setConsolidationTime(now);
    return result;
  } finally {
    run = undefined;
  }
}

export async function dreamExtractFromBatch(isTriggered = false): Promise<DreamRunResult['extract']> {
  const skipped = { extracted: 0, skipped: true };
  const config = getMemorySystemConfig();
  const { enabled, maxEntriesPerRun } = config.dream.extract;
  const db = getMemoryDb();
  if (!config.enabled || !enabled || !db || !hasExtractTurns() || maxEntriesPerRun <= 0) return skipped;
  const model = resolveDreamChatModel();
  if (!model) {
    logger.debug('dream-extract skipped: no chat model');
    return skipped;
  }
  const tokens = promptTokens(model, isTriggered);
  const maxKnown = Math.min(KNOWN_TOKENS, tokens / 4);
  await takeInAllNotes(db); // a memory may have been forgotten on another computer just now
  const entries = await memoryThread(db)('listToSummarise', maxKnown, false);
  const known = entries.map(({ content }) => content);
  const { turns, isForgotten, end } = takeExtractTurns(db);
  if (turns.length === 0) {
    end([]);
    return skipped;
  }
  const { kept, left } = newestTurns(turns, tokens - estimateTokens(known.join('\n')));
  let answer: string;
  try {
    answer = await ask(
      askForWindowLanguage(
        '你是记忆抽取助手，严格按要求输出 JSON 数组。',
        'Write each "content" in English.',
      ),
      buildExtractPrompt(kept, known),
    );
  } catch (error) {
    logger.warn('dream-extract LLM 调用失败', error);
    end(wasNotAsked(error) ? turns : left);
    return { ...skipped, ...causeOf(error) };
  }

  const now = Date.now();
  let extracted = 0;
  for (const { category, content } of parseExtractEntries(answer, { maxEntries: maxEntriesPerRun })) {
    if (stopping.signal.aborted || isForgotten()) {
      end(turns); // for the next run, which does not extract again what has been saved
      return { ...skipped, extracted };
    }
    try {
      const entry = { ...buildSaveMemoryEntry(content, category, now), source: 'dream-extract' };
      const modelId = getActiveEmbeddingModelId(getMemorySystemConfig());
      const { dedup } = await upsertMemoryEntry(db, entry, modelId);
      if (dedup !== 'skip') extracted += 1;
    } catch (error) {
      logger.debug('dream-extract upsert failed', error);
    }
  }
  end(left);
  if (extracted > 0) logger.info(`dream-extract: extracted ${extracted} entries from batch`);
  return { extracted, skipped: false };
}

/** A run that is aborted because the vault is being closed has not failed. */
const causeOf = (error: unknown): { error?: string } =>
  stopping.signal.aborted ? {} : { error: messageOf(error) };

const promptTokens = ({ contextWindow }: { contextWindow: number }, isTriggered: boolean): number =>
  Math.min(contextWindow * PROMPT_SHARE, isTriggered ? MAX_TRIGGERED_TOKENS : Infinity);

/** The newest messages that fit into the prompt. The older ones are left for the next run. */
function newestTurns(turns: readonly UnreadTurn[], tokens: number) {
  const kept: UnreadTurn[] = [];
  let left = tokens;
  for (const turn of turns.toReversed()) {
    const size = estimateTokens(turn.content);
    if (size > left && kept.length > 0) break;
    // Truncates a single message that is too long by itself; a token is at least half a character.
    kept.unshift(size > left ? { ...turn, content: startOf(turn.content, Math.floor(left / 2)) } : turn);
    left -= size;
  }
  return { kept, left: turns.slice(0, turns.length - kept.length) };
}

export async function dreamRemRun(now: number, isTriggered = false): Promise<DreamRunResult['rem']> {
  const skipped = { summaries: 0, skipped: true };
  const isOn = () => {
    const { enabled, dream } = getMemorySystemConfig();
    return enabled && dream.rem.enabled;
  };
  const db = getMemoryDb();
  if (!isOn() || !db) return skipped;
  const model = resolveDreamChatModel();
  if (!model) {
    logger.debug('dream-rem skipped: no chat model configured');
    return skipped;
  }
  const tokens = promptTokens(model, isTriggered);
  const byCategory = groupByCategory(await memoryThread(db)('listToSummarise', tokens, isTriggered));
  const prompt = buildRemPrompt(byCategory);
  const isAnswered = isTriggered && computeContentHash(prompt) === readMark(db, ANSWERED_PROMPT);
  if (byCategory.size === 0 || isAnswered) return skipped;

  let answer: string;
  try {
    answer = await ask(
      askForWindowLanguage('你是记忆整合助手，严格按要求输出 JSON。', 'Write each "summary" in English.'),
      prompt,
    );
  } catch (error) {
    logger.warn('dream-rem LLM 调用失败（保留旧摘要）', error);
    return { ...skipped, ...causeOf(error) };
  }
  if (getMemoryDb() !== db || !isOn()) return skipped;
  await whenUnlocked(() => writeMark(db, ANSWERED_PROMPT, computeContentHash(prompt)));
  const summaries = parseRemSummaries(answer, byCategory).filter(({ category }) =>
    isUpToDate(db, byCategory.get(category)),
  );
  for (const { category, summary, entryIds } of summaries) {
    const tokenCount = estimateTokenCount(summary);
    await whenUnlocked(() =>
      upsertMemorySummary(db, { category, summary, entryIds, tokenCount, updatedAt: now }),
    );
  }
  logger.info(`dream-rem: upserted ${summaries.length} category summaries`);
  return { summaries: summaries.length, skipped: false };
}

/**
 * Race condition: a memory that was edited, disabled or deleted during the request would live on in the summary. So would
 * one in the summary of an invented category, which belongs to no memory and is therefore never deleted.
 */
function isUpToDate(db: MemoryDb, entries: readonly RemEntry[] = []): boolean {
  const ids = entries.map(({ id }) => id);
  const stored = getMemoryEntriesByIds(db, ids);
  const isUnchanged = ({ id, content }: RemEntry) =>
    stored.get(id)?.enabled === true && stored.get(id)?.content === content;
  return entries.length > 0 && entries.every(isUnchanged);
}

export function buildRemPrompt(byCategory: ReadonlyMap<string, readonly RemEntry[]>): string {
  const sections = [...byCategory]
    .filter(([, entries]) => entries.length > 0)
    .map(([category, entries]) =>
      [`### ${category}`, ...entries.map(({ content }, index) => `${index + 1}. ${content}`)].join('\n'),
    );
  return `你是记忆整合助手。下面是按类别分组的用户记忆条目。请对每个类别：合并重复/矛盾项，提炼为 1-2 句客观摘要（保留关键事实与偏好，去除冗余）。

${sections.join('\n\n')}

每个类别中最新的条目在前；互相矛盾时，以较新的为准。
只输出 JSON 数组，不要任何额外文字：
[{"category":"<类别>","summary":"<整合后摘要>"}]`;
}

/** Parses the model's answer leniently: invalid items are skipped, and an invalid answer gives an empty list. */
export const parseRemSummaries = (
  answer: string,
  byCategory: ReadonlyMap<string, readonly RemEntry[]>,
): RemSummary[] =>
  parseJsonArray(answer)
    .filter(isRecord)
    .map((item) => ({ category: toText(item.category), summary: toText(item.summary) }))
    .filter(({ category, summary }) => category !== '' && summary !== '')
    .map((item) => ({ ...item, entryIds: (byCategory.get(item.category) ?? []).map(({ id }) => id) }));

const toText = (value: unknown): string =>
  (typeof value === 'number' ? String(value) : textOr(value, '')).trim();

export async function dreamDeepRun(now: number): Promise<DreamRunResult['deep']> {
  const config = getMemorySystemConfig();
  const db = getMemoryDb();
  if (!config.enabled || !config.dream.deep.enabled || !db) {
    return { governance: NOTHING_GOVERNED, aggregates: false };
  }
  const { governance, marked } = await memoryThread(db)('govern', config, now);
  for (const { id, marks } of marked) {
    await markMemory(db, id, marks).catch((error) => logger.warn('A memory could not be marked:', id, error));
  }
  const aggregates = await tryToWriteAggregates(db);
  const { archived, promoted, conflictsMarked } = governance;
  logger.info(
    `dream-deep: archived=${archived} promoted=${promoted} conflicts=${conflictsMarked} aggregates=${aggregates}`,
  );
  return { governance, aggregates };
}

async function tryToWriteAggregates(db: MemoryDb): Promise<boolean> {
  const place = getMemoryFsContext();
  if (!place) return false;
  try {
    await whenUnlocked(() => isFolderLost(db)); // they may make the folder anew
    await writeAggregates(db, place);
    return true;
  } catch (error) {
    logger.warn('dream-deep 聚合层重生失败', error);
    return false;
  }
}

async function ask(system: string, prompt: string): Promise<string> {
  const config = chooseChatModel();
  if (!config) throw errorOf(FAILURES.noProvider);
  return askOnce({ config, system, prompt, signal: stopping.signal });
}

/** Starts an automatic run in the background. */
function triggerDream(reason: string): void {
  logger.info(`dream triggered (${reason})`);
  dreamFullRun({ isTriggered: true }).catch((error) => logger.warn(`dream run failed (${reason})`, error));
}

/** Counts memories that the agent has saved; enough of them start a run. */
export function notifyMemoryAdded(count = 1): void {
  newEntries += count;
  if (newEntries < THRESHOLD_NEW_ENTRIES) return;
  newEntries = 0;
  triggerDream(`threshold:${THRESHOLD_NEW_ENTRIES}`);
}

/** Restarts the idle timer. */
export function notifyUserActive(): void {
  const { enabled, dream } = getMemorySystemConfig();
  const minutes = dream.rem.idleTimeoutMin;
  if (!enabled || !dream.rem.enabled || !(minutes > 0)) return;
  clearTimeout(idleTimer);
  idleTimer = setTimeout(() => triggerDream(`idle:${minutes}min`), Math.min(minutes * 60_000, MAX_TIMER_MS));
  idleTimer.unref();
}

export function startDreamCronScheduler(): void {
  stopDreamCronScheduler();
  const { enabled, dream } = getMemorySystemConfig();
  const expression = dream.deep.scheduleCron;
  if (!enabled || !dream.deep.enabled || !expression) return;
  try {
    cronJob = new Cron(expression, { unref: true }, () => triggerDream(`cron:${expression}`));
    logger.info(`dream cron scheduler started: ${expression}`);
  } catch {
    logger.warn(`dream cron 表达式无效（已忽略）: ${expression}`);
  }
}

/**
 * After the start of the program: runs what it has missed while it was not running, which is the nightly consolidation, or
 * messages that were left unread.
 */
export function catchUpSoon(): void {
  const { enabled, dream } = getMemorySystemConfig();
  if (!enabled || !(dream.rem.enabled || dream.deep.enabled)) return;
  if (!hasExtractTurns() && !(dream.deep.enabled && wasMissed(dream.deep.scheduleCron))) return;
  catchUpTimer = setTimeout(() => triggerDream('missed'), CATCH_UP_AFTER_MS).unref();
}

function wasMissed(expression: string): boolean {
  const next = tryTo(() => new Cron(expression).nextRun(new Date(getConsolidationTime())));
  return next != null && next <= new Date();
}

export function stopDreamCronScheduler(): void {
  cronJob?.stop();
  cronJob = undefined;
}

export function stopDreamScheduler(): void {
  clearTimeout(idleTimer);
  clearTimeout(catchUpTimer);
  stopDreamCronScheduler();
  newEntries = 0;
}

/** Aborts a running consolidation. Its messages are read when the vault is opened again. */
export async function stopDreaming(): Promise<void> {
  stopDreamScheduler();
  stopping.abort();
  await run?.catch(() => {});
  stopping = new AbortController();
  await closeExtractBuffer();
}
