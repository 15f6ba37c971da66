import type { MessageSnapshot, SessionMeta } from '../../shared/types/conversations';
import type { ImageRef } from '../../shared/types/messages';
import { isRecord } from '../../shared/values';

interface RecordEnvelope {
  id: string;
  parentId: string | null;
  timestamp: string;
}

/** The newest entry contains all metadata of the conversation. */
export interface SessionMetaEntry extends RecordEnvelope, SessionMeta {
  type: 'session_meta';
}

export interface MessageSnapshotEntry extends RecordEnvelope, MessageSnapshot {
  type: 'message_snapshot';
}

/** The person sent the conversation back to an earlier entry. */
export interface SteerEntry extends RecordEnvelope {
  type: 'steer';
  fromEntryId: string;
  reason: string;
}

/** The files that a person sends with a message. */
export interface SentFiles {
  images?: readonly SentImage[];
  /** Paths of the others, relative to the vault where they are in it. */
  files?: readonly string[];
}

export interface SentImage extends ImageRef {
  /** In bytes, when it was sent. A file of another size is another picture, such as the next screenshot. */
  size?: number;
}

/** The files of a message, whose own entry holds the text alone. */
export interface MessageImagesEntry extends RecordEnvelope, SentFiles {
  type: 'message_images';
  /** The entry of the message. */
  messageId: string;
  /** Also where there are none: earlier versions read no record without it. */
  images: readonly SentImage[];
}

/** Token usage that the endpoint reported for the newest answer. */
export interface LastRealUsage {
  /** 0 if the endpoint counts nothing. */
  inputTokens: number;
  /** An estimate if the endpoint counts nothing. */
  totalTokens: number;
  /** Absent in older records. */
  providerId?: string;
  modelId: string;
  timestamp: string;
}

export const isSessionMeta = (data: unknown): data is SessionMetaEntry =>
  isRecord(data) && data.type === 'session_meta';

export const isMessageSnapshot = (data: unknown): data is MessageSnapshotEntry =>
  isRecord(data) &&
  data.type === 'message_snapshot' &&
  typeof data.messageId === 'string' &&
  data.role === 'assistant' &&
  Array.isArray(data.parts) &&
  typeof data.createdAt === 'number' &&
  (data.status === 'streaming' || data.status === 'error');

export const isSteer = (data: unknown): data is SteerEntry =>
  isRecord(data) && data.type === 'steer' && typeof data.fromEntryId === 'string';

export const isMessageImages = (data: unknown): data is MessageImagesEntry =>
  isRecord(data) &&
  data.type === 'message_images' &&
  typeof data.messageId === 'string' &&
  Array.isArray(data.images) &&
  data.images.every((image) => isRecord(image) && typeof image.path === 'string');
