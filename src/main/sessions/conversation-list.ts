/*
 * Builds the conversation list and the tag counts from summaries of the session files.
 * summarizeSessions reads each file and keeps one entry per conversation id; where several files
 * share an id, it has them joined and summarizes the result again. The rows and the tag counts are
 * both derived from these entries, so a conversation with copies appears and counts once.
 */
import { sessionPaths } from '../../platform/session-files';
import { createPacer } from '../../platform/threads';
import type { ConversationSummary, TagCount } from '../../shared/types/conversations';
import { textList } from '../../shared/values';
import { getSessionsDir } from './data-folders';
import { takeInCopies } from './open-sessions';
import { hasOwnName } from './session-paths';
import { readSummaryAndTime, type SessionSummary } from './session-summary';

export interface SummarizedSession {
  path: string;
  /** Milliseconds since the epoch. The file may be newer than what was said: a copied vault has files from today. */
  modifiedAt: number;
  summary: SessionSummary;
}

/**
 * Summaries of all conversations in a folder, in the order of the files. Joins the copies that a sync service has
 * made; no session is opened.
 */
export async function summarizeSessions(folder = getSessionsDir()): Promise<SummarizedSession[]> {
  const sessions = new Map<string, SummarizedSession>();
  const copies = new Map<string, string[]>();
  const pause = createPacer();
  for (const path of sessionPaths(folder)) {
    await pause();
    const session = summarize(path);
    // A file that gives no summary is left out of the list.
    if (!session) continue;
    const { id } = session.summary;
    const other = sessions.get(id);
    // A file is a copy only if its id was seen before and its name is not the one that belongs to
    // the id.
    const isCopy = other !== undefined && !hasOwnName(path, id);
    if (!isCopy) sessions.set(id, session);
    // Whichever file loses is noted as the copy. If the copy is read first and the file with its
    // own name second, the latter replaces it in the map, and the path of the former is noted.
    if (other) copies.set(id, [...(copies.get(id) ?? []), isCopy ? path : other.path]);
  }
  for (const [id, paths] of copies) {
    await pause();
    const path = sessions.get(id)?.path ?? '';
    takeInCopies(id, path, paths);
    // Read again, because joining may have added messages. If that gives nothing, the first
    // summary stays.
    const joined = summarize(path);
    if (joined) sessions.set(id, joined);
  }
  return [...sessions.values()];
}

function summarize(path: string): SummarizedSession | undefined {
  const file = readSummaryAndTime(path);
  if (!file?.summary) return undefined;
  const { modifiedAt, summary } = file;
  // The earlier time counts: a file from 2000 with words spoken at 1500 gets 1500, but a spoken
  // time of 3000 gives 2000. Without a spoken time, that of the file is used.
  return { path, modifiedAt: Math.min(modifiedAt, summary.spokenAt ?? modifiedAt), summary };
}

/** The rows of the conversation list, the newest first. */
export async function listSessionsFromJsonl(folder?: string): Promise<ConversationSummary[]> {
  const sessions = await summarizeSessions(folder);
  return sessions.map(toRow).sort((a, b) => b.updatedAt - a.updatedAt);
}

/**
 * Metadata may be missing altogether, so each field has a default or is left out of the row. An
 * unreadable timestamp gives NaN and therefore no createdAt.
 */
function toRow({ modifiedAt, summary }: SummarizedSession): ConversationSummary {
  const { id, name, timestamp, messageCount, isCountEstimated, preview, meta } = summary;
  const createdAt = Date.parse(timestamp);
  return {
    id,
    title: name || 'New Session',
    updatedAt: modifiedAt,
    messageCount,
    ...(isCountEstimated && { isCountEstimated }),
    preview,
    ...(!Number.isNaN(createdAt) && { createdAt }),
    isPinned: meta?.pinned ?? false,
    isArchived: meta?.archived ?? false,
    folderId: meta?.folderId ?? null,
    projectId: meta?.projectId ?? null,
    tags: textList(meta?.tags),
    hasCustomTitle: meta?.customTitle ?? false,
    ...(meta?.lastModelId !== undefined && { lastModelId: meta.lastModelId }),
    scheduledJobId: meta?.scheduledJobId ?? null,
    channelInfo: meta?.channelInfo ?? null,
  };
}

/** The most used tags first. */
export async function listTags(): Promise<TagCount[]> {
  const counts = new Map<string, number>();
  for (const { summary } of await summarizeSessions()) {
    // The set makes a tag count once per conversation, even if it is listed there twice.
    for (const tag of new Set(textList(summary.meta?.tags))) counts.set(tag, (counts.get(tag) ?? 0) + 1);
  }
  // Sorting is stable, so tags with equal counts stay in the order in which they were found.
  return [...counts].map(([name, count]) => ({ name, count })).sort((a, b) => b.count - a.count);
}
