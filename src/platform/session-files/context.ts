import type { SessionEntry, StoredMessage } from './entries';

/** The messages for the model's context, with a summary in place of compacted ones. */
export function buildContext(path: readonly SessionEntry[]): StoredMessage[] {
  const compactedAt = path.findLastIndex((entry) => entry.type === 'compaction');
  const compaction = path[compactedAt];
  if (compaction?.type !== 'compaction') return messagesOf(path);

  const summary: StoredMessage = {
    role: 'compactionSummary',
    summary: compaction.summary,
    timestamp: Date.parse(compaction.timestamp),
  };
  const firstKept = path.findIndex((entry) => entry.id === compaction.firstKeptEntryId);
  return [summary, ...messagesOf(path.slice(firstKept < 0 ? compactedAt : firstKept))];
}

const messagesOf = (entries: readonly SessionEntry[]): StoredMessage[] =>
  entries.flatMap((entry) => (entry.type === 'message' ? [entry.message] : []));

/** The entries from the first one to this leaf, for a session whose leaf was moved. */
export function pathTo(entries: readonly SessionEntry[], leafId: string | null): SessionEntry[] {
  const ids = new Set(entries.map(({ id }) => id));
  let nextId = leafId;
  const path = entries.toReversed().filter((entry) => {
    // A missing parent was on a damaged line: the entry before it takes its place.
    const isOnPath = nextId !== null && (entry.id === nextId || !ids.has(nextId));
    if (isOnPath) nextId = entry.parentId;
    return isOnPath;
  });
  return path.toReversed();
}
