import { statSync } from 'node:fs';

import { type SessionEntry, readNewestEntries } from '../../platform/session-files';
import type { Conversation } from '../../shared/types/conversations';
import { mapSessionToConversation } from './restore-conversation';
import type { SessionMetaEntry } from './session-records';
import { LARGE_FILE_THRESHOLD, readSessionSummary } from './session-summary';

/** Fifty messages seldom take more. */
const FIRST_LOOK = 256 * 1024;

/**
 * The newest messages of a long conversation, read from the end of its file: nobody has to wait for the rest of it.
 * Undefined when the file has to be read whole, as a short one is.
 */
export async function readConversationEnd(
  path: string,
  newest: number,
): Promise<{ conversation: Conversation; meta: SessionMetaEntry | null } | undefined> {
  const { size } = statSync(path);
  const summary = size > LARGE_FILE_THRESHOLD ? readSessionSummary(path) : null;
  if (!summary) return undefined;
  const { id, timestamp, name, meta } = summary;
  for (let length = FIRST_LOOK; length < size; length *= 4) {
    const entries = await readNewestEntries(path, length);
    if (!entries) return undefined;
    const header = { type: 'session' as const, id, timestamp, cwd: '' };
    const conversation = mapSessionToConversation(fromFirstSpoken(entries), header, id, name);
    if (conversation.messages.length >= newest) return { conversation, meta };
  }
  return undefined;
}

/** The calls that the first tool results belong to may stand further up. */
const fromFirstSpoken = (entries: SessionEntry[]): SessionEntry[] =>
  entries.slice(
    entries.findIndex((entry) => entry.type === 'message' && entry.message.role !== 'toolResult'),
  );
