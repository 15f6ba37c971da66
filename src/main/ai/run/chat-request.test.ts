/*
 * Sends chat requests through `answerChatRequest` to a played model endpoint and checks the
 * outcome on three sides: the events that reach the window, the requests that reach the endpoint,
 * and the messages that the conversation keeps. `openConversation` prepares a new vault, endpoint
 * and session and returns `say`, which resolves with the last event, so that a test can tell how
 * the request ended. Replies for the agent are queued in order, while the judge of goals, the
 * sub-agent and the summaries get theirs by a pattern. The compaction threshold outlives a single
 * conversation, so the tests that lower it raise it again when they finish.
 */
import { mkdtempSync, renameSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import sharp from 'sharp';
import { expect, onTestFinished, test, vi } from 'vitest';

import { startModelEndpoint } from '../../../../tests/support/model-endpoint';
import { modelSettings } from '../../../../tests/support/model-settings';
import { playServer } from '../../../../tests/support/played-server';
import type { EventSink } from '../../../platform/desktop/types';
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import type { StreamChatRequest } from '../../../shared/types/chat';
import { isRecord } from '../../../shared/values';
import { getLangfuseBuffer } from '../../langfuse/buffer';
import type { LangfuseEvent } from '../../langfuse/types';
import { activeChatRuns } from '../../sessions/active-chat-runs';
import { forgetConversations } from '../../sessions/open-sessions';
import { MarigroveSessionManager } from '../../sessions/session-manager';
import {
  saveModels,
  saveProviders,
  setAutoCompactTokenThreshold,
  setLangfuseConfig,
  setSubagentEnabled,
} from '../../settings/config-store';
import { getVaultPath, rememberVaultPath, setVaultPath } from '../../vault/current-vault';
import { answerChatRequest } from './chat-request';

/**
 * Must be called first in a test: it points the settings to the new vault and endpoint. `say`
 * passes the id of the session alone, so the request has to find the conversation by it, as it
 * would for a real window.
 */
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
    // Keeps the channel and the first payload of an event. What is sent through `sendGrowing` is
    // dropped, so `events` shows just a part of what a window gets.
    send: (channel, ...payload) => void events.push([channel, payload[0]]),
    sendGrowing: () => {},
    isDestroyed: () => false,
  };
  // `more` is spread last and replaces whole fields. A test that passes its own `config` therefore
  // has to repeat the provider and the model.
  const say = async (content: string, more: Partial<StreamChatRequest> = {}) => {
    await answerChatRequest(window, {
      messages: [{ role: 'user', content }],
      config: { providerId: 'played', modelId: 'played-large', supportsVision: true },
      sessionId: session.getSessionId(),
      ...more,
    });
    // Read when the request has ended, so this is its closing event, done or error. Requests that
    // overlap share `events`, and then the last one may belong to another request.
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
    // Just these two functions are faked, and the fake clock also moves along with the real one,
    // so the exchange with the endpoint can go on while the test waits.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    model.reply({ text: 'Hello', ending });
    const asked = say('Hi');
    // The first chunk has to be there before the clock jumps. Otherwise the time could run out
    // before any text had come, and there would be no partial answer to look for below.
    await vi.waitFor(() => expect(events.at(-1)?.[0]).toBe(IPC_CHANNELS.AI_STREAM_CHUNK), 20_000);
    // Lets eleven minutes pass at once. The async variant lets promises settle between the timers,
    // which the run needs to react to its own timeout.
    await vi.advanceTimersByTimeAsync(11 * 60_000);

    expect(await asked).toMatchObject([IPC_CHANNELS.AI_STREAM_ERROR, { error: { category: 'network' } }]);
    // The text that came before the silence is stored although the request ends with an error.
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

test('the window is told how full the context is against one limit, also when the endpoint counts nothing', async () => {
  const { model, events, say } = await openConversation();
  const toolCalls = [{ name: 'list_files', args: {} }];
  // The first reply counts 1000 + 10 = 1010 tokens, which the window must be told exactly. The
  // second counts nothing, so its figure is an estimate, and the test asks merely that it is
  // larger. Both are told against 100000, not against the `contextWindow` of 64000 in the request.
  model.reply(
    { toolCalls, usage: { prompt_tokens: 1000, completion_tokens: 10 } },
    { text: 'Two.', usage: null },
  );
  await say('Hi', { config: { providerId: 'played', modelId: 'played-large', contextWindow: 64_000 } });
  const told = events.flatMap(([channel, payload]) =>
    channel === IPC_CHANNELS.AI_TOKEN_USAGE ? [payload] : [],
  );
  expect(told).toMatchObject([
    { used: 1010, total: 100_000 },
    { used: expect.toSatisfy((used) => used > 1010), total: 100_000 },
  ]);
});

test('a conversation whose endpoint counts nothing is as full after it was opened again as before', async () => {
  const { model, session, events, say } = await openConversation();
  model.reply({ text: 'Hello!', usage: null });
  await say('Hi');
  const told = events.findLast(([channel]) => channel === IPC_CHANNELS.AI_TOKEN_USAGE);
  // The figure that the session gives for its last usage must equal the one that the window was
  // told, so that the display does not jump.
  const used = session.getLastRealUsage()?.totalTokens;
  expect(used).toBeGreaterThan(1000); // with the system prompt and the tools
  expect(told?.[1]).toMatchObject({ used });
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
  // Four calls of 1010 tokens make 4040: two tool calls and the final answer of the agent itself,
  // and one answer of the sub-agent. The judge adds nothing to the sum.
  expect(session.getLastSessionMeta()?.goal).toMatchObject({ status: 'done', tokensUsed: 4 * 1010 });
  expect(model.requests.at(-1)?.question).toContain('用户设定目标后说的话 ---\nBegin\n'); // the judge reads it, too
  const [own, subagent] = ['Begin', 'Read it'].map(
    (asked) => model.requests.find(({ question }) => question === asked)?.tools ?? [],
  );
  // These are the tools that the agent has and its sub-agent lacks. `spawn_subagent` is taken out
  // before the comparison. A new tool that is withheld from sub-agents has to be added here.
  expect(own?.filter((name) => name !== 'spawn_subagent' && !subagent?.includes(name)).toSorted()).toEqual([
    'create_deliverable',
    'create_goal',
    'set_project',
    'set_session_title',
  ]);
});

test('the tracing server learns the tokens of all calls of a question, and those of its sub-agent, each once', async () => {
  const { model, say } = await openConversation();
  const server = await playServer({ status: 207, body: '{"successes":[],"errors":[]}' });
  setLangfuseConfig({ enabled: true, host: server.address, publicKey: 'pk', secretKey: 'sk' });
  onTestFinished(() => setLangfuseConfig({ enabled: false }));
  setSubagentEnabled(true);
  const usage = { prompt_tokens: 1000, completion_tokens: 10 };
  const call = (name: string, args: Record<string, string>) => ({ toolCalls: [{ name, args }], usage });
  // The sub-agent calls a tool as long as it has no results, and answers once it has one. That
  // makes two calls, 2 × 1010 = 2020 tokens, beside the three calls of the agent with 3030.
  model.replyTo(/通用任务代理/, ({ toolResults }) =>
    toolResults.length > 0 ? { text: 'Read.', usage } : call('list_files', {}),
  );
  model.reply(call('list_files', {}), call('spawn_subagent', { description: 'Read', prompt: 'Read it' }), {
    text: 'All read.',
    usage,
  });
  await say('Read all');
  // The events wait in a buffer. Without the flush the server might not have received them when
  // its requests are read.
  await getLangfuseBuffer().flush();
  const events = server.requests.flatMap(({ body }): LangfuseEvent[] => JSON.parse(body).batch);
  // Events without usage drop out here. The comparison also checks the length of the list, so
  // tokens that were reported twice would make it fail.
  expect(events.flatMap(({ body }) => body.usageDetails ?? [])).toMatchObject([
    { input: 2000, output: 20, total: 2020 }, // the sub-agent ends first
    { input: 3000, output: 30, total: 3030 },
  ]);
});

test('messages from elsewhere are answered between the turns of a goal, and the last of them goes on with it', async () => {
  const { model, session, say } = await openConversation();
  // Leaves out the requests of the judge, which are recognised by their system prompt, so that
  // what remains is the order of the agent's own turns.
  const questions = () =>
    model.requests.filter(({ system }) => !/目标达成判断器/.test(system)).map((one) => one.question);
  // The judge says done only after a turn that the program itself has asked for. Until then the
  // goal stays open, which leaves room for the messages from elsewhere.
  const verdict = () => (questions().at(-1)?.startsWith('【目标续跑】') ? 'done' : 'continue');
  model.replyTo(/目标达成判断器/, () => `{"verdict":"${verdict()}","reason":"Sorted."}`);
  let others: Promise<unknown>[] = [];
  // The two messages are sent from inside the first reply, so they are certain to arrive while the
  // first request is still running and have to queue behind it.
  model.reply(() => {
    others = [say('Not the photos'), say('Nor the letters')];
    return 'I begin.';
  });
  await say('/goal Sort the attic\nBegin');
  // The first request has already ended here, with the goal still active: it gave way to the
  // waiting messages instead of going on.
  expect(session.getLastSessionMeta()?.goal?.status).toBe('active');
  await Promise.all(others);
  expect(questions()).toEqual([
    'Begin',
    'Not the photos',
    'Nor the letters',
    expect.stringMatching(/^【目标续跑】/),
  ]);
  // All four questions count as turns of the goal, also the two that came from elsewhere.
  expect(session.getLastSessionMeta()?.goal).toMatchObject({ status: 'done', turnsUsed: 4 });
});

test('a goal that is stopped before it is set is paused, and the next message does not go on with it', async () => {
  const { model, session, say } = await openConversation();
  const asked = say('/goal Write the novel\nBegin');
  // Called without waiting for `say`, so the request has run no further than its first pause when
  // the stop arrives.
  activeChatRuns.stop(session.getSessionId());
  await asked;
  expect(session.getLastSessionMeta()?.goal).toMatchObject({ status: 'paused', pausedReason: 'user' });
  await say('How is the weather?');
  // The single request is the one about the weather. The stopped question never reached the model,
  // and neither the judge nor a turn for the goal followed.
  expect(model.requests).toHaveLength(1);
});

test('images are sent to a model with vision, and only the text is stored', async () => {
  const { model, say, kept } = await openConversation();
  model.reply('Three boxes.');
  const path = fileURLToPath(
    new URL('../../../../tests/support/sample-vault/Attachments/balcony.png', import.meta.url),
  );
  const missing = { path: '/missing.png', mimeType: 'image/png' };
  // The missing file stands first on purpose: it must not keep the picture behind it from being
  // sent. The model is told its name and that it could not be read.
  await say('What is this?', { context: { imageRefs: [missing, { path, mimeType: 'image/png' }] } });
  expect(JSON.stringify(model.requests[0]?.body.messages)).toContain('data:image/jpeg;base64,');
  expect(JSON.stringify(model.requests[0]?.body.messages)).toContain('(missing.png) 无法读取');
  // A question without text is stored as well, as an empty user message.
  await say('', { context: { imageRefs: [{ path, mimeType: 'image/png' }] } });
  expect(kept().slice(0, 3)).toEqual(['user: What is this?', 'assistant: Three boxes.', 'user: ']);
});

/** The program reads everything from the disk again, and the conversation holds paths that are no longer true. */
function restartInMovedVault(): void {
  const vault = getVaultPath();
  renameSync(vault, `${vault}-moved`);
  setVaultPath(`${vault}-moved`);
  // Stored messages still name files under the old path. Question 13 is not among the changed ones
  // below, so these paths must lead to the same pictures after the move.
  rememberVaultPath(vault);
  forgetConversations();
}

/** The messages before the question, as the endpoint gets them: what it may have in its prompt cache. */
const historyOf = ({ body }: { body: Record<string, unknown> }): string =>
  JSON.stringify((body.messages as unknown[]).slice(0, -1)).slice(0, -1);
/**
 * Counts by the pieces between the markers: a text with two pictures splits into three pieces, and
 * an empty text gives 0.
 */
const countPictures = (text: string) => text.split('data:image/jpeg;base64,').length - 1;

test('pictures and files stay known, and earlier messages stay the same from question to question', async () => {
  const { model, session, say } = await openConversation();
  const changed: number[] = [];
  for (let number = 1; number <= 21; number++) {
    if (number === 13) restartInMovedVault();
    const path = join(getVaultPath(), `${number}.png`);
    // The width differs from question to question, so no two pictures are the same.
    await sharp({ create: { width: number, height: 9, channels: 3, background: 'red' } }).toFile(path);
    const imageRefs = [{ path, mimeType: 'image/png' }];
    await say(`Question ${number}`, { context: { imageRefs, docRefs: ['Plans/Tea.md'] } });
    // Relies on one request for each question. At the first question there is just one request, so
    // it lands in `before` and `now` stays empty; the checks below allow 0 pictures there.
    const [before = '', now = ''] = model.requests.slice(-2).map(historyOf);
    // `historyOf` cuts off the closing bracket, so a history that merely grew at its end starts
    // with the earlier one. Any other change would cost the prompt cache.
    if (number > 1 && !now.startsWith(before)) changed.push(number);
    expect(countPictures(now)).toBeLessThanOrEqual(9);
    expect(countPictures(now)).toBeGreaterThanOrEqual(Math.min(number - 1, 5));
  }
  // Earlier pictures are dropped in groups, not one at a time. Question 10 still carries nine;
  // question 11 would carry ten and goes back to five. The number then grows to nine at question
  // 15, and 16 and 21 cut it again. Dropping one with each question would change the history every
  // time.
  expect(changed).toEqual([11, 16, 21]);
  const texts = model.requests
    .at(-1)
    ?.messages.filter(({ role }) => role === 'user')
    .map(({ text }) => text);
  expect(texts?.[0]).toBe(
    'Question 1\n\n[Attached, not shown here; read it again if needed: 1.png, Plans/Tea.md]',
  );
  expect(texts?.at(-1)).toMatch(/Question 21\n\n\[Attached: 21.png, Plans\/Tea.md\]\n$/);
  // The note about the files is added when the request is built. The conversation itself shows
  // what was typed.
  expect(session.getMessages()[0]?.content).toBe('Question 1');
});

test('a model that refuses earlier pictures answers without them', async () => {
  const { model, say } = await openConversation();
  model.replyTo(/^Question/, (request) =>
    countPictures(historyOf(request)) > 0
      ? { status: 400, body: { error: { message: 'Only one image is allowed' } } }
      : 'I see.',
  );
  // Asks one question and returns how many pictures each of its requests carried, in order. A
  // refusal that is overcome shows as a second number, while the window still gets a normal
  // ending.
  const ask = async (text: string, ...names: string[]) => {
    const paths = names.map((name) => join(getVaultPath(), `${name}.png`));
    for (const path of paths) {
      await sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } }).toFile(path);
    }
    const imageRefs = paths.map((path) => ({ path, mimeType: 'image/png' }));
    const first = model.requests.length;
    const [ending] = (await say(`Question ${text}`, { context: { imageRefs } })) ?? [];
    expect(ending).toBe(IPC_CHANNELS.AI_STREAM_DONE);
    return model.requests.slice(first).map(({ body }) => countPictures(JSON.stringify(body.messages)));
  };
  expect(await ask('1', 'a')).toEqual([1]);
  // The first attempt carries both pictures and is refused; the second keeps the one that belongs
  // to the question and merely names the earlier one.
  expect(await ask('2', 'b')).toEqual([2, 1]);
  expect(historyOf(model.requests.at(-1)!)).toContain('not shown here; read it again if needed: a.png]');
  // The refusal is not remembered from question to question: both earlier pictures are tried
  // again, and then none is left, as this question has no picture of its own.
  expect(await ask('3')).toEqual([2, 0]);
});

test('a file that has another content by now is only named', async () => {
  const { model, say } = await openConversation();
  const path = join(getVaultPath(), 'screenshot.png');
  const imageRefs = [{ path, mimeType: 'image/png' }];
  // Writes two different pictures to the same path. Reading the path again for the first question
  // would show the model the second picture in the wrong place.
  for (const width of [9, 900]) {
    await sharp({ create: { width, height: 9, channels: 3, background: 'red' } }).toFile(path);
    await say('What is this?', { context: { imageRefs } });
  }
  const [first = '', second = ''] = model.requests.map(({ body }) => JSON.stringify(body.messages));
  expect([first, second].map(countPictures)).toEqual([1, 1]);
  // The quotation mark at the end belongs to the JSON text: nothing may follow the name, so the
  // message holds no words or picture data after it.
  expect(second).toContain('What is this?\\n\\n[Attached: screenshot.png]"');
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
  // Each call of the judge takes one verdict, so the goal ends after its second turn, which
  // `turnsUsed` confirms.
  const verdicts = ['continue', 'done'];
  model.replyTo(/目标达成判断器/, () => JSON.stringify({ verdict: verdicts.shift(), reason: 'ok' }));
  session.setShellFolder('/srv');
  model.reply(chapter(5000), chapter(9500), 'The end.'); // 9500 tokens trigger a compaction
  expect(await say('/goal Write a book')).toEqual([
    IPC_CHANNELS.AI_STREAM_DONE,
    { sessionId: session.getSessionId() },
  ]);

  expect(session.getFirstMessage()).toBe('/goal Write a book');
  // With no text after the command, the command itself is the question. In other tests `/goal …`
  // is followed by a second line, and the model is asked just that line.
  expect(model.requests[0]?.question).toBe('/goal Write a book');
  expect(session.getLastSessionMeta()?.goal).toMatchObject({ status: 'done', turnsUsed: 2 });
  const goesOn = model.requests.find(({ messages }) => messages[1]?.text.includes('【续跑】'));
  // The summary and the repeated question share one user message. The last step stays behind it
  // with its tool result, so the model goes on from there.
  expect(goesOn?.messages.map(({ role }) => role)).toEqual(['system', 'user', 'assistant', 'tool']);
  expect(goesOn?.messages[1]?.text).toMatch(
    /^\[Previous conversation summary[^]*\n\n【续跑】.*\nYour commands now run in: \/srv\n\n---\n\n<system-reminder>[^]*\n\n\/goal Write a book$/,
  );
  expect(model.requests.some(({ question }) => question.startsWith('【目标续跑】'))).toBe(true);
});

test('work on a long text and a picture goes on after a compaction with both, and each once', async () => {
  const { model, say } = await openConversation();
  setAutoCompactTokenThreshold(20_000);
  onTestFinished(() => setAutoCompactTokenThreshold(100_000));
  const step = (prompt_tokens: number) => ({
    text: ['So it went on. '.repeat(1000)],
    toolCalls: [{ name: 'list_files', args: { path: '.' } }],
    usage: { prompt_tokens, completion_tokens: 0 },
  });
  model.reply(step(9000), step(19_500), 'Done.');
  // A thousand numbered lines, so that a line from the middle can show whether the text was
  // shortened or doubled.
  const lines = Array.from({ length: 1000 }, (_, index) => `line ${index}`);
  const path = fileURLToPath(
    new URL('../../../../tests/support/sample-vault/Attachments/balcony.png', import.meta.url),
  );
  await say(`Translate this:\n${lines.join('\n')}\nInto German, please.`, {
    context: { imageRefs: [{ path, mimeType: 'image/png' }] },
  });
  const { body = {}, messages = [] } = model.requests.at(-1) ?? {};
  const text = messages[1]?.text ?? '';
  expect(countPictures(JSON.stringify(body.messages))).toBe(1);
  // One piece more than there are matches: exactly 1 means that the middle of the text is there,
  // and not a second time.
  expect(text.split('line 500').length - 1).toBe(1);
  expect(text).toMatch(/【续跑】[^]*Today's date is[^]*Translate this:[^]*Into German, please\./);
});

test('after a stop in the middle of a summary, the next question is answered', async () => {
  const { model, session, say, kept } = await openConversation();
  setAutoCompactTokenThreshold(10_000);
  onTestFinished(() => setAutoCompactTokenThreshold(100_000));
  const step = {
    text: ['So it went on. '.repeat(1000)],
    toolCalls: [{ name: 'list_files', args: { path: '.' } }],
    usage: { prompt_tokens: 9500, completion_tokens: 0 },
  };
  model.reply(step, step);
  // The summary starts and then hangs, which holds the run inside its compaction until the test
  // stops it.
  model.replyTo(/^你是一个对话摘要专家/, { text: 'They', ending: 'silence' });
  const asked = say('Write a book');
  // Waits until the newest request is the one for the summary. An earlier stop would hit an
  // ordinary call instead.
  await expect.poll(() => model.requests.at(-1)?.system).toMatch(/^你是一个对话摘要专家/);
  activeChatRuns.stop(session.getSessionId());
  expect(await asked).toMatchObject([IPC_CHANNELS.AI_STREAM_DONE, {}]);

  model.replyTo(/^你是一个对话摘要专家/, 'They wrote.');
  model.reply('Here I am.');
  expect(await say('Are you there?')).toMatchObject([IPC_CHANNELS.AI_STREAM_DONE, {}]);
  // The half summary is not used. The next question has a new one made and is answered with it.
  expect(model.requests.at(-1)?.messages[1]?.text).toContain('They wrote.');
  expect(kept().at(-1)).toBe('assistant: Here I am.');
});

test('a call that is stopped in the middle of its compaction is not reported as too long', async () => {
  const { model, session, say } = await openConversation();
  const text = ['So it went on. '.repeat(1000)];
  const step = { text, toolCalls: [{ name: 'list_files', args: { path: '.' } }] };
  const refusal = { status: 400, body: "This model's maximum context length is 9000 tokens" };
  // Here the compaction is set off by the refusal of the endpoint, not by a lowered threshold. The
  // stop must win over that refusal, so the window gets a normal ending.
  model.reply(step, step, refusal, refusal);
  model.replyTo(/^你是一个对话摘要专家/, { text: 'They', ending: 'silence' });
  const asked = say('Write a book');
  await expect.poll(() => model.requests.at(-1)?.system).toMatch(/^你是一个对话摘要专家/);
  activeChatRuns.stop(session.getSessionId());
  expect(await asked).toMatchObject([IPC_CHANNELS.AI_STREAM_DONE, {}]);
});

test('a goal still knows the date after a compaction', async () => {
  const { model, say } = await openConversation();
  setAutoCompactTokenThreshold(10_000);
  onTestFinished(() => setAutoCompactTokenThreshold(100_000));
  const chapter = (prompt_tokens: number) => ({
    text: ['So it went on. '.repeat(1000)],
    usage: { prompt_tokens, completion_tokens: 0 },
  });
  const verdicts = ['continue', 'continue', 'continue', 'continue', 'done'];
  model.replyTo(/目标达成判断器/, () => JSON.stringify({ verdict: verdicts.shift(), reason: 'ok' }));
  // The third answer reports 12000 tokens, over the limit of 10000, so the compaction falls
  // between turns of the goal, when the first question and its date are long past.
  model.reply(chapter(5000), chapter(6000), chapter(12_000), chapter(5000), 'The end.');
  await say('/goal Write a book');
  const goesOn = model.requests.filter(({ question }) => question.startsWith('【目标续跑】'));
  // Makes sure that at least one turn of the goal came after a compaction. Without it the next
  // check could pass on turns that still had the first question before them.
  expect(goesOn.map(({ messages }) => JSON.stringify(messages).includes('【续跑】'))).toContain(true);
  expect(goesOn.every(({ messages }) => JSON.stringify(messages).includes("Today's date is"))).toBe(true);
});

test('a run continues and is stored after its window was closed', async () => {
  const { model, window, say, kept } = await openConversation();
  // The same object is passed on by `say`, so these replacements take effect. No event is recorded
  // any more, and the outcome can be read from the conversation alone.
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
