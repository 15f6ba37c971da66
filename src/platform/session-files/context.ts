import { textList } from '../../shared/values';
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

/** The entries that lead to these, for a session whose leaf was moved. */
export function pathTo(entries: readonly SessionEntry[], leafIds: Iterable<string>): SessionEntry[] {
  const indexes = new Map(entries.map((entry, index) => [entry.id, index]));
  const wanted = new Set([...leafIds].map((id) => indexes.get(id)));
  for (let index = entries.length - 1; index >= 0; index--) {
    const entry = entries[index];
    if (!entry || !wanted.has(index)) continue;
    // A missing parent was on a damaged line: the entry before it takes its place.
    const before = index - 1;
    if (entry.parentId !== null) wanted.add(Math.min(indexes.get(entry.parentId) ?? before, before));
    for (const id of textList(entry.joinedIds)) wanted.add(indexes.get(id));
  }
  return entries.filter((_, index) => wanted.has(index));
}
