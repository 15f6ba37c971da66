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

/** The pictures that a person sent with a message. Its own entry holds the text alone, which is what models get. */
export interface MessageImagesEntry extends RecordEnvelope {
  type: 'message_images';
  /** The entry of the message. */
  messageId: string;
  images: ImageRef[];
}

/** Token usage that the endpoint reported for the newest answer. */
export interface LastRealUsage {
  inputTokens: number;
  totalTokens: number;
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
