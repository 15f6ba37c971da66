/*
 * Checks the wording of schedules in both languages, then takes one job through the whole settings
 * panel against a stubbed bridge. The panel test covers a disabled scheduler, a refused update and
 * a finished run, in that order on the same rendered panel, so each step builds on the one before.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import type { JobSchedule, ScheduleJob } from '../../../../../shared/types/schedule';
import { describeSchedule } from './JobCard';
import { ScheduleSettingsPanel } from './ScheduleSettingsPanel';

test.each<[JobSchedule, en: string, zh: string]>([
  [{ kind: 'cron', expr: '0 9 * * *' }, '0 9 * * *', '0 9 * * *'],
  [{ kind: 'every', everyMs: 45 * 60_000 }, 'Every 45m', '每 45 分钟'],
  [{ kind: 'every', everyMs: 120 * 60_000 }, 'Every 2h', '每 2 小时'],
  [{ kind: 'every', everyMs: 90 * 60_000 }, 'Every 1h 30m', '每 1 小时 30 分钟'],
])('%j reads "%s" or "%s"', (schedule, en, zh) => {
  expect([describeSchedule(schedule, 'en'), describeSchedule(schedule, 'zh')]).toEqual([en, zh]);
});

test('the cards follow the runs, offer what the state allows, and a refusal says why', async () => {
  const lastResult = { jobId: 'a', startedAt: 1, finishedAt: 2, success: false };
  const job: ScheduleJob = {
    id: 'a',
    name: 'Job a',
    prompt: 'Work',
    status: 'active',
    schedule: { kind: 'cron', expr: '0 9 * * *' },
    runCount: 0,
    createdAt: 0,
    updatedAt: 0,
  };
  // The stubbed scheduleList reads this variable at each call, so assigning a new array later
  // changes what the next load returns.
  let jobs = [job];
  // Replaced by the panel's own listener once it subscribes, which lets the test announce a change
  // as the main process would.
  let tellResult = () => {};
  vi.stubGlobal('api', {
    scheduleList: async () => jobs,
    getConfig: async () => ({ enabled: false }),
    getModels: async () => [],
    skillList: async () => [],
    scheduleUpdate: async () => ({ success: false, error: 'Invalid cron expression: "0 9 * *"' }),
  });
  vi.stubGlobal('internal', {
    ...window.internal,
    onScheduledJobsChanged: (listener: () => void) => {
      tellResult = listener;
      return () => {};
    },
  });
  // The test DOM may lack this method, so an empty one stands in for it.
  Element.prototype.scrollIntoView = () => {};
  await act(async () => render(<ScheduleSettingsPanel />));

  const card = () => screen.getByRole('listitem');
  const buttons = () => [...card().querySelectorAll('button')].map((one) => one.getAttribute('aria-label'));
  const press = (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })));
  // The job is stored as active, but the badge follows the global switch, which getConfig reports
  // as off.
  expect(card().textContent).toMatch(/^Job aSwitched off0 9 \* \* \*Last run: NeverNext run: Never0 runs$/);
  expect(buttons()).toEqual(['Pause', 'Edit', 'Delete']);
  expect(screen.getByRole('switch', { name: 'Enable scheduling' }).getAttribute('aria-checked')).toBe(
    'false',
  );

  await press('Edit');
  await press('Save');
  expect(screen.getByRole('alert').textContent).toBe(
    'Failed to update task: Invalid cron expression: "0 9 * *"',
  );
  // The form stays open after the refusal, so what was entered can be corrected.
  expect(screen.getByRole('button', { name: 'Save' })).toBeTruthy();

  // The time is 1 and not 0 because the card reads 0 as never having run.
  jobs = [{ ...job, status: 'done', runCount: 1, lastRunAt: 1, lastResult }];
  await act(async () => tellResult());
  expect(card().textContent).toMatch(/^Job aCompleted.*Last run: .*\(Failed\)1 run$/);
  // A finished job can be neither paused, resumed nor edited.
  expect(buttons()).toEqual(['Delete']);
});
