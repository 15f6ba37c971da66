import { randomUUID } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';

import { startOf } from '../../shared/cut-text';
import { FAILURES, errorOf, isFailure } from '../../shared/failures';
import { SCHEDULED_JOBS_CHANGED } from '../../shared/internal-channels';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { replaceById } from '../../shared/replace-by-id';
import { ageOf } from '../../shared/stopwatch';
import { createLimitedQueue } from '../../shared/task-queue';
import type {
  CreateJobPayload,
  ExecutionResult,
  ScheduleJob,
  ScheduleStore,
} from '../../shared/types/schedule';
import { getMainWindow, sendToMainWindow } from '../ipc/main-window';
import { log } from '../logging/logger';
import { normalizeScheduleJob } from '../settings/config-normalizers';
import { getScheduleStore, setScheduleStore } from '../settings/config-store';
import { runJob } from './job-runner';
import {
  computeNextRunAt,
  formatDelay,
  graceMsFor,
  hasRunSince,
  isDue,
  namesHour,
  reviseNextRunAt,
  shouldSkipMissed,
  validateSchedule,
} from './timing-rules';

/**
 * The longest wait of the timer. Timers measure running time: they stand still while the computer sleeps, and know
 * nothing of a clock that was set.
 */
const CLOCK_CHECK_MS = 60_000;

/** No timer is as late as this, so the computer was asleep or the program closed. */
const MISSED_MS = 10_000;
/** Of the jobs that were missed, because a provider refuses dozens of questions in the same second. */
const MAX_CATCHING_UP = 4;

const SUMMARY_CHARS = 500;

const logger = log.scope('schedule');

interface Run {
  /** It has not asked anything yet, and waits for its turn or for the network. A change of its job cancels it. */
  isOnHold: boolean;
  /** Ends it without a result. */
  cancel: () => void;
  ended: Promise<void>;
}

/**
 * Owns the scheduled jobs and runs them when they are due. A job waits for its `nextRunAt` while it is active, not
 * running, and the service is started and enabled. One timer serves all jobs.
 */
export class ScheduleService {
  readonly #runJob: typeof runJob;
  /** Never mutated, so that a change which cannot be stored is simply not adopted. */
  #store: ScheduleStore = getScheduleStore();
  #saved = this.#store;
  /** Aborts the runs; aborted itself while the service is stopped. */
  #signal = AbortSignal.abort();
  /** The runs in progress, by job id. */
  #runs = new Map<string, Run>();
  readonly #catchUpInTurn = createLimitedQueue(MAX_CATCHING_UP);
  /** One-time jobs that were too late by the clock. They come back if the clock was wrong. */
  readonly #expired = new Set<string>();
  /** Deleted jobs, which a person may want back. The window may know an older state of them. */
  readonly #deleted = new Map<string, ScheduleJob>();
  #timer?: NodeJS.Timeout;

  /** Tests pass in a run of their own. */
  constructor(run = runJob) {
    this.#runJob = run;
  }

  /** Arms the active jobs and catches up what was missed not too long ago. Returns how to stop. */
  start(): () => Promise<void> {
    logger.info('Starting service:', this.#store.jobs.length, 'jobs, enabled:', this.#store.enabled);
    const stopping = new AbortController();
    this.#signal = stopping.signal;
    this.#runs = new Map();
    for (const { id, status, lastRunAt = 0, nextRunAt = 0 } of this.#store.jobs) {
      if (status === 'done' && nextRunAt > Math.max(lastRunAt, Date.now())) this.#expired.add(id);
    }
    this.#checkClock();
    return () => this.#stop(stopping);
  }

  /**
   * Ends the runs in progress without a result. Their jobs keep the due time that has passed, so that the next start
   * catches them up.
   */
  async #stop(stopping: AbortController): Promise<void> {
    logger.info('Stopping service');
    clearTimeout(this.#timer);
    stopping.abort();
    await Promise.all([...this.#runs.values()].map(({ ended }) => ended));
    this.#save();
  }

  listJobs(): ScheduleJob[] {
    const isRunning = ({ id }: ScheduleJob) => this.#runs.get(id)?.isOnHold === false;
    return this.#store.jobs.map((job) => (isRunning(job) ? { ...job, isRunning: true } : job));
  }

  getJob(id: string): ScheduleJob | undefined {
    return this.#store.jobs.find((job) => job.id === id);
  }

  isEnabled(): boolean {
    return this.#store.enabled;
  }

  createJob(payload: CreateJobPayload): ScheduleJob {
    validateSchedule(payload.schedule);
    const now = Date.now();
    const { name, schedule, prompt, skillIds, startAt, modelId, writeToFile = true, notify = true } = payload;
    const given = { name, schedule, prompt, skillIds, startAt, modelId, writeToFile, notify };
    const own = { id: randomUUID(), status: 'active', runCount: 0, createdAt: now, updatedAt: now };
    const job = this.#arm(checked({ ...given, ...own }));
    this.#change({ jobs: [...this.#store.jobs, job] });
    logger.info('Created job:', job.name, job.id);
    return job;
  }

  /** A field that is given as undefined is cleared. Returns undefined if there is no such job. */
  updateJob(id: string, fields: Partial<ScheduleJob>): ScheduleJob | undefined {
    const job = this.getJob(id);
    if (!job) return undefined;
    if (fields.schedule) validateSchedule(fields.schedule);
    const edited = checked({ ...job, ...fields, id, updatedAt: Date.now() });
    const updated = hasSameTimes(edited, job) || 'status' in fields ? edited : renewed(edited);
    const isDueStill = this.#cancelHeldRun(id) && hasSameTimes(updated, job);
    const isRetimed = ('schedule' in fields && !isDueStill) || 'status' in fields;
    const result = isRetimed ? this.#arm(updated) : updated;
    this.#change({ jobs: replaceById(this.#store.jobs, result) });
    logger.info('Updated job:', result.name, id);
    return result;
  }

  /** Stops its run. The conversations of the job stay. */
  deleteJob(id: string): boolean {
    const job = this.getJob(id);
    if (!job) return false;
    this.#change({ jobs: this.#store.jobs.filter((other) => other !== job) });
    this.#cancelRun(id);
    this.#deleted.set(id, job);
    logger.info('Deleted job:', job.name, id);
    return true;
  }

  /** Takes the deletion of a job back. It returns to its place and keeps its due time, so that a stopped run begins anew. */
  restoreJob(deleted: ScheduleJob): ScheduleJob {
    const existing = this.getJob(deleted.id);
    if (existing) return existing;
    const job = checked(this.#deleted.get(deleted.id) ?? deleted);
    const jobs = [...this.#store.jobs, job];
    this.#change({ jobs: jobs.toSorted((one, other) => one.createdAt - other.createdAt) });
    this.#deleted.delete(job.id);
    logger.info('Restored job:', job.name, job.id);
    return job;
  }

  pauseJob(id: string): ScheduleJob | undefined {
    return this.updateJob(id, { status: 'paused' });
  }

  resumeJob(id: string): ScheduleJob | undefined {
    return this.updateJob(id, { status: 'active' });
  }

  /** Jobs store their skills by name. */
  renameSkill(oldName: string, newName: string): void {
    for (const job of this.#store.jobs) {
      if (!job.skillIds?.includes(oldName)) continue;
      this.#replace({ ...job, skillIds: job.skillIds.map((id) => (id === oldName ? newName : id)) });
    }
    this.#save();
  }

  /** Jobs count from now on when the service is enabled; nothing is caught up. Runs in progress go on. */
  toggleEnabled(enabled: boolean): void {
    for (const id of this.#runs.keys()) this.#cancelHeldRun(id);
    const jobs = this.#store.jobs.map((job) => this.#arm(job, enabled));
    this.#change({ enabled, jobs });
    logger.debug('Enabled:', enabled);
  }

  /** Stores a change by a person, and throws without changing anything if that fails. */
  #change(changes: Partial<ScheduleStore>): void {
    const store = { ...this.#store, ...changes };
    setScheduleStore(store);
    this.#store = store;
    this.#saved = store;
    this.#checkClock();
  }

  /** Changes a job on behalf of the clock. `#save` follows. */
  #replace(job: ScheduleJob): void {
    if (job === this.getJob(job.id)) return;
    this.#store = { ...this.#store, jobs: replaceById(this.#store.jobs, job) };
  }

  /** A failure must not keep jobs from running; the next check of the clock tries again. */
  #save(): void {
    if (this.#saved === this.#store) return;
    sendToMainWindow(SCHEDULED_JOBS_CHANGED);
    try {
      setScheduleStore(this.#store);
      this.#saved = this.#store;
    } catch (error) {
      logger.error('The jobs could not be stored:', error);
    }
  }

  /** Sets the next due time of a job, counted from now. */
  #arm(job: ScheduleJob, enabled = this.#store.enabled): ScheduleJob {
    if (job.status !== 'active' || !enabled || this.#signal.aborted) return job;
    return this.#armAt(computeNextRunAt(Date.now(), job.schedule, job.startAt), job);
  }

  #armAt(nextRunAt: number | undefined, job: ScheduleJob): ScheduleJob {
    if (nextRunAt === undefined && job.schedule.kind === 'at') {
      if (this.#runs.has(job.id)) return job; // it is done when that run has ended
      logger.debug('One-shot job expired:', job.name);
      return { ...job, status: 'done' };
    }
    if (nextRunAt === job.nextRunAt) return job;
    if (nextRunAt !== undefined) {
      logger.debug('Next run of', job.name, 'in', formatDelay(-ageOf(nextRunAt)));
      return { ...job, nextRunAt };
    }
    // An old due time would count as a missed run after the next start.
    const { nextRunAt: _old, ...unscheduled } = job;
    return unscheduled;
  }

  /** Starts the jobs that are due, and sets the timer for the next check. */
  #checkClock(): void {
    clearTimeout(this.#timer);
    const waiting = () => this.#waitingJobs();
    const now = Date.now();
    this.#reviveJobs(now);
    for (const job of waiting()) this.#checkJob(job, now);
    this.#save();
    const dueTimes = waiting().flatMap(({ nextRunAt }) => nextRunAt ?? []);
    if (dueTimes.length === 0 && this.#expired.size === 0) return;
    const wait = Math.min(CLOCK_CHECK_MS, ...dueTimes.map((due) => due - now));
    this.#timer = setTimeout(() => this.#checkClock(), wait).unref();
  }

  #waitingJobs(): ScheduleJob[] {
    const { enabled, jobs } = this.#store;
    if (!enabled || this.#signal.aborted) return [];
    return jobs.filter(({ id, status }) => status === 'active' && !this.#runs.has(id));
  }

  #checkJob(job: ScheduleJob, now: number): void {
    const { id, name, nextRunAt = Infinity } = job;
    if (isDue(now, job)) {
      logger.info('Due since', formatDelay(now - nextRunAt), 'and running now:', name);
      return this.#startRun(job, now - nextRunAt > MISSED_MS);
    }
    const isMissed = nextRunAt <= now && !hasRunSince(now, job);
    if (isMissed) logger.debug('Missed beyond grace, waiting for the next time:', name);
    // An interval names no time that could be missed, and soon comes again.
    const marked = isMissed && namesHour(job.schedule) ? { ...job, missedAt: nextRunAt } : job;
    const checked = this.#armAt(reviseNextRunAt(now, job), marked);
    if (checked.status === 'done') this.#expired.add(id);
    return this.#replace(checked);
  }

  /** A clock that shows a date far ahead, if only for a minute, makes jobs look missed. */
  #reviveJobs(now: number): void {
    for (const { missedAt, ...job } of this.#store.jobs) {
      // What can still be caught up was never missed. Its time may have come since the clock was set right.
      if (missedAt === undefined || shouldSkipMissed(now, missedAt, graceMsFor(job.schedule))) continue;
      this.#replace({ ...job, nextRunAt: missedAt, status: job.status === 'done' ? 'active' : job.status });
    }
    for (const id of this.#expired) {
      const job = this.getJob(id);
      if (job?.status !== 'done') this.#expired.delete(id);
      else if (job.nextRunAt !== undefined && job.nextRunAt > now && job.nextRunAt === dueTimeOf(job, now)) {
        this.#expired.delete(id);
        this.#replace({ ...job, status: 'active' });
      }
    }
  }

  #startRun(job: ScheduleJob, isMissed: boolean): void {
    const cancelling = new AbortController();
    const signal = AbortSignal.any([this.#signal, cancelling.signal]);
    const work = async () => {
      if (signal.aborted) return;
      run.isOnHold = false;
      const result = await this.#runJob(job, signal, (isOnHold) => (run.isOnHold = isOnHold));
      if (signal.aborted) return;
      this.#runs.delete(job.id);
      this.#record(job, result);
    };
    const run: Run = { isOnHold: isMissed, cancel: () => cancelling.abort(), ended: Promise.resolve() };
    this.#runs.set(job.id, run);
    run.ended = isMissed ? this.#catchUpInTurn(work) : work();
  }

  /** Its job has been changed by a person. If it is still due, it is started anew. Returns whether there was such a run. */
  #cancelHeldRun(id: string): boolean {
    return this.#runs.get(id)?.isOnHold === true && this.#cancelRun(id);
  }

  #cancelRun(id: string): boolean {
    this.#runs.get(id)?.cancel();
    return this.#runs.delete(id);
  }

  /** The job may have been changed during its run. */
  #record(started: ScheduleJob, result: ExecutionResult): void {
    const job = this.getJob(started.id);
    if (!job) return;
    const { startedAt: lastRunAt, finishedAt, success, error = '' } = result;
    const failedAt = success || isFailure(error, FAILURES.jobStopped) ? undefined : finishedAt;
    const lastRun = { lastRunAt, lastResult: result, failedAt, runCount: job.runCount + 1 };
    this.#replace(this.#afterRun({ ...job, ...lastRun }, started));
    this.#checkClock();
    if (job.notify === false) return;
    const summary = success ? 'completed' : startOf(error, SUMMARY_CHARS);
    const event = { jobId: job.id, name: job.name, summary, success };
    // What was missed runs while the window still loads, and other jobs run while it is closed.
    getMainWindow()?.sendWhenHeard(IPC_CHANNELS.SCHEDULE_EXECUTION_RESULT, event);
  }

  #afterRun(job: ScheduleJob, { schedule: ran }: ScheduleJob): ScheduleJob {
    const { schedule } = job;
    if (schedule.kind !== 'at') return this.#arm(job);
    const hasNewTime = ran.kind !== 'at' || ran.atMs !== schedule.atMs;
    return hasNewTime ? job : { ...job, status: 'done' };
  }
}

const dueTimeOf = ({ schedule, startAt }: ScheduleJob, now: number) =>
  computeNextRunAt(now, schedule, startAt);

/** A job with a new schedule begins anew, also when it was over. */
const renewed = ({ missedAt: _missedAt, ...job }: ScheduleJob): ScheduleJob =>
  job.status === 'done' ? { ...job, status: 'active' } : job;

const hasSameTimes = (one: ScheduleJob, other: ScheduleJob) =>
  isDeepStrictEqual([one.schedule, one.startAt], [other.schedule, other.startAt]);

/** Damaged jobs would be dropped when the settings are read again. */
function checked(fields: object): ScheduleJob {
  const job = normalizeScheduleJob(fields);
  if (!job) throw errorOf(FAILURES.incompleteJob);
  return job;
}

export const scheduleService = new ScheduleService();

/** Vault service: the scheduled jobs. Their runs write into the vault. */
export const startScheduleService = (): (() => Promise<void>) => scheduleService.start();
