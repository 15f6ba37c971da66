import { hideSecrets } from '../../../platform/http';
import type { ChannelConfig } from '../../../shared/types/im-channels';
import { isRecord, messageOf, textOr } from '../../../shared/values';
import { log } from '../../logging/logger';
import { credentialOf } from '../base-channel';
import { serviceAddress } from '../service-address';
import { checkToken, createServiceClient, createTokenCache, type ServiceRequest } from '../service-client';
import type { FeishuEvent } from './feishu-event';
import { type ConnectionChange, LongConnection } from './feishu-long-connection';

export interface FeishuTransport {
  getAccessToken(): Promise<{ success: boolean; message: string }>;
  /** Opens the long connection. Rejects when that fails; later changes go to `onChange`. */
  startListening(
    onEvent: (event: FeishuEvent) => void,
    onChange?: (change: ConnectionChange) => void,
  ): Promise<void>;
  stopListening(): Promise<void>;
  /** Rejects with a `FeishuRefusal` when the platform does not accept the message. */
  sendMessage(receiveIdType: string, receiveId: string, msgType: string, content: string): Promise<void>;
  /** Resolves with the id of the reaction, or with an empty text. */
  addReaction(messageId: string, emojiType: string): Promise<string>;
  deleteReaction(messageId: string, reactionId: string): Promise<void>;
  /** The open id by which others mention the bot. */
  getBotOpenId?(): Promise<string>;
}

export class FeishuRefusal extends Error {}

const logger = log.scope('channels');

export function createFeishuTransport(config: ChannelConfig): FeishuTransport {
  const appId = credentialOf(config, 'appId');
  const appSecret = credentialOf(config, 'appSecret');
  const server = serviceAddress('feishu');
  const ask = createServiceClient([appSecret]);
  const getToken = createTokenCache(async () => {
    const { json } = await ask(`${server}/open-apis/auth/v3/tenant_access_token/internal`, {
      method: 'POST',
      body: { app_id: appId, app_secret: appSecret },
    });
    const problem = textOr(json.msg, '') || 'failed to get tenant_access_token';
    return { token: json.tenant_access_token, lifetimeS: json.expire, problem };
  });
  const call = async (path: string, request: ServiceRequest = {}) => {
    const headers = { Authorization: `Bearer ${await getToken()}` };
    const { status, json } = await ask(`${server}/open-apis${path}`, { ...request, headers });
    if (status >= 400 || (json.code !== undefined && json.code !== 0)) {
      throw new FeishuRefusal(`Feishu: ${textOr(json.msg, '') || `HTTP ${status}`}`);
    }
    return json;
  };

  let connection: LongConnection | undefined;

  return {
    getAccessToken: () => checkToken(getToken, 'feishu authentication failed'),

    async startListening(onEvent, onChange = () => {}) {
      connection?.close();
      const own = new LongConnection({ appId, appSecret, server, onEvent, onChange });
      connection = own;
      try {
        await own.open();
      } catch (error) {
        own.close();
        const cause = hideSecrets(messageOf(error), [appSecret]);
        logger.error('[feishu] 长连接启动失败:', cause);
        throw new Error(cause);
      }
    },
    async stopListening() {
      connection?.close();
    },

    async sendMessage(receiveIdType, receiveId, msgType, content) {
      await call(`/im/v1/messages?receive_id_type=${receiveIdType}`, {
        method: 'POST',
        body: { receive_id: receiveId, msg_type: msgType, content },
      });
    },
    async addReaction(messageId, emojiType) {
      const { data } = await call(`/im/v1/messages/${messageId}/reactions`, {
        method: 'POST',
        body: { reaction_type: { emoji_type: emojiType } },
      });
      return isRecord(data) ? textOr(data.reaction_id, '') : '';
    },
    async deleteReaction(messageId, reactionId) {
      await call(`/im/v1/messages/${messageId}/reactions/${reactionId}`, { method: 'DELETE' });
    },
    async getBotOpenId() {
      const { bot } = await call('/bot/v3/info');
      return isRecord(bot) ? textOr(bot.open_id, '') : '';
    },
  };
}
