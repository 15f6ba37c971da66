import { isDeepStrictEqual } from 'node:util';

import { createKeyedQueue } from '../../shared/task-queue';
import type { ChannelConfig, ChannelPlatform, ChannelStatus } from '../../shared/types/im-channels';
import { log } from '../logging/logger';
import { AIBridge, type AIResponder, replyTo } from './ai-bridge';
import type { BaseChannel, OnInbound } from './base-channel';
import type { InboundMessage } from './types';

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
  private readonly answering = new Set<Promise<void>>();
  /** A queue for each platform: start, stop and restart never overlap. */
  private readonly inTurn = createKeyedQueue();

  constructor(
    private readonly factory: ChannelFactory,
    responderFactory: () => AIResponder,
    /** Called for every message; returns what is called when it is answered. */
    private readonly onArrival: (message: InboundMessage) => () => Promise<void> = () => async () => {},
  ) {
    const channelOf = (platform: ChannelPlatform) => this.channels.get(platform);
    this.bridge = new AIBridge({
      responderFactory,
      send: async (platform, message) => channelOf(platform)?.send(message),
      editMessage: async (platform, ...edit) => channelOf(platform)?.editMessage(...edit),
      react: async (platform, ...reaction) => channelOf(platform)?.react(...reaction),
      typing: async (platform, target) => channelOf(platform)?.typing?.(target),
      admits: (message) => channelOf(message.platform)?.admits(message) ?? true,
    });
  }

  /** Replaces the platform's bot. Refused credentials are a state, not a rejection. */
  start(platform: ChannelPlatform, config: ChannelConfig): Promise<ChannelStatus> {
    this.channels.get(platform)?.cancelConnecting();
    return this.inTurn(platform, async () => {
      await this.channels.get(platform)?.disconnect();
      const channel = this.factory(config, (message) => {
        const onAnswered = this.onArrival(message);
        const answer = this.bridge
          .handleInbound(message)
          .catch((error) => {
            logger.error(`[inbound] AI 回复链路失败 (${platform}/${message.chatId}):`, error);
          })
          .then(onAnswered);
        this.answering.add(answer);
        void answer.finally(() => this.answering.delete(answer));
      });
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

  /** Connects the same bot again, with the credentials of its last start. */
  async restart(platform: ChannelPlatform): Promise<void> {
    this.channels.get(platform)?.cancelConnecting();
    await this.inTurn(platform, async () => {
      await this.channels.get(platform)?.disconnect();
      await this.channels.get(platform)?.connect();
    });
  }

  async stopAll(): Promise<void> {
    await Promise.all([...this.channels.keys()].map((platform) => this.stop(platform)));
  }

  /** Replies without the agent, unless the sender has lost access. */
  async reply(message: InboundMessage, text: string): Promise<void> {
    const channel = this.channels.get(message.platform);
    if (channel?.admits(message)) await channel.send(replyTo(message, text));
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
