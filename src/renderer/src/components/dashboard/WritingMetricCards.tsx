import { CalendarDays, CalendarRange, ChartNoAxesColumn, Flame, Trophy } from 'lucide-react';

import type { WritingData } from '../../services/analytics/writing';
import { FigureCard, type FigureCardProps } from './FigureCard';

const LONG_STREAK = 7;

const Card = ({
  accent,
  ...card
}: Pick<FigureCardProps, 'icon' | 'label' | 'value'> & { accent?: boolean }) => (
  <FigureCard {...card} highlighted={accent} />
);

export function WritingMetricCards({ writing }: { writing: WritingData }) {
  const { currentStreak, longestStreak, weeklyWords, monthlyNotes, dailyAvgWords } = writing;
  return (
    <div className="grid grid-cols-6 gap-4 *:col-span-2 *:nth-[-n+2]:col-span-3 @4xl:grid-cols-5 @4xl:*:col-span-1!">
      <Card
        icon={<Flame />}
        label="Current Streak"
        value={`${currentStreak}d`}
        accent={currentStreak >= LONG_STREAK}
      />
      <Card icon={<Trophy />} label="Longest Streak" value={`${longestStreak}d`} />
      <Card icon={<CalendarDays />} label="This Week" value={weeklyWords.toLocaleString()} />
      <Card
        icon={<CalendarRange />}
        label="This Month"
        value={monthlyNotes === 1 ? '1 note' : `${monthlyNotes} notes`}
      />
      <Card
        icon={<ChartNoAxesColumn />}
        label="Daily Avg (30d)"
        value={`${dailyAvgWords.toLocaleString()} w`}
      />
    </div>
  );
}
