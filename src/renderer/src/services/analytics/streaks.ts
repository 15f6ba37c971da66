const DAY_MS = 24 * 3_600_000;

/** Days in a row on which somebody wrote. */
export interface Streaks {
  currentStreak: number;
  longestStreak: number;
}

/** Counts back from today, or from yesterday when nothing has been written yet today. */
export function computeStreaks(dates: string[], now = new Date()): Streaks {
  const daysAgo = [...new Set(dates.filter(Boolean).map((date) => countDaysAgo(date, now)))];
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

/** In calendar days of local time. Rounded, because a day has 23 or 25 hours when the clocks change. */
function countDaysAgo(date: string, now: Date): number {
  const [year = 0, month = 1, day = 1] = date.split('-').map(Number);
  const today = new Date(now.getFullYear(), now.getMonth(), now.getDate());
  return Math.round((today.getTime() - new Date(year, month - 1, day).getTime()) / DAY_MS);
}
