import { inWindowLanguage, type Sentence } from '../../settings/window-language';
import {
  listButtons,
  markdownToTelegramHtml,
  splitForTelegram,
  splitMarkdown,
  splitTelegramCaption,
} from '../message-format';
import { MessageRefused } from '../message-refused';
import type { InlineKeyboard, MessageTarget, OutboundMessage } from '../types';
import type { TelegramTransport } from './telegram-transport';
import type { TelegramAnswer } from './telegram-types';

/** Below Telegram's limit, because the conversion to HTML adds characters. */
const TG_SPLIT_MAX = 3000;

const CHOOSE: Sentence = { en: 'Please choose:', zh: '请选择：' };

type SentMessage = TelegramAnswer<{ message_id?: number }>;

interface Segment {
  chatId: string;
  text: string;
  isMarkdown: boolean;
  threadId?: string;
  replyTo?: string;
  inlineKeyboard?: InlineKeyboard;
}

/** Converts replies to Telegram's HTML, splits them at its size limits and sends them. */
export class TelegramSender {
  constructor(
    private readonly transport: TelegramTransport,
    private readonly countOutbound: () => void,
  ) {}

  /** Resolves with the id of the first segment, which has the reference and the buttons. Rejects when one is refused. */
  async sendText(message: OutboundMessage): Promise<string | undefined> {
    const { chatId, messageThreadId: threadId, replyToMessageId, inlineKeyboard } = message;
    const text = message.text || (inlineKeyboard ? inWindowLanguage(CHOOSE) : ''); // buttons need a text
    const isMarkdown = message.format === 'markdown';
    const [first, ...more] = split(text, isMarkdown);
    if (first === undefined) return undefined;
    const replyTo = isMessageId(replyToMessageId) ? replyToMessageId : undefined;
    const sent = await this.sendSegment({
      chatId,
      text: first,
      isMarkdown,
      threadId,
      replyTo,
      inlineKeyboard,
    });
    for (const [index, segment] of more.entries()) {
      await message.onPartSent?.(idOf(sent), more.slice(index).join('\n\n'));
      await this.sendSegment({ chatId, text: segment, isMarkdown, threadId });
    }
    return idOf(sent);
  }

  private async sendSegment(segment: Segment): Promise<SentMessage> {
    const answer = await this.deliver(segment);
    this.countOutbound();
    if (answer.ok !== false) return answer;
    const problem = `Telegram refuses the message: ${answer.description ?? ''}`;
    throw mayPass(answer) ? new Error(problem) : new MessageRefused(problem);
  }

  /** Sends what Telegram refuses again with less: as plain text, then without reference and buttons, then outside of its topic. */
  private async deliver(segment: Segment): Promise<SentMessage> {
    const { chatId, text, isMarkdown, threadId, replyTo, inlineKeyboard } = segment;
    const answer = await this.transport.sendMessage(
      chatId,
      isMarkdown ? markdownToTelegramHtml(text) : text,
      isMarkdown ? 'HTML' : undefined,
      threadId,
      replyTo,
      inlineKeyboard,
    );
    if (answer.ok || mayPass(answer)) return answer;
    if (isMarkdown) return this.deliver({ ...segment, isMarkdown: false });
    const isBare = !replyTo && !inlineKeyboard;
    if (isBare && !threadId) return answer;
    const bare = { chatId, text, isMarkdown, threadId: isBare ? undefined : threadId };
    const sent = await this.deliver(bare);
    const choices = sent.ok ? split(listButtons(inlineKeyboard), false) : [];
    for (const list of choices) await this.sendSegment({ ...bare, text: list });
    return sent;
  }

  /** Resolves with the id of the last message. A caption that is too long continues in text messages. */
  async sendMedia(message: OutboundMessage): Promise<string | undefined> {
    const { chatId, text, format, messageThreadId, media } = message;
    if (!media) return undefined;
    if (media.kind === 'sticker') {
      const answer = await this.transport.sendSticker(chatId, media, messageThreadId);
      if (answer.ok) this.countOutbound();
      return idOf(answer);
    }
    const [caption, ...more] = splitTelegramCaption(text || media.caption || '');
    const isMarkdown = format === 'markdown';
    const answer = await this.transport[media.kind === 'photo' ? 'sendPhoto' : 'sendDocument'](
      chatId,
      media,
      caption && isMarkdown ? markdownToTelegramHtml(caption) : caption,
      isMarkdown ? 'HTML' : undefined,
      messageThreadId,
    );
    if (answer.ok) this.countOutbound();
    return this.sendRest(more, idOf(answer), { chatId, isMarkdown: false, threadId: messageThreadId });
  }

  /** Resolves with the id of the last message written, or with nothing when the edit is refused. */
  async edit(
    target: MessageTarget,
    message: OutboundMessage,
    finalize: boolean,
  ): Promise<string | undefined> {
    const { chatId, messageId } = target;
    const { text, format, messageThreadId: threadId, inlineKeyboard } = message;
    const isMarkdown = format === 'markdown';
    const [first, ...more] = split(text, isMarkdown);
    if (first === undefined) return messageId;
    const edited = await this.transport.editMessageText(
      chatId,
      messageId,
      isMarkdown ? markdownToTelegramHtml(first) : first,
      isMarkdown ? 'HTML' : undefined,
      threadId,
      inlineKeyboard,
    );
    if (edited.ok === false) return undefined;
    return this.sendRest(finalize ? more : [], idOf(edited) ?? messageId, { chatId, isMarkdown, threadId });
  }

  private async sendRest(
    texts: string[],
    firstId: string | undefined,
    to: Omit<Segment, 'text'>,
  ): Promise<string | undefined> {
    let lastId = firstId;
    for (const text of texts) lastId = idOf(await this.sendSegment({ ...to, text })) ?? lastId;
    return lastId;
  }
}

/**
 * Whether the same message may be accepted later: after too many requests, a fault of Telegram's own, or a token that was
 * revoked and is replaced.
 */
const mayPass = ({ error_code: code = 0 }: SentMessage): boolean =>
  [401, 404, 429].includes(code) || code >= 500;

/** False for the id of a button click, which cannot be replied or reacted to. */
export const isMessageId = (id = ''): boolean => /^\d+$/.test(id);

const split = (text: string, isMarkdown: boolean): string[] =>
  isMarkdown ? splitMarkdown(text, TG_SPLIT_MAX) : splitForTelegram(text, TG_SPLIT_MAX);

const idOf = ({ result }: SentMessage): string | undefined =>
  result?.message_id === undefined ? undefined : String(result.message_id);
