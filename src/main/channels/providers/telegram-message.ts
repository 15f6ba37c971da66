import type { InboundAttachment } from '../types';
import type { TelegramEntity, TelegramMessage } from './telegram-types';

/**
 * The ids to look up in the access list. Anonymous admins and channels write under user ids of Telegram's
 * own, the same in all groups, so that only the id of the chat tells them apart.
 */
export const sendersOf = ({ chat, from, sender_chat }: TelegramMessage): string[] =>
  sender_chat || !from ? [String(chat.id)] : [String(from.id), String(chat.id)];

export const isGroupMessage = ({ chat }: Pick<TelegramMessage, 'chat'>): boolean =>
  chat.type === 'group' || chat.type === 'supergroup';

/** Whether somebody forwards what another one has written. An author who is hidden may be anybody. */
export const isPassedOn = ({ from, forward_origin: origin }: TelegramMessage): boolean =>
  origin !== undefined && (origin.type !== 'user' || origin.sender_user?.id !== from?.id);

/** The topic of a message. In a supergroup every reply has a thread id, also where there are no topics. */
export function threadOf(message: ThreadMessage): string | undefined {
  const { chat, message_thread_id: id, is_topic_message: isInTopic } = message;
  if (id === undefined || (chat.type === 'supergroup' && !isInTopic)) return undefined;
  return String(id);
}

type ThreadMessage = Pick<TelegramMessage, 'chat' | 'message_thread_id' | 'is_topic_message'>;

/** Whether a text mentions the user with this name, given in lower case. */
export const mentions = (entities: TelegramEntity[], text: string, username: string): boolean =>
  entities.some(({ type, offset, length, user }) => {
    if (type === 'mention') return text.slice(offset, offset + length).toLowerCase() === `@${username}`;
    return type === 'text_mention' && user?.username?.toLowerCase() === username;
  });

export function extractMedia({ photo, document, sticker }: TelegramMessage): InboundAttachment | undefined {
  const largest = photo?.at(-1);
  if (largest) return { kind: 'photo', fileId: largest.file_id };
  if (document) {
    const { file_id: fileId, mime_type: mimeType, file_name: filename } = document;
    return { kind: 'document', fileId, mimeType, filename };
  }
  return sticker && { kind: 'sticker', fileId: sticker.file_id, emoji: sticker.emoji };
}
