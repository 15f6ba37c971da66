/*
 * Checks the way from a stored job through toFields into form texts and back through readFields,
 * which gives either an error name or the payload to save. The cases cover the order of the
 * errors, the reading of each kind of schedule, and what an edited job keeps although the form
 * cannot show it.
 */
import { expect, test } from 'vitest';

import type { JobSchedule, ScheduleJob } from '../../../../shared/types/schedule';
import { readFields, type ScheduleFields, toFields } from './schedule-fields';

/**
 * Built from local parts, as the form's texts are read, so "2025-03-01T09:30" is this very moment
 * in whatever time zone the tests run; month 2 is March.
 */
const NOW = new Date(2025, 2, 1, 9, 30).getTime();
/**
 * Starts from the fields of a new job with a valid name and prompt, so a case states only what
 * differs.
 */
const read = (fields: Partial<ScheduleFields>) =>
  readFields({ ...toFields(), name: 'Name', prompt: 'Work', ...fields }, undefined, NOW);

// The first two rows hold two faults each, and the earlier field wins. An empty time becomes NaN,
// which is not greater than now, and a time equal to NOW is refused as well.
test.each<[string, Partial<ScheduleFields>]>([
  ['nameRequired', { name: ' ', prompt: '' }],
  ['promptRequired', { prompt: ' \n', cron: '' }],
  ['cronInvalid', { cron: ' ' }],
  ['intervalMin', { kind: 'every', everyMinutes: '0' }],
  ['intervalMin', { kind: 'every', everyMinutes: '-5' }],
  ['intervalMin', { kind: 'every', everyMinutes: '' }],
  ['timeMustBeFuture', { kind: 'at', at: '' }],
  ['timeMustBeFuture', { kind: 'at', at: '2025-03-01T09:30' }],
])('%s: %j', (error, fields) => expect(read(fields)).toBe(error));

// The fields of the other kinds are emptied in the first two rows to show that they are not read.
// The interval of 1.5 minutes counts as one whole minute.
test.each<[Partial<ScheduleFields>, JobSchedule]>([
  [
    { cron: ' 0 8 * * 1 ', everyMinutes: '' },
    { kind: 'cron', expr: '0 8 * * 1' },
  ],
  [
    { kind: 'every', everyMinutes: '1.5', cron: '' },
    { kind: 'every', everyMs: 60_000 },
  ],
  [
    { kind: 'at', at: '2025-03-01T09:31' },
    { kind: 'at', atMs: NOW + 60_000 },
  ],
])('%j is the schedule %j', (fields, schedule) => expect(read(fields)).toMatchObject({ schedule }));

test('a job that is edited keeps what was not touched, and what was cleared is cleared', () => {
  const job: ScheduleJob = {
    id: 'job',
    name: 'Name',
    prompt: 'Work',
    status: 'active',
    schedule: { kind: 'at', atMs: NOW + 60_000 },
    modelId: 'small',
    skillIds: ['gone', 'b'],
    startAt: NOW,
    writeToFile: false,
    notify: false,
    runCount: 0,
    createdAt: 0,
    updatedAt: 0,
  };
  const { name, prompt, schedule, modelId, skillIds, startAt } = job;
  const payload = { name, prompt, schedule, modelId, skillIds, startAt, writeToFile: false, notify: false };
  expect(readFields(toFields(job), job, NOW)).toStrictEqual(payload);
  // The keys must be present with the value undefined, which toStrictEqual tells apart from
  // missing keys: an update would keep a field that is left out.
  const cleared = { modelId: undefined, skillIds: undefined, startAt: undefined };
  expect(readFields({ ...toFields(job), modelId: '', skillIds: [], startAt: '' }, job, NOW)).toStrictEqual({
    ...payload,
    ...cleared,
  });
});

// An interval of 90,000 ms appears as "1" in the form. Left alone, it comes back as 90,000; typed
// over with "2", it becomes 120,000. A new cron expression keeps the stored time zone.
test.each<[JobSchedule, Partial<ScheduleFields>, JobSchedule]>([
  [{ kind: 'every', everyMs: 90_000 }, {}, { kind: 'every', everyMs: 90_000 }],
  [{ kind: 'every', everyMs: 90_000 }, { everyMinutes: '2' }, { kind: 'every', everyMs: 120_000 }],
  [
    { kind: 'cron', expr: '0 8 * * *', tz: 'Asia/Tokyo' },
    { cron: '0 9 * * *' },
    { kind: 'cron', expr: '0 9 * * *', tz: 'Asia/Tokyo' },
  ],
])('%j keeps what the form does not show when it becomes %j', (schedule, typed, expected) => {
  // The 1.5 seconds do not fit into the minute text of the form, so startAt survives only because
  // an unchanged text gives back the stored value.
  const job = { schedule, startAt: NOW + 1500 } as ScheduleJob;
  const fields = { ...toFields(job), name: 'Name', prompt: 'Work', ...typed };
  expect(readFields(fields, job, NOW)).toMatchObject({ schedule: expected, startAt: NOW + 1500 });
});
