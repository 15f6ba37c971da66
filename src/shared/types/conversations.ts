import type { CompactResult } from './compaction';
import type { Goal } from './goals';
import type { ChatMessage, MessagePart } from './messages';

/** The chat of an IM platform that a conversation serves. */
export interface ChannelSessionInfo {
  platform: string;
  chatId: string;
  /** The name of the person who wrote first. */
  title?: string;
  threadId?: string;
  closedAt?: number;
}

/** What a session file remembers about its conversation; an absent field is not set. */
export interface SessionMeta {
  pinned?: boolean;
  archived?: boolean;
  folderId?: string | null;
  /** The name of a folder among the vault's projects. */
  projectId?: string | null;
  tags?: string[];
  /** True once the person has renamed the conversation. */
  customTitle?: boolean;
  lastModelId?: string;
  /** The model that the person chose for this conversation. Empty for the default model, whichever that is. */
  chosenModelId?: string;
  scheduledJobId?: string;
  channelInfo?: ChannelSessionInfo;
  goal?: Goal;
}

/** The live answer as it is kept on disk while a run is going on. */
export interface MessageSnapshot {
  messageId: string;
  role: 'assistant';
  parts: MessagePart[];
  createdAt: number;
  status: 'streaming' | 'error';
}

export interface Conversation {
  /** The session's id. */
  id: string;
  title: string;
  messages: ChatMessage[];
  createdAt: number;
  updatedAt: number;
  /** True while a run is writing its next message. */
  isBeingAnswered?: boolean;
  /** The fields up to `channelInfo` come together, once the session has metadata. */
  isPinned?: boolean;
  isArchived?: boolean;
  folderId?: string | null;
  tags?: string[];
  hasCustomTitle?: boolean;
  lastModelId?: string;
  chosenModelId?: string;
  channelInfo?: ChannelSessionInfo | null;
  /** A window sends the last three along when it saves. */
  pinnedOrder?: number;
  systemPrompt?: string;
  compactResult?: CompactResult | null;
}

export interface ConversationSummary {
  id: string;
  title: string;
  updatedAt: number;
  messageCount: number;
  /** Only tells whether the conversation has grown. */
  isCountEstimated?: true;
  preview: string;
  createdAt?: number;
  isPinned: boolean;
  isArchived: boolean;
  folderId?: string | null;
  projectId?: string | null;
  tags?: string[];
  hasCustomTitle: boolean;
  lastModelId?: string;
  scheduledJobId?: string | null;
  channelInfo?: ChannelSessionInfo | null;
  /** The place among the pinned ones, from 1; only the window that ordered them knows it. */
  pinnedOrder?: number;
}

export interface ConversationFolder {
  id: string;
  name: string;
  parentId: string | null;
  sortOrder: number;
  createdAt: number;
  updatedAt: number;
}

export interface ConversationSearchResult {
  id: string;
  title: string;
  updatedAt: number;
  /** At most three; the role is that of a stored message, or "title". */
  matches: FoundMessage[];
}

export interface FoundMessage {
  role: string;
  excerpt: string;
  /** The message that shows the text: for a tool's result that of its call. Absent for a title. */
  messageId?: string;
}

export interface TagCount {
  name: string;
  count: number;
}

export interface SessionFileInfo {
  path: string;
  id: string;
  /** The vault in which the session was made. */
  cwd: string;
  name?: string;
  parentSessionPath?: string;
  created: Date;
  modified: Date;
  messageCount: number;
  firstMessage: string;
  allMessagesText: string;
}
