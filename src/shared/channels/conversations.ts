/*
 * Covers stored conversations and what sorts them: folders, tags, projects, pins and the archive.
 * The list and the search answer with lighter types of their own, and a whole conversation is
 * fetched by its id. Nearly everything is a request; a single event pushes snapshot updates.
 */
import { event, request } from '../channel';
import type {
  Conversation,
  ConversationFolder,
  ConversationSearchResult,
  ConversationSummary,
  TagCount,
} from '../types/conversations';
import type { SnapshotUpdatePayload } from '../types/stream-events';

/**
 * Saving answers with a success flag and an optional error, so a caller has to look at the answer
 * to notice a failure. Most other edits answer with nothing, which leaves a rejected promise as
 * their way to report one. The folder and project arguments may be left out or null as well as a
 * string, so a handler has to cope with all three. The type given to CONVERSATION_REORDER is any
 * string as far as the compiler knows, so a misspelt one is not caught.
 */
export const CONVERSATION_CHANNELS = {
  CONVERSATION_LIST: request<[], ConversationSummary[]>('conv:list'),
  /** With `newest` only so many messages, the last ones. */
  CONVERSATION_GET: request<[id: string, newest?: number], Conversation | null>('conv:get'),
  CONVERSATION_SAVE: request<[conv: Conversation], { success: boolean; error?: string }>('conv:save'),
  CONVERSATION_DELETE: request<[id: string], void>('conv:delete'),
  CONVERSATION_RENAME: request<[id: string, title: string], void>('conv:rename'),
  CONVERSATION_PIN: request<[id: string], void>('conv:pin'),
  CONVERSATION_UNPIN: request<[id: string], void>('conv:unpin'),
  CONVERSATION_REORDER: request<[ids: string[], type: string], void>('conv:reorder'),
  CONVERSATION_MOVE_TO_FOLDER: request<[convId: string, folderId?: string | null], void>(
    'conv:move-to-folder',
  ),
  CONVERSATION_ARCHIVE: request<[id: string], void>('conv:archive'),
  CONVERSATION_UNARCHIVE: request<[id: string], void>('conv:unarchive'),
  CONVERSATION_SEARCH_FULL: request<[query: string, limit?: number], ConversationSearchResult[]>(
    'conv:search-full',
  ),
  CONVERSATION_ADD_TAG: request<[id: string, tag: string], void>('conv:add-tag'),
  CONVERSATION_REMOVE_TAG: request<[id: string, tag: string], void>('conv:remove-tag'),
  CONVERSATION_AUTO_ARCHIVE: request<[daysThreshold: number], { archived: number }>('conv:auto-archive'),

  CONVERSATION_SNAPSHOT_UPDATE: event<SnapshotUpdatePayload>('conv:snapshot-update'),

  FOLDER_LIST: request<[], ConversationFolder[]>('folder:list'),
  FOLDER_CREATE: request<[name: string, parentId?: string | null], ConversationFolder>('folder:create'),
  FOLDER_RENAME: request<[id: string, name: string], void>('folder:rename'),
  FOLDER_DELETE: request<[id: string], void>('folder:delete'),
  FOLDER_REORDER: request<[orderedIds: string[]], void>('folder:reorder'),
  TAG_LIST: request<[], TagCount[]>('tag:list'),
  PROJECT_LIST: request<[], string[]>('project:list'),
  PROJECT_SET: request<[convId: string, projectId?: string | null], void>('project:set'),
};
