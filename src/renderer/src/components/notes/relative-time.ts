/*
 * Turns a change time in milliseconds into a short phrase from the word table of the given
 * language. The caller passes now, so one clock value can serve a whole list.
 */
import type { Language } from '../../../../shared/types/settings';

const TEXT = {
  en: {
    justNow: 'just now',
    minutes: (count: number) => `${count}m ago`,
    hours: (count: number) => `${count}h ago`,
    days: (count: number) => `${count}d ago`,
    locale: 'en-US',
  },
  zh: {
    justNow: '刚刚',
    minutes: (count: number) => `${count} 分钟前`,
    hours: (count: number) => `${count} 小时前`,
    days: (count: number) => `${count} 天前`,
    locale: 'zh-CN',
  },
};

/** How long ago a note was changed; after 30 days the date. */
export function formatTimeAgo(mtime: number | undefined, language: Language, now: number): string {
  if (!mtime) return '';
  const text = TEXT[language];
  // Units are rounded down one from the other: 150 minutes give 2 hours and 0 days, so "2h ago". A
  // future time is negative and reads as just now.
  const minutes = Math.floor((now - mtime) / 60_000);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (minutes < 1) return text.justNow;
  if (hours < 1) return text.minutes(minutes);
  if (days < 1) return text.hours(hours);
  if (days < 30) return text.days(days);
  return new Date(mtime).toLocaleDateString(text.locale);
}
