/*
 * Connects the program to a DingTalk bot. The transport talks to the service over HTTP, and the
 * channel turns its messages into the common inbound form and sends replies through it. A token is
 * requested to check the credentials, whereas a reply is posted to the webhook of the question
 * without one. That address travels in the `raw` field of the inbound message, so a reply has to
 * be given the message it answers.
 */
import { FAILURES, textOf } from '../../../shared/failures';
import type { ChannelConfig, ChannelTestResult } from '../../../shared/types/im-channels';
import { isRecord } from '../../../shared/values';
import { BaseChannel, credentialOf, type OnInbound, timeCheck } from '../base-channel';
import { serviceAddress } from '../service-address';
import { checkToken, createServiceClient, createTokenCache } from '../service-client';
import type { InboundMessage, OutboundMessage } from '../types';

export interface DingtalkMessage {
  msgId: string;
  conversationId: string;
  senderId: string;
  senderNick: string;
  text: string;
  /** Replies to this message are posted there. */
  sessionWebhook: string;
  /** Milliseconds since the epoch. */
  timestamp: number;
}

/**
 * What the channel needs from the service. It is handed to the constructor, so the channel itself
 * makes no requests.
 */
export interface DingtalkTransport {
  getAccessToken(): Promise<{ success: boolean; message: string }>;
  startStream(onMessage: (message: DingtalkMessage) => void): Promise<void>;
  stopStream(): Promise<void>;
  reply(sessionWebhook: string, text: string): Promise<void>;
}

export function createDingtalkTransport(config: ChannelConfig): DingtalkTransport {
  const appKey = credentialOf(config, 'appKey');
  const appSecret = credentialOf(config, 'appSecret');
  const ask = createServiceClient([appSecret]);
  // The callback runs when the cache needs a token. It returns the lifetime in seconds along with
  // the token, and `problem` as the description of a failure.
  const getToken = createTokenCache(async () => {
    const address = `${serviceAddress('dingtalk')}/v1.0/oauth2/accessToken`;
    const { json } = await ask(address, { method: 'POST', body: { appKey, appSecret } });
    const problem = 'failed to get dingtalk accessToken';
    return { token: json.accessToken, lifetimeS: json.expireIn, problem };
  });
  return {
    getAccessToken: () => checkToken(getToken, textOf(FAILURES.dingtalkRefused)),
    // Messages of DingTalk are not received.
    startStream: async () => {},
    stopStream: async () => {},
    async reply(sessionWebhook, text) {
      // The request carries neither token nor app key: the webhook address alone decides which
      // conversation gets the text.
      await ask(sessionWebhook, { method: 'POST', body: { msgtype: 'text', text: { content: text } } });
    },
  };
}

/**
 * Only checks its credentials. Receiving, parsing and answering never run, because the transport connects to nothing;
 * they are what a transport that does would use.
 */
export class DingtalkChannel extends BaseChannel {
  readonly platform = 'dingtalk';
  readonly inboundSupported = false;

  constructor(
    config: ChannelConfig,
    onMessage: OnInbound,
    private readonly transport: DingtalkTransport,
  ) {
    super(config, onMessage);
  }

  async validateCredentials(): Promise<ChannelTestResult> {
    // Both values are checked first, so an incomplete setup is reported as such and causes no
    // request.
    if (!this.credential('appKey') || !this.credential('appSecret')) {
      return { success: false, message: textOf(FAILURES.dingtalkIncomplete) };
    }
    return timeCheck(() => this.transport.getAccessToken());
  }

  protected override async listen(): Promise<void> {
    this.setState('connected');
    // The stream expects a callback without a result, hence the `void`: nobody waits for
    // `receive`.
    await this.transport.startStream((message) => void this.receive(this.parseMessage(message)));
  }

  protected override stopListening(): Promise<void> {
    return this.transport.stopStream();
  }

  /**
   * Fields are only renamed. The time is in milliseconds already, and as the message says nothing
   * about mentions, `isMention` is false.
   */
  parseMessage(message: DingtalkMessage): InboundMessage {
    const { conversationId, senderId, senderNick, text, msgId, timestamp } = message;
    return {
      platform: this.platform,
      chatId: conversationId,
      userId: senderId,
      userName: senderNick,
      text,
      messageId: msgId,
      timestamp,
      isMention: false,
      raw: message,
    };
  }

  async send({ text, inbound }: OutboundMessage): Promise<undefined> {
    // `raw` has no known shape here, so it is narrowed step by step. A missing message, another
    // kind of value or an empty address all end in the error below.
    const webhook = isRecord(inbound?.raw) ? inbound.raw.sessionWebhook : undefined;
    if (typeof webhook !== 'string' || !webhook) {
      throw new Error('Dingtalk send requires sessionWebhook (missing from inbound message raw)');
    }
    await this.transport.reply(webhook, text);
    // Counted after the reply was posted; when posting rejects, the number stays as it was.
    this.countOutbound();
  }
}
