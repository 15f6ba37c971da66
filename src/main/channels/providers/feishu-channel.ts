/*
 * Receives Feishu messages through a transport and sends answers back as cards or plain text. An
 * event goes through `handleEvent`, which parses it, checks the access list and then the mention
 * rule before it calls `receive` of the base class. Outgoing Markdown is tried as a card first and
 * falls back to text when the platform refuses it. The connection state comes from `listen` and
 * later from `follow`; both ignore what arrives after the signal has aborted. A message's
 * "working" reaction is remembered until another reaction replaces it.
 */
import { FAILURES, textOf } from '../../../shared/failures';
import type { ChannelConfig, ChannelTestResult } from '../../../shared/types/im-channels';
import { messageOf } from '../../../shared/values';
import { isOnAccessList, refusalHint } from '../access-list';
import { BaseChannel, type OnInbound, timeCheck } from '../base-channel';
import { listButtons, markdownToFeishuCardContent, splitMarkdown } from '../message-format';
import { MessageRefused } from '../message-refused';
import type { InboundMessage, MessageTarget, OutboundMessage, Reaction } from '../types';
import type { FeishuEvent } from './feishu-event';
import type { ConnectionChange } from './feishu-long-connection';
import { readFeishuMessage } from './feishu-message';
import type { FeishuTransport } from './feishu-transport';

export type { FeishuEvent, FeishuTransport };

/** In UTF-16 code units. Feishu accepts 150 KB of JSON, and a character can take up four bytes of it. */
const TEXT_MAX = 30_000;

const REACTION_EMOJI_TYPE: Record<Reaction, string> = { working: 'EYES', done: 'DONE' };

export class FeishuChannel extends BaseChannel {
  readonly platform = 'feishu';
  readonly inboundSupported = true;

  /** Ids of the "working" reactions by message id. Promises, because an answer can be done before the id arrives. */
  private readonly reactionIds = new Map<string, Promise<string>>();
  /**
   * User ids that have had the refusal hint. It lives as long as this object, so a new channel
   * object hints again.
   */
  private readonly deniedHinted = new Set<string>();
  /**
   * One shared lookup of the bot's own id. It holds the promise, so messages that arrive together
   * cause a single request.
   */
  private ownOpenId?: Promise<string | undefined>;
  private isReconnecting = false;

  constructor(
    config: ChannelConfig,
    onMessage: OnInbound,
    private readonly transport: FeishuTransport,
  ) {
    super(config, onMessage);
  }

  async validateCredentials(): Promise<ChannelTestResult> {
    // An incomplete pair is reported without a request to the platform.
    if (!this.credential('appId') || !this.credential('appSecret')) {
      return { success: false, message: textOf(FAILURES.feishuIncomplete) };
    }
    return timeCheck(async () => {
      const { success, message } = await this.transport.getAccessToken();
      return { success, message: message || 'Feishu getAccessToken failed' };
    });
  }

  protected override async listen(signal: AbortSignal): Promise<void> {
    this.isReconnecting = false;
    try {
      await this.transport.startListening(
        async (event) => {
          // After an abort the event is dropped, but the callback still resolves, so the event
          // counts as acknowledged.
          if (!signal.aborted) await this.handleEvent(event);
        },
        (change) => !signal.aborted && this.follow(change),
      );
      // Opening takes time, and the channel may be stopped meanwhile; without this check a stopped
      // channel would show as connected.
      if (!signal.aborted) this.setState('connected');
    } catch (error) {
      if (!signal.aborted) this.setState('error', messageOf(error));
    }
  }

  protected override async stopListening(): Promise<void> {
    await this.transport.stopListening();
  }

  override get isRecovering(): boolean {
    return this.isReconnecting;
  }

  private follow(change: ConnectionChange): void {
    // Only "lost" means that the client is still trying. "closed" also sets the error state but
    // ends the recovery, because nothing will reconnect by itself.
    this.isReconnecting = change.is === 'lost';
    if (change.is === 'open') this.setState('connected');
    else this.setState('error', change.cause);
  }

  /** Resolves when the message is stored, and does not wait for its answer. */
  async handleEvent(event: FeishuEvent): Promise<void> {
    const message = this.parseEvent(event);
    if (!message?.text) return;
    // The access list comes before the mention rule, so a refused sender never causes a lookup of
    // the bot's id.
    if (!this.admits(message)) return this.hintRefusal(message);
    const needsMention = this.config.options?.triggerOnMentionOnly === true;
    if (needsMention && message.isGroup && !(await this.isMentioned(event))) return;
    await this.receive(message);
  }

  parseEvent(delivered: FeishuEvent): InboundMessage | undefined {
    const { message, sender } = delivered.event ?? {};
    if (!message) return undefined;
    const userId = sender?.sender_id?.open_id ?? '';
    const { message_type: type, content, create_time: createdAt } = message;
    // A missing sender gives an empty `userId`, which `hintRefusal` leaves without an answer.
    // `isMention` stays false even when the bot is mentioned; `handleEvent` asks `isMentioned`
    // instead, and only when the option needs it.
    return {
      platform: this.platform,
      chatId: message.chat_id,
      userId,
      userName: userId,
      text: readFeishuMessage(type, content),
      messageId: message.message_id,
      timestamp: createdAt ? Number(createdAt) : Date.now(),
      isMention: false,
      isGroup: message.chat_type === 'group',
      raw: delivered,
    };
  }

  override admits({ userId, chatId }: InboundMessage): boolean {
    return isOnAccessList(this.config.options, [userId, chatId]);
  }

  /** Sent once for each person. */
  private hintRefusal({ userId, chatId }: InboundMessage): void {
    if (!userId || this.deniedHinted.has(userId)) return;
    // Noted before sending, so a second message that arrives during the request gets no second
    // hint.
    this.deniedHinted.add(userId);
    // Goes past `send`, so the hint does not count as an outbound message. A failure is swallowed,
    // and the hint is not tried again.
    this.sendText({ chatId, text: refusalHint({ en: 'Feishu ID', zh: '飞书 ID' }, userId) }).catch(() => {});
  }

  private async isMentioned({ event }: FeishuEvent): Promise<boolean> {
    // A transport without `getBotOpenId` gives undefined here, and so does a failed request.
    // Neither throws into `handleEvent`.
    this.ownOpenId ??= this.transport.getBotOpenId?.().catch(() => undefined);
    const ownId = await this.ownOpenId;
    if (!ownId) this.ownOpenId = undefined; // asked again for the next message
    // Without the check of `ownId`, a mention that has no id would equal an unknown own id, and
    // the message would pass as a mention.
    return Boolean(ownId) && (event?.message?.mentions ?? []).some(({ id }) => id?.open_id === ownId);
  }

  async send({ inlineKeyboard, ...reply }: OutboundMessage): Promise<undefined> {
    // Feishu gets no buttons from here: their choices are added to the text as a list, after an
    // empty line.
    const text = [reply.text, listButtons(inlineKeyboard)].filter(Boolean).join('\n\n');
    const message = { ...reply, text };
    try {
      if (message.format === 'markdown' && message.text) await this.sendCard(message);
      else await this.sendText(message);
    } catch (error) {
      // A refused message is counted like a sent one. Other errors, such as a rate limit, leave
      // the count alone. Both are thrown on to the caller.
      if (error instanceof MessageRefused) this.countOutbound();
      throw error;
    }
    this.countOutbound();
  }

  private async sendCard(message: OutboundMessage): Promise<void> {
    const { chatId, text, replyToMessageId } = message;
    try {
      const card = markdownToFeishuCardContent(text);
      await this.transport.sendMessage('chat_id', chatId, 'interactive', card, replyToMessageId);
    } catch (error) {
      // Only a refusal leads to the text form. When the service is busy, the text would meet the
      // same trouble, so the error goes up.
      if (!(error instanceof MessageRefused)) throw error;
      await this.sendText(message); // a card may be too long or badly formed
    }
  }

  private async sendText({ chatId, text, replyToMessageId, onPartSent }: OutboundMessage): Promise<void> {
    // A text of exactly 30,000 code units stays whole; one more and it is split.
    const pieces = text.length > TEXT_MAX ? splitMarkdown(text, TEXT_MAX) : [text];
    for (const [index, piece] of pieces.entries()) {
      // Reports what is still to be sent before each further piece. With three pieces, the call
      // before the second gets pieces two and three joined. The first argument is undefined
      // because `sendMessage` gives no message id.
      if (index > 0) await onPartSent?.(undefined, pieces.slice(index).join('\n\n'));
      const content = JSON.stringify({ text: piece });
      await this.transport.sendMessage('chat_id', chatId, 'text', content, replyToMessageId);
    }
  }

  override async react({ messageId }: MessageTarget, reaction: Reaction): Promise<void> {
    // A function, so that the request starts only when it is called: at once for "working", but
    // after the old reaction is gone for "done".
    const adding = () => this.transport.addReaction(messageId, REACTION_EMOJI_TYPE[reaction]);
    if (reaction === 'working') {
      const added = adding();
      // Stored before the wait, so a "done" that comes early finds the promise and can wait for
      // the id. The stored copy turns a failure into an empty id, while `added` itself still
      // rejects for the caller.
      this.reactionIds.set(
        messageId,
        added.catch(() => ''),
      );
      await added;
      return;
    }
    // Undefined when no "working" reaction was set. That and an empty id both skip the deletion.
    const workingId = await this.reactionIds.get(messageId);
    this.reactionIds.delete(messageId);
    // A failed deletion must not keep the "done" reaction from being added.
    if (workingId) await this.transport.deleteReaction(messageId, workingId).catch(() => {});
    await adding();
  }
}
