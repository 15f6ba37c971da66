import { isRecord, textOr } from '../../shared/values';

/** The first line of every session file. */
export interface SessionHeaderEntry {
  type: 'session';
  /** Absent means 1. */
  version?: number;
  id: string;
  timestamp: string;
  /** The folder that the session worked in when it was made. */
  cwd: string;
  parentSession?: string;
}

interface EntryEnvelope {
  id: string;
  /** The entry that was the newest when this one was appended. */
  parentId: string | null;
  timestamp: string;
}

export interface SessionMessageEntry extends EntryEnvelope {
  type: 'message';
  message: StoredMessage;
}

/** The newest one holds the session's title. */
export interface SessionInfoEntry extends EntryEnvelope {
  type: 'session_info';
  name: string;
}

/** In the model's context, the newest one replaces everything before `firstKeptEntryId`. */
export interface CompactionEntry extends EntryEnvelope, Compaction {
  type: 'compaction';
}

export interface Compaction {
  summary: string;
  firstKeptEntryId: string;
  /** Estimated tokens of the text that was summarised. */
  tokensBefore: number;
  details?: unknown;
}

/** A record of the program's own, which this layer stores without reading it. */
export interface SessionCustomEntry extends EntryEnvelope {
  type: 'custom';
  customType: string;
  data: unknown;
}

export type SessionEntry = SessionMessageEntry | SessionInfoEntry | CompactionEntry | SessionCustomEntry;

const STORED_ROLES = ['user', 'assistant', 'toolResult', 'system', 'tool', 'compactionSummary'] as const;
export type StoredRole = (typeof STORED_ROLES)[number];

export interface StoredMessage {
  role: StoredRole;
  /** A text or a list of blocks. In files of other programs it may be anything. */
  content?: unknown;
  /** Milliseconds since the epoch. */
  timestamp?: number;
  usage?: { input?: number; output?: number; totalTokens?: number };
  /** The provider tag, like `provider`: not the name of a protocol. */
  api?: string;
  provider?: string;
  model?: string;
  /** Hash of the address of the service that answered. */
  endpoint?: string;
  /** Only on an answer that broke off: "aborted" or "error". */
  stopReason?: string;
  toolCallId?: string;
  toolName?: string;
  details?: unknown;
  isError?: boolean;
  /** Only on the message that a context puts in place of what was compacted. */
  summary?: string;
}

/**
 * Validates a parsed line; undefined when it is none of the entries above. An entry without an id or a timestamp gets
 * one, so that readers can rely on both.
 */
export function toEntry(line: Record<string, unknown>, newId: () => string): SessionEntry | undefined {
  if (!isEntry(line)) return undefined;
  const isComplete = typeof line.id === 'string' && !Number.isNaN(Date.parse(line.timestamp));
  return isComplete ? line : { ...line, id: textOr(line.id, newId()), timestamp: UNKNOWN_TIME };
}

const UNKNOWN_TIME = new Date(0).toISOString();

function isEntry(line: Record<string, unknown>): line is Record<string, unknown> & SessionEntry {
  switch (line.type) {
    case 'message':
      return (
        isRecord(line.message) && STORED_ROLES.some((role) => role === (line.message as StoredMessage).role)
      );
    case 'session_info':
      return typeof line.name === 'string';
    case 'compaction':
      return (
        typeof line.summary === 'string' &&
        typeof line.firstKeptEntryId === 'string' &&
        typeof line.tokensBefore === 'number'
      );
    case 'custom':
      return typeof line.customType === 'string';
    default:
      return false;
  }
}
