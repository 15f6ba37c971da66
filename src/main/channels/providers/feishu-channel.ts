import type { ChannelConfig, ChannelTestResult } from '../../../shared/types/im-channels';
import { messageOf, parseRecord, textOr } from '../../../shared/values';
import { isOnAccessList, refusalHint } from '../access-list';
import { BaseChannel, type OnInbound, timeCheck } from '../base-channel';
import { markdownToFeishuCardContent, splitMarkdown } from '../message-format';
import type { InboundMessage, MessageTarget, OutboundMessage, Reaction } from '../types';
import type { FeishuEvent } from './feishu-event';
import type { ConnectionChange } from './feishu-long-connection';
import { FeishuRefusal, type FeishuTransport } from './feishu-transport';

export type { FeishuEvent, FeishuTransport };

/** In UTF-16 code units. Feishu accepts 150 KB of JSON, and a character can take up four bytes of it. */
const TEXT_MAX = 30_000;

const REACTION_EMOJI_TYPE: Record<Reaction, string> = { working: 'EYES', done: 'DONE' };

export class FeishuChannel extends BaseChannel {
  readonly platform = 'feishu';
  readonly inboundSupported = true;

  /** Ids of the "working" reactions by message id. Promises, because an answer can be done before the id arrives. */
  private readonly reactionIds = new Map<string, Promise<string>>();
  private readonly deniedHinted = new Set<string>();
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
    if (!this.credential('appId') || !this.credential('appSecret')) {
      return { success: false, message: 'Feishu appId or appSecret missing' };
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
        (event) => !signal.aborted && this.handleEvent(event),
        (change) => !signal.aborted && this.follow(change),
      );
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
    this.isReconnecting = change.is === 'lost';
    if (change.is === 'open') this.setState('connected');
    else this.setState('error', change.cause);
  }

  /** Returns at once: Feishu sends an event again that is not acknowledged within 3 seconds. */
  handleEvent(event: FeishuEvent): void {
    const message = this.parseEvent(event);
    if (!message) return;
    if (!this.admits(message)) {
      this.hintRefusal(message);
    } else if (this.config.options?.triggerOnMentionOnly && event.event?.message?.chat_type === 'group') {
      void this.isMentioned(event).then((isMentioned) => isMentioned && this.receive(message));
    } else {
      this.receive(message);
    }
  }

  parseEvent(delivered: FeishuEvent): InboundMessage | undefined {
    const { message, sender } = delivered.event ?? {};
    if (!message) return undefined;
    const userId = sender?.sender_id?.open_id ?? '';
    const { content = '{}', create_time: createdAt } = message;
    const typed = parseRecord(content);
    return {
      platform: this.platform,
      chatId: message.chat_id,
      userId,
      userName: userId,
      text: typed ? textOr(typed.text, '') : content,
      messageId: message.message_id,
      timestamp: createdAt ? Number(createdAt) : Date.now(),
      isMention: false,
      raw: delivered,
    };
  }

  override admits({ userId, chatId }: InboundMessage): boolean {
    return isOnAccessList(this.config.options, [userId, chatId]);
  }

  /** Sent once for each person. */
  private hintRefusal({ userId, chatId }: InboundMessage): void {
    if (!userId || this.deniedHinted.has(userId)) return;
    this.deniedHinted.add(userId);
    this.sendText(chatId, refusalHint('飞书 ID', userId)).catch(() => {});
  }

  private async isMentioned({ event }: FeishuEvent): Promise<boolean> {
    this.ownOpenId ??= this.transport.getBotOpenId?.().catch(() => undefined);
    const ownId = await this.ownOpenId;
    if (!ownId) this.ownOpenId = undefined; // asked again for the next message
    return Boolean(ownId) && (event?.message?.mentions ?? []).some(({ id }) => id?.open_id === ownId);
  }

  async send({ chatId, text, format }: OutboundMessage): Promise<undefined> {
    try {
      if (format === 'markdown' && text) await this.sendCard(chatId, text);
      else await this.sendText(chatId, text);
    } catch (error) {
      if (error instanceof FeishuRefusal) this.countOutbound();
      throw error;
    }
    this.countOutbound();
  }

  private async sendCard(chatId: string, markdown: string): Promise<void> {
    try {
      const card = markdownToFeishuCardContent(markdown);
      await this.transport.sendMessage('chat_id', chatId, 'interactive', card);
    } catch (error) {
      if (!(error instanceof FeishuRefusal)) throw error;
      await this.sendText(chatId, markdown); // a card may be too long or badly formed
    }
  }

  private async sendText(chatId: string, text: string): Promise<void> {
    for (const piece of text.length > TEXT_MAX ? splitMarkdown(text, TEXT_MAX) : [text]) {
      await this.transport.sendMessage('chat_id', chatId, 'text', JSON.stringify({ text: piece }));
    }
  }

  override async react({ messageId }: MessageTarget, reaction: Reaction): Promise<void> {
    const adding = () => this.transport.addReaction(messageId, REACTION_EMOJI_TYPE[reaction]);
    if (reaction === 'working') {
      const added = adding();
      this.reactionIds.set(
        messageId,
        added.catch(() => ''),
      );
      await added;
      return;
    }
    const workingId = await this.reactionIds.get(messageId);
    this.reactionIds.delete(messageId);
    if (workingId) await this.transport.deleteReaction(messageId, workingId).catch(() => {});
    await adding();
  }
}
