/*
 * Reads facts about one conversation straight from the lines of its file. Each exported function
 * takes the parsed lines from `readLines`; the two that look for a record search from the end, so
 * the newest of its kind wins.
 */
import { readFileSync } from 'node:fs';

import { lineRanges, parseLine } from '../../platform/session-files';
import { isRecord, textOr } from '../../shared/values';
import type { SessionMetaEntry } from './session-records';

/** These functions read the whole session file at each call. An unreadable file counts as empty. */
export function readSessionHeader(path: string): { id: string; timestamp: string; name?: string } | null {
  const lines = readLines(path);
  const header = lines.findLast((line) => line.type === 'session');
  if (!header) return null;
  const name = lines.findLast((line) => line.type === 'session_info')?.name;
  return {
    id: textOr(header.id, ''),
    timestamp: textOr(header.timestamp, ''),
    ...(typeof name === 'string' && { name }),
  };
}

export function readLastSessionMeta(path: string): SessionMetaEntry | null {
  const isMeta = (data: unknown): data is SessionMetaEntry => isRecord(data);
  // If the newest record holds no object as its data, the result is null; the search does not go
  // back to an older one.
  const data = readLines(path).findLast((line) => line.customType === 'session_meta')?.data;
  return isMeta(data) ? data : null;
}

export const countSessionMessages = (path: string): number =>
  readLines(path).filter((line) => isRecord(line.message) && line.message.role === 'user').length;

function readLines(path: string): Record<string, unknown>[] {
  try {
    const bytes = readFileSync(path);
    const lines = [...lineRanges(bytes)].map((range) => parseLine(bytes.toString('utf8', ...range)));
    // A line that does not parse is dropped alone, and the others still count.
    return lines.filter((line) => line !== undefined);
  } catch {
    return [];
  }
}
