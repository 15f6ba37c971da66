/*
 * Checks how a stored or passed conversation becomes the message list for the model. One path
 * starts from the caller's plain messages, the other from a real session in a temporary folder,
 * which is filled through the session manager and `persistAgentTurn` and then read back with
 * `buildContextFromSession`. The session tests pass an empty message list, so a fall back to the
 * caller's messages would yield an empty context and fail them. The remaining tests call
 * `convertSessionContextToMessages` directly with hand-made stored messages.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { NO_USAGE, textOfMessage, type AssistantMessage } from '../../../platform/llm';
import type { StoredMessage } from '../../../platform/session-files';
import { MarigroveSessionManager } from '../../sessions/session-manager';
import { persistAgentTurn } from '../run/persist-agent-turn';
import {
  buildContextFromSession,
  buildFallbackContext,
  convertSessionContextToMessages,
  type PlainMessage,
} from './context-messages';

const MODEL = { providerId: 'p', modelId: 'm' };
/**
 * Its call id matches the tool result in the turn test. The stop reason is not among the
 * expectations there, because the conversion keeps only `aborted` and `error` and turns `toolUse`
 * into `stop`.
 */
const ANSWER: AssistantMessage = {
  role: 'assistant',
  content: [{ type: 'toolCall', id: 'call-1', name: 'read_file', arguments: {} }],
  api: 'openai-completions',
  provider: 'openrouter',
  model: 'test-model',
  endpoint: '0123abcd',
  usage: { ...NO_USAGE, totalTokens: 42 },
  stopReason: 'toolUse',
  timestamp: 1,
};

test('without a session, the messages before the last question are the context', () => {
  // Has the same text as the first user message on purpose: the question is found by object
  // identity, so the earlier "again" has to stay in the context.
  const question: PlainMessage = { role: 'user', content: 'again' };
  const messages: PlainMessage[] = [
    { role: 'system', content: 'rules' },
    { role: 'user', content: 'again' },
    {
      role: 'assistant',
      content: '',
      tool_calls: [{ id: 'c1', function: { name: 'grep', arguments: '{"pattern":"x"}' } }],
    },
    { role: 'tool', tool_call_id: 'c1', content: 'found' },
    { role: 'assistant', content: 'Here.' },
    question,
  ];
  // The system message is dropped first, which leaves five messages with the question at index 4;
  // the slice before it holds the four expected ones.
  const context = buildFallbackContext(messages, question);
  // Timestamps are left out of the comparison, because plain messages have none and get the
  // current time.
  expect(context.map(({ role, content }) => [role, content])).toEqual([
    ['user', 'again'],
    ['assistant', [{ type: 'toolCall', id: 'c1', name: 'grep', arguments: { pattern: 'x' } }]],
    ['toolResult', [{ type: 'text', text: 'found' }]],
    ['assistant', [{ type: 'text', text: 'Here.' }]],
  ]);
  // Without a question nothing is cut off, so all five messages other than the system one remain.
  expect(buildFallbackContext(messages, undefined)).toHaveLength(5);
});

test('stored messages of all versions are converted to messages of the agent', () => {
  // Serves twice: as block content of a user message, which is turned into a JSON string, and as
  // the expected blocks of the assistant message, whose plain string is wrapped in a text block.
  const blocks = [{ type: 'text', text: 'hi' }];
  // The stored messages lack fields on purpose. The summary has its text in `content` instead of
  // `summary`, the usage has only `input`, and the tool result has neither ids nor content, so
  // each gap must be filled with a default.
  expect(
    convertSessionContextToMessages({
      messages: [
        { role: 'compactionSummary', content: 'previous summary', timestamp: 123 },
        { role: 'user', content: blocks, timestamp: 1 },
        { role: 'assistant', content: 'hi', usage: { input: 3 }, timestamp: 2 },
        { role: 'toolResult', timestamp: 3 },
      ],
    }),
  ).toEqual([
    {
      role: 'user',
      content: '[Previous conversation summary (compacted)]:\nprevious summary',
      isPreface: true,
      timestamp: 123,
    },
    { role: 'user', content: JSON.stringify(blocks), timestamp: 1 },
    {
      role: 'assistant',
      content: blocks,
      api: 'openai-completions',
      provider: 'marigrove-custom',
      model: '',
      usage: { ...NO_USAGE, input: 3 },
      stopReason: 'stop',
      timestamp: 2,
    },
    {
      role: 'toolResult',
      toolCallId: '',
      toolName: '',
      content: [{ type: 'text', text: '' }],
      isError: false,
      timestamp: 3,
    },
  ]);
});

test('the next request gets what the last turn stored', async () => {
  const session = await MarigroveSessionManager.create(mkdtempSync(join(tmpdir(), 'turns-')));
  const content = [{ type: 'text' as const, text: 'File content' }];
  // Used both for storing and for the expectation, so the result has to come back with the same
  // id, tool name and blocks.
  const result = { role: 'toolResult', toolCallId: 'call-1', toolName: 'read_file', content } as const;

  session.appendUserMessage('Read it');
  persistAgentTurn(session, ANSWER, [{ ...result, isError: false, details: { path: 'a' }, timestamp: 2 }]);
  // A turn whose message has the role `user` must add nothing: the expected array has three
  // entries, and `toMatchObject` also compares the length of arrays.
  persistAgentTurn(session, { role: 'user', content: 'x', timestamp: 3 }, []);

  expect(await buildContextFromSession(session, [], MODEL)).toMatchObject([
    { role: 'user', content: 'Read it' },
    {
      role: 'assistant',
      content: ANSWER.content,
      model: 'test-model',
      endpoint: '0123abcd',
      usage: { totalTokens: 42 },
    },
    { ...result, isError: false },
  ]);
});

test('a compaction names the files that it replaces', async () => {
  const session = await MarigroveSessionManager.create(mkdtempSync(join(tmpdir(), 'files-')));
  const images = [{ path: '/pictures/hive.png', mimeType: 'image/png' }];
  session.appendUserMessage('What is this?', { images, files: ['Bees.md'] });
  session.appendUserMessage('And this?', { files: ['Bees.md', 'honey.pdf'] });
  // The returned id marks where the kept part begins: the two questions before it are replaced by
  // the summary, while this one stays and names its own file.
  const kept = session.appendUserMessage('And now?', { files: ['Wax.md'] });
  persistAgentTurn(session, ANSWER);
  session.appendUserMessage('Compare them', { files: ['Comb.md'] }); // not answered yet, so no part of the history
  session.appendCompaction('About bees', kept, 9);
  const context = await buildContextFromSession(session, [], MODEL);
  // Bees.md was sent with both replaced questions but is named once. Comb.md must not appear at
  // all: its question is missing from the history, so unless it is also removed from the sent
  // files, it would count as replaced and be named in the summary.
  expect(context.map(({ content }) => content)).toEqual([
    '[Previous conversation summary (compacted)]:\nAbout bees\n\n[Attached, not shown here; read it again if needed: /pictures/hive.png, Bees.md, honey.pdf]',
    'And now?\n\n[Attached, not shown here; read it again if needed: Wax.md]',
    ANSWER.content,
  ]);
});

test('a question has its date when it was said on another day than the one before it', () => {
  // Month 11 is December, as months count from 0. The default of noon, local time, keeps a
  // millisecond more from reaching another day.
  const at = (day: number, hour = 12) => new Date(2026, 11, day, hour).getTime();
  const summary = { role: 'compactionSummary', summary: 'Tea.', timestamp: at(20) } as const;
  const asked = (content: string, timestamp: number) => ({ role: 'user', content, timestamp }) as const;
  const answered = { role: 'assistant', content: 'Yes.', timestamp: at(29) } as const;
  const textsOf = (...messages: StoredMessage[]) =>
    convertSessionContextToMessages({ messages }).map((message) => textOfMessage(message));
  // Fixes today as 31 December, so that the result does not depend on when the test runs. Timers
  // other than `Date` stay real.
  vi.useFakeTimers({ toFake: ['Date'], now: at(31) });
  const [monday, tuesday] = [at(28), at(29)];
  // "b" follows one millisecond after "a" on the same day and gets no date. The answer gets none
  // either, whatever its day.
  expect(
    textsOf(asked('a', monday), asked('b', monday + 1), asked('c', tuesday), answered, asked('d', at(31))),
  ).toEqual([
    '[Monday, 2026-12-28]\na',
    'b',
    '[Tuesday, 2026-12-29]\nc',
    'Yes.',
    '[Thursday, 2026-12-31]\nd',
  ]);
  // The answer is from the 29th, yet "b" has no date: the day is compared with that of the
  // question before it, not with that of an answer in between.
  expect(textsOf(asked('a', at(31, 9)), answered, asked('b', at(31)))).toEqual(['a', 'Yes.', 'b']);
  // A summary counts as the message before, so the question after it is dated. Its own date stands
  // below the heading, directly before the summary text.
  expect(textsOf(summary, asked('a', at(31)))).toEqual([
    '[Previous conversation summary (compacted)]:\n[Sunday, 2026-12-20]\nTea.',
    '[Thursday, 2026-12-31]\na',
  ]);
  vi.useRealTimers();
});
