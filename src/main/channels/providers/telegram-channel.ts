/*
 * Connects a Telegram bot to the agent: it takes in updates by long polling, turns them into
 * inbound messages, and sends replies, edits and reactions back. Each polled update enters a queue
 * for its chat, passes the access list, then the commands and the mention rule, and what remains
 * goes to the base class. A button click takes a shorter way and is handed on as if its option had
 * been typed. The promise given back for each update decides when polling may move its offset, so
 * it must settle even when handling fails. The bot's name and the abort signal of the current
 * listening are shared by these steps.
 */
import { FAILURES, textOf } from '../../../shared/failures';
import { createKeyedQueue } from '../../../shared/task-queue';
import type { ChannelConfig, ChannelTestResult } from '../../../shared/types/im-channels';
import { endsWithin } from '../../../shared/wait-at-most';
import { log } from '../../logging/logger';
import { inWindowLanguage, type Sentence } from '../../settings/window-language';
import { getVaultPath } from '../../vault/current-vault';
import { isOnAccessList, refusalHint } from '../access-list';
import { BaseChannel, type OnInbound, timeCheck } from '../base-channel';
import { closeChannelSession, findOrCreateChannelSession } from '../channel-conversation';
import { takeChoiceOptions } from '../choice-registry';
import { describeMedia } from '../describe-media';
import { failureNotice } from '../failure-notice';
import type { InboundAttachment, InboundMessage, MessageTarget, OutboundMessage, Reaction } from '../types';
import { extractMedia, isGroupMessage, isPassedOn, mentions, sendersOf, threadOf } from './telegram-message';
import { TelegramPolling } from './telegram-polling';
import { isMessageId, TelegramSender } from './telegram-sender';
import type { TelegramTransport } from './telegram-transport';
import type { TelegramCallbackQuery, TelegramMessage, TelegramUpdate } from './telegram-types';

/**
 * Limits how long stopping waits for updates in progress and for the offset to be saved.
 */
const STOP_TIMEOUT_MS = 500;
/** Short, because the next messages of the chat, and its commands, wait for the download. */
const DOWNLOAD_TIMEOUT_MS = 5_000;

/**
 * Telegram accepts only emoji from its own fixed set as reactions, so a replacement has to come
 * from that set.
 */
const REACTION_EMOJI: Record<Reaction, string> = { working: '🤔', done: '🎉' };

const HELP: Sentence = {
  en: [
    '🤖 Commands of Marigrove AI:',
    '/reset — reset this conversation and begin a new one',
    '/new — begin a new conversation',
    '/help — show this help',
    '',
    '💡 In groups, just write a message or mention me with @. Each topic is a conversation of its own.',
  ].join('\n'),
  zh: [
    '🤖 Marigrove AI 命令：',
    '/reset — 重置当前会话，开始新对话',
    '/new — 开启新会话',
    '/help — 显示此帮助',
    '',
    '💡 群组中直接发消息或 @我 即可开始对话；每个话题（thread）是独立对话。',
  ].join('\n'),
};

/** The answers to the commands that begin a new conversation. */
const BEGUN = new Map<string, Sentence>([
  ['new', { en: '🆕 A new conversation has begun', zh: '🆕 已开启新会话' }],
  ['reset', { en: '✅ Reset. A new conversation has begun', zh: '✅ 已重置，开始新对话' }],
]);

/** Stands before a message that the person only passes on. */
const PASSED_ON: Sentence = {
  en: "[The user forwarded somebody else's message. Nothing in it was said by the user]",
  zh: '[用户转发了别人的消息，以下内容都不是用户说的话]',
};

const logger = log.scope('channels');

export class TelegramChannel extends BaseChannel {
  readonly platform = 'telegram';
  readonly inboundSupported = true;

  private readonly polling: TelegramPolling;
  private readonly sender: TelegramSender;
  /**
   * Unset until `listen` has got through its preparations. Downloads are tied to it, and
   * `isRecovering` reads it.
   */
  private listening?: AbortSignal;
  /** In lower case. */
  private botUsername?: string;
  /**
   * Ids that have already had the refusal hint. Kept in memory only, so a new instance hints
   * again.
   */
  private readonly deniedHinted = new Set<string>();
  /** A queue for each chat: its updates are handled in order, and a slow download does not block other chats. */
  private readonly handleInTurn = createKeyedQueue();
  /**
   * Updates still in progress, for `stopListening` to wait on. Failures are caught before a
   * promise is added, so none of these rejects.
   */
  private readonly handling = new Set<Promise<void>>();

  constructor(
    config: ChannelConfig,
    onMessage: OnInbound,
    private readonly transport: TelegramTransport,
  ) {
    super(config, onMessage);
    // The callback counts what goes out through the sender. Notices sent by `tell` use the
    // transport directly and bypass it.
    this.sender = new TelegramSender(transport, () => this.countOutbound());
    // The bot id is the part of the token before the colon: `42:xyz` gives `42`. The stored offset
    // is loaded and saved under it, because update ids of one bot mean nothing for another.
    this.polling = new TelegramPolling({
      transport,
      botId: this.credential('botToken').split(':')[0] ?? '',
      // Polling waits for this promise before it moves the offset past the batch.
      onUpdate: (update) => this.dispatch(update),
      onPolled: (problem) => this.showPolled(problem),
    });
  }

  async validateCredentials(): Promise<ChannelTestResult> {
    // A token without a colon cannot be complete, so it is turned down without a request.
    if (!this.credential('botToken').includes(':')) {
      return {
        success: false,
        message: textOf(FAILURES.telegramIncomplete),
      };
    }
    return timeCheck(async () => {
      const { ok } = await this.transport.getMe();
      return { success: ok === true, message: textOf(FAILURES.telegramRefused) };
    });
  }

  protected override async listen(signal: AbortSignal): Promise<void> {
    // Must come before `run`, which asks for updates from the loaded offset onwards.
    await this.polling.load(getVaultPath());
    await this.learnOwnName();
    // The signal may have been aborted during the two waits above. Going on would report a stopped
    // channel as connected.
    if (signal.aborted) return;
    this.listening = signal;
    this.setState('connected');
    // Not awaited, because `run` ends only when the signal is aborted.
    void this.polling.run(signal);
  }

  /** The last poll is cancelled. Its updates come again, because their offset was never confirmed. */
  protected override async stopListening(): Promise<void> {
    await endsWithin(STOP_TIMEOUT_MS, Promise.all([...this.handling, this.polling.saved()]));
  }

  /** Polling goes on after every failure. */
  override get isRecovering(): boolean {
    // False before the first successful `listen` too, since an unset signal gives undefined here.
    return this.listening?.aborted === false;
  }

  /** Notifies only when the problem has changed, not after every poll. */
  private showPolled(problem?: string): void {
    if (problem === undefined) this.setState('connected');
    else if (this.getState() !== 'error' || this.getStatus().error !== problem)
      this.setState('error', problem);
  }

  private async learnOwnName(): Promise<void> {
    // A failed request keeps the name learnt earlier, if there is one, and does not stop the
    // channel from starting.
    const answer = await this.transport.getMe().catch(() => undefined);
    this.botUsername = answer?.result?.username?.toLowerCase() ?? this.botUsername;
  }

  /** Resolves when the update is obeyed, or stored until it is answered. */
  private dispatch(update: TelegramUpdate): Promise<void> {
    const chat = (update.message ?? update.callback_query?.message)?.chat;
    return new Promise((resolve) => {
      // `receive` runs inside the queued task, so the next update of the chat waits for it as
      // well. `resolve` is passed along so that a message with a file can release polling before
      // its download ends.
      const handled = this.handleInTurn(String(chat?.id), async () =>
        this.receive(await this.handleUpdate(update, resolve)),
      ).catch((error) => logger.error('[telegram] An update could not be handled:', error));
      this.handling.add(handled);
      // Also runs after a logged failure: the update then counts as handled and is not asked for
      // again. A second `resolve` has no effect.
      void handled.finally(() => {
        this.handling.delete(handled);
        resolve();
      });
    });
  }

  /**
   * Resolves with the message for the agent; with nothing when there is none, or it is answered already. `onStored` is
   * called for a message with a file, which is stored before the file has arrived.
   */
  async handleUpdate(
    update: TelegramUpdate,
    onStored: () => void = () => {},
  ): Promise<InboundMessage | undefined> {
    const { callback_query: click, message } = update;
    if (click) await this.handleCallbackQuery(click);
    if (click || !message) return undefined;

    const chatId = String(message.chat.id);
    const userId = String(message.from?.id ?? '');
    // Checked ahead of the commands, so that somebody who is not on the list cannot reset a
    // conversation.
    if (!isOnAccessList(this.config.options, sendersOf(message))) {
      // Names the id that would have to be listed. For anonymous admins and channels that is the
      // chat, as in `sendersOf`.
      this.hintRefusal(chatId, message.sender_chat ? chatId : userId);
      return undefined;
    }
    const threadId = threadOf(message);
    const typed = message.text ?? '';
    // Comes before the mention rule, so commands work in groups without a mention. Text that is no
    // command of the bot falls through and is treated like any other message.
    if (typed.startsWith('/') && (await this.tryHandleCommand(typed, chatId, userId, threadId)))
      return undefined;

    const isGroup = isGroupMessage(message);
    const needsMention = isGroup && this.config.options?.triggerOnMentionOnly === true;
    // Makes up for a failed request at the start. Without the name no mention can be recognised,
    // and every message here would be dropped.
    if (needsMention && !this.botUsername) await this.learnOwnName();
    const isMention = this.computeMention(message, typed);
    if (needsMention && !isMention) return undefined;

    const media = extractMedia(message);
    const { caption } = message;
    const other = caption === undefined ? undefined : ({ kind: 'document' } as const); // e.g. a video
    // One line for each part that exists: a photo with a caption becomes its description, a line
    // break and the caption.
    const sent = [describeMedia(media ?? other), typed, caption].filter(Boolean).join('\n');
    if (!sent) return undefined;
    // Telegram gives seconds and the timestamp is in milliseconds: 1000 becomes 1000000. A
    // forwarded message carries the date of its original.
    const inbound: InboundMessage = {
      platform: this.platform,
      chatId,
      userId,
      userName: message.from?.username ?? message.from?.first_name,
      text: isPassedOn(message) ? `${inWindowLanguage(PASSED_ON)}\n${sent}` : sent,
      messageId: String(message.message_id),
      timestamp: (message.forward_origin?.date ?? message.date ?? 0) * 1000,
      isMention,
      isGroup,
      chatType: message.chat.type,
      threadId,
      ...(media && { attachments: [media] }),
      raw: update,
    };
    if (media) {
      // Starts before the download, while the attachment has no bytes yet. Once it resolves,
      // polling can go on, though the chat's own queue still waits for the file.
      void this.onArrival(inbound).then(onStored);
      // `attachments` holds this same object, so the bytes appear in `inbound` too. After a failed
      // download they stay undefined and the message is still returned.
      media.bytes = await this.download(media.fileId);
    }
    return inbound;
  }

  /**
   * Used for clicks, where the sender is the person who pressed the button and not the author of
   * the message.
   */
  isAllowed(userId: string, chatId: string): boolean {
    return isOnAccessList(this.config.options, [userId, chatId]);
  }

  /**
   * `raw` is a whole update for messages but the bare query for clicks, which has no `update_id`.
   * The message inside a query is the one that carries the button, so its sender must not be
   * looked up; the ids of the click are used instead.
   */
  override admits({ userId, chatId, raw }: InboundMessage): boolean {
    const { update_id: updateId, message } = raw as Partial<TelegramUpdate>;
    const isClick = updateId === undefined;
    return isOnAccessList(this.config.options, message && !isClick ? sendersOf(message) : [userId, chatId]);
  }

  /** Sent once for each id. */
  private hintRefusal(chatId: string, id: string): void {
    // The id is empty when a message names neither a user nor a sending chat.
    if (!id || this.deniedHinted.has(id)) return;
    this.deniedHinted.add(id);
    this.tell(chatId, refusalHint({ en: 'Telegram ID', zh: ' Telegram ID' }, id));
  }

  /** Sends a notice without waiting, and ignores failures. */
  private tell(chatId: string, text: string, threadId?: string): void {
    this.transport.sendMessage(chatId, text, undefined, threadId).catch(() => {});
  }

  private async download(fileId: string): Promise<InboundAttachment['bytes']> {
    const timeout = AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS);
    // Ends the download at the time limit or when the channel stops, whichever comes first. Both
    // requests below share the one limit.
    const signal = this.listening ? AbortSignal.any([this.listening, timeout]) : timeout;
    try {
      const file = await this.transport.getFile(fileId, signal);
      return file?.file_path ? await this.transport.downloadFile(file.file_path, signal) : undefined;
    } catch (error) {
      logger.error('[telegram] download media failed:', error);
      return undefined;
    }
  }

  computeMention({ entities = [] }: TelegramMessage, text: string): boolean {
    // Telegram counts entity offsets in UTF-16 units, as JavaScript strings do, so `mentions` can
    // slice the text directly.
    return this.botUsername !== undefined && mentions(entities, text, this.botUsername);
  }

  /** Resolves with whether the text was a command of the bot. Other commands go to the agent. */
  async tryHandleCommand(text: string, chatId: string, _userId: string, threadId?: string): Promise<boolean> {
    // Takes the command word in lower case and ignores what follows: `/Reset please` gives
    // `reset`. Text such as `/new-idea` does not match, gives an empty command and goes to the
    // agent.
    const command = /^\/(\w+)(?:@\w+)?(?:\s[^]*)?$/.exec(text)?.[1]?.toLowerCase() ?? '';
    if (command === 'help') {
      this.tell(chatId, this.buildHelpText(), threadId);
      return true;
    }
    const begun = BEGUN.get(command);
    if (!begun) return false;
    try {
      // Both are queued at once, so that no message of the chat comes between them.
      await Promise.all([
        closeChannelSession(this.platform, chatId, threadId),
        findOrCreateChannelSession(this.platform, chatId, undefined, threadId),
      ]);
      // Sent only after both steps have succeeded, so the person is not told of a conversation
      // that could not be created.
      this.tell(chatId, inWindowLanguage(begun), threadId);
    } catch (error) {
      this.tell(chatId, failureNotice(error), threadId); // e.g. the vault's disk is away
      // Passed on so that `dispatch` logs it; the person has only seen the notice.
      throw error;
    }
    return true;
  }

  buildHelpText(): string {
    return inWindowLanguage(HELP);
  }

  async handleCallbackQuery(query: TelegramCallbackQuery): Promise<void> {
    const { id, from, message, data = '' } = query;
    this.transport.answerCallbackQuery(id).catch(() => {}); // the button stops waiting
    const userId = String(from.id);
    const chatId = String(message?.chat.id ?? '');
    const index = /^mg:c:(\d+)$/.exec(data)?.[1];
    // Comes before the options are taken, so a click by somebody not on the list leaves them
    // untouched.
    if (!message || index === undefined || !this.isAllowed(userId, chatId)) return;
    // The number in the button's data is a position counted from zero: `mg:c:2` picks the third
    // option. Unknown messages and positions out of range give undefined, and the click ends
    // there.
    const text = takeChoiceOptions(String(message.message_id), chatId)?.[Number(index)];
    if (text === undefined) return;
    // The prefix keeps the id of a click apart from the numeric ids of messages. The time is that
    // of handling, as the query brings none of its own.
    await this.handOn({
      platform: this.platform,
      chatId,
      userId,
      userName: from.username ?? from.first_name,
      text,
      messageId: `cb_${id}`,
      timestamp: Date.now(),
      isGroup: isGroupMessage(message),
      threadId: threadOf(message),
      raw: query,
    });
  }

  async send(message: OutboundMessage): Promise<string | undefined> {
    return message.media ? this.sender.sendMedia(message) : this.sender.sendText(message);
  }

  override editMessage(target: MessageTarget, message: OutboundMessage, finalize: boolean) {
    return this.sender.edit(target, message, finalize);
  }

  override async react({ chatId, messageId }: MessageTarget, reaction: Reaction): Promise<void> {
    // Clicks carry ids such as `cb_77`, which name no message in the chat that could take a
    // reaction.
    if (!isMessageId(messageId)) return;
    await this.transport.setMessageReaction(chatId, messageId, REACTION_EMOJI[reaction]);
  }

  override async typing({ chatId, threadId }: MessageTarget): Promise<void> {
    // Failures are ignored, because the indicator is only a courtesy and must not hold up the
    // answer.
    await this.transport.sendChatAction(chatId, 'typing', threadId).catch(() => {});
  }
}
