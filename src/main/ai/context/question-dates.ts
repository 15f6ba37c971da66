import type { StoredMessage } from '../../../platform/session-files';
import { dayOf, localDay, weekdayOf } from '../../local-day';

/** Entries without a time get that of the epoch. */
const FIRST_TIME = Date.UTC(2000);

/**
 * The dates that the model needs to understand a "tomorrow" of last week: for each question (or summary) that was said on
 * another day than the one before it. The first one has a date when that is not `today`; always, if that is empty.
 */
export function datesOf(messages: readonly StoredMessage[], today = localDay()): Map<StoredMessage, string> {
  const dates = new Map<StoredMessage, string>();
  let before = today;
  for (const message of messages) {
    const { role, timestamp = 0 } = message;
    if ((role !== 'user' && role !== 'compactionSummary') || timestamp < FIRST_TIME) continue;
    const time = new Date(timestamp);
    const day = dayOf(time);
    if (day !== before) dates.set(message, `[${weekdayOf(time)}, ${day}]`);
    before = day;
  }
  return dates;
}
