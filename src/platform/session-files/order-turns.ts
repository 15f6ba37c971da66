import type { SessionEntry } from './entries';

/** A question with all that follows it up to the next one. */
interface Turn {
  entries: SessionEntry[];
  time: string;
}

/**
 * Puts what several computers have added to a session in the order in which it was said, where the file has it one computer
 * after the other. Only whole turns are moved, because the result of a tool has to follow its call, and none past a
 * compaction, which would hide it.
 */
export function orderTurns(entries: readonly SessionEntry[]): SessionEntry[] {
  const turnOf = new Map<string | null, Turn>();
  const parts: Turn[][] = [[]];
  let previous: Turn | undefined;
  for (const entry of entries) {
    const before: Turn | undefined = turnOf.get(entry.parentId) ?? previous;
    let turn = before;
    if (!turn || beginsTurn(entry)) {
      // Never before what it follows: the clock of another computer may be ahead.
      const time = before && before.time > entry.timestamp ? before.time : entry.timestamp;
      turn = { entries: [], time };
      if (entry.type === 'compaction') parts.push([]);
      parts.at(-1)?.push(turn);
    }
    turn.entries.push(entry);
    turnOf.set(entry.id, turn);
    previous = turn;
  }
  const ordered = parts.flatMap((turns) =>
    turns.toSorted((a, b) => Number(a.time > b.time) - Number(a.time < b.time)),
  );
  return ordered.flatMap((turn) => turn.entries);
}

function beginsTurn(entry: SessionEntry): boolean {
  if (entry.type === 'message') return entry.message.role === 'user';
  return entry.type === 'compaction' || entry.joinedIds !== undefined;
}
