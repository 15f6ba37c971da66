import { createKeyedQueue } from '../../../shared/task-queue';
import type { ChannelConfig, ChannelTestResult } from '../../../shared/types/im-channels';
import { messageOf } from '../../../shared/values';
import { log } from '../../logging/logger';
import { getVaultPath } from '../../vault/file-service';
import { isOnAccessList, refusalHint } from '../access-list';
import { BaseChannel, type OnInbound, timeCheck } from '../base-channel';
import { closeChannelSession, findOrCreateChannelSession } from '../channel-conversation';
import { takeChoiceOptions } from '../choice-registry';
import {
  markdownToTelegramHtml,
  splitForTelegram,
  splitMarkdown,
  splitTelegramCaption,
} from '../message-format';
import { pause } from '../pause';
import { OFFSET_LIFETIME_MS, readTelegramOffset, saveTelegramOffset } from '../telegram-offset-store';
import type { InboundAttachment, InboundMessage, MessageTarget, OutboundMessage, Reaction } from '../types';
import type { TelegramTransport } from './telegram-transport';
import type {
  TelegramAnswer,
  TelegramCallbackQuery,
  TelegramMessage,
  TelegramUpdate,
} from './telegram-types';

/** Server-side wait of one poll. Some network proxies cut a connection that is silent for longer than 5 seconds. */
const POLL_TIMEOUT_SEC = 3;
const MAX_PAUSE_MS = 60_000;
/** Right after a restart, Telegram may still be serving the last poll of the earlier process. */
const CONFLICT = 409;
const CONFLICT_GRACE_MS = 15_000;

const STOP_TIMEOUT_MS = 1000;

/** Below Telegram's limit, because the conversion to HTML adds characters. */
const TG_SPLIT_MAX = 3000;

const REACTION_EMOJI: Record<Reaction, string> = { working: '🤔', done: '🎉' };

const HELP_TEXT = [
  '🤖 Marigrove AI 命令：',
  '/reset — 重置当前会话，开始新对话',
  '/new — 开启新会话',
  '/help — 显示此帮助',
  '',
  '💡 群组中直接发消息或 @我 即可开始对话；每个话题（thread）是独立对话。',
].join('\n');

const logger = log.scope('channels');

type Refusal = NonNullable<TelegramTransport['refusal']>;
type SentMessage = TelegramAnswer<{ message_id?: number }>;

export class TelegramChannel extends BaseChannel {
  readonly platform = 'telegram';
  readonly inboundSupported = true;

  /** The id of the next update to ask for. */
  private offset = 0;
  private offsetMovedAt = 0;
  private vaultPath = '';
  private botUsername?: string;
  private readonly deniedHinted = new Set<string>();
  private polling?: AbortSignal;
  /** Updates of one chat are handled in their order; a download in one chat does not hold up the others. */
  private readonly handleInTurn = createKeyedQueue();
  private readonly pending = new Set<Promise<void>>();

  constructor(
    config: ChannelConfig,
    onMessage: OnInbound,
    private readonly transport: TelegramTransport,
  ) {
    super(config, onMessage);
  }

  private get botId(): string {
    return this.credential('botToken').split(':')[0] ?? '';
  }

  async validateCredentials(): Promise<ChannelTestResult> {
    if (!this.credential('botToken').includes(':')) {
      return {
        success: false,
        message: 'Telegram bot token missing or invalid (expected "<id>:<token>")',
      };
    }
    return timeCheck(async () => {
      const { ok } = await this.transport.getMe();
      return { success: ok === true, message: 'Telegram getMe returned not ok' };
    });
  }

  protected override async listen(signal: AbortSignal): Promise<void> {
    this.vaultPath = getVaultPath();
    if (this.vaultPath) {
      const { offset, movedAt } = await readTelegramOffset(this.vaultPath, this.botId);
      this.offset = offset;
      this.offsetMovedAt = movedAt;
    }
    await this.learnOwnName();
    if (signal.aborted) return;
    this.setState('connected');
    void this.startPolling(signal);
  }

  /** The last poll is cancelled. Its updates come again, because their offset was never confirmed. */
  protected override async stopListening(): Promise<void> {
    this.polling = undefined;
    await Promise.race([Promise.all(this.pending), pause(STOP_TIMEOUT_MS)]);
  }

  /** The polling loop goes on after every failure. */
  override get isRecovering(): boolean {
    return this.polling?.aborted === false;
  }

  private async learnOwnName(): Promise<void> {
    const answer = await this.transport.getMe().catch(() => undefined);
    this.botUsername = answer?.result?.username?.toLowerCase() ?? this.botUsername;
  }

  /** Long polling, until the signal is aborted: no failure and no refusal ends it. */
  async startPolling(signal: AbortSignal): Promise<void> {
    this.polling = signal;
    let failures = 0;
    let conflictSince: number | undefined;
    while (!signal.aborted) {
      const startedAt = Date.now();
      const { problem, isEmpty } = await this.poll(signal);
      if (signal.aborted) return;
      conflictSince = problem?.code === CONFLICT ? (conflictSince ?? startedAt) : undefined;
      const mayPass = conflictSince !== undefined && Date.now() - conflictSince < CONFLICT_GRACE_MS;
      let pauseMs = isEmpty ? startedAt + POLL_TIMEOUT_SEC * 1000 - Date.now() : 0; // for a server that does not wait
      if (!problem) {
        failures = 0;
        this.setState('connected');
      } else if (!mayPass) {
        failures += 1;
        logger.error(`[telegram] getUpdates 失败，第 ${failures} 次退避重试`);
        this.showProblem(problem.description);
        pauseMs = Math.min(MAX_PAUSE_MS, 1000 * 2 ** Math.min(failures, 6));
      }
      if (pauseMs > 0) await pause(pauseMs, signal);
    }
  }

  private async poll(signal: AbortSignal): Promise<{ problem?: Refusal; isEmpty: boolean }> {
    const isStale = Date.now() - this.offsetMovedAt > OFFSET_LIFETIME_MS;
    try {
      const updates = await this.transport.getUpdates(isStale ? 0 : this.offset, POLL_TIMEOUT_SEC, signal);
      if (!signal.aborted) this.take(updates, signal);
      return { problem: this.transport.refusal, isEmpty: updates.length === 0 };
    } catch (error) {
      return { problem: { description: messageOf(error) }, isEmpty: true };
    }
  }

  /** Told once, and not again at every poll. */
  private showProblem(message: string): void {
    if (this.getState() !== 'error' || this.getStatus().error !== message) this.setState('error', message);
  }

  private take(updates: TelegramUpdate[], signal: AbortSignal): void {
    const last = updates.at(-1);
    if (!last) return;
    this.offset = last.update_id + 1;
    this.offsetMovedAt = Date.now();
    for (const update of updates) this.track(this.dispatch(update, signal));
    if (this.vaultPath) this.track(saveTelegramOffset(this.vaultPath, this.offset, this.botId));
  }

  private track(work: Promise<void>): void {
    this.pending.add(work);
    void work.finally(() => this.pending.delete(work));
  }

  private async dispatch(update: TelegramUpdate, signal: AbortSignal): Promise<void> {
    const chat = (update.message ?? update.callback_query?.message)?.chat;
    try {
      await this.handleInTurn(String(chat?.id), async () => {
        this.receive(await this.handleUpdate(update, signal));
      });
    } catch (error) {
      logger.error('[telegram] An update could not be handled:', error);
    }
  }

  /** Resolves with the message for the agent; with nothing when there is none, or it is answered already. */
  async handleUpdate(update: TelegramUpdate, signal?: AbortSignal): Promise<InboundMessage | undefined> {
    if (update.callback_query) {
      this.handleCallbackQuery(update.callback_query);
      return undefined;
    }
    const { message } = update;
    if (!message) return undefined;
    const chatId = String(message.chat.id);
    const userId = String(message.from?.id ?? '');
    if (!isOnAccessList(this.config.options, sendersOf(message))) {
      this.hintRefusal(chatId, message.sender_chat ? chatId : userId);
      return undefined;
    }

    const threadId = message.message_thread_id === undefined ? undefined : String(message.message_thread_id);
    const typed = message.text ?? '';
    if (typed.startsWith('/') && (await this.tryHandleCommand(typed, chatId, userId, threadId)))
      return undefined;

    const isGroup = message.chat.type === 'group' || message.chat.type === 'supergroup';
    const needsMention = isGroup && this.config.options?.triggerOnMentionOnly === true;
    if (needsMention && !this.botUsername) await this.learnOwnName();
    const isMention = this.computeMention(message, typed);
    if (needsMention && !isMention) return undefined;

    const media = extractMedia(message);
    const text = [typed, media && message.caption].filter(Boolean).join('\n') || describeMedia(media);
    if (!text && !media) return undefined;
    return {
      platform: this.platform,
      chatId,
      userId,
      userName: message.from?.username ?? message.from?.first_name,
      text,
      messageId: String(message.message_id),
      timestamp: (message.date ?? 0) * 1000,
      isMention,
      isGroup,
      chatType: message.chat.type,
      threadId,
      ...(media && { attachments: [{ ...media, bytes: await this.download(media.fileId, signal) }] }),
      raw: update,
    };
  }

  isAllowed(userId: string, chatId: string): boolean {
    return isOnAccessList(this.config.options, [userId, chatId]);
  }

  override admits({ userId, chatId, raw }: InboundMessage): boolean {
    const { update_id: updateId, message } = raw as Partial<TelegramUpdate>;
    const isClick = updateId === undefined;
    return isOnAccessList(this.config.options, message && !isClick ? sendersOf(message) : [userId, chatId]);
  }

  /** Once for each id; it is the one to put on the list. */
  private hintRefusal(chatId: string, id: string): void {
    if (!id || this.deniedHinted.has(id)) return;
    this.deniedHinted.add(id);
    this.tell(chatId, refusalHint(' Telegram ID', id));
  }

  /** For texts of the bot's own, whose loss does no harm. */
  private tell(chatId: string, text: string, threadId?: string): void {
    this.transport.sendMessage(chatId, text, undefined, threadId).catch(() => {});
  }

  private async download(fileId: string, signal?: AbortSignal): Promise<InboundAttachment['bytes']> {
    try {
      const file = await this.transport.getFile(fileId, signal);
      return file?.file_path ? await this.transport.downloadFile(file.file_path, signal) : undefined;
    } catch (error) {
      logger.error('[telegram] download media failed:', error);
      return undefined;
    }
  }

  computeMention({ entities }: TelegramMessage, text: string): boolean {
    const isOwn = (name = '') => this.botUsername !== undefined && name.toLowerCase() === this.botUsername;
    return (entities ?? []).some(({ type, offset, length, user }) => {
      if (type === 'mention') return isOwn(text.slice(offset, offset + length).replace(/^@/, ''));
      return type === 'text_mention' && isOwn(user?.username);
    });
  }

  /** Resolves with whether the text was a command of the bot. Other commands go to the agent. */
  async tryHandleCommand(text: string, chatId: string, _userId: string, threadId?: string): Promise<boolean> {
    const command = /^\/(\w+)(?:@\w+)?(?:\s[^]*)?$/.exec(text)?.[1]?.toLowerCase();
    if (command === 'help') {
      this.tell(chatId, this.buildHelpText(), threadId);
      return true;
    }
    if (command !== 'new' && command !== 'reset') return false;
    // Both are queued at once, so that no message of the chat comes between them.
    await Promise.all([
      closeChannelSession(this.platform, chatId, threadId),
      findOrCreateChannelSession(this.platform, chatId, undefined, threadId),
    ]);
    this.tell(chatId, command === 'new' ? '🆕 已开启新会话' : '✅ 已重置，开始新对话', threadId);
    return true;
  }

  buildHelpText(): string {
    return HELP_TEXT;
  }

  handleCallbackQuery(query: TelegramCallbackQuery): void {
    const { id, from, message, data = '' } = query;
    this.transport.answerCallbackQuery(id).catch(() => {}); // the button stops waiting
    const chatId = String(message?.chat.id ?? '');
    if (!this.isAllowed(String(from.id), chatId)) return;
    const index = /^mg:c:(\d+)$/.exec(data)?.[1];
    if (index === undefined || !message) return;
    const text = takeChoiceOptions(String(message.message_id), chatId)?.[Number(index)];
    if (text === undefined) return;
    const threadId = message.message_thread_id;
    this.onMessage({
      platform: this.platform,
      chatId,
      userId: String(from.id),
      userName: from.username ?? from.first_name,
      text,
      messageId: `cb_${id}`,
      timestamp: Date.now(),
      threadId: threadId === undefined ? undefined : String(threadId),
      raw: query,
    });
  }

  async send(message: OutboundMessage): Promise<string | undefined> {
    return message.media ? this.sendMedia(message) : this.sendText(message);
  }

  private async sendText(message: OutboundMessage): Promise<string | undefined> {
    const { chatId, format, messageThreadId, inlineKeyboard } = message;
    const text = message.text || (inlineKeyboard ? '请选择：' : ''); // buttons need a text
    if (!text) return undefined;
    const split = format === 'markdown' ? splitMarkdown : splitForTelegram;
    let firstId: string | undefined;
    for (const [index, segment] of split(text, TG_SPLIT_MAX).entries()) {
      const isFirst = index === 0;
      const answer = await this.sendSegment(segment, {
        chatId,
        isHtml: format === 'markdown',
        threadId: messageThreadId,
        replyTo: isFirst && isMessageId(message.replyToMessageId) ? message.replyToMessageId : undefined,
        inlineKeyboard: isFirst ? inlineKeyboard : undefined,
      });
      this.countOutbound();
      if (answer.ok === false) throw new Error(`Telegram refuses the message: ${answer.description ?? ''}`);
      if (isFirst) firstId = idOf(answer);
    }
    return firstId;
  }

  /** A refused message is sent again without what Telegram did not accept, so that the text arrives in any case. */
  private async sendSegment(segment: string, options: SegmentOptions): Promise<SentMessage> {
    const { chatId, isHtml, threadId, replyTo, inlineKeyboard } = options;
    const answer = await this.transport.sendMessage(
      chatId,
      isHtml ? markdownToTelegramHtml(segment) : segment,
      isHtml ? 'HTML' : undefined,
      threadId,
      replyTo,
      inlineKeyboard,
    );
    if (answer.ok) return answer;
    const { description = '' } = answer;
    if (replyTo && /repl/i.test(description)) {
      return this.sendSegment(segment, { ...options, replyTo: undefined }); // the question was deleted
    }
    if (threadId && /thread not found/i.test(description)) {
      return this.sendSegment(segment, { ...options, threadId: undefined }); // a thread in a group without topics
    }
    return isHtml ? this.sendSegment(segment, { ...options, isHtml: false }) : answer;
  }

  private async sendMedia(message: OutboundMessage): Promise<string | undefined> {
    const { chatId, text, format, messageThreadId, media } = message;
    if (!media) return undefined;
    if (media.kind === 'sticker') {
      const answer = await this.transport.sendSticker(chatId, media, messageThreadId);
      if (answer.ok) this.countOutbound();
      return idOf(answer);
    }
    const [caption, ...more] = splitTelegramCaption(text || media.caption || '');
    const isHtml = format === 'markdown';
    const answer = await this.transport[media.kind === 'photo' ? 'sendPhoto' : 'sendDocument'](
      chatId,
      media,
      caption && isHtml ? markdownToTelegramHtml(caption) : caption,
      isHtml ? 'HTML' : undefined,
      messageThreadId,
    );
    if (answer.ok) this.countOutbound();
    let lastId = idOf(answer);
    for (const piece of more) {
      const sent = await this.transport.sendMessage(chatId, piece, undefined, messageThreadId);
      this.countOutbound();
      lastId = idOf(sent) ?? lastId;
    }
    return lastId;
  }

  override async editMessage(
    target: MessageTarget,
    message: OutboundMessage,
    finalize: boolean,
  ): Promise<string | undefined> {
    const isHtml = message.format === 'markdown';
    const split = isHtml ? splitMarkdown : splitForTelegram;
    const [first, ...more] = split(message.text, TG_SPLIT_MAX);
    if (first === undefined) return target.messageId;
    const convert = (segment: string) => (isHtml ? markdownToTelegramHtml(segment) : segment);
    const parseMode = isHtml ? 'HTML' : undefined;
    const { chatId, messageId } = target;
    const thread = message.messageThreadId;
    const edited = await this.transport.editMessageText(
      chatId,
      messageId,
      convert(first),
      parseMode,
      thread,
      message.inlineKeyboard,
    );
    if (edited.ok === false) return undefined;
    let lastId = idOf(edited) ?? messageId;
    for (const segment of finalize ? more : []) {
      const sent = await this.transport.sendMessage(chatId, convert(segment), parseMode, thread);
      this.countOutbound();
      lastId = idOf(sent) ?? lastId;
    }
    return lastId;
  }

  override async react({ chatId, messageId }: MessageTarget, reaction: Reaction): Promise<void> {
    if (!isMessageId(messageId)) return;
    await this.transport.setMessageReaction(chatId, messageId, REACTION_EMOJI[reaction]);
  }

  override async typing({ chatId, threadId }: MessageTarget): Promise<void> {
    await this.transport.sendChatAction(chatId, 'typing', threadId).catch(() => {});
  }
}

interface SegmentOptions {
  chatId: string;
  isHtml: boolean;
  threadId?: string;
  replyTo?: string;
  inlineKeyboard?: OutboundMessage['inlineKeyboard'];
}

/** A click on a button has an id of its own, which nothing can refer to. */
const isMessageId = (id = ''): boolean => /^\d+$/.test(id);

const idOf = ({ result }: SentMessage): string | undefined =>
  result?.message_id === undefined ? undefined : String(result.message_id);

/**
 * The ids by which a message may pass the access list. Anonymous admins and channels write under user ids of Telegram's
 * own, the same in all groups, so that only the id of the chat tells them apart.
 */
const sendersOf = ({ chat, from, sender_chat }: TelegramMessage): string[] =>
  sender_chat || !from ? [String(chat.id)] : [String(from.id), String(chat.id)];

export function extractMedia({
  photo,
  document,
  sticker,
}: Pick<TelegramMessage, 'photo' | 'document' | 'sticker'>): InboundAttachment | undefined {
  const largest = photo?.at(-1);
  if (largest) return { kind: 'photo', fileId: largest.file_id };
  if (document) {
    const { file_id: fileId, mime_type: mimeType, file_name: filename } = document;
    return { kind: 'document', fileId, mimeType, filename };
  }
  return sticker && { kind: 'sticker', fileId: sticker.file_id, emoji: sticker.emoji };
}

/** What the agent reads in place of a text. */
function describeMedia(media: InboundAttachment | undefined): string {
  switch (media?.kind) {
    case 'photo':
      return '[用户发送了一张图片]';
    case 'sticker':
      return `[用户发送了贴纸${media.emoji ? ` ${media.emoji}` : ''}]`;
    case 'document':
      return media.filename ? `[用户发送了文件：${media.filename}]` : '[用户发送了一个文件]';
    case undefined:
      return '';
  }
}
