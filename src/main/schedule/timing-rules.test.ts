/*
 * Pins down the arithmetic of job times: when a job runs next, how late a missed run may still
 * start, when a stored due time gives way to a new one, and which schedules are refused. The cases
 * are tables of plain calls that pass the current time in as a number, so no clock has to be
 * faked. Three small builders make the schedules, with cron in UTC unless a case names a zone.
 */
import { describe, expect, test } from 'vitest';

import type { JobSchedule, ScheduleJob } from '../../shared/types/schedule';
import {
  computeNextRunAt,
  graceMsFor,
  previewNextRuns,
  reviseNextRunAt,
  validateSchedule,
} from './timing-rules';

const MIN = 60_000;
const HOUR = 60 * MIN;

const at = (atMs: number): JobSchedule => ({ kind: 'at', atMs });
const every = (everyMs: number): JobSchedule => ({ kind: 'every', everyMs });
const cron = (expr: string, tz = 'UTC'): JobSchedule => ({ kind: 'cron', expr, tz });

describe('the next run', () => {
  // Columns are name, schedule, now, start time and expected run. An interval counts from the
  // later start: 5000 + 60,000 = 65,000. A one-time job due exactly now still counts, and whatever
  // can never run gives undefined instead of throwing.
  test.each<[string, JobSchedule, number, number | undefined, number | undefined]>([
    ['interval', every(MIN), 1000, undefined, 61_000],
    ['interval with a start time', every(MIN), 1000, 5000, 65_000],
    ['one time', at(9000), 1000, undefined, 9000],
    ['one time, now', at(9000), 9000, undefined, 9000],
    ['one time that has passed', at(2000), 9000, undefined, undefined],
    ['one time before the start time', at(2000), 1000, 5000, undefined],
    ['no expression', cron('not-valid'), 0, undefined, undefined],
    ['no time zone', cron('0 9 * * *', 'Nowhere'), 0, undefined, undefined],
    ['no such day', cron('0 0 30 2 *'), 0, undefined, undefined],
  ])('%s', (_case, schedule, now, startAt, next) =>
    expect(computeNextRunAt(now, schedule, startAt)).toBe(next),
  );

  // A cron time equal to now is passed over, but one equal to a future start time is taken. In
  // Berlin the skipped 2:30 runs at 3:00 summer time (01:00Z), and the doubled 2:30 runs just
  // once.
  test.each([
    ['0 9 * * *', 'UTC', '2024-01-01T00:00Z', undefined, '2024-01-01T09:00Z'],
    ['0 9 * * *', 'UTC', '2024-01-01T09:00Z', undefined, '2024-01-02T09:00Z'],
    ['0 9 * * *', 'UTC', '2024-01-01T00:00Z', '2024-01-01T10:00Z', '2024-01-02T09:00Z'],
    ['0 9 * * 1', 'UTC', '2024-01-02T00:00Z', '2024-01-08T09:00Z', '2024-01-08T09:00Z'], // not a week later
    ['30 2 * * *', 'Europe/Berlin', '2024-03-30T12:00Z', undefined, '2024-03-31T01:00Z'], // there is no 2:30
    ['30 2 * * *', 'Europe/Berlin', '2024-03-31T01:00Z', undefined, '2024-04-01T00:30Z'],
    ['30 2 * * *', 'Europe/Berlin', '2024-10-27T00:30Z', undefined, '2024-10-28T01:30Z'], // there are two
  ])('cron %s in %s after %s, from %s', (expr, tz, now, startAt, next) => {
    // A missing start time must stay undefined, since `Date.parse` would turn it into NaN.
    const found = computeNextRunAt(
      Date.parse(now),
      cron(expr, tz),
      startAt ? Date.parse(startAt) : undefined,
    );
    expect(found).toBe(Date.parse(next));
  });
});

test.each([
  [every(MIN), 5 * MIN],
  [every(1000), 5 * MIN],
  [every(HOUR), 5 * HOUR],
  [at(0), 2 * HOUR],
  [cron('0 9 * * *'), 2 * HOUR],
  [cron(' *  8-18 * * *'), 2 * HOUR],
  [cron('0 * * * *'), 30 * MIN],
  [cron('0 */2 * * *'), 30 * MIN],
  [cron('*/10 * * * *'), 5 * MIN],
  [cron('* * * * *'), 5 * MIN],
])('a missed run of %j is caught up for %i ms', (schedule, grace) =>
  expect(graceMsFor(schedule)).toBe(grace),
);

test.each([
  ['an interval goes on', every(HOUR), 30 * MIN, 30 * MIN],
  ['an interval is never longer than itself, whatever the clock was', every(HOUR), 30 * HOUR, HOUR],
  ['a cron job waits on', cron('0 9 * * *'), 9 * HOUR, 9 * HOUR],
  ['a cron job that has run before the clock was set back', cron('0 9 * * *'), 33 * HOUR, 33 * HOUR],
  ['a cron job after the clock was a month ahead', cron('0 9 * * *'), 729 * HOUR, 9 * HOUR],
  ['a cron job in another time zone', cron('0 9 * * *'), 3 * HOUR, 9 * HOUR],
])('the due time is checked against the clock: %s', (_case, schedule, nextRunAt, next) => {
  // Now is 0, midnight UTC. 33 hours is a 9:00 and is kept; 729 hours is also one, but 30 days
  // off, so 9 hours replaces it.
  const job: Partial<ScheduleJob> = { schedule, nextRunAt };
  expect(reviseNextRunAt(0, job as ScheduleJob)).toBe(next);
});

test.each([
  [every(MIN), undefined, 3, [61_000, 121_000, 181_000]],
  [every(MIN), 5000, 2, [65_000, 125_000]],
  [at(5000), undefined, 3, [5000]],
  [at(500), undefined, 3, []],
  [every(MIN), undefined, 0, []],
])('the coming runs of %j from %s: %i', (schedule, startAt, count, runs) =>
  expect(previewNextRuns(schedule, startAt, count, 1000)).toEqual(runs),
);

// Now is 1000, which itself is still accepted. NaN needs its own case because every comparison
// with it is false.
test.each([
  [at(999), 'One-shot time must be in the future'],
  [at(NaN), 'One-shot time must be in the future'],
  [every(59_999), 'Interval must be at least 60 seconds'],
  [cron('61 * * * *'), 'Invalid cron expression: "61 * * * *"'],
  [cron('* * * * * *'), 'Invalid cron expression: "* * * * * *"'], // would run every second
  [at(1000), undefined],
  [every(60_000), undefined],
  [cron('0 9 * * 1-5'), undefined],
])('%j is refused with: %s', (schedule, message) => {
  const validate = () => validateSchedule(schedule, 1000);
  if (message) expect(validate).toThrow(message);
  else expect(validate).not.toThrow();
});
