import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import type { DesktopWindow } from '../../platform/desktop/types';
import type { JobSchedule, ScheduleJob } from '../../shared/types/schedule';
import { setMainWindow } from '../ipc/main-window';
import { getScheduleStore, setScheduleStore } from '../settings/config-store';
import { ScheduleService } from './schedule-service';

const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock('../settings/config-store', async (importOriginal) => {
  const real = await importOriginal<typeof import('../settings/config-store')>();
  const set: typeof real.setScheduleStore = (schedule) => {
    if (disk.isFull) throw new Error('ENOSPC: no space left on device');
    real.setScheduleStore(schedule);
  };
  return { ...real, setScheduleStore: set };
});

const MIN = 60_000;
const HOUR = 60 * MIN;
const DAY = 24 * HOUR;
const MIDNIGHT = Date.parse('2024-01-01T00:00Z');

const dailyAt9: JobSchedule = { kind: 'cron', expr: '0 9 * * *', tz: 'UTC' };
const every = (everyMs: number): JobSchedule => ({ kind: 'every', everyMs });
const at = (time: number): JobSchedule => ({ kind: 'at', atMs: MIDNIGHT + time });

/** Times are in milliseconds since midnight. */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const now = () => Date.now() - MIDNIGHT;
/** The clock moves and the timers do not, as when the computer sleeps or the clock is set. */
const setClock = (time: number) => vi.setSystemTime(MIDNIGHT + time);

let announced: unknown[];
let refreshes: number;

beforeEach(() => {
  vi.useFakeTimers({ now: MIDNIGHT });
  onTestFinished(() => void vi.useRealTimers());
  disk.isFull = false;
  setScheduleStore({ enabled: true, jobs: [] });
  announced = [];
  refreshes = 0;
  const sink: Partial<DesktopWindow> = {
    send: () => (refreshes += 1),
    sendWhenHeard: (_channel, ...payload) => void announced.push(...payload),
  };
  setMainWindow(sink as DesktopWindow);
});

/** Stores a job as an earlier session of the program has left it. */
function store(schedule: JobSchedule, more: Partial<ScheduleJob> = {}): void {
  const nextRunAt = more.nextRunAt === undefined ? {} : { nextRunAt: MIDNIGHT + more.nextRunAt };
  const job = { id: 'job', name: 'Job', prompt: 'Work', status: 'active' as const, schedule };
  const times = { runCount: 0, createdAt: 0, updatedAt: 0 };
  setScheduleStore({ enabled: true, jobs: [{ ...job, ...times, ...more, ...nextRunAt }] });
}

interface Playing {
  runMs?: number;
  error?: string;
  isOffline?: () => boolean;
}

/** Starts the service with runs that take some time and end early when they are aborted. */
function start({ runMs = 0, error, isOffline = () => false }: Playing = {}) {
  const runs: number[] = [];
  const ended: number[] = [];
  const service = new ScheduleService(async ({ id }, signal, onHold) => {
    const startedAt = Date.now();
    while (isOffline() && !signal.aborted) {
      onHold?.(true);
      await new Promise((resolve) => setTimeout(resolve, 1000));
    }
    onHold?.(false);
    if (!signal.aborted) runs.push(now());
    const isOver = (resolve: () => void) => {
      setTimeout(resolve, runMs);
      signal.addEventListener('abort', resolve);
    };
    if (runMs > 0) await new Promise<void>(isOver);
    ended.push(now());
    return { jobId: id, startedAt, finishedAt: Date.now(), success: !error, ...(error && { error }) };
  });
  const stop = service.start();
  onTestFinished(stop);
  const create = (schedule: JobSchedule, more: Partial<ScheduleJob> = {}) =>
    service.createJob({ name: 'Job', prompt: 'Work', schedule, ...more });
  const dueIn = () => {
    const [job] = service.listJobs();
    return job?.nextRunAt && job.nextRunAt - Date.now();
  };
  return { runs, ended, service, stop, create, dueIn };
}

test('an interval counts from the end of a run, and a slow run is never doubled', async () => {
  const { runs, create } = start({ runMs: 90_000 });
  create(every(MIN));
  await pass(MIN - 1);
  expect(runs).toEqual([]);
  await pass(5 * MIN);
  expect(runs).toEqual([MIN, 3.5 * MIN]);
  expect(getScheduleStore().jobs[0]).toMatchObject({ runCount: 2, lastResult: { success: true } });
});

test('a start time holds an interval back', async () => {
  const { runs, create } = start();
  create(every(MIN), { startAt: MIDNIGHT + 2 * MIN });
  await pass(3 * MIN);
  expect(runs).toEqual([3 * MIN]);
});

test.each<[string, JobSchedule, number, boolean, number | undefined]>([
  ['an interval', every(10 * MIN), 50 * MIN, true, 10 * MIN],
  ['an interval', every(10 * MIN), 60 * MIN, false, 10 * MIN],
  ['a daily job', dailyAt9, 90 * MIN, true, 9 * HOUR],
  ['a daily job', dailyAt9, 180 * MIN, false, 9 * HOUR],
  ['a one-time job', at(-1 * HOUR), 1 * HOUR, true, undefined],
  ['a one-time job', at(-3 * HOUR), 3 * HOUR, false, undefined],
])('%s (%j), missed by %i ms: caught up %s', async (_name, schedule, lateMs, isCaughtUp, next) => {
  store(schedule, { nextRunAt: -lateMs });
  const { runs, service, dueIn } = start();
  await pass(0);
  expect(runs).toEqual(isCaughtUp ? [0] : []);
  if (next) expect(dueIn()).toBe(next);
  else expect(service.getJob('job')?.status).toBe('done');
});

test('after a weekend the run of this morning is caught up, but not that of Saturday', async () => {
  store(dailyAt9, { nextRunAt: 9 * HOUR });
  setClock(2 * DAY + 9.5 * HOUR);
  const { runs, dueIn } = start();
  await pass(0);
  expect([runs, dueIn()]).toEqual([[2 * DAY + 9.5 * HOUR], 23.5 * HOUR]);
});

test('a weekly interval comes due on a computer that is off every night', async () => {
  store(every(7 * DAY));
  const days: number[] = [];
  for (let day = 0; day < 15; day++) {
    setClock(day * DAY);
    const { runs, stop } = start();
    await pass(MIN);
    if (runs.length > 0) days.push(day);
    await stop();
  }
  expect(days).toEqual([7, 14]);
});

test('a time that no timer can wait for is kept and met', async () => {
  const { runs, create, dueIn } = start();
  create(at(40 * DAY));
  await pass(HOUR);
  expect([runs, dueIn()]).toEqual([[], 40 * DAY - HOUR]);
  setClock(40 * DAY - 2 * MIN);
  await pass(3 * MIN);
  expect(runs).toEqual([40 * DAY]);
});

test('after sleep, a recent run is caught up within a minute and an old one is marked as missed', async () => {
  const { service, runs, create } = start();
  create(dailyAt9);
  setClock(10 * HOUR);
  await pass(MIN);
  expect(runs).toEqual([10 * HOUR + MIN]);
  setClock(DAY + 12 * HOUR);
  await pass(MIN);
  expect(runs).toHaveLength(1);
  expect(service.listJobs()).toMatchObject([{ missedAt: MIDNIGHT + DAY + 9 * HOUR }]); // the window tells it
  setClock(11 * HOUR); // it was the clock
  await pass(MIN);
  expect(service.listJobs()[0]).not.toHaveProperty('missedAt');
  expect(service.listJobs()[0]?.nextRunAt).toBe(MIDNIGHT + DAY + 9 * HOUR);
});

test.each([
  ['a daily run', dailyAt9, 7 * HOUR],
  ['a daily run that is due right after it was set', dailyAt9, 9 * HOUR - 1000],
  ['a reminder that is due right after it was set', at(9 * HOUR), 9 * HOUR - 1000],
])('a clock that is hours ahead after the start does not leave out %s', async (_case, schedule, time) => {
  store(schedule, { nextRunAt: 9 * HOUR });
  setClock(15 * HOUR);
  const { runs } = start();
  await pass(5000);
  setClock(time);
  await pass(3 * HOUR);
  expect(runs.map((run) => Math.floor(run / HOUR))).toEqual([9]);
});

test.each([
  ['has run', { lastRunAt: MIDNIGHT + 4 * DAY + 9 * HOUR }],
  ['is new', { createdAt: MIDNIGHT + 4 * DAY + 9.5 * HOUR }],
])(
  'a clock that was days behind lets no job that %s run once more, nor look missed',
  async (_case, times) => {
    store(dailyAt9, { nextRunAt: 5 * DAY + 9 * HOUR, ...times });
    setClock(DAY + HOUR);
    const { runs, service, dueIn } = start();
    await pass(MIN);
    setClock(4 * DAY + 10 * HOUR);
    await pass(MIN);
    expect([runs, service.getJob('job')?.missedAt]).toEqual([[], undefined]);
    expect(dueIn()).toBe(23 * HOUR - MIN);
  },
);

test('a new schedule makes a job active again that was over or missed', async () => {
  store(at(-3 * HOUR), { nextRunAt: -3 * HOUR });
  const { runs, service } = start();
  await pass(0);
  expect(service.getJob('job')).toMatchObject({ status: 'done', missedAt: expect.any(Number) });
  service.updateJob('job', { name: 'Reminder' });
  expect(service.getJob('job')?.status).toBe('done');
  expect(service.updateJob('job', { schedule: at(9 * HOUR) })).not.toHaveProperty('missedAt');
  await pass(9 * HOUR);
  expect(runs).toEqual([9 * HOUR]);
});

test('a clock that is set back makes nothing run early or twice', async () => {
  const { runs, create } = start();
  create(dailyAt9);
  setClock(9 * HOUR - MIN);
  await pass(30_000);
  setClock(8 * HOUR);
  await pass(31_000); // the timer was set for 9:00
  expect(runs).toEqual([]);
  await pass(HOUR);
  expect(runs).toEqual([9 * HOUR]);
  setClock(9 * HOUR - 10 * MIN);
  await pass(HOUR);
  expect(runs).toHaveLength(1);
});

test('a run that is stopped with the program leaves no trace, and is done again after the next start', async () => {
  store(dailyAt9, { nextRunAt: -MIN });
  const first = start({ runMs: HOUR });
  await pass(10_000);
  await first.stop();
  await pass(DAY);
  expect(getScheduleStore().jobs[0]).toMatchObject({ runCount: 0, nextRunAt: MIDNIGHT - MIN });
  expect([first.runs, announced]).toEqual([[0], []]);

  setClock(20 * MIN);
  const second = start();
  await pass(0);
  expect(second.runs).toEqual([20 * MIN]);
});

test('each run is announced with what came of it, unless the job is silent', async () => {
  const good = start();
  good.create(every(MIN), { name: 'Loud' });
  good.create(every(MIN), { name: 'Silent', notify: false });
  await pass(MIN);
  await good.stop();
  const bad = start({ error: 'No model' });
  bad.create(every(MIN));
  refreshes = 0;
  await pass(2 * MIN);
  expect(refreshes).toBe(6); // the screens show failed and silent runs, too
  const loud = { jobId: expect.any(String), name: 'Loud' };
  expect(announced.slice(0, 2)).toEqual([
    { ...loud, summary: 'completed', success: true },
    { ...loud, summary: 'No model', success: false },
  ]);
  expect(announced).not.toContainEqual(expect.objectContaining({ name: 'Silent' }));
  expect(bad.service.listJobs().at(-1)?.lastResult).toMatchObject({ success: false, error: 'No model' });
});

test('a job can be changed while it runs', async () => {
  const { runs, service, create } = start({ runMs: 10 * MIN });
  const paused = create(every(MIN));
  const deleted = create(every(MIN));
  const moved = create(at(MIN));
  const movedIntoRun = create(at(MIN));
  const resumed = create(at(MIN));
  await pass(2 * MIN);
  service.pauseJob(paused.id);
  service.deleteJob(deleted.id);
  service.updateJob(moved.id, { schedule: at(HOUR) });
  service.updateJob(movedIntoRun.id, { schedule: at(5 * MIN) });
  service.pauseJob(resumed.id);
  expect(service.resumeJob(resumed.id)?.status).toBe('active'); // else quitting now would lose the run
  await pass(9 * MIN);
  const statuses = () => [paused, moved, movedIntoRun, resumed].map(({ id }) => service.getJob(id)?.status);
  expect(statuses()).toEqual(['paused', 'active', 'active', 'done']);
  await pass(2 * HOUR);
  expect(statuses()).toEqual(['paused', 'done', 'done', 'done']);
  expect(runs).toEqual([MIN, MIN, MIN, MIN, MIN, 11 * MIN, HOUR]);
  expect(service.listJobs()).toHaveLength(4);
});

test('a deletion that is taken back loses neither the place of the job nor its run', async () => {
  const { runs, service, create } = start();
  const first = create(at(MIN));
  await pass(1);
  create(every(DAY));
  service.deleteJob(first.id);
  await pass(MIN);
  expect(runs).toEqual([]);
  service.restoreJob(first);
  service.restoreJob(first);
  await pass(0);
  expect(runs).toEqual([MIN + 1]);
  expect(service.listJobs().map(({ status }) => status)).toEqual(['done', 'active']);
});

test('a job that is deleted while it runs is stopped, and begins anew when it comes back', async () => {
  const { runs, ended, service, create } = start({ runMs: HOUR });
  const job = create(dailyAt9);
  await pass(9 * HOUR + MIN);
  service.deleteJob(job.id);
  await pass(MIN);
  expect([ended, announced]).toEqual([[9 * HOUR + MIN], []]);
  service.restoreJob(job);
  await pass(2 * HOUR);
  expect(runs).toEqual([9 * HOUR, 9 * HOUR + 2 * MIN]);
  expect(service.getJob(job.id)).toMatchObject({ runCount: 1, nextRunAt: MIDNIGHT + 33 * HOUR });
});

test.each<[string, JobSchedule, Partial<ScheduleJob>, missedAt: number | undefined]>([
  ['a daily job', dailyAt9, { nextRunAt: -15 * HOUR }, -15 * HOUR],
  ['a reminder', at(-3 * HOUR), { nextRunAt: -3 * HOUR }, -3 * HOUR],
  ['one that is caught up', dailyAt9, { nextRunAt: -HOUR }, undefined],
  ['one that is still to come', dailyAt9, { nextRunAt: 9 * HOUR }, undefined],
  ['one that was paused', dailyAt9, { nextRunAt: -15 * HOUR, status: 'paused' }, undefined],
  ['an interval, which soon comes again', every(MIN), { nextRunAt: -15 * HOUR }, undefined],
])('the start marks as missed what the closed program did not run: %s', async (_name, schedule, job, due) => {
  store(schedule, job);
  const { stop } = start();
  await pass(DAY);
  await stop();
  expect(getScheduleStore().jobs[0]?.missedAt).toBe(due === undefined ? undefined : MIDNIGHT + due);
});

test('what was missed while the jobs were switched off is not marked', async () => {
  store(dailyAt9, { nextRunAt: -15 * HOUR });
  setScheduleStore({ ...getScheduleStore(), enabled: false });
  const { service } = start();
  service.toggleEnabled(true);
  await pass(MIN);
  expect(service.getJob('job')).toMatchObject({ runCount: 0, nextRunAt: MIDNIGHT + 9 * HOUR });
  expect(service.getJob('job')).not.toHaveProperty('missedAt');
});

test('jobs that were missed run four at a time, and those on time do not wait for them', async () => {
  const jobs = Array.from({ length: 10 }, (_, index) => ({ id: `missed ${index}` }));
  store(dailyAt9, { nextRunAt: -HOUR });
  const [stored] = getScheduleStore().jobs;
  setScheduleStore({ enabled: true, jobs: jobs.map((job) => ({ ...stored!, ...job })) });
  const { runs, service, create } = start({ runMs: MIN });
  create(at(10_000));
  await pass(0);
  service.deleteJob('missed 9');
  await pass(HOUR);
  expect(runs).toEqual([0, 0, 0, 0, 10_000, MIN, MIN, MIN, MIN, 2 * MIN]);
});

test('a job that waits for the network is still changed and deleted, and runs once there is one', async () => {
  let isOffline = true;
  const { runs, service, create } = start({ isOffline: () => isOffline });
  const [renamed, moved, paused, deleted] = [1, 2, 3, 4].map(() => create({ ...dailyAt9 }));
  await pass(9 * HOUR + 5000);
  service.updateJob(renamed!.id, { prompt: 'Work harder', schedule: { ...dailyAt9 } });
  service.updateJob(moved!.id, { schedule: { kind: 'cron', expr: '0 18 * * *', tz: 'UTC' } });
  service.pauseJob(paused!.id);
  service.deleteJob(deleted!.id);
  isOffline = false;
  await pass(MIN);
  expect(runs).toEqual([9 * HOUR + 6000]);
  expect(service.listJobs().map(({ runCount }) => runCount)).toEqual([1, 0, 0]);
});

test('a clock that is weeks ahead for a minute ends no one-time job', async () => {
  const { runs, service, create } = start();
  const job = create(at(DAY));
  setClock(30 * DAY);
  await pass(MIN);
  expect(service.getJob(job.id)?.status).toBe('done');
  setClock(HOUR);
  await pass(DAY);
  expect([runs, service.getJob(job.id)?.status]).toEqual([[DAY], 'done']);
});

test.each([
  ['ended by a clock that was ahead runs at its time', undefined, [DAY]],
  ['that had run at another time before, too', MIDNIGHT - DAY, [DAY]],
  ['that has run by such a clock does not run again', MIDNIGHT + DAY, []],
])('after a restart, a one-time job %s', async (_case, lastRunAt, times) => {
  store(at(DAY), { status: 'done', nextRunAt: DAY, lastRunAt });
  const { runs } = start();
  await pass(2 * DAY);
  expect(runs).toEqual(times);
});

test('while the service is disabled nothing waits; enabled again, jobs count from then', async () => {
  const { runs, service, create, dueIn } = start();
  create(every(MIN));
  const once = create(at(5 * MIN));
  service.toggleEnabled(false);
  await pass(HOUR);
  service.toggleEnabled(true);
  expect([runs, dueIn(), service.getJob(once.id)?.status]).toEqual([[], MIN, 'done']);
});

test('with a full disk jobs go on running, and a change by a person is refused whole', async () => {
  const { runs, service, create } = start();
  const job = create(every(MIN));
  disk.isFull = true;
  await pass(2 * MIN);
  expect(runs).toEqual([MIN, 2 * MIN]);
  const before = service.listJobs();
  const changes = [
    () => create(every(MIN)),
    () => service.updateJob(job.id, { name: 'Other' }),
    () => service.pauseJob(job.id),
    () => service.deleteJob(job.id),
    () => service.toggleEnabled(false),
  ];
  for (const change of changes) expect(change).toThrow('ENOSPC');
  expect([service.listJobs(), service.isEnabled()]).toEqual([before, true]);

  disk.isFull = false;
  await pass(MIN);
  expect(getScheduleStore().jobs).toEqual(service.listJobs());
});

test('a cleared field is cleared, and a refused change leaves the job as it was', () => {
  const { service, create } = start();
  const { id } = create(every(MIN), { modelId: 'm', startAt: MIDNIGHT + DAY, skillIds: ['a'] });
  service.updateJob(id, { modelId: undefined, startAt: undefined, skillIds: undefined });
  const job = service.getJob(id);
  expect(Object.keys(job ?? {})).not.toEqual(expect.arrayContaining(['modelId']));
  expect(job).toMatchObject({ writeToFile: true, notify: true });
  expect(() => service.updateJob(id, { name: 'New', schedule: every(1000) })).toThrow('at least 60 seconds');
  expect(service.getJob(id)).toBe(job);
});
