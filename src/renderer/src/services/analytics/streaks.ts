import { countDaysAgo } from '../../lib/count-days-ago';

/** Days in a row on which somebody wrote. */
export interface Streaks {
  currentStreak: number;
  longestStreak: number;
}

/** Counts back from today, or from yesterday when nothing has been written yet today. */
export function computeStreaks(dates: string[], now = new Date()): Streaks {
  const daysAgo = [
    ...new Set(dates.filter(Boolean).map((date) => countDaysAgo(readDate(date), now.getTime()))),
  ];
  const active = new Set(daysAgo);
  let longestStreak = 0;
  let run = 0;
  for (const day of daysAgo.toSorted((a, b) => a - b)) {
    run = active.has(day - 1) ? run + 1 : 1;
    longestStreak = Math.max(longestStreak, run);
  }
  const start = active.has(0) ? 0 : 1;
  let end = start;
  while (active.has(end)) end++;
  return { currentStreak: end - start, longestStreak };
}

/** "2026-12-30" as a day of local time. */
const readDate = (date: string): number => new Date(`${date}T00:00`).getTime();
