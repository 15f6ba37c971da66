/*
 * Tests the handlers for conversations, project replies, steering, model checks and sections of
 * the system prompt by sending requests through answerRequest, with a bare object in place of the
 * window. The handlers are registered once, while each test gets a new vault and a new session
 * system. Whatever the handlers send to the window is collected in one array that is not emptied
 * between tests, so assertions look at its last element.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, onTestFinished, test } from 'vitest';

import { startModelEndpoint } from '../../../tests/support/model-endpoint';
import { modelSettings } from '../../../tests/support/model-settings';
import type { DesktopWindow } from '../../platform/desktop/types';
import type { RequestChannel } from '../../shared/channel';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { callFrom } from '../ai-tools/calling-session';
import { createSetProjectTool } from '../ai-tools/set-project-tool';
import { answerRequest } from '../ipc/handle';
import { registerLangfuseHandlers } from '../langfuse/handlers';
import { registerSessionHandlers } from '../sessions/session-handlers';
import { getCurrentSession, initSessionSystem } from '../sessions/session-system';
import { saveProviders } from '../settings/config-store';
import { registerSystemPromptHandlers } from '../system-prompt/handlers';
import { setVaultPath } from '../vault/current-vault';
import { registerAIHandlers } from './ai-handlers';
import { windowReplies } from './run/pending-replies';

registerAIHandlers();
registerSessionHandlers();
registerSystemPromptHandlers();
registerLangfuseHandlers();

/**
 * Holds the first payload of each send; the channel is dropped, so an event can be told only by
 * its fields.
 */
const events: unknown[] = [];
const sink: Pick<DesktopWindow, 'send'> = { send: (_channel, ...payload) => void events.push(payload[0]) };
const window = sink as DesktopWindow; // the handlers use nothing else of a window
/**
 * NoInfer lets the channel alone decide the argument types, so a wrong argument is a type error
 * and does not widen Args. The cast gives the answer the type that the channel promises.
 */
const ask = <Args extends unknown[], Answer>(
  channel: RequestChannel<Args, Answer>,
  ...args: NoInfer<Args>
): Promise<Answer> => answerRequest(window, channel, args) as Promise<Answer>;

let sessions = '';
// The vault must be set before the session system starts, because the conversations are stored
// inside it. A new folder each time keeps the conversations of one test out of the next.
beforeEach(async () => {
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  sessions = join(vault, '.marigrove', 'sessions');
  setVaultPath(vault);
  await initSessionSystem();
});

test('after the current conversation is deleted, the newest one becomes the current one', async () => {
  expect(getCurrentSession()?.getMessageCount()).toBe(0);
  expect(readdirSync(sessions)).toEqual([]); // an empty conversation has no file

  const { sessionId: older } = await ask(IPC_CHANNELS.AI_SESSION_CREATE, 'Older');
  const { sessionId: newer, sessionFile } = await ask(IPC_CHANNELS.AI_SESSION_CREATE, 'Newer');
  expect(getCurrentSession()?.getSessionId()).toBe(newer);
  // An id without its first nine characters is found as well, and the answer carries the full one.
  expect(await ask(IPC_CHANNELS.AI_SESSION_LOAD, older.slice(9))).toMatchObject({ id: older, name: 'Older' });
  expect(getCurrentSession()?.getSessionId()).toBe(older);
  expect(events.at(-1)).toMatchObject({ sessionId: older, used: 0 });
  // Once real usage is recorded, the next load reports its total of 64,000, and neither the 60,000
  // of input nor the 0 from before.
  getCurrentSession()?.appendRealUsage({ inputTokens: 60_000, totalTokens: 64_000, modelId: 'tea-1' });
  await ask(IPC_CHANNELS.AI_SESSION_LOAD, older, true);
  expect(events.at(-1)).toMatchObject({ sessionId: older, used: 64_000 }); // with system prompt and tools

  // With true as the last argument, the load has just worked for the older conversation, which is
  // the current one; for the newer one, which is not, it answers null.
  expect(await ask(IPC_CHANNELS.AI_SESSION_LOAD, newer, true)).toBeNull();
  await expect(ask(IPC_CHANNELS.AI_SESSION_DELETE, '-')).rejects.toThrow('Session not found: -');
  await ask(IPC_CHANNELS.AI_SESSION_DELETE, newer);
  expect(existsSync(sessionFile)).toBe(false);
  expect(getCurrentSession()?.getSessionId()).toBe(older);
});

test('a project goes to the conversation that asked for it, or to the current one when none waits', async () => {
  const answers: unknown[] = [];
  // Plays a tool call that waits for its answer. The map belongs to the module and outlives the
  // test, so the entry is taken out at the end even if an assertion fails first.
  windowReplies.pendingProjectConfirms.set('call', (answer) => void answers.push(answer));
  onTestFinished(() => void windowReplies.pendingProjectConfirms.delete('call'));
  const confirm = (callId: string, projectId: string) =>
    ask(IPC_CHANNELS.AI_PROJECT_CONFIRM_RESPONSE, { callId, confirmed: true, projectId });

  await confirm('call', 'Garden');
  expect(answers).toEqual([{ confirmed: true, projectId: 'Garden' }]);
  // The handler only passes the answer on: the conversation stays untouched, because acting on the
  // answer is left to the call that waited.
  expect(getCurrentSession()?.getLastSessionMeta()).toBeNull();
  await confirm('too late', 'Piano');
  expect(getCurrentSession()?.getLastSessionMeta()?.projectId).toBe('Piano');
  // An answer to a question has no such second way: with no call waiting under its id it is
  // dropped, and the sender gets false.
  expect(await ask(IPC_CHANNELS.AI_HIL_RESPONSE, { callId: 'nobody', answer: 'yes' })).toBe(false);
});

test('a reply after the timeout still sets the project of the conversation that asked', async () => {
  // Kept in a variable because getCurrentSession returns another conversation once "Another" has
  // been created.
  const asking = getCurrentSession()!;
  // Two steps up from .marigrove/sessions is the root of the vault, so this makes the folder of
  // the project "Garden" there.
  mkdirSync(join(sessions, '../../1. Project/Garden'), { recursive: true });
  const tool = callFrom(asking)(
    createSetProjectTool({ ...sink, sendGrowing: () => {}, isDestroyed: () => false }, new Map()),
  );
  // Aborting by hand plays the timeout. The poll has to come first: its event shows that the
  // question has reached the window, so the abort hits a call that is already waiting.
  const timeout = new AbortController();
  const call = tool.execute('late', { project: 'Garden', reason: 'r' }, timeout.signal);
  await expect.poll(() => events.at(-1)).toMatchObject({ callId: 'late' });
  timeout.abort();
  await call;

  // With another conversation on screen, the last two assertions can tell the one that asked from
  // the current one.
  await ask(IPC_CHANNELS.AI_SESSION_CREATE, 'Another');
  await ask(IPC_CHANNELS.AI_PROJECT_CONFIRM_RESPONSE, {
    callId: 'late',
    confirmed: true,
    projectId: 'Garden',
  });
  expect(asking.getLastSessionMeta()?.projectId).toBe('Garden');
  expect(getCurrentSession()?.getLastSessionMeta()?.projectId).toBeUndefined();
});

test('only an entry of the conversation on screen can be steered from', async () => {
  const entryId = getCurrentSession()!.appendUserMessage('Hi');
  await ask(IPC_CHANNELS.AI_STEER, { entryId, reason: 'wrong way' });
  expect(getCurrentSession()?.getSteerEntries()).toMatchObject([
    { fromEntryId: entryId, reason: 'wrong way' },
  ]);
  // The steer is both stored in the conversation and reported to the window.
  expect(events.at(-1)).toEqual({ entryId, reason: 'wrong way' });
  await expect(ask(IPC_CHANNELS.AI_STEER, { entryId: 'x', reason: '' })).rejects.toThrow(
    'Entry not found: x',
  );
});

test('a model can be tried and asked for a text without a conversation', async () => {
  const model = await startModelEndpoint();
  onTestFinished(() => model.close());
  saveProviders(modelSettings(model).providers);
  const config = { providerId: 'played', modelId: 'played-large' };
  // Played in this order, one for each request below. The white space shows the difference: the
  // connection test trims its answer, while the generated text comes back exactly as the model
  // sent it.
  model.reply(' OK\n', ' A title\n');
  expect(await ask(IPC_CHANNELS.AI_TEST_CONNECTION, config)).toMatchObject({ success: true, response: 'OK' });
  expect(await ask(IPC_CHANNELS.AI_GENERATE_TEXT, { config, system: 'Be short.', prompt: 'Name it' })).toBe(
    ' A title\n',
  );
  // Index 1, because the connection test was the first request.
  expect(model.requests[1]).toMatchObject({ system: 'Be short.', question: 'Name it', tools: [] });

  // An unknown provider is reported inside the answer; the request itself does not fail.
  const stranger = { providerId: 'gone', modelId: 'm' };
  expect(await ask(IPC_CHANNELS.AI_TEST_CONNECTION, stranger)).toMatchObject({
    success: false,
    error: 'Provider not found: gone',
  });
});

test('sections of the system prompt are read, replaced and reset', async () => {
  const read = () => ask(IPC_CHANNELS.SYSTEM_PROMPT_GET_SECTION, 'identity');
  // Read before anything is saved, as the measure for the reset further down.
  const standard = await read();
  await ask(IPC_CHANNELS.SYSTEM_PROMPT_SAVE_SECTION, 'identity', 'You are Mo.');
  expect(await read()).toContain('You are Mo.');
  expect(await ask(IPC_CHANNELS.SYSTEM_PROMPT_RESET_SECTION, 'identity')).toBe(true);
  expect(await read()).toBe(standard);
  // The second reset finds nothing saved that it could remove, hence false.
  expect(await ask(IPC_CHANNELS.SYSTEM_PROMPT_RESET_SECTION, 'identity')).toBe(false);
  expect(await ask(IPC_CHANNELS.SYSTEM_PROMPT_GET_SECTION, 'time')).toBeNull();
});
