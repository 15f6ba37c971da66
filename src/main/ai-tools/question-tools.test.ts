/*
 * Plays the person's part for the two tools that ask something in the window and wait for the
 * answer. A tool sends its request to the fake window, which looks up the waiting call in the
 * shared map and hands it the next prepared answer. Every call has the id call_1, so one has to
 * end before the next begins. The second test also needs a vault on disk and a real session,
 * because the chosen project is recorded there.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import type { EventSink } from '../../platform/desktop/types';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { HilAnswer } from '../../shared/types/messages';
import { keepWaiting } from '../ipc/wait-for-answer';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { setVaultPath } from '../vault/current-vault';
import { createAskUserTool } from './ask-user-tool';
import { callFrom } from './calling-session';
import type { AgentToolResult } from './define-tool';
import { createSetProjectTool, type ProjectAnswer } from './set-project-tool';

/** A fake window that answers each question with the next of these answers. */
function playWindow<Answer>(pending: Map<string, (answer: Answer) => void>, answers: Answer[]) {
  // Filled on each send, so a test can still look at it after the calls.
  const requests: unknown[] = [];
  const window: EventSink = {
    send(channel, ...payload) {
      requests.push([channel, ...payload]);
      const next = answers.shift();
      // The answer comes only after send has returned, which lets a tool register its call after
      // sending. The check is against undefined because null is an answer of its own; with no
      // answers left, the call stays open.
      if (next !== undefined) queueMicrotask(() => pending.get('call_1')?.(next));
    },
    sendGrowing: () => {},
    isDestroyed: () => false,
  };
  return { window, requests };
}

const read = ({ content: [item] }: AgentToolResult): unknown =>
  JSON.parse(item?.type === 'text' ? item.text : '');

test('ask_user gives the model what the person answered, or says that nobody did', async () => {
  const pending = new Map<string, (answer: HilAnswer | null) => void>();
  // Three answers for the confirmations and one for the choice. The fifth call finds none and runs
  // into the timeout.
  const { window, requests } = playWindow(pending, [['a', 'b'], 'cancel', null, 'Tea']);
  const tool = createAskUserTool(window, pending);
  const question = { type: 'confirm', title: 'Go on?' };
  expect(read(await tool.execute('call_1', question))).toEqual(['a', 'b']);
  expect(read(await tool.execute('call_1', question))).toBe('cancel');
  expect(read(await tool.execute('call_1', question))).toBeNull();
  expect(requests[0]).toEqual([IPC_CHANNELS.AI_HIL_REQUEST, { callId: 'call_1', ...question }]);

  const choice = { type: 'single_choice', title: 'Which?' };
  // A plain string becomes both label and value, and an option without a value takes its label, so
  // the window gets pairs only.
  const options = ['Tea', { label: 'Roof', value: 'r' }, { label: 'Wall' }];
  expect(read(await tool.execute('call_1', { ...choice, options }))).toBe('Tea');
  const offered = [
    { label: 'Tea', value: 'Tea' },
    { label: 'Roof', value: 'r' },
    { label: 'Wall', value: 'Wall' },
  ];
  expect(requests[3]).toEqual([
    IPC_CHANNELS.AI_HIL_REQUEST,
    { callId: 'call_1', ...choice, options: offered },
  ]);

  // Has to come before the call, so that the timer of the question is a fake one.
  vi.useFakeTimers();
  const unanswered = tool.execute('call_1', question);
  const isWaiting = () => pending.size === 1;
  // The sign of life comes at 50 s. At 100 s the question is still open, and at 110 s, 60 s after
  // that sign, it has ended.
  await vi.advanceTimersByTimeAsync(50_000);
  keepWaiting('call_1'); // the person is still writing
  await vi.advanceTimersByTimeAsync(50_000);
  expect(isWaiting()).toBe(true);
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(read(await unanswered)).toEqual({ timeout: true, message: '用户未响应' });
  // A question that timed out must not stay in the map.
  expect(pending.size).toBe(0);
});

test('set_project moves the conversation that asked to the project that the person chose', async () => {
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  setVaultPath(vault);
  const session = await MarigroveSessionManager.create(vault);
  const pending = new Map<string, (answer: ProjectAnswer) => void>();
  // One answer for each call that reaches the window. The calls for unknown projects use none, or
  // the later ones would get the wrong answer.
  const { window, requests } = playWindow(pending, [
    { confirmed: true, projectId: 'House' },
    { confirmed: false, projectId: 'Garden' },
    { confirmed: true, projectId: null },
  ]);
  const tool = callFrom(session)(createSetProjectTool(window, pending));
  const call = async (project: string | null) => read(await tool.execute('call_1', { project, reason: 'r' }));

  expect(await call('Garden')).toEqual({ error: 'Project "Garden" not found', availableProjects: [] });
  for (const name of ['House', 'Garden']) mkdirSync(join(vault, '1. Project', name), { recursive: true });
  // Longer than the 2000 characters that the answer may quote.
  writeFileSync(join(vault, '1. Project/House/MOC.md'), 'x'.repeat(5000));
  // A path that leads out of the project folder is treated like an unknown name, even though a
  // project called Garden exists. The list comes back sorted, not in the order of creation.
  expect(await call('../Garden')).toEqual({
    error: 'Project "../Garden" not found',
    availableProjects: ['Garden', 'House'],
  });
  expect(requests).toEqual([]);

  // The model asked for Garden but the person picked House, and the person's choice counts.
  expect(await call('Garden')).toEqual({
    confirmed: true,
    project: 'House',
    message: 'Project switched to "House"',
    mocSummary: 'x'.repeat(2000),
  });
  expect(session.getLastSessionMeta()?.projectId).toBe('House');
  const conversationId = session.getSessionId();
  const request = { callId: 'call_1', conversationId, project: 'Garden', reason: 'r' };
  expect(requests).toEqual([[IPC_CHANNELS.AI_PROJECT_CONFIRM_REQUEST, request]]);

  // Without confirmation the projectId in the answer is ignored, and the session stays with House.
  expect(await call('Garden')).toEqual({ confirmed: false, message: '用户拒绝切换 project' });
  expect(session.getLastSessionMeta()?.projectId).toBe('House');
  const inbox = { confirmed: true, project: null, message: 'Project removed, conversation moved to inbox' };
  expect(await call(null)).toEqual(inbox);
  expect(session.getLastSessionMeta()?.projectId).toBeNull();
});
