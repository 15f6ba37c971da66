/*
 * Shows five writing figures side by side: two streaks, the words of the week, the notes of the
 * month and a daily average. Nothing is calculated here. The figures arrive ready in one record,
 * get the wording and digit grouping of the current language, and go through a thin wrapper to the
 * shared card.
 */
import { CalendarDays, CalendarRange, ChartNoAxesColumn, Flame, Trophy } from 'lucide-react';

import { localeOf, useLanguage } from '../../lib/language';
import type { WritingData } from '../../services/analytics/writing';
import { DASHBOARD_TEXT } from './dashboard-texts';
import { FigureCard, type FigureCardProps } from './FigureCard';

/**
 * Days from which the current streak is highlighted, the seventh included: 6 stays plain, 7 is
 * accented.
 */
const LONG_STREAK = 7;

const Card = ({
  accent,
  ...card
}: Pick<FigureCardProps, 'icon' | 'label' | 'value'> & { accent?: boolean }) => (
  <FigureCard {...card} highlighted={accent} />
);

export function WritingMetricCards({ writing }: { writing: WritingData }) {
  const language = useLanguage();
  const text = DASHBOARD_TEXT[language];
  // Groups digits by the rules of the current language, so 12345 reads 12,345 in English.
  const grouped = (words: number) => words.toLocaleString(localeOf(language));
  const { currentStreak, longestStreak, weeklyWords, monthlyNotes, dailyAvgWords } = writing;
  return (
    <div className="grid grid-cols-6 gap-4 *:col-span-2 *:nth-[-n+2]:col-span-3 @4xl:grid-cols-5 @4xl:*:col-span-1!">
      <Card
        icon={<Flame />}
        label={text.currentStreak}
        value={text.dayCount(currentStreak)}
        accent={currentStreak >= LONG_STREAK}
      />
      <Card icon={<Trophy />} label={text.longestStreak} value={text.dayCount(longestStreak)} />
      <Card icon={<CalendarDays />} label={text.thisWeek} value={grouped(weeklyWords)} />
      <Card icon={<CalendarRange />} label={text.thisMonth} value={text.noteCount(monthlyNotes)} />
      <Card
        icon={<ChartNoAxesColumn />}
        label={text.dailyAverage}
        value={text.wordCount(grouped(dailyAvgWords))}
      />
    </div>
  );
}
