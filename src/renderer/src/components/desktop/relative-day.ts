import type { Language } from '../../../../shared/types/settings';
import { countDaysAgo } from '../../lib/count-days-ago';
import { localeOf } from '../../lib/language';

const TEXT = {
  en: { today: 'Today', yesterday: 'Yesterday', daysAgo: (days: number) => `${days}d ago` },
  zh: { today: '今天', yesterday: '昨天', daysAgo: (days: number) => `${days} 天前` },
};

/** Formats a date relative to today, in words; after a week as a plain date. */
export function relativeDay(time: number, language: Language, now: number): string {
  const text = TEXT[language];
  const days = countDaysAgo(time, now);
  if (days < 1) return text.today;
  if (days < 2) return text.yesterday;
  if (days < 7) return text.daysAgo(days);
  return new Date(time).toLocaleDateString(localeOf(language));
}
