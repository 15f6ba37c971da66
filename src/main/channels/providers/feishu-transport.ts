/*
 * Talks to the Feishu open platform for one bot: HTTP requests for tokens, messages and reactions,
 * and a long connection for incoming events. Requests other than the one for the token go through
 * `call`, which adds the token, renews it once when it is refused, and sorts failures into
 * refusals and passing trouble. The token cache and the current connection are shared by the
 * methods of one transport. The app secret is kept out of the errors and log lines of a failed
 * start.
 */
import { createHash } from 'node:crypto';

import { hideSecrets } from '../../../platform/http';
import { FAILURES, textOf } from '../../../shared/failures';
import type { ChannelConfig } from '../../../shared/types/im-channels';
import { isRecord, messageOf, numberOr, textOr } from '../../../shared/values';
import { log } from '../../logging/logger';
import { credentialOf } from '../base-channel';
import { MessageRefused } from '../message-refused';
import { serviceAddress } from '../service-address';
import { checkToken, createServiceClient, createTokenCache, type ServiceRequest } from '../service-client';
import type { FeishuEvent } from './feishu-event';
import { type ConnectionChange, LongConnection } from './feishu-long-connection';

export interface FeishuTransport {
  getAccessToken(): Promise<{ success: boolean; message: string }>;
  /** Opens the long connection. Rejects when that fails; later changes go to `onChange`. */
  startListening(
    onEvent: (event: FeishuEvent) => Promise<void>,
    onChange?: (change: ConnectionChange) => void,
  ): Promise<void>;
  stopListening(): Promise<void>;
  /**
   * Rejects with a `MessageRefused` when the platform does not accept the message. With the id of the message that it
   * answers, the same content arrives once, however often it is sent.
   */
  sendMessage(
    receiveIdType: string,
    receiveId: string,
    msgType: string,
    content: string,
    answeredId?: string,
  ): Promise<void>;
  /** Resolves with the id of the reaction, or with an empty text. */
  addReaction(messageId: string, emojiType: string): Promise<string>;
  deleteReaction(messageId: string, reactionId: string): Promise<void>;
  /** The open id by which others mention the bot. */
  getBotOpenId?(): Promise<string>;
}

const TOKEN_REFUSED = 99_991_663;
/** Rate limits of the app and of its messages. */
const TOO_MANY_REQUESTS = [99_991_400, 230_020];

const logger = log.scope('channels');

export function createFeishuTransport(config: ChannelConfig): FeishuTransport {
  const appId = credentialOf(config, 'appId');
  const appSecret = credentialOf(config, 'appSecret');
  const server = serviceAddress('feishu');
  // The client is given the secret, and so is `hideSecrets` further down, to keep it out of
  // messages.
  const ask = createServiceClient([appSecret]);
  // This request uses `ask` directly, because `call` needs the token that is fetched here.
  const getToken = createTokenCache(async () => {
    const { json } = await ask(`${server}/open-apis/auth/v3/tenant_access_token/internal`, {
      method: 'POST',
      body: { app_id: appId, app_secret: appSecret },
    });
    const problem = textOr(json.msg, '') || 'failed to get tenant_access_token';
    return { token: json.tenant_access_token, lifetimeS: json.expire, problem };
  });
  // `refusedToken` is set only on the repeat. It tells the token cache which token no longer
  // works.
  const call = async (path: string, request: ServiceRequest = {}, refusedToken?: string) => {
    const token = await getToken(refusedToken);
    const headers = { Authorization: `Bearer ${token}` };
    const { status, json } = await ask(`${server}/open-apis${path}`, { ...request, headers });
    const code = numberOr(json.code, 0);
    // Repeats once at most: on the second round `refusedToken` is set, so another refusal falls
    // through and is thrown.
    if (code === TOKEN_REFUSED && refusedToken === undefined) return call(path, request, token);
    // Both are checked, because a failure can also come as a code in an answer with status 200. An
    // answer without a code counts as code 0.
    if (status < 400 && code === 0) return json;
    const problem = `Feishu: ${textOr(json.msg, '') || `HTTP ${status}`}`;
    // Decides whether another try makes sense. Status 200 with code 230_020 gives a plain `Error`,
    // since the limit passes; status 400 with another code gives a `MessageRefused`, on which
    // `FeishuChannel` falls back from a card to text.
    const isBusy = status === 429 || status >= 500 || TOO_MANY_REQUESTS.includes(code);
    throw isBusy ? new Error(problem) : new MessageRefused(problem);
  };

  // The latest connection, also after it was closed. `startListening` closes it before it opens
  // another.
  let connection: LongConnection | undefined;

  return {
    getAccessToken: () => checkToken(getToken, textOf(FAILURES.feishuRefused)),

    async startListening(onEvent, onChange = () => {}) {
      connection?.close();
      const own = new LongConnection({ appId, appSecret, server, onEvent, onChange });
      // Set before `open` has finished, so `stopListening` can also end a connection that is still
      // opening.
      connection = own;
      try {
        await own.open();
      } catch (error) {
        // Closes its own connection and not `connection`, which a later start may have replaced
        // while this one was opening.
        own.close();
        const cause = hideSecrets(messageOf(error), [appSecret]);
        logger.error('[feishu] 长连接启动失败:', cause);
        // A new error with the cleaned text only; the original is not attached, because its
        // message could hold the secret.
        throw new Error(cause);
      }
    },
    async stopListening() {
      connection?.close();
    },

    async sendMessage(receiveIdType, receiveId, msgType, content, answeredId) {
      // The same answer to the same message gives the same hash, so a repeated request is
      // recognised as one. Another piece of the answer has other content and so another hash.
      // Without an answered id nothing is hashed, and repeats are not joined.
      const uuid = answeredId && createHash('sha1').update(`${answeredId} ${content}`).digest('hex');
      await call(`/im/v1/messages?receive_id_type=${receiveIdType}`, {
        method: 'POST',
        body: { receive_id: receiveId, msg_type: msgType, content, uuid },
      });
    },
    async addReaction(messageId, emojiType) {
      const { data } = await call(`/im/v1/messages/${messageId}/reactions`, {
        method: 'POST',
        body: { reaction_type: { emoji_type: emojiType } },
      });
      // An empty id tells `FeishuChannel.react` that there is nothing to delete later.
      return isRecord(data) ? textOr(data.reaction_id, '') : '';
    },
    async deleteReaction(messageId, reactionId) {
      await call(`/im/v1/messages/${messageId}/reactions/${reactionId}`, { method: 'DELETE' });
    },
    async getBotOpenId() {
      const { bot } = await call('/bot/v3/info');
      // An empty id counts as unknown in `FeishuChannel.isMentioned`, which then asks again for
      // the next message.
      return isRecord(bot) ? textOr(bot.open_id, '') : '';
    },
  };
}
