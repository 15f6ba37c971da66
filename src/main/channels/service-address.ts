import type { ChannelPlatform } from '../../shared/types/im-channels';

const ADDRESSES: Record<ChannelPlatform, string> = {
  telegram: 'https://api.telegram.org',
  feishu: 'https://open.feishu.cn',
  dingtalk: 'https://api.dingtalk.com',
  wecom: 'https://qyapi.weixin.qq.com',
  discord: 'https://discord.com',
  slack: 'https://slack.com',
};

/** The address of a platform's API. Tests replace it by that of a fake service, e.g. in MARIGROVE_TELEGRAM_ADDRESS. */
export const serviceAddress = (platform: ChannelPlatform): string =>
  process.env[`MARIGROVE_${platform.toUpperCase()}_ADDRESS`] ?? ADDRESSES[platform];
