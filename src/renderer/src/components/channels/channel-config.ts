/*
 * Converts between the stored record of a bot and the values that its card edits, and chooses the
 * label and colour for a state. editsOf joins the allowed ids into one text; toConfig splits that
 * text again and merges the result into the stored options.
 */
import type { ChannelConfig, ChannelPlatform, ChannelStatus } from '../../../../shared/types/im-channels';
import type { ChannelText } from './channel-texts';

/** Splits at Chinese commas too, which Chinese input methods insert. */
export const parseAllowedIds = (raw = ''): string[] =>
  raw
    .split(/[,，、;；\n]/)
    .map((id) => id.trim())
    .filter(Boolean);

/** The unsaved values of a card. */
export interface ChannelEdits {
  credentials: Record<string, string>;
  allowedIds: string;
}

/**
 * The credentials are copied, so a change to the edits does not reach the record. Without a record
 * the result is an empty object and an empty text.
 */
export const editsOf = (config: ChannelConfig | undefined): ChannelEdits => ({
  credentials: { ...config?.credentials },
  allowedIds: config?.options?.allowedChatIds?.join(', ') ?? '',
});

/**
 * One value that is not blank is enough; whether the required ones are there is not asked here.
 */
export const hasCredentials = ({ credentials }: ChannelEdits): boolean =>
  Object.values(credentials).some((value) => value.trim() !== '');

/** The record to store. Options that the screen does not show are kept. */
export function toConfig(
  platform: ChannelPlatform,
  enabled: boolean,
  { credentials, allowedIds }: ChannelEdits,
  stored: ChannelConfig | undefined,
): ChannelConfig {
  // The old list is taken out first. If the typed text holds no id, the key is then absent;
  // otherwise an emptied field would bring the old list back.
  const { allowedChatIds: _replaced, ...options } = stored?.options ?? {};
  const ids = parseAllowedIds(allowedIds);
  return {
    platform,
    enabled,
    credentials,
    options: { ...options, ...(ids.length > 0 && { allowedChatIds: ids }) },
  };
}

export interface StatusStyle {
  label: keyof ChannelText & ('connected' | 'credentialsOnly' | 'connecting' | 'disconnected' | 'error');
  tone: 'success' | 'warning' | 'destructive' | 'neutral';
  isPulsing: boolean;
}

export function getStatusStyle(state: ChannelStatus['state'], inboundSupported: boolean): StatusStyle {
  switch (state) {
    case 'connected':
      return inboundSupported
        ? { label: 'connected', tone: 'success', isPulsing: false }
        : { label: 'credentialsOnly', tone: 'warning', isPulsing: true };
    case 'connecting':
      return { label: 'connecting', tone: 'warning', isPulsing: true };
    case 'error':
      return { label: 'error', tone: 'destructive', isPulsing: false };
    default:
      return { label: 'disconnected', tone: 'neutral', isPulsing: false };
  }
}
