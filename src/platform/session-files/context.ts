import type { SessionEntry, StoredMessage } from './entries';

/** The messages for the model's context: those on the path to the leaf, with a summary in place of compacted ones. */
export function buildContext(entries: readonly SessionEntry[], leafId: string | null): StoredMessage[] {
  const path = pathTo(entries, leafId);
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

function pathTo(entries: readonly SessionEntry[], leafId: string | null): SessionEntry[] {
  const indexes = new Map(entries.map((entry, index) => [entry.id, index]));
  const path: SessionEntry[] = [];
  let index = leafId === null ? -1 : (indexes.get(leafId) ?? -1);
  for (let entry = entries[index]; entry; entry = entries[index]) {
    path.push(entry);
    // A missing parent was on a damaged line: the entry before it takes its place.
    const before = index - 1;
    index = entry.parentId === null ? -1 : Math.min(indexes.get(entry.parentId) ?? before, before);
  }
  return path.reverse();
}
