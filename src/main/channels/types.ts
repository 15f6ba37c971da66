import type { ChannelPlatform } from '../../shared/types/im-channels';

/** One message that a platform delivered. */
export interface InboundMessage {
  platform: ChannelPlatform;
  chatId: string;
  userId: string;
  userName?: string;
  text: string;
  /** The platform's id of the message, or "cb_…" for a click on a button. */
  messageId: string;
  /** When it was written, in milliseconds since the epoch; of a forwarded message, when its author wrote it. */
  timestamp: number;
  isMention?: boolean;
  isGroup?: boolean;
  chatType?: string;
  /** The topic or thread inside the chat. */
  threadId?: string;
  attachments?: InboundAttachment[];
  /** The platform's own record of the event. */
  raw?: unknown;
}

export interface InboundAttachment {
  kind: 'photo' | 'document' | 'sticker';
  fileId: string;
  mimeType?: string;
  filename?: string;
  /** Of a sticker. */
  emoji?: string;
  /** Absent when the download failed. */
  bytes?: Uint8Array<ArrayBuffer>;
}

export interface OutboundMessage {
  chatId: string;
  text: string;
  /** Absent means plain text. */
  format?: 'markdown';
  messageThreadId?: string;
  replyToMessageId?: string;
  inlineKeyboard?: InlineKeyboard;
  /** The message that this one answers. */
  inbound?: InboundMessage;
  media?: OutboundMedia;
  /** Called when a part of a long text has arrived, with what is left of it. */
  onPartSent?: (firstId: string | undefined, rest: string) => Promise<void>;
}

export interface OutboundMedia {
  kind: 'photo' | 'document' | 'sticker';
  fileId?: string;
  bytes?: Uint8Array<ArrayBuffer>;
  filename?: string;
  caption?: string;
}

/** Buttons below a message, in the form of the Telegram Bot API. */
export interface InlineKeyboard {
  inline_keyboard: { text: string; callback_data: string }[][];
}

/** The message that a reaction, an edit or a typing action applies to. */
export interface MessageTarget {
  chatId: string;
  messageId: string;
  threadId?: string;
}

export type Reaction = 'working' | 'done';
