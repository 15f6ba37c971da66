/** A day like "2026-12-31", by the calendar of the place where the computer is now. */
export function localDay(time = new Date()): string {
  followTimeZone();
  return dayOf(time);
}

/** The same for many times at once, after a call of `localDay`: looking for another time zone takes longer than the rest. */
export function dayOf(time: Date): string {
  const parts = [time.getFullYear(), time.getMonth() + 1, time.getDate()];
  return parts.map((part) => String(part).padStart(2, '0')).join('-');
}

const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

/** The weekday in English, for a model: from it "next Tuesday" can be worked out. */
export const weekdayOf = (time: Date): string => WEEKDAYS[time.getDay()] ?? '';

/** Like "Europe/Berlin": calendars and web pages name times of other places. */
export const timeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone;

/** Node reads the time zone of a travelling computer only at its start, and again when this variable changes. */
export function followTimeZone(): void {
  if (process.env.TZ === undefined) delete process.env.TZ;
}
