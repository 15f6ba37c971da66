export interface CompactResult {
  /** Replaces the compacted messages in the model's context. */
  summary: string;
  entriesCompacted: number;
  totalEntries: number;
}

/** In a summary: what follows is a recent message of the person, word for word. */
export const QUOTE_HEADING = '\n\n## 用户最近的消息（原文）\n';

/** `sessionId` names the conversation that is meant; absent means the one on screen. */
export type CompactDonePayload = CompactResult & { sessionId?: string };

export type CompactStatePayload = { sessionId?: string } & (
  | { status: 'started' }
  | ({ status: 'done' } & CompactResult)
  | { status: 'error'; error: string }
  /** The person has stopped the run that needed it. */
  | { status: 'stopped' }
);

/** The newest compaction as the session file holds it. */
export interface StoredCompaction {
  summary: string;
  firstKeptEntryId: string;
  /** Estimated tokens of the text that was summarised. */
  tokensBefore: number;
}
