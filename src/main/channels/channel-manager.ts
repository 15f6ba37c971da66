import { isDeepStrictEqual } from 'node:util';

import { createKeyedQueue } from '../../shared/task-queue';
import type { ChannelConfig, ChannelPlatform, ChannelStatus } from '../../shared/types/im-channels';
import { log } from '../logging/logger';
import { AIBridge, AnswerPostponed, type AIResponder, type KeepAnswer } from './ai-bridge';
import type { BaseChannel, OnInbound } from './base-channel';
import { INTERRUPTED, isInterrupted } from './interrupted';
import { MessageRefused } from './message-refused';
import type { InboundMessage } from './types';
import { UnansweredMessages } from './unanswered-messages';

const logger = log.scope('channels');

export type ChannelFactory = (config: ChannelConfig, onMessage: OnInbound) => BaseChannel;
type StatusListener = (statuses: ChannelStatus[]) => void;

/** Keeps at most one running channel for each platform, and routes messages between the channels and the AI bridge. */
export class ChannelManager {
  private readonly channels = new Map<ChannelPlatform, BaseChannel>();
  /** Of the last start of each platform. */
  private readonly credentials = new Map<ChannelPlatform, ChannelConfig['credentials']>();
  private readonly listeners = new Set<StatusListener>();
  private readonly bridge: AIBridge;
  private readonly answering = new Set<Promise<boolean>>();
  private readonly unanswered = new UnansweredMessages();
  /** A queue for each platform: start, stop and restart never overlap. */
  private readonly inTurn = createKeyedQueue();

  constructor(
    private readonly factory: ChannelFactory,
    responderFactory: () => AIResponder,
    /** An answer could not be sent, and waits for `sendOwed`. */
    private readonly onPostponed: (platform: ChannelPlatform) => void = () => {},
  ) {
    const channelOf = (platform: ChannelPlatform) => this.channels.get(platform);
    this.bridge = new AIBridge({
      responderFactory,
      send: async (platform, message) => channelOf(platform)?.send(message),
      editMessage: async (platform, ...edit) => channelOf(platform)?.editMessage(...edit),
      react: async (platform, ...reaction) => channelOf(platform)?.react(...reaction),
      typing: async (platform, target) => channelOf(platform)?.typing?.(target),
      settle: (message, send) => this.settle(message, send),
      admits: (message) => this.admits(message),
    });
  }

  /** Replaces the platform's bot. Refused credentials are a state, not a rejection. */
  start(platform: ChannelPlatform, config: ChannelConfig): Promise<ChannelStatus> {
    this.channels.get(platform)?.cancelConnecting();
    return this.inTurn(platform, async () => {
      await this.channels.get(platform)?.disconnect();
      const channel = this.factory(config, (message) => {
        void this.settle(message, async (keepAnswer) => {
          // A crash before that would let the platform repeat it, and the model be paid twice.
          await this.unanswered.add(message);
          await this.bridge.handleInbound(message, keepAnswer);
        });
      });
      channel.onArrival = (message) => this.unanswered.add(message);
      if (!isDeepStrictEqual(this.credentials.get(platform), config.credentials)) {
        this.bridge.forgetDeliveries(platform);
      }
      this.credentials.set(platform, config.credentials);
      channel.onStatusChange(() => this.notify());
      this.channels.set(platform, channel);
      await channel.connect();
      return channel.getStatus();
    });
  }

  /** The status of a stopped bot stays in the list. */
  async stop(platform: ChannelPlatform): Promise<void> {
    this.channels.get(platform)?.cancelConnecting(); // the queue may be waiting for it
    await this.inTurn(platform, () => this.channels.get(platform)?.disconnect());
  }

  /** Connects the bot again, which keeps its counters. Other credentials than those of its last start are another bot. */
  async restart(platform: ChannelPlatform, config: ChannelConfig): Promise<void> {
    if (!isDeepStrictEqual(this.credentials.get(platform), config.credentials)) {
      await this.start(platform, config);
      return;
    }
    this.channels.get(platform)?.cancelConnecting();
    await this.inTurn(platform, async () => {
      await this.channels.get(platform)?.disconnect();
      await this.channels.get(platform)?.connect();
    });
  }

  async stopAll(): Promise<void> {
    await Promise.all([...this.channels.keys()].map((platform) => this.stop(platform)));
  }

  private admits(message: InboundMessage): boolean {
    return this.channels.get(message.platform)?.admits(message) ?? true;
  }

  /** Removes a message from the disk, unless its answer could not be sent yet; then it resolves with false. */
  private settle(
    message: InboundMessage,
    answer: (keepAnswer: KeepAnswer) => Promise<unknown>,
  ): Promise<boolean> {
    const { platform, chatId } = message;
    let hasAnswer = false;
    const keepAnswer: KeepAnswer = async (text) => {
      hasAnswer = true;
      await this.unanswered.keepAnswer(message, text);
    };
    const work = async () => {
      try {
        await answer(keepAnswer);
      } catch (error) {
        if (error instanceof AnswerPostponed) {
          await this.unanswered.forgetAnswer(message);
          return false;
        }
        logger.error(`[inbound] AI 回复链路失败 (${platform}/${chatId}):`, error);
        const mayArriveLater = !(error instanceof MessageRefused) && this.admits(message);
        if (hasAnswer && mayArriveLater) {
          this.unanswered.postpone(message);
          this.onPostponed(platform);
          return false;
        }
      }
      await this.unanswered.remove(message);
      return true;
    };
    const settled = work();
    this.answering.add(settled);
    void settled.finally(() => this.answering.delete(settled));
    return settled;
  }

  /**
   * Sends the answers that could not be sent, and those that a killed process has left: a message gets its answer if
   * nobody has worked on it yet, and else is told that the answer was interrupted. Resolves with false when the platform
   * still cannot be reached.
   */
  async sendOwed(platform: ChannelPlatform): Promise<boolean> {
    const { unanswered } = this;
    // The platform delivers them once more if the process was killed before it could confirm them.
    for (const message of unanswered.owedTo(platform)) this.bridge.isNew(message);
    for (let owed = unanswered.takeOwed(platform); owed; owed = unanswered.takeOwed(platform)) {
      const { message, answer } = owed;
      if (answer === undefined) {
        void this.settle(message, async (keepAnswer) => {
          await keepAnswer(INTERRUPTED); // a message that makes the program crash is not tried at every start
          await this.bridge.reply(message, keepAnswer);
        });
        continue;
      }
      const isSettled = await this.settle(message, async (keepAnswer) => {
        const isRead = await this.bridge.deliver(message, answer, keepAnswer);
        if (isRead && !isInterrupted(answer)) this.bridge.react(message, 'done');
      });
      if (!isSettled) return false;
    }
    return true;
  }

  /** Drops what the chats of a deleted bot are owed: the next bot of the platform is another one. */
  async forgetOwed(platform: ChannelPlatform): Promise<void> {
    await Promise.all(this.unanswered.owedTo(platform).map((message) => this.unanswered.remove(message)));
  }

  /** Resolves when every message that has arrived is answered. */
  async settled(): Promise<void> {
    while (this.answering.size > 0) await Promise.all(this.answering);
  }

  setOptions(platform: ChannelPlatform, options: ChannelConfig['options']): void {
    this.channels.get(platform)?.setOptions(options);
  }

  /** Whether the channel is in the state "error" and will not reconnect by itself. */
  hasGivenUp(platform: ChannelPlatform): boolean {
    const channel = this.channels.get(platform);
    return channel?.getState() === 'error' && !channel.isRecovering;
  }

  getStatus(platform: ChannelPlatform): ChannelStatus {
    return (
      this.channels.get(platform)?.getStatus() ?? {
        platform,
        state: 'disconnected',
        inboundCount: 0,
        outboundCount: 0,
        inboundSupported: false,
      }
    );
  }

  getAllStatus(): ChannelStatus[] {
    return [...this.channels.values()].map((channel) => channel.getStatus());
  }

  onStatusChange(listener: StatusListener): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  notify(): void {
    const statuses = this.getAllStatus();
    for (const listener of this.listeners) listener(statuses);
  }
}
