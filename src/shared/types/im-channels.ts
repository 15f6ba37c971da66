export type ChannelPlatform = 'telegram' | 'feishu' | 'dingtalk' | 'wecom' | 'discord' | 'slack';

export interface ChannelConfig {
  platform: ChannelPlatform;
  /** Whether the bot starts together with the program. */
  enabled: boolean;
  credentials: Record<string, string>;
  options?: {
    /** The users and chats that may talk to the bot. */
    allowedChatIds?: string[];
    triggerOnMentionOnly?: boolean;
  };
}

export type ChannelConfigMap = Partial<Record<ChannelPlatform, ChannelConfig>>;

export interface ChannelStatus {
  platform: ChannelPlatform;
  state: 'disconnected' | 'connecting' | 'connected' | 'error';
  /** The last failure; it stays until the next successful connection. */
  error?: string;
  connectedAt?: number;
  inboundCount: number;
  outboundCount: number;
  inboundSupported: boolean;
}

export interface ChannelTestResult {
  success: boolean;
  message: string;
  latencyMs?: number;
}
