/*
 * Describes the chat platforms as data. The card draws its inputs from these entries, saving looks
 * up the required fields in them, and the two exported lists divide them by whether the bot
 * receives messages.
 */
import { Hash, type LucideIcon, MessageCircle, Phone, Plane, RadioTower, Send } from 'lucide-react';

import type { ChannelPlatform } from '../../../../shared/types/im-channels';
import type { Language } from '../../../../shared/types/settings';

export interface CredentialField {
  /**
   * The name of the value in the stored credentials. With another name here, a value that is
   * already stored would no longer show up in its field.
   */
  key: string;
  label: Record<Language, string>;
  /**
   * A blank required field stops the save button, except when all credentials were emptied to
   * delete the bot.
   */
  isRequired: boolean;
  placeholder?: string;
}

export interface Platform {
  /**
   * Also the id that is sent with each request and the key of the record among the stored ones.
   */
  platform: ChannelPlatform;
  icon: LucideIcon;
  /** Whether the bot receives messages; the others only check their credentials. */
  inboundSupported: boolean;
  /**
   * Drawn in this order; with more than one field, wider windows show two columns.
   */
  fields: CredentialField[];
  /** The ids on the access list: what they are called, and how they look. */
  allowedIds?: { name: Record<Language, string>; placeholder: string };
}

/**
 * Unless told otherwise, a field is required and has the same label in both languages:
 * field('appId', 'App ID') is labelled 'App ID' in English and in Chinese.
 */
const field = (
  key: string,
  en: string,
  {
    zh = en,
    isRequired = true,
    placeholder,
  }: { zh?: string; isRequired?: boolean; placeholder?: string } = {},
): CredentialField => ({ key, label: { en, zh }, isRequired, placeholder });

/**
 * The exported lists keep this order. The entries with an access list are the same ones that
 * receive messages.
 */
const PLATFORMS: Platform[] = [
  {
    platform: 'feishu',
    icon: MessageCircle,
    inboundSupported: true,
    fields: [
      field('appId', 'App ID', { placeholder: 'cli_a1b2c3d4e5f60718' }),
      field('appSecret', 'App Secret'),
      field('verificationToken', 'Verification Token', { zh: '验证 Token', isRequired: false }),
      field('encryptKey', 'Encrypt Key', { zh: '加密密钥', isRequired: false }),
    ],
    allowedIds: {
      name: { en: 'Feishu user/chat', zh: '飞书 open id / chat id' },
      placeholder: 'ou_1a2b3c, oc_4d5e6f',
    },
  },
  {
    platform: 'telegram',
    icon: Send,
    inboundSupported: true,
    fields: [field('botToken', 'Bot Token', { placeholder: '123456789:ABCdefGhIJKlmNoPQRsTUVwxyZ' })],
    allowedIds: {
      name: { en: 'Telegram user/chat', zh: ' Telegram user id / chat id' },
      placeholder: '123456789, 987654321',
    },
  },
  {
    platform: 'wecom',
    icon: Phone,
    inboundSupported: false,
    fields: [
      field('corpId', 'Corp ID'),
      field('agentId', 'Agent ID'),
      field('secret', 'Secret'),
      field('token', 'Callback Token', { zh: '回调 Token', isRequired: false }),
      field('encodingAESKey', 'EncodingAESKey', { isRequired: false }),
    ],
  },
  {
    platform: 'dingtalk',
    icon: RadioTower,
    inboundSupported: false,
    fields: [field('appKey', 'App Key'), field('appSecret', 'App Secret')],
  },
  {
    platform: 'discord',
    icon: Hash,
    inboundSupported: false,
    fields: [field('botToken', 'Bot Token', { placeholder: 'MTIzNDU2…' })],
  },
  {
    platform: 'slack',
    icon: Plane,
    inboundSupported: false,
    fields: [
      field('botToken', 'Bot Token (xoxb-)', { placeholder: 'xoxb-…' }),
      field('appToken', 'App Token (xapp-)', { placeholder: 'xapp-…' }),
    ],
  },
];

export const PRIMARY_PLATFORMS = PLATFORMS.filter(({ inboundSupported }) => inboundSupported);
/**
 * The exact opposite of the condition above, so a platform is in one of the two lists and never in
 * both.
 */
export const SECONDARY_PLATFORMS = PLATFORMS.filter(({ inboundSupported }) => !inboundSupported);
