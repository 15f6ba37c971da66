/*
 * Turns the time of the last change into a level of activity and into a short label. Both take now
 * as a parameter instead of reading the clock, so the result depends on the arguments and, for
 * calendar days and dates, on the local time zone.
 */
import type { Language } from '../../../../../shared/types/settings';
import { countDaysAgo } from '../../../lib/count-days-ago';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
const YEAR_MS = 365 * DAY_MS;

export type ActivityLevel = 'active' | 'recent' | 'cooling' | 'cold';

/** Activity by the time of the last change: the older a conversation, the fainter its row. */
export function getActivityLevel(updatedAt: number, now: number): ActivityLevel {
  // Negative when the change lies after now; that still falls below the first limit and counts as
  // active.
  const age = now - updatedAt;
  if (age < HOUR_MS) return 'active';
  if (age < DAY_MS) return 'recent';
  return age < 7 * DAY_MS ? 'cooling' : 'cold';
}

const TEXT = {
  en: { now: 'now', minutes: 'm', hours: 'h', yesterday: 'yest', days: 'd' },
  zh: { now: '刚刚', minutes: '分', hours: '时', yesterday: '昨天', days: '天' },
};

/** Short relative time for a narrow column, such as "5m". */
export function formatAge(updatedAt: number, language: Language, now: number): string {
  const text = TEXT[language];
  const age = now - updatedAt;
  const whole = (unitMs: number) => Math.floor(age / unitMs);
  if (age < MINUTE_MS) return text.now;
  if (age < HOUR_MS) return whole(MINUTE_MS) + text.minutes;
  if (age < DAY_MS) return whole(HOUR_MS) + text.hours;
  // From here on calendar days count, not spans of 24 hours. 37 hours before noon is 11 pm of the
  // day before yesterday: that gives 2, where whole(DAY_MS) would give 1.
  const days = countDaysAgo(updatedAt, now);
  if (days < 2) return text.yesterday;
  if (days < 7) return days + text.days;
  const date = new Date(updatedAt);
  // After a year, day and month alone would be ambiguous, so the year replaces the day: 2024/3.
  if (age >= YEAR_MS) return `${date.getFullYear()}/${date.getMonth() + 1}`;
  return `${date.getMonth() + 1}/${date.getDate()}`;
}
