import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { startModelEndpoint } from '../../../tests/support/model-endpoint';
import { modelSettings } from '../../../tests/support/model-settings';
import type { DesktopWindow } from '../../platform/desktop/types';
import { pause } from '../../shared/pause';
import type { ScheduleJob } from '../../shared/types/schedule';
import { setMainWindow } from '../ipc/main-window';
import { activeChatRuns, runInSession } from '../sessions/active-chat-runs';
import { listSessionsFromJsonl } from '../sessions/conversation-list';
import { saveModels, saveProviders } from '../settings/config-store';
import { getVaultPath, setVaultPath } from '../vault/current-vault';
import { closeVaultIndexer, initVaultIndexer } from '../vault/open-index';
import { runJob } from './job-runner';

const limit = vi.hoisted(() => ({ ms: undefined as number | undefined }));
vi.mock('../ai/answer-unattended', async (importOriginal) => {
  const { answerUnattended } = await importOriginal<typeof import('../ai/answer-unattended')>();
  const answer: typeof answerUnattended = (request) =>
    answerUnattended({ ...request, timeLimitMs: limit.ms ?? request.timeLimitMs });
  return { answerUnattended: answer };
});

const SKILL = (name: string) => `---\nname: ${name}\ndescription: About ${name}\n---\nDo it.`;

let model: Awaited<ReturnType<typeof startModelEndpoint>>;

beforeEach(async () => {
  setVaultPath(
    makeVault({
      '.marigrove/skills/sowing/SKILL.md': SKILL('sowing'),
      '.marigrove/skills/baking/SKILL.md': SKILL('baking'),
    }),
  );
  model = await startModelEndpoint();
  onTestFinished(() => model.close());
  const { providers, models } = modelSettings(model);
  saveProviders(providers);
  saveModels(models);
  const sink: Partial<DesktopWindow> = { send: () => {}, sendGrowing: () => {}, isDestroyed: () => false };
  setMainWindow(sink as DesktopWindow);
  limit.ms = undefined;
});

function run(more: Partial<ScheduleJob> = {}, signal?: AbortSignal, onHold?: (isOnHold: boolean) => void) {
  const job: ScheduleJob = {
    id: 'morning',
    name: 'Morning',
    prompt: 'What is there to do?',
    status: 'active',
    schedule: { kind: 'every', everyMs: 60_000 },
    runCount: 0,
    createdAt: 0,
    updatedAt: 0,
    ...more,
  };
  return runJob(job, signal ?? new AbortController().signal, onHold);
}

test('a run is a conversation of its own, with the name, the model and the skills of its job', async () => {
  model.reply('Sow radishes.');
  expect(await run({ modelId: 'small', skillIds: ['sowing', 'gone'] })).toEqual({
    jobId: 'morning',
    startedAt: expect.any(Number),
    finishedAt: expect.any(Number),
    success: true,
  });
  const [conversation] = await listSessionsFromJsonl();
  expect(conversation).toMatchObject({ title: 'Morning', scheduledJobId: 'morning', lastModelId: 'small' });
  const [asked] = model.requests;
  expect(asked?.system).toContain('About sowing');
  expect(asked?.system).not.toContain('About baking');
  expect(asked?.messages.at(-1)?.text).toMatch(/Nobody can answer or agree[^]*What is there to do\?$/);
});

test('the conversation names the model that is asked when the one of the job was deleted', async () => {
  model.reply('Sow radishes.');
  await run({ modelId: 'gone' });
  expect((await listSessionsFromJsonl())[0]?.lastModelId).toBe('large');
});

test('the log of a daily task keeps its earlier days', async () => {
  await initVaultIndexer(); // or the agent could read no notes
  onTestFinished(closeVaultIndexer);
  const call = (name: string, args = {}) => ({
    toolCalls: [{ name, args: { path: 'Evening review.md', ...args } }],
  });
  for (const day of ['Monday', 'Tuesday', 'Wednesday']) {
    // The model writes the note as if there were none, and reads it when it is told to.
    model.reply(call('write_file', { content: day }), ({ toolResults }) =>
      toolResults.at(-1)?.includes('Read it first') ? call('read_note_content') : 'Written.',
    );
    if (day !== 'Monday')
      model.reply(
        ({ toolResults }) =>
          call('write_file', { content: `${JSON.parse(toolResults.at(-1)!).content}\n${day}` }),
        'Written.',
      );
    expect(await run()).toMatchObject({ success: true });
  }
  expect(readFileSync(join(getVaultPath(), 'Evening review.md'), 'utf8')).toBe('Monday\nTuesday\nWednesday');
});

test('a failed run says why', async () => {
  model.reply({ status: 400, body: { error: { message: 'Out of order' } } });
  expect(await run()).toMatchObject({ success: false, error: expect.stringContaining('Out of order') });
  saveModels([]);
  const error = '[schedule] no model configured for job chat';
  expect(await run()).toMatchObject({ success: false, error });
});

test.each([
  [{ turnBudget: 1, tokenBudget: 0 }, 'The goal has paused, because it has used all its turns.'],
  [{ turnBudget: 9, tokenBudget: 1 }, 'The goal has paused, because it has used all its tokens.'],
])('a goal with the budget %j is not finished when that is used up', async (budget, reason) => {
  model.replyTo(/^你是 Marigrove AI 的目标达成判断器/, JSON.stringify({ verdict: 'continue' }));
  model.reply(
    { toolCalls: [{ name: 'create_goal', args: { description: 'All notes', ...budget } }] },
    'One.',
  );
  expect(await run()).toMatchObject({ success: false, error: expect.stringContaining(reason) });
});

test('a run that a person stops in its conversation counts as stopped', async () => {
  model.reply({ text: 'Thinking', ending: 'silence' });
  const result = run();
  await expect.poll(() => model.openRequests).toBe(1);
  const [conversation] = await listSessionsFromJsonl();
  activeChatRuns.stop(conversation?.id ?? '');
  expect(await result).toMatchObject({ success: false, error: 'The task was stopped' });
});

test('a run that takes too long is stopped and counts as failed', async () => {
  limit.ms = 300;
  model.reply({ text: 'Thinking', ending: 'silence' });
  const result = await run();
  expect(result).toMatchObject({ success: false, error: 'Job execution timed out after 7200s' });
  await expect.poll(() => model.openRequests).toBe(0);
});

test.each([
  ['leaves no conversation', false, 0],
  ['keeps its conversation when somebody has asked something there', true, 1],
])('a run that is cancelled before there was a network %s', async (_, isAsked, conversations) => {
  await model.close();
  const cancelling = new AbortController();
  const cancel = async () => {
    const [conversation] = await listSessionsFromJsonl();
    if (!conversation) return; // the tools are still starting
    if (isAsked) void runInSession(conversation.id, () => pause(100));
    cancelling.abort();
  };
  await run({}, cancelling.signal, (isOnHold) => void (isOnHold && cancel()));
  expect(await listSessionsFromJsonl()).toHaveLength(conversations);
});
