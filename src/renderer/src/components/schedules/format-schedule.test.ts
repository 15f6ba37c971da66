/*
 * Checks the status that statusOf gives one-time jobs against a fixed clock, and the words
 * formatNextRun has for a job that is due, still ahead or switched off.
 */
import { expect, test } from 'vitest';

import type { JobSchedule, ScheduleJob } from '../../../../shared/types/schedule';
import { formatNextRun, statusOf } from './format-schedule';

const NOW = 1000;
const FAILURE = { jobId: 'a', startedAt: 500, finishedAt: 600, success: false };
const at = (atMs: number): JobSchedule => ({ kind: 'at', atMs });

// The status is done unless a case says otherwise. A run counts if lastRunAt is not before atMs,
// or if atMs still lies ahead: for atMs 500 a run at 400 gives missed and one at 500 gives done,
// while atMs 2000 is later than NOW, so the run at 500 still counts.
test.each<[string, string, Partial<ScheduleJob>]>([
  ['missed', 'has never run', { schedule: at(500) }],
  ['missed', 'has run at an earlier time only', { schedule: at(500), lastRunAt: 400 }],
  ['done', 'has run', { schedule: at(500), lastRunAt: 500 }],
  ['done', 'has run and got a new time, but was not resumed', { schedule: at(2000), lastRunAt: 500 }],
  ['failed', 'has run in vain', { schedule: at(500), lastRunAt: 500, lastResult: FAILURE }],
  ['active', 'waits for its time', { schedule: at(2000), status: 'active' }],
])('%s: a one-time job that %s', (status, _, job) =>
  expect(statusOf({ status: 'done', ...job } as ScheduleJob, true, NOW)).toBe(status),
);

test('a job that waits for its turn names no time in the past', () => {
  // formatNextRun reads the real clock, for which 1000 is long past, so the job is due.
  const job = { status: 'active', nextRunAt: NOW } as ScheduleJob;
  expect(formatNextRun(job, true, 'en')).toBe('now');
  expect(formatNextRun({ ...job, nextRunAt: Date.now() + 60_000 }, true, 'en')).toMatch(/\d/);
  expect(formatNextRun(job, false, 'en')).toBe('never');
});
