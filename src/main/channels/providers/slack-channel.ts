/*
 * Checks the credentials of a Slack bot and posts messages through Slack's web API.
 * `createSlackTransport` makes the HTTP requests with the bot token, and `SlackChannel` adds the
 * checks, the state and the count. Its socket methods do nothing, so with this transport `listen`
 * sets the state and no event ever follows.
 */
import { FAILURES, textOf } from '../../../shared/failures';
import type { ChannelConfig, ChannelTestResult } from '../../../shared/types/im-channels';
import { textOr } from '../../../shared/values';
import { BaseChannel, credentialOf, type OnInbound, timeCheck } from '../base-channel';
import { serviceAddress } from '../service-address';
import { createServiceClient } from '../service-client';
import type { InboundMessage, OutboundMessage } from '../types';

/**
 * Every member is optional, as events differ; `parseEvent` decides which ones a message needs.
 */
export interface SlackEvent {
  channel?: string;
  text?: string;
  /** Seconds since the epoch with a fraction; also the id of the message. */
  ts?: string;
  user?: string;
}

export interface SlackTransport {
  authTest(): Promise<{ success: boolean; message: string }>;
  connectSocketMode(onEvent: (event: SlackEvent) => void): Promise<void>;
  disconnectSocketMode(): Promise<void>;
  postMessage(channel: string, text: string): Promise<void>;
}

export function createSlackTransport(config: ChannelConfig): SlackTransport {
  const token = credentialOf(config, 'botToken');
  const ask = createServiceClient([token]);
  const api = `${serviceAddress('slack')}/api`;
  const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` };
  return {
    async authTest() {
      const { json } = await ask(`${api}/auth.test`, { method: 'POST', headers });
      // Slack tells success by `ok` in the answer's JSON, so only a real `true` counts. Otherwise
      // its error code is shown, or a general text when there is none.
      return json.ok === true
        ? { success: true, message: 'ok' }
        : { success: false, message: textOr(json.error, '') || textOf(FAILURES.slackRefused) };
    },
    // Messages of Slack are not received.
    connectSocketMode: async () => {},
    disconnectSocketMode: async () => {},
    async postMessage(channel, text) {
      await ask(`${api}/chat.postMessage`, { method: 'POST', headers, body: { channel, text } });
    },
  };
}

/**
 * Only checks its credentials. Receiving, parsing and answering never run, because the transport connects to nothing;
 * they are what a transport that does would use.
 */
export class SlackChannel extends BaseChannel {
  readonly platform = 'slack';
  readonly inboundSupported = false;

  constructor(
    config: ChannelConfig,
    onMessage: OnInbound,
    private readonly transport: SlackTransport,
  ) {
    super(config, onMessage);
  }

  async validateCredentials(): Promise<ChannelTestResult> {
    // The prefixes are checked before any request, the bot token first; if both are wrong, only
    // the bot token is reported.
    if (!this.credential('botToken').startsWith('xoxb-')) {
      return { success: false, message: textOf(FAILURES.slackIncomplete) };
    }
    // This prefix is the only check of the app token, because `authTest` sends just the bot token.
    if (!this.credential('appToken').startsWith('xapp-')) {
      return { success: false, message: textOf(FAILURES.slackAppTokenMissing) };
    }
    return timeCheck(() => this.transport.authTest());
  }

  protected override async listen(): Promise<void> {
    // Set before connecting, and without any request, so it says nothing about whether the
    // credentials work.
    this.setState('connected');
    await this.transport.connectSocketMode((event) => void this.receive(this.parseEvent(event)));
  }

  protected override stopListening(): Promise<void> {
    return this.transport.disconnectSocketMode();
  }

  parseEvent(event: SlackEvent): InboundMessage | undefined {
    const { channel, text, ts, user } = event;
    // An empty text still passes, but an event without text, channel or `ts` gives undefined.
    if (typeof text !== 'string' || !channel || !ts) return undefined;
    // `ts` serves twice: unchanged as the message id, and as a time in milliseconds, so
    // "1700000000.5" becomes 1700000000500.
    return {
      platform: this.platform,
      chatId: channel,
      userId: user ?? '',
      userName: user,
      text,
      messageId: ts,
      timestamp: Number(ts) * 1000,
      isMention: false,
      raw: event,
    };
  }

  async send({ chatId, text }: OutboundMessage): Promise<undefined> {
    // Counted after the request, so a post that throws is not counted. Only the chat and the text
    // are passed on; buttons and the answered message are left out.
    await this.transport.postMessage(chatId, text);
    this.countOutbound();
  }
}
