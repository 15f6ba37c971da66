import { statSync } from 'node:fs';

import { type SessionEntry, readNewestEntries } from '../../platform/session-files';
import type { Conversation } from '../../shared/types/conversations';
import { mapSessionToConversation } from './restore-conversation';
import type { SessionMetaEntry } from './session-records';
import { LARGE_FILE_THRESHOLD, readSessionSummary } from './session-summary';

/** Size of the first read in bytes, which is usually enough for fifty messages. */
const FIRST_READ_BYTES = 256 * 1024;

/**
 * Lazy loading: reads only the newest messages of a long conversation, from the end of its file, so that it opens fast.
 * Undefined when the whole file has to be read, as for a short one.
 */
export async function readConversationEnd(
  path: string,
  newest: number,
): Promise<{ conversation: Conversation; meta: SessionMetaEntry | null } | undefined> {
  const { size } = statSync(path);
  const summary = size > LARGE_FILE_THRESHOLD ? readSessionSummary(path) : null;
  if (!summary) return undefined;
  const { id, timestamp, name, meta } = summary;
  for (let length = FIRST_READ_BYTES; length < size; length *= 4) {
    const entries = await readNewestEntries(path, length);
    if (!entries) return undefined;
    const header = { type: 'session' as const, id, timestamp, cwd: '' };
    const conversation = mapSessionToConversation(withoutLeadingToolResults(entries), header, id, name);
    if (conversation.messages.length >= newest) return { conversation, meta };
  }
  return undefined;
}

/** Leaves out tool results at the beginning, because their calls may not have been read. */
const withoutLeadingToolResults = (entries: readonly SessionEntry[]): SessionEntry[] =>
  entries.slice(
    entries.findIndex((entry) => entry.type === 'message' && entry.message.role !== 'toolResult'),
  );
