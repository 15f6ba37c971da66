import { isDeepStrictEqual } from 'node:util';

import type { SessionEntry } from '../../platform/session-files';
import type { SessionMeta } from '../../shared/types/conversations';
import { textList } from '../../shared/values';
import { isSessionMeta } from './session-records';

/** Title and metadata of a conversation, by field. */
type State = Readonly<Record<string, unknown>>;

/** What held after an entry. */
interface Point {
  state: State;
  time: string;
}

interface Change {
  field: string;
  before: unknown;
  after: unknown;
  time: string;
}

/**
 * Title and metadata of a conversation on which two computers have worked: the changes of both, where only the newest
 * record of one would count otherwise. Of two changes of one field the later one wins; tags are merged one by one.
 */
export function mergeState(entries: readonly SessionEntry[]): { title?: string; meta: SessionMeta } {
  const merged: Record<string, unknown> = {};
  const changes = findChanges(entries).toSorted((a, b) => compareTimes(a.time, b.time));
  for (const { field, before, after } of changes) {
    merged[field] = field === 'tags' ? changeTags(merged.tags, before, after) : after;
  }
  const { title, ...meta } = merged;
  return { ...(typeof title === 'string' && { title }), meta };
}

/** ISO timestamps sort like texts. */
const compareTimes = (a: string, b: string): number => (a === b ? 0 : a < b ? -1 : 1);

/** Every record holds all metadata, so a change is what differs from the record before it on the same computer. */
function findChanges(entries: readonly SessionEntry[]): Change[] {
  const changes: Change[] = [];
  const points = new Map<string | null, Point>([[null, { state: {}, time: '' }]]);
  let previous: Point = { state: {}, time: '' };
  for (const entry of entries) {
    const { state: before, time: earlier } = points.get(entry.parentId) ?? previous;
    const after = stateAfter(entry, before);
    // Never before what it follows: the clock of the other computer may be ahead.
    const time = compareTimes(entry.timestamp, earlier) < 0 ? earlier : entry.timestamp;
    for (const field of after === before ? [] : Object.keys({ ...before, ...after })) {
      if (isDeepStrictEqual(before[field], after[field])) continue;
      changes.push({ field, before: before[field], after: after[field], time });
    }
    // Who writes in a conversation takes it out of the archive, in which another computer may have put it before.
    if (entry.type === 'message' && entry.message.role === 'user') {
      changes.push({ field: 'archived', before: true, after: undefined, time });
    }
    previous = { state: after, time };
    points.set(entry.id, previous);
  }
  return changes;
}

function stateAfter(entry: SessionEntry, before: State): State {
  if (entry.type === 'session_info') return { ...before, title: entry.name };
  if (entry.type !== 'custom' || entry.customType !== 'session_meta' || !isSessionMeta(entry.data))
    return before;
  const { type: _type, id: _id, parentId: _parentId, timestamp: _timestamp, ...meta } = entry.data;
  return 'title' in before ? { ...meta, title: before.title } : { ...meta };
}

function changeTags(merged: unknown, before: unknown, after: unknown): string[] {
  const [earlier, later] = [textList(before), textList(after)];
  const kept = textList(merged).filter((tag) => later.includes(tag) || !earlier.includes(tag));
  return [...new Set([...kept, ...later.filter((tag) => !earlier.includes(tag))])];
}
