/*
 * Connects the program to a Discord bot over the HTTP interface of the service. The transport
 * holds the token and makes the requests, while the channel checks the credentials, translates
 * messages into the common inbound form and counts what it sends. Unlike a DingTalk reply, a
 * message here needs just the id of its channel, not the question it answers.
 */
import { FAILURES, textOf } from '../../../shared/failures';
import type { ChannelConfig, ChannelTestResult } from '../../../shared/types/im-channels';
import { BaseChannel, credentialOf, type OnInbound, timeCheck } from '../base-channel';
import { serviceAddress } from '../service-address';
import { createServiceClient } from '../service-client';
import type { InboundMessage, OutboundMessage } from '../types';

/**
 * Nearly everything is optional, because the data comes from outside; `parseMessage` decides what
 * is indispensable.
 */
export interface DiscordMessage {
  id?: string;
  channel_id?: string;
  content?: string;
  author?: { id: string; username?: string };
  /** ISO 8601. */
  timestamp?: string;
  mention?: boolean;
}

export interface DiscordTransport {
  identifyBot(): Promise<{ success: boolean; message: string }>;
  connectGateway(onMessage: (message: DiscordMessage) => void): Promise<void>;
  disconnectGateway(): Promise<void>;
  createMessage(channelId: string, content: string): Promise<void>;
}

export function createDiscordTransport(config: ChannelConfig): DiscordTransport {
  const token = credentialOf(config, 'botToken');
  const ask = createServiceClient([token]);
  const api = `${serviceAddress('discord')}/api/v10`;
  // Shared by the check and by sending, so both act as the same bot. The word "Bot" before the
  // token is the scheme that Discord expects for bot accounts.
  const headers = { 'Content-Type': 'application/json', Authorization: `Bot ${token}` };
  return {
    async identifyBot() {
      const { status } = await ask(`${api}/users/@me`, { headers });
      // The status alone decides and the body is not read: 204 would count as success, while 401
      // gives the message "HTTP 401".
      const success = status >= 200 && status < 300;
      return { success, message: success ? 'ok' : `HTTP ${status}` };
    },
    // Messages of Discord are not received.
    connectGateway: async () => {},
    disconnectGateway: async () => {},
    async createMessage(channelId, content) {
      await ask(`${api}/channels/${channelId}/messages`, { method: 'POST', headers, body: { content } });
    },
  };
}

/**
 * Only checks its credentials. Receiving, parsing and answering never run, because the transport connects to nothing;
 * they are what a transport that does would use.
 */
export class DiscordChannel extends BaseChannel {
  readonly platform = 'discord';
  readonly inboundSupported = false;

  constructor(
    config: ChannelConfig,
    onMessage: OnInbound,
    private readonly transport: DiscordTransport,
  ) {
    super(config, onMessage);
  }

  async validateCredentials(): Promise<ChannelTestResult> {
    // Without a token no request is made, and the person is told that the setup is incomplete.
    if (!this.credential('botToken')) return { success: false, message: textOf(FAILURES.discordIncomplete) };
    // The second callback decides the wording of the result. It returns the message as it is and
    // leaves the latency out of it.
    return timeCheck(
      () => this.transport.identifyBot(),
      (_latencyMs, message) => message,
    );
  }

  protected override async listen(): Promise<void> {
    this.setState('connected');
    // Not awaited, so `listen` finishes without waiting for the gateway.
    void this.transport.connectGateway((delivered) => void this.receive(this.parseMessage(delivered)));
  }

  protected override stopListening(): Promise<void> {
    return this.transport.disconnectGateway();
  }

  parseMessage(delivered: DiscordMessage): InboundMessage | undefined {
    // A missing time becomes an empty string, which `Date.parse` turns into NaN. The message then
    // gets the current time, as it does when the time is unreadable.
    const { id, channel_id: chatId, content, author, timestamp = '', mention } = delivered;
    // Text, channel and id are indispensable. An empty text is still a string and passes, and a
    // missing author merely leaves the user id empty.
    if (typeof content !== 'string' || typeof chatId !== 'string' || typeof id !== 'string') return undefined;
    return {
      platform: this.platform,
      chatId,
      userId: author?.id ?? '',
      userName: author?.username,
      text: content,
      messageId: id,
      timestamp: Date.parse(timestamp) || Date.now(),
      isMention: mention === true,
      raw: delivered,
    };
  }

  async send({ chatId, text }: OutboundMessage): Promise<undefined> {
    await this.transport.createMessage(chatId, text);
    // Reached once the request has resolved, so a rejected one is not counted.
    this.countOutbound();
  }
}
