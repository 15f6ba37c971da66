/*
 * Builds a filled schedule store in which all times are counted back from one moment. The jobs are
 * written in a short form, with hours since the last run, and asStored turns each into a stored
 * job with an id, timestamps and a last result. With the same value for now, the result is the
 * same every time.
 */
import type {
  ExecutionResult,
  JobSchedule,
  ScheduleJob,
  ScheduleStore,
} from '../../src/shared/types/schedule';

const HOUR_MS = 3_600_000;

interface SampleJob extends Pick<ScheduleJob, 'name' | 'status' | 'prompt' | 'runCount'> {
  schedule: JobSchedule;
  /**
   * Works only together with outcome: if either is missing, the job is stored without a last run.
   */
  hoursSinceRun?: number;
  outcome?: Pick<ExecutionResult, 'success' | 'output' | 'error'>;
}

/** Jobs in every state. */
export function sampleSchedule(now = Date.now()): ScheduleStore {
  const jobs: SampleJob[] = [
    {
      name: 'Morning look at the balcony',
      schedule: { kind: 'cron', expr: '30 7 * * *' },
      status: 'active',
      prompt: 'Look at the sowing calendar and tell me what to do on the balcony today, in one sentence.',
      runCount: 41,
      hoursSinceRun: 6,
      outcome: { success: true, output: 'Sow the second row of radishes, and water before ten.' },
    },
    {
      name: '周五周报',
      schedule: { kind: 'cron', expr: '0 15 * * 5' },
      status: 'active',
      prompt: '按照周报模板，总结这一周的进展。',
      runCount: 9,
      hoursSinceRun: 70,
      outcome: { success: false, error: 'The model endpoint could not be reached' },
    },
    {
      name: 'Sort the inbox',
      schedule: { kind: 'every', everyMs: 12 * HOUR_MS },
      status: 'paused',
      prompt: 'Suggest a folder and tags for every note in the inbox.',
      runCount: 3,
    },
    {
      name: 'Remind me of the piano tuner',
      schedule: { kind: 'at', atMs: now - 48 * HOUR_MS },
      status: 'done',
      prompt: 'Remind me to ask Ms Adeyemi for a date.',
      runCount: 1,
      hoursSinceRun: 48,
      outcome: { success: true, output: 'Ask Ms Adeyemi for a date before May.' },
    },
  ];
  // The ids follow the position in the list, from sample-job-0 on, so a new job belongs at the end
  // if existing ids are to stay.
  return { enabled: true, jobs: jobs.map((job, place) => asStored(job, `sample-job-${place}`, now)) };
}

function asStored({ hoursSinceRun, outcome, ...job }: SampleJob, id: string, now: number): ScheduleJob {
  // Sixty days back, so a last run should lie less than 1440 hours ago to come after the creation.
  const createdAt = now - 60 * 24 * HOUR_MS;
  // Compared with undefined, so that 0 hours still counts as a run that started just now.
  if (hoursSinceRun === undefined || !outcome) return { ...job, id, createdAt, updatedAt: createdAt };
  // With 6 hours, the run starts 21,600,000 ms before now and finishes 8 seconds after its start.
  const startedAt = now - hoursSinceRun * HOUR_MS;
  const lastResult = { jobId: id, startedAt, finishedAt: startedAt + 8000, ...outcome };
  return { ...job, id, createdAt, updatedAt: startedAt, lastRunAt: startedAt, lastResult };
}
