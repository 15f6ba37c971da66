/*
 * Handles the session files and what happens within a running session: compaction, steering, token
 * usage and the queue. Compaction is both a request with a result and a pair of events, so a page
 * that did not ask for it can follow it too.
 */
import { event, request } from '../channel';
import type { SteerRequest } from '../types/chat';
import type {
  CompactDonePayload,
  CompactResult,
  CompactStatePayload,
  StoredCompaction,
} from '../types/compaction';
import type { SessionFileInfo } from '../types/conversations';
import type { QueueUpdatePayload, TokenUsagePayload } from '../types/stream-events';

/**
 * Load, delete and rename name their session, but the two compaction requests carry no id, so the
 * caller cannot choose one through them. These names share the 'ai:' prefix with the chat
 * channels; a new one must be unused in both groups.
 */
export const SESSION_CHANNELS = {
  AI_SESSION_CREATE: request<[name?: string], { sessionId: string; sessionFile: string }>(
    'ai:session-create',
  ),
  AI_SESSION_LIST: request<[], SessionFileInfo[]>('ai:session-list'),
  /**
   * With `isUndescribed` it returns null instead of the file info, which would mean reading a long conversation twice.
   */
  AI_SESSION_LOAD: request<[sessionId: string, isUndescribed?: boolean], SessionFileInfo | null>(
    'ai:session-load',
  ),
  AI_SESSION_DELETE: request<[sessionId: string], boolean>('ai:session-delete'),
  AI_SESSION_RENAME: request<[sessionId: string, name: string], boolean>('ai:session-rename'),
  /** Null when it was stopped. */
  AI_SESSION_COMPACT: request<[instructions?: string], CompactResult | null>('ai:session-compact'),
  AI_SESSION_GET_COMPACTION: request<[], StoredCompaction | null>('ai:session-get-compaction'),
  AI_STEER: request<[request: SteerRequest], boolean>('ai:steer'),

  AI_COMPACT_STATE: event<CompactStatePayload>('ai:compact-state'),
  AI_COMPACT_DONE: event<CompactDonePayload>('ai:compact-done'),
  AI_TOKEN_USAGE: event<TokenUsagePayload>('ai:token-usage'),
  AI_QUEUE_UPDATE: event<QueueUpdatePayload>('ai:queue-update'),
};
