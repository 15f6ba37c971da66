import { shorten } from '../../shared/cut-text';
import { localDay } from '../local-day';
import { inWindowLanguage } from '../settings/window-language';
import type { InboundMessage } from './types';

const MOST_LETTERS = 64;

/**
 * A message as the agent reads it and the conversation keeps it: with its day when that is over, or "tomorrow" would be a day
 * late, and in a group with the name of its sender. To be built when it is answered, because some wait until the next start.
 */
export function describeMessage({
  text,
  timestamp,
  isGroup,
  userName = '',
}: Pick<InboundMessage, 'text' | 'timestamp' | 'isGroup' | 'userName'>): string {
  const name = shorten(userName.replace(/[\s\p{Cc}]+/gu, ' ').trim(), MOST_LETTERS);
  const said = isGroup && name ? `${name}: ${text}` : text;
  const day = localDay(new Date(timestamp));
  if (day === localDay()) return said;
  return `${inWindowLanguage({ en: `[Written on ${day}]`, zh: `[写于 ${day}]` })}\n${said}`;
}
