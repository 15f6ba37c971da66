/*
 * Builds the channel object for a stored configuration, chosen by its platform. In each case the
 * transport is made from the same configuration and passed in beside the callback for incoming
 * messages. The gateway calls this with the access list read anew, so the options may be newer
 * than the rest of the record.
 */
import type { ChannelConfig } from '../../shared/types/im-channels';
import type { BaseChannel, OnInbound } from './base-channel';
import { createDingtalkTransport, DingtalkChannel } from './providers/dingtalk-channel';
import { createDiscordTransport, DiscordChannel } from './providers/discord-channel';
import { FeishuChannel } from './providers/feishu-channel';
import { createFeishuTransport } from './providers/feishu-transport';
import { createSlackTransport, SlackChannel } from './providers/slack-channel';
import { TelegramChannel } from './providers/telegram-channel';
import { createTelegramTransport } from './providers/telegram-transport';
import { createWecomTransport, WecomChannel } from './providers/wecom-channel';

export function createChannel(config: ChannelConfig, onMessage: OnInbound): BaseChannel {
  switch (config.platform) {
    case 'telegram':
      return new TelegramChannel(config, onMessage, createTelegramTransport(config));
    case 'discord':
      return new DiscordChannel(config, onMessage, createDiscordTransport(config));
    case 'slack':
      return new SlackChannel(config, onMessage, createSlackTransport(config));
    case 'feishu':
      return new FeishuChannel(config, onMessage, createFeishuTransport(config));
    case 'dingtalk':
      return new DingtalkChannel(config, onMessage, createDingtalkTransport(config));
    case 'wecom':
      return new WecomChannel(config, onMessage, createWecomTransport(config));
    // A stored record can name a platform that has no case here, such as "other". Throwing leaves
    // the caller without a channel, instead of with one that never connects.
    default:
      throw new Error(`Unsupported channel platform: ${String(config.platform)}`);
  }
}
