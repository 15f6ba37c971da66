/*
 * Checks the screen of the scheduled jobs against a small api held in memory. The variable jobs is
 * the stored list: scheduleList reads it, scheduleDelete changes it, and a test can replace it and
 * call tellRun to have the mounted view load again. A view is rendered before each test, so a test
 * that needs another api or a fresh start calls cleanup first and renders for itself.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import type { ConversationSummary } from '../../../shared/types/conversations';
import type { ScheduleJob } from '../../../shared/types/schedule';
import type { ModelConfig } from '../../../shared/types/settings';
import { useModelLists } from '../services/model-lists';
import { SchedulesView } from './SchedulesView';

/**
 * 150,000 ms are 2.5 minutes, which the list is expected to round to "every 3 min".
 */
const job = (id: string, more: Partial<ScheduleJob> = {}): ScheduleJob => ({
  id,
  name: `Job ${id}`,
  prompt: 'Work',
  status: 'active',
  schedule: { kind: 'every', everyMs: 150_000 },
  runCount: 0,
  createdAt: 0,
  updatedAt: 0,
  ...more,
});
const run = (id: string, scheduledJobId: string | null, updatedAt: number) =>
  ({ id, title: `Run ${id}`, scheduledJobId, updatedAt }) as ConversationSummary;

let jobs: ScheduleJob[];
/**
 * Filled by the stubbed onScheduledJobsChanged; the function that it returns takes the listener
 * out again.
 */
const listeners = new Set<() => void>();
const tellRun = () => listeners.forEach((listener) => listener());
const api = {
  scheduleList: async () => jobs,
  // c1 and c2 belong to job a and come oldest first, so the view has to reorder them; c3 belongs
  // to no job.
  conversationList: async () => [run('c1', 'a', 1), run('c2', 'a', 2), run('c3', null, 3)],
  getConfig: async () => ({ enabled: true }),
  getModels: async () => [],
  skillList: async () => [],
  schedulePause: vi.fn(async () => null),
  scheduleDelete: vi.fn(async (id: string) => {
    // Without this, the deleted job would be back with the next scheduleList.
    jobs = jobs.filter((other) => other.id !== id);
    return true;
  }),
  scheduleCreate: vi.fn(),
  scheduleUpdate: vi.fn(),
};
const onOpenConversation = vi.fn();

beforeEach(async () => {
  // Forgets the recorded calls but keeps the implementations passed to vi.fn.
  vi.clearAllMocks();
  const lastResult = { jobId: 'b', startedAt: 1, finishedAt: 2, success: false, error: 'No connection' };
  // Job b is done, so its row should say "never" although nextRunAt is set.
  jobs = [job('a'), job('b', { status: 'done', lastRunAt: 1, nextRunAt: 1, lastResult })];
  vi.stubGlobal('api', api);
  vi.stubGlobal('internal', {
    ...window.internal,
    onScheduledJobsChanged: (listener: () => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  });
  Element.prototype.scrollIntoView = () => {};
  // The async act lets the first loads settle, so each test starts with the jobs on screen.
  await act(async () => render(<SchedulesView onOpenConversation={onOpenConversation} />));
});

const button = (name: string | RegExp) => screen.getByRole('button', { name });
/**
 * Waits for the promises that the click sets off, so the lines after it can check the result at
 * once.
 */
const press = (name: string | RegExp) => act(async () => fireEvent.click(button(name)));
const type = (name: string, value: string) =>
  fireEvent.change(screen.getByRole('textbox', { name }), { target: { value } });

test('a job shows its runs, the newest first, and each opens in the chat', async () => {
  await press(/^Job a.*every 3 min.*never/);
  expect(screen.getByText(/Run History/)).toHaveProperty('textContent', 'Run History · 2');
  const runs = screen.getAllByRole('button', { name: /^Run/ });
  // "Run c2" has six characters; the cut leaves out whatever else the button shows.
  expect(runs.map(({ textContent }) => textContent?.slice(0, 6))).toEqual(['Run c2', 'Run c1']);
  fireEvent.click(runs[0]!);
  expect(onOpenConversation).toHaveBeenCalledWith('c2');
});

test('a failed job says why; a deleted one leaves the screen', async () => {
  await press(/^Job b.*never/);
  expect(screen.getAllByText('Failed')).toHaveLength(2); // in the list, and on the card
  expect(screen.getByText('No connection')).toBeTruthy();
  expect(button('Resume')).toBeTruthy();
  await press('Delete');
  expect(screen.getByText(/^Select a task/)).toBeTruthy();
  expect(screen.queryByText('Job b')).toBeNull();
});

test('a list that could not be loaded says so, and can be tried again', async () => {
  // The view from beforeEach has to go, or its jobs would be found next to those of the new one.
  cleanup();
  vi.spyOn(console, 'error').mockReturnValue();
  // Only the first call fails; the second falls through to api.scheduleList and finds the jobs.
  const scheduleList = vi.fn(api.scheduleList).mockRejectedValueOnce(new Error('busy'));
  vi.stubGlobal('api', { ...api, scheduleList });
  await act(async () => render(<SchedulesView onOpenConversation={onOpenConversation} />));
  // A failed load must not look like an empty list.
  expect(screen.queryByText('No scheduled tasks yet.')).toBeNull();
  expect(screen.getByRole('alert').textContent).toContain('could not be loaded');
  await press('Try again');
  expect(button(/^Job a/)).toBeTruthy();
});

test('a job that has run meanwhile shows it', async () => {
  await press(/^Job a/);
  jobs = [job('a', { lastResult: { jobId: 'a', startedAt: 1, finishedAt: 2, success: false } })];
  await act(async () => tellRun());
  expect(screen.getAllByText('Failed')).toHaveLength(2); // in the list, and on the card
});

test('a refused job stays in the form, which creates only one job for a double click', async () => {
  await press(/^Job a/);
  await press('Edit');
  // Pressed while job a is being edited: the form must now create a job and not update that one.
  await press('New Task');
  type('Task Name', 'New');
  type('AI Prompt', 'Work');
  // A refusal is an answer with success false, not a rejected promise.
  api.scheduleCreate.mockResolvedValueOnce({ success: false, error: 'Invalid' });
  await press('Create');
  expect(screen.getByText(/^Operation failed, please check input\s+Invalid$/)).toBeTruthy();
  expect(screen.getByRole('textbox', { name: 'Task Name' })).toHaveProperty('value', 'New');

  api.scheduleCreate.mockResolvedValue({ success: true, job: job('c') });
  // Both clicks fall into one act, so the second comes before the answer to the first has been
  // handled.
  await act(async () => {
    fireEvent.click(button('Create'));
    fireEvent.click(button('Create'));
  });
  expect(screen.queryByRole('textbox')).toBeNull();
  // One refused try and one for the double click; a third call would mean a second job.
  expect(api.scheduleCreate).toHaveBeenCalledTimes(2);
  expect(api.scheduleUpdate).not.toHaveBeenCalled();
  // Closing the form leads back to the job that was selected before it.
  expect(screen.getByRole('heading', { name: 'Job a' })).toBeTruthy();
});

test('a click on another job leaves the form, and what was typed stays with its job', async () => {
  await press(/^Job a/);
  await press('Edit');
  type('AI Prompt', 'Work harder');
  await press(/^Job b/);
  expect(screen.queryByRole('textbox')).toBeNull();
  await press('Edit');
  const prompt = () => screen.getByRole('textbox', { name: 'AI Prompt' });
  expect(prompt()).toHaveProperty('value', 'Work');
  await press(/^Job a/);
  await press('Edit');
  expect(prompt()).toHaveProperty('value', 'Work harder');
  // Drops the draft of job a. Drafts outlive the view, so it could otherwise turn up in a later
  // test.
  await press('Cancel');
});

test('while all jobs are switched off, the screen says so and names no next run', async () => {
  cleanup();
  // nextRunAt is set on purpose: the row must still say "never" while everything is switched off.
  jobs = [job('a', { nextRunAt: 1 })];
  vi.stubGlobal('api', { ...api, getConfig: async () => ({ enabled: false }) });
  await act(async () => render(<SchedulesView onOpenConversation={onOpenConversation} />));
  expect(screen.getByText('All tasks are switched off in Settings → Schedule.')).toBeTruthy();
  expect(button(/^Job a.*Switched off.*never/)).toBeTruthy();
});

test('a job whose model was deleted says which one is asked instead', async () => {
  const model = (id: string, name: string): ModelConfig => ({
    id,
    name,
    providerId: 'played',
    modelId: id,
    role: 'primary',
    isDefault: false,
  });
  const models = [model('large', 'Played Large'), model('small', 'Played Small')];
  // api.getModels returns an empty list, so the models are put straight into the store.
  useModelLists.setState({ models, defaultModelId: 'large' });
  jobs = [job('a', { modelId: 'small' }), job('b', { modelId: 'deleted' })];
  await act(async () => tellRun());
  await press(/^Job a/);
  expect(screen.getByText('Model').nextSibling?.textContent).toBe('Played Small');
  await press(/^Job b/);
  // No model has the id 'deleted', so the default one, Played Large, is named together with the
  // reason.
  expect(screen.getByText('Model').nextSibling?.textContent).toMatch(/^Played Large.*was deleted/);
  await press('Edit');
  const choice = screen.getByRole('combobox', { name: 'Model' });
  // The form keeps the deleted id as its value until the person chooses something else.
  expect(choice).toHaveProperty('value', 'deleted');
  fireEvent.change(choice, { target: { value: '' } }); // its next run asks the default model without a word
  api.scheduleUpdate.mockResolvedValueOnce({ success: true, job: job('b') });
  await press('Save');
  // The empty choice is saved as undefined, not as an empty string.
  expect(api.scheduleUpdate).toHaveBeenCalledWith('b', expect.objectContaining({ modelId: undefined }));
});

test('a skill that has been deleted can be taken out of its job', async () => {
  jobs = [job('a', { skillIds: ['gone'] })];
  await act(async () => tellRun());
  await press(/^Job a/);
  await press('Edit');
  // skillList is empty, so the skill has no name to show and its button goes by the id.
  await press('gone');
  api.scheduleUpdate.mockResolvedValueOnce({ success: true, job: job('a') });
  await press('Save');
  // Once its last skill is taken out, the job is saved with undefined and not with an empty array.
  expect(api.scheduleUpdate).toHaveBeenCalledWith('a', expect.objectContaining({ skillIds: undefined }));
});

test('what was typed for a job is there again after a look at another view, until it is saved or cancelled', async () => {
  await press('New Task');
  type('AI Prompt', 'A long prompt');
  // Unmounting stands for the change to another view; the draft has to survive it.
  cleanup();
  await act(async () => render(<SchedulesView onOpenConversation={onOpenConversation} />));
  await press('New Task');
  const prompt = () => screen.getByRole('textbox', { name: 'AI Prompt' });
  expect(prompt()).toHaveProperty('value', 'A long prompt');
  type('Task Name', 'New');
  api.scheduleCreate.mockResolvedValueOnce({ success: true, job: job('c') });
  // A successful save ends the draft, and so does Cancel further down: both times the next new
  // form is empty.
  await press('Create');
  await press('New Task');
  expect(prompt()).toHaveProperty('value', '');
  type('AI Prompt', 'Another');
  await press('Cancel');
  await press('New Task');
  expect(prompt()).toHaveProperty('value', '');
});
