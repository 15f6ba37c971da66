import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { expect, onTestFinished, test, vi } from 'vitest';

import { startModelEndpoint } from '../../../../tests/support/model-endpoint';
import { modelSettings } from '../../../../tests/support/model-settings';
import type { EventSink } from '../../../platform/desktop/types';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import type { StreamChatRequest } from '../../../shared/types/chat';
import { isRecord } from '../../../shared/values';
import { MarigroveSessionManager } from '../../sessions/session-manager';
import {
  saveModels,
  saveProviders,
  setAutoCompactTokenThreshold,
  setSubagentEnabled,
} from '../../settings/config-store';
import { setVaultPath } from '../../vault/current-vault';
import { answerChatRequest } from './chat-request';

async function openConversation() {
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  setVaultPath(vault);
  const model = await startModelEndpoint();
  onTestFinished(() => model.close());
  const { providers, models } = modelSettings(model);
  saveProviders(providers);
  saveModels(models);
  const session = await MarigroveSessionManager.create(vault);
  session.persist();

  const events: [channel: string, payload: unknown][] = [];
  const window: EventSink = {
    send: (channel, ...payload) => void events.push([channel, payload[0]]),
    sendGrowing: () => {},
    isDestroyed: () => false,
  };
  const say = async (content: string, more: Partial<StreamChatRequest> = {}) => {
    await answerChatRequest(window, {
      messages: [{ role: 'user', content }],
      config: { providerId: 'played', modelId: 'played-large', supportsVision: true },
      sessionId: session.getSessionId(),
      ...more,
    });
    return events.at(-1);
  };
  const kept = () =>
    session.buildSessionContext().messages.map(({ role, content }) => `${role}: ${textOf(content)}`);
  return { model, session, window, events, say, kept };
}

const textOf = (content: unknown) =>
  Array.isArray(content)
    ? content.map((block: unknown) => (isRecord(block) ? (block.text ?? block.name) : '')).join(' | ')
    : String(content);

test.each(['silence', 'only keep-alives'] as const)(
  'an endpoint that sends %s runs into the timeout',
  async (ending) => {
    const { model, events, say, kept } = await openConversation();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    model.reply({ text: 'Hello', ending });
    const asked = say('Hi');
    await vi.waitFor(() => expect(events.at(-1)?.[0]).toBe(IPC_CHANNELS.AI_STREAM_CHUNK), 20_000);
    await vi.advanceTimersByTimeAsync(11 * 60_000);

    expect(await asked).toMatchObject([IPC_CHANNELS.AI_STREAM_ERROR, { error: { category: 'network' } }]);
    expect(kept()).toEqual(['user: Hi', 'assistant: Hello']);
  },
);

test('a missing conversation is reported as an error, and no request is sent', async () => {
  const { model, say } = await openConversation();
  expect(await say('Hi', { sessionId: 'gone' })).toMatchObject([
    IPC_CHANNELS.AI_STREAM_ERROR,
    { sessionId: 'gone', error: { category: 'config', raw: 'Session not found: gone' } },
  ]);
  expect(model.requests).toEqual([]);
});

test('the calls of a sub-agent count for the budget of the goal, which it cannot replace', async () => {
  const { model, session, say } = await openConversation();
  setSubagentEnabled(true);
  const usage = { prompt_tokens: 1000, completion_tokens: 10 };
  model.replyTo(/目标达成判断器/, '{"verdict":"done","reason":"Read."}');
  model.replyTo(/通用任务代理/, { text: 'Read.', usage });
  const call = (name: string, args: Record<string, string>) => ({ toolCalls: [{ name, args }], usage });
  model.reply(call('list_files', {}), call('spawn_subagent', { description: 'Read', prompt: 'Read it' }), {
    text: 'All read.',
    usage,
  });
  await say('/goal Read all\nBegin');
  expect(session.getLastSessionMeta()?.goal).toMatchObject({ status: 'done', tokensUsed: 4 * 1010 });
  const [own, subagent] = ['Begin', 'Read it'].map(
    (asked) => model.requests.find(({ question }) => question === asked)?.tools ?? [],
  );
  expect(own?.filter((name) => name !== 'spawn_subagent' && !subagent?.includes(name)).toSorted()).toEqual([
    'create_deliverable',
    'create_goal',
    'set_project',
    'set_session_title',
  ]);
});

test('messages from elsewhere are answered between the turns of a goal, and the last of them goes on with it', async () => {
  const { model, session, say } = await openConversation();
  const questions = () =>
    model.requests.filter(({ system }) => !/目标达成判断器/.test(system)).map((one) => one.question);
  const verdict = () => (questions().at(-1)?.startsWith('【目标续跑】') ? 'done' : 'continue');
  model.replyTo(/目标达成判断器/, () => `{"verdict":"${verdict()}","reason":"Sorted."}`);
  let others: Promise<unknown>[] = [];
  model.reply(() => {
    others = [say('Not the photos'), say('Nor the letters')];
    return 'I begin.';
  });
  await say('/goal Sort the attic\nBegin');
  expect(session.getLastSessionMeta()?.goal?.status).toBe('active');
  await Promise.all(others);
  expect(questions()).toEqual([
    'Begin',
    'Not the photos',
    'Nor the letters',
    expect.stringMatching(/^【目标续跑】/),
  ]);
  expect(session.getLastSessionMeta()?.goal).toMatchObject({ status: 'done', turnsUsed: 4 });
});

test('images are sent to a model with vision, and only the text is stored', async () => {
  const { model, say, kept } = await openConversation();
  model.reply('Three boxes.');
  const path = fileURLToPath(
    new URL('../../../../tests/support/sample-vault/Attachments/balcony.png', import.meta.url),
  );
  const missing = { path: '/missing.png', mimeType: 'image/png' };
  await say('What is this?', { context: { imageRefs: [missing, { path, mimeType: 'image/png' }] } });
  expect(JSON.stringify(model.requests[0]?.body.messages)).toContain('data:image/jpeg;base64,');
  expect(JSON.stringify(model.requests[0]?.body.messages)).toContain('(missing.png) 无法读取');
  await say('', { context: { imageRefs: [{ path, mimeType: 'image/png' }] } });
  expect(kept().slice(0, 3)).toEqual(['user: What is this?', 'assistant: Three boxes.', 'user: ']);
});

test('a task and its goal go on through a compaction, and the typed command is kept', async () => {
  const { model, session, say } = await openConversation();
  setAutoCompactTokenThreshold(10_000);
  onTestFinished(() => setAutoCompactTokenThreshold(100_000));
  const chapter = (prompt_tokens: number) => ({
    text: ['So it went on. '.repeat(1000)],
    toolCalls: [{ name: 'list_files', args: { path: '.' } }],
    usage: { prompt_tokens, completion_tokens: 0 },
  });
  const verdicts = ['continue', 'done'];
  model.replyTo(/目标达成判断器/, () => JSON.stringify({ verdict: verdicts.shift(), reason: 'ok' }));
  model.reply(chapter(5000), chapter(9500), 'The end.'); // 9500 tokens trigger a compaction
  expect(await say('/goal Write a book')).toEqual([
    IPC_CHANNELS.AI_STREAM_DONE,
    { sessionId: session.getSessionId() },
  ]);

  expect(session.getFirstMessage()).toBe('/goal Write a book');
  expect(session.getLastSessionMeta()?.goal).toMatchObject({ status: 'done', turnsUsed: 2 });
  const goesOn = model.requests.find(({ question }) => question.startsWith('【续跑】'));
  expect(goesOn?.messages.map(({ role }) => role)).toEqual([
    'system',
    'user',
    'assistant',
    'tool',
    'assistant',
    'user',
  ]);
  expect(goesOn?.messages[1]?.text).toContain('[Previous conversation summary');
  expect(model.requests.some(({ question }) => question.startsWith('【目标续跑】'))).toBe(true);
});

test('a run continues and is stored after its window was closed', async () => {
  const { model, window, say, kept } = await openConversation();
  window.isDestroyed = () => true;
  window.send = () => {};
  model.reply(
    { text: 'I look.', toolCalls: [{ name: 'list_files', args: { path: '.' } }] },
    'Nothing there.',
  );
  await say('What is here?');
  expect(kept()).toEqual([
    'user: What is here?',
    'assistant: I look. | list_files',
    expect.stringContaining('"entries":[]'),
    'assistant: Nothing there.',
  ]);
});
