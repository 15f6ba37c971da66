import type { Language } from './types/settings';

/** Display names of the chat platforms. */
export const CHANNEL_PLATFORM_LABELS: Record<string, Record<Language, string> | undefined> = {
  feishu: { zh: '飞书', en: 'Feishu' },
  telegram: { zh: 'Telegram', en: 'Telegram' },
  wecom: { zh: '企业微信', en: 'WeCom' },
  dingtalk: { zh: '钉钉', en: 'DingTalk' },
  discord: { zh: 'Discord', en: 'Discord' },
  slack: { zh: 'Slack', en: 'Slack' },
};
