/*
 * Connects the app to WeCom for checking credentials and sending text. The transport fetches an
 * access token, caches it and puts it into the address of each message, while the channel maps
 * between the app's message types and WeCom's. Checks and sends share the cached token. The
 * callback path, from handleCallback through parseMessage to the inherited receive, is wired up,
 * but this transport never calls it.
 */
import { FAILURES, textOf } from '../../../shared/failures';
import type { ChannelConfig, ChannelTestResult } from '../../../shared/types/im-channels';
import { textOr } from '../../../shared/values';
import { BaseChannel, credentialOf, type OnInbound, timeCheck } from '../base-channel';
import { serviceAddress } from '../service-address';
import { checkToken, createServiceClient, createTokenCache } from '../service-client';
import type { InboundMessage, OutboundMessage } from '../types';

export interface WecomCallbackMessage {
  /** Absent for a message from one person alone. */
  ChatId?: string;
  FromUserName: string;
  Content: string;
  MsgId: string;
  /** Seconds since the epoch. */
  CreateTime: number;
  MsgType?: string;
}

export interface WecomTransport {
  getAccessToken(): Promise<{ success: boolean; message: string }>;
  startCallbackPolling(onMessage: (message: WecomCallbackMessage) => void): Promise<void>;
  stopCallbackPolling(): Promise<void>;
  decryptMessage(encrypted: string): string;
  /**
   * The channel passes its chat id as touser.
   */
  sendMessage(touser: string, agentId: string, content: string): Promise<void>;
}

export function createWecomTransport(config: ChannelConfig): WecomTransport {
  const corpId = credentialOf(config, 'corpId');
  const secret = credentialOf(config, 'secret');
  const api = `${serviceAddress('wecom')}/cgi-bin`;
  // A token is renewed 300 s before it lapses: with a lifetime of 7200 s it is reused for 6900 s.
  // One cache serves the whole transport, so a credential check within that time makes no new
  // request.
  const getToken = createTokenCache(async () => {
    const query = `corpid=${encodeURIComponent(corpId)}&corpsecret=${encodeURIComponent(secret)}`;
    const { json } = await createServiceClient([secret])(`${api}/gettoken?${query}`);
    // Becomes the error's text only if the answer has no usable token; an empty or missing errmsg
    // gives way to the fixed text.
    const problem = textOr(json.errmsg, '') || 'failed to get wecom access_token';
    return { token: json.access_token, lifetimeS: json.expires_in, problem };
  });
  return {
    // Reports a fixed text for every failure, whether the credentials were refused or the network
    // failed.
    getAccessToken: () => checkToken(getToken, textOf(FAILURES.wecomRefused)),
    // Messages of WeCom are not received.
    startCallbackPolling: async () => {},
    stopCallbackPolling: async () => {},
    decryptMessage: (encrypted) => encrypted,
    async sendMessage(touser, agentid, content) {
      const token = await getToken();
      const address = `${api}/message/send?access_token=${encodeURIComponent(token)}`;
      // The token is part of the address, so it is listed next to the secret as text to remove
      // from errors.
      await createServiceClient([secret, token])(address, {
        method: 'POST',
        body: { touser, agentid, msgtype: 'text', text: { content } },
      });
    },
  };
}

/**
 * Only checks its credentials. Receiving, parsing and answering never run, because the transport connects to nothing;
 * they are what a transport that does would use.
 */
export class WecomChannel extends BaseChannel {
  readonly platform = 'wecom';
  readonly inboundSupported = false;

  constructor(
    config: ChannelConfig,
    onMessage: OnInbound,
    private readonly transport: WecomTransport,
  ) {
    super(config, onMessage);
  }

  async validateCredentials(): Promise<ChannelTestResult> {
    // An empty credential counts as missing, and no request is made then. The token request uses
    // corpId and secret alone, so of agentId only its presence is checked.
    if (!['corpId', 'secret', 'agentId'].every((name) => this.credential(name))) {
      return { success: false, message: textOf(FAILURES.wecomIncomplete) };
    }
    return timeCheck(() => this.transport.getAccessToken());
  }

  protected override async listen(): Promise<void> {
    this.setState('connected');
    // Not awaited, so listen resolves without waiting for the polling to end.
    void this.transport.startCallbackPolling((message) => this.handleCallback(message));
  }

  protected override stopListening(): Promise<void> {
    return this.transport.stopCallbackPolling();
  }

  /**
   * Returns before the message is processed; the promise of receive is dropped on purpose with
   * void.
   */
  handleCallback(message: WecomCallbackMessage): void {
    void this.receive(this.parseMessage(message));
  }

  /**
   * Without a ChatId the sender's id becomes the chat id, so that an answer goes back to that
   * person. CreateTime is in seconds and the timestamp in milliseconds: 1700000000 becomes
   * 1700000000000.
   */
  parseMessage(message: WecomCallbackMessage): InboundMessage {
    const { ChatId, FromUserName, Content, MsgId, CreateTime } = message;
    return {
      platform: this.platform,
      chatId: ChatId ?? FromUserName,
      userId: FromUserName,
      userName: FromUserName,
      text: Content,
      messageId: MsgId,
      timestamp: CreateTime * 1000,
      isMention: false,
      raw: message,
    };
  }

  /**
   * Only chatId and text are used; format, buttons and media are ignored. A send that rejects is
   * not counted, because the counter comes after the await.
   */
  async send({ chatId, text }: OutboundMessage): Promise<undefined> {
    await this.transport.sendMessage(chatId, this.credential('agentId'), text);
    this.countOutbound();
  }
}
