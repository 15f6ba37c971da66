const DAY_MS = 24 * 3_600_000;

const startOfDay = (time: number): number => new Date(time).setHours(0, 0, 0, 0);

/** In calendar days of local time. Rounded, because a day has 23 or 25 hours when the clocks change. */
export const countDaysAgo = (time: number, now: number): number =>
  Math.round((startOfDay(now) - startOfDay(time)) / DAY_MS);
