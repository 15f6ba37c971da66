/*
 * Tests answerUnattended, which answers in a conversation while nobody is at the screen, against a
 * local endpoint that plays the model. prepare sets up a vault, the model settings, a window that
 * records and a conversation, and returns a call whose defaults each test overrides. Replies given
 * to reply are used up in the order of the requests, sub-agents included, while replyTo answers by
 * pattern with a text or a function. The tests then compare the outcome, the requests that the
 * model received and what the conversation has stored. Switches set with setConfig outlive a test
 * and are put back when it finishes.
 */
import { expect, onTestFinished, test, vi } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { startModelEndpoint } from '../../../tests/support/model-endpoint';
import { modelSettings } from '../../../tests/support/model-settings';
import type { DesktopWindow } from '../../platform/desktop/types';
import { estimateTokens } from '../../shared/tokens';
import { setMainWindow } from '../ipc/main-window';
import { classifyFailure } from '../model/error-classification';
import { activeChatRuns } from '../sessions/active-chat-runs';
import { createConversation } from '../sessions/session-system';
import { getGoalSettings, saveModels, saveProviders, setConfig } from '../settings/config-store';
import { setVaultPath } from '../vault/current-vault';
import { answerUnattended, type UnattendedRequest } from './answer-unattended';

async function prepare() {
  setVaultPath(makeVault());
  const model = await startModelEndpoint();
  onTestFinished(() => model.close());
  const { providers, models } = modelSettings(model);
  saveProviders(providers);
  saveModels(models);
  const sent: string[] = [];
  // Channel and payload become one string, so a single pattern can look for either of them.
  const record = (channel: string, payload: unknown) => sent.push(`${channel} ${JSON.stringify(payload)}`);
  const sink: Partial<DesktopWindow> = {
    send: (channel, ...payload) => void record(channel, payload),
    sendGrowing: (channel, _stream, payload) => void record(channel, payload),
    isDestroyed: () => false,
  };
  setMainWindow(sink as DesktopWindow);
  const session = await createConversation('Morning');
  // The overrides are spread last and so win over the defaults. Calls of one test share a
  // conversation, so a later one sees what the earlier ones left there.
  const answer = (more: Partial<UnattendedRequest> = {}) =>
    answerUnattended({
      session,
      text: 'Hello',
      config: { providerId: 'played', modelId: 'played-large' },
      timeLimitMs: 60_000,
      ...more,
    });
  return { model, session, sent, answer };
}

test('an unattended run gets date, vault, title and the extra context, and is stored like any other', async () => {
  const { model, session, answer } = await prepare();
  // Two requests: the first is answered with a tool call, the second, which carries its result,
  // with the text.
  model.reply({ toolCalls: [{ name: 'list_files', args: { path: '.' } }] }, 'Good morning.');
  let text = '';
  const outcome = await answer({ extraContext: '# outputChannel', onTextDelta: (delta) => (text += delta) });
  expect([outcome, text]).toEqual(['answered', 'Good morning.']);
  const asked = model.requests[0]?.messages.at(-1)?.text;
  expect(asked).toMatch(/# vaultContext[^]*# currentDate[^]*title: Morning[^]*\n\n# outputChannel\n\nHello$/);
  // Only the bare text is stored as the message. The context in front of it is made for the
  // request, so it does not pile up in the conversation.
  expect(session.getMessages().map(({ content }) => content)).toContain('Hello');
});

test('the run gets the selected tools only, its sub-agents get more, and no selection is not every tool', async () => {
  const { model, answer } = await prepare();
  setConfig('subagentEnabled', true);
  onTestFinished(() => setConfig('subagentEnabled', false));
  const task = { prompt: 'Look', description: 'Look' };
  model.reply({ toolCalls: [{ name: 'spawn_subagent', args: task }] }, 'Looked.', 'Done.');
  await answer({ tools: ['grep', 'spawn_subagent'] });
  // In order: the run, its sub-agent, and the run again with the sub-agent's result. The sub-agent
  // has glob although the selection of the run does not.
  expect(model.requests.map(({ tools }) => tools)).toEqual([
    ['grep', 'spawn_subagent'],
    expect.arrayContaining(['grep', 'glob']),
    ['grep', 'spawn_subagent'],
  ]);
  // An empty list is refused, not read as "no restriction". The async wrapper turns an error that
  // is thrown at once into a rejection, too.
  await expect(async () => answer({ tools: [] })).rejects.toThrow('No tool is available');
});

test('long results of several tools fit the context together, and name the file with the rest', async () => {
  const { model, answer } = await prepare();
  // The command prints 588,895 bytes, and eight calls in one reply make about 4.7 million.
  const call = { name: 'bash', args: { command: 'seq 1 100000' } };
  model.reply({ toolCalls: Array(8).fill(call) }, 'Seen.');
  await answer();
  const results = model.requests[1]?.toolResults ?? [];
  expect(results).toHaveLength(8);
  // The limit is for all eight together, about 42,667 tokens. A limit for each result alone would
  // not ensure that.
  expect(estimateTokens(results.join(''))).toBeLessThan(128_000 / 3);
  // The last lines of the output must survive the shortening. The pattern looks for a backslash
  // and an n, because the results arrive as JSON text.
  for (const result of results) expect(result).toMatch(/99999\\n100000.*\.marigrove\/tool-results\/bash-/);
});

test('it ends at its time limit, by its signal or by the person', async () => {
  const { model, session, answer } = await prepare();
  // The endpoint sends half an answer and then leaves the request open, so only the time limit can
  // end this run.
  model.reply({ text: 'Half', ending: 'silence' });
  expect(await answer({ timeLimitMs: 300 })).toBe('timed-out');

  const stop = new AbortController();
  model.reply({ text: 'Half', ending: 'silence' }, { text: 'Half', ending: 'silence' });
  const bySignal = answer({ signal: stop.signal });
  // Without this wait, the abort could come before the request has reached the model, and the test
  // would not show that an answer under way is stopped.
  await expect.poll(() => model.openRequests).toBe(1);
  stop.abort();
  expect(await bySignal).toBe('stopped');

  const byPerson = answer();
  await expect.poll(() => model.openRequests).toBe(1);
  // An unattended run is listed among the active chat runs under the id of its conversation, so it
  // can be stopped like a chat.
  activeChatRuns.abort(session.getSessionId());
  expect(await byPerson).toBe('stopped');
});

test('neither it nor a sub-agent asks anybody or waits for consent: the model hears at once that nobody is there', async () => {
  const { model, sent, answer } = await prepare();
  const asking = {
    toolCalls: [
      { name: 'ask_user', args: { type: 'text_input', title: 'Which one?' } },
      { name: 'bash', args: { command: 'rm -rf /' } },
    ],
  };
  setConfig('subagentEnabled', true);
  onTestFinished(() => setConfig('subagentEnabled', false));
  const task = { prompt: 'Look', description: 'Look' };
  // Request 0 of the run gets the two calls, and request 1 starts the sub-agent. Request 2 is the
  // sub-agent's and gets the same two calls, request 3 brings their results, and request 4 is the
  // run's again. So 1 and 3 are the ones to look into below.
  model.reply(asking, { toolCalls: [{ name: 'spawn_subagent', args: task }] }, asking, 'Looked.', 'Done.');
  // A run that waited for a reply would reach the five seconds and come back as 'timed-out'.
  expect(await answer({ timeLimitMs: 5000 })).toBe('answered');
  expect(sent.join('\n')).toMatch(/"hil":false,[^}]*Which one/); // shown, but not as a question to answer
  // Each record begins with its channel, so this finds channels whose name ends in "request", and
  // there must be none.
  expect(sent.filter((event) => /^\S*request /.test(event))).toEqual([]);
  for (const request of [1, 3]) {
    const results = JSON.stringify(model.requests[request]?.messages);
    expect(results).toContain('no user who could answer');
    expect(results).toContain('rm -rf /');
  }
});

test('a conversation that is too long for its model is compacted, and the question answered and stored once', async () => {
  const { model, session, answer } = await prepare();
  session.appendUserMessage('A story. '.repeat(2000));
  session.appendAssistantMessage([{ type: 'text', text: 'And so on. '.repeat(2000) }]);
  const refusal = { status: 400, body: 'This model has a maximum context length of 100 tokens' };
  model.reply(refusal, refusal, 'The end.'); // the retry without a limit for the answer is rejected, too
  expect(await answer({ text: 'Go on' })).toBe('answered');
  // Of the long conversation only two messages are left: the system prompt, and one message with
  // the summary and the question.
  expect(model.requests.at(-1)?.messages.map(({ role }) => role)).toEqual(['system', 'user']);
  expect(model.requests.at(-1)?.question).toMatch(/conversation summary[^]*Go on$/);
  expect(session.getMessages().filter(({ content }) => content === 'Go on')).toHaveLength(1);

  // Makes the conversation long again. This time the model also refuses what is left after a
  // compaction, and the error then blames the tools.
  session.appendAssistantMessage([{ type: 'text', text: 'And so on. '.repeat(2000) }]);
  model.reply(refusal, refusal, refusal, refusal);
  await expect(answer()).rejects.toThrow(/^The tools alone .*maximum context length/);
});

test('a question whose long answer fills the context is not given to the model once more', async () => {
  const { model, answer } = await prepare();
  const contextWindow = 24_000;
  // The window is given both in the saved models and in the config of the run, so the two agree.
  saveModels(modelSettings(model).models.map((one) => ({ ...one, contextWindow })));
  const config = { providerId: 'played', modelId: 'played-large', contextWindow };
  // The answer has 66,000 characters against a window of 24,000 tokens, so the next question needs
  // a compaction first.
  model.replyTo(/^Tell me/, 'And so on. '.repeat(6000));
  await answer({ text: 'Tell me a story', config });
  await answer({ text: 'Thanks', config });
  const question = model.requests.at(-1)?.messages.at(-1)?.text;
  expect(question).toMatch(/conversation summary[^]*Thanks$/);
  // If the old question stood next to the summary, the model could take it for an open one and
  // tell the story again.
  expect(question).not.toContain('Tell me a story');
});

test('a long piece of work is finished in a small context window, which no request exceeds', async () => {
  const { model, answer } = await prepare();
  const contextWindow = 16_000;
  saveModels(modelSettings(model).models.map((one) => ({ ...one, contextWindow })));
  let written = 0;
  let longest = 0;
  model.replyTo(/Write a book/, ({ body, system }) => {
    // Requests for a summary are known by the beginning of their system prompt. They are answered
    // first, so they count neither in written nor in longest.
    if (system.startsWith('你是一个对话摘要专家')) return 'They wrote.';
    // The tools are counted along with the messages, because they take room in the window as well.
    const prompt = estimateTokens(JSON.stringify([body.messages, body.tools]));
    longest = Math.max(longest, prompt);
    // Counts the replies: 1 to 12 each write a file and the 13th ends the work, hence 13 below.
    if (++written > 12) return 'The end.';
    const call = { name: 'write_file', args: { path: `${written}.md`, content: 'And so on. '.repeat(1000) } };
    // The content has 11,000 characters, or 2750 tokens at four characters each. Twelve such files
    // make 33,000, about twice the window, so the work cannot end without compaction.
    return { toolCalls: [call], usage: { prompt_tokens: prompt, completion_tokens: 2750 } };
  });
  const config = { providerId: 'played', modelId: 'played-large', contextWindow };
  expect(await answer({ text: 'Write a book', config })).toBe('answered');
  expect(written).toBe(13);
  expect(longest).toBeLessThan(contextWindow);
});

test('a long piece of work is finished although the model takes less than the settings say', async () => {
  const { model, answer } = await prepare();
  let written = 0;
  model.replyTo(/Write a book/, ({ body, system }) => {
    if (system.startsWith('你是一个对话摘要专家')) return 'They wrote.';
    const prompt_tokens = estimateTokens(JSON.stringify([body.messages, body.tools]));
    // The settings are left as they are, so the run learns of the lower limit only from this
    // refusal. It returns before the counter, so refused requests are not counted.
    if (prompt_tokens > 30_000) return { status: 400, body: 'The maximum context length is 30000 tokens' };
    if (++written > 24) return 'The end.';
    const call = { name: 'write_file', args: { path: `${written}.md`, content: 'And so on. '.repeat(1000) } };
    return { toolCalls: [call], usage: { prompt_tokens, completion_tokens: 2750 } };
  });
  expect(await answer({ text: 'Write a book' })).toBe('answered');
  // 24 files and the closing answer. The files alone come to 66,000 tokens, more than twice what
  // the model takes.
  expect(written).toBe(25);
});

test.each([8000, 32_000])(
  'numbers, which have many tokens, fit a context window of %i, also when the endpoint counts none',
  async (contextWindow) => {
    const { model, answer } = await prepare();
    saveModels(modelSettings(model).models.map((one) => ({ ...one, contextWindow })));
    // Each number has seven digits and a line break, so 60,000 bytes hold 7500 of them. Split into
    // groups of three digits, each gives three tokens: 22,500 in all, where four characters per
    // token would suggest 15,000.
    const command = 'seq 1000000 7 9999999 | head -c 60000';
    for (const isCounted of [true, false]) {
      const lengths: number[] = [];
      model.replyTo(/Add them up/, ({ body, system }) => {
        if (system.startsWith('你是一个对话摘要专家')) return 'They added.';
        // As a tokenizer splits them: three digits, or a part of a word.
        const prompt =
          JSON.stringify([body.messages, body.tools]).match(/\d{1,3}|[a-z]{1,6}|\S/gi)?.length ?? 0;
        lengths.push(prompt);
        if (lengths.length > 8) return 'Many.';
        // With null the endpoint reports no usage, and the run has only its own estimate to go by.
        const usage = isCounted ? { prompt_tokens: prompt, completion_tokens: 50 } : null;
        return { toolCalls: [{ name: 'bash', args: { command } }], usage };
      });
      const config = { providerId: 'played', modelId: 'played-large', contextWindow };
      expect(await answer({ text: 'Add them up', config, tools: ['bash'] })).toBe('answered');
      // Eight replies with a command and a ninth with the text.
      expect(lengths).toHaveLength(9);
      expect(Math.max(...lengths)).toBeLessThan(contextWindow);
    }
  },
);

test('where nobody looks on, a summary waits for the network', async () => {
  vi.spyOn(Math, 'random').mockReturnValue(0);
  onTestFinished(() => void vi.restoreAllMocks());
  const { model, answer } = await prepare();
  const contextWindow = 40_000;
  saveModels(modelSettings(model).models.map((one) => ({ ...one, contextWindow })));
  // A login page in place of the service, with status 200: the status alone does not show that the
  // answer is not from the model.
  const loginPage = { status: 200, body: '<!DOCTYPE html><title>Welcome to our hotel</title>' };
  let written = 0;
  let longest = 0;
  let summaries = 0;
  model.replyTo(/Write a book/, ({ body, system }) => {
    // The first three tries for a summary get the login page and the fourth succeeds, so more than
    // three requests prove that the run kept trying.
    if (system.startsWith('你是一个对话摘要专家')) return ++summaries < 4 ? loginPage : 'They wrote.';
    const prompt_tokens = estimateTokens(JSON.stringify([body.messages, body.tools]));
    longest = Math.max(longest, prompt_tokens);
    if (++written > 12) return 'The end.';
    const call = { name: 'write_file', args: { path: `${written}.md`, content: 'And so on. '.repeat(1000) } };
    return { toolCalls: [call], usage: { prompt_tokens, completion_tokens: 2750 } };
  });
  const config = { providerId: 'played', modelId: 'played-large', contextWindow };
  expect(await answer({ text: 'Write a book', config, onWaiting: () => {} })).toBe('answered');
  expect(summaries).toBeGreaterThan(3);
  expect(longest).toBeLessThan(contextWindow);
});

test('a compaction that makes no room, because the tools fill the context, is not repeated', async () => {
  const { model, answer } = await prepare();
  const contextWindow = 16_000;
  saveModels(modelSettings(model).models.map((one) => ({ ...one, contextWindow })));
  let written = 0;
  model.replyTo(/Write a book/, ({ system }) => {
    if (system.startsWith('你是一个对话摘要专家')) return 'They wrote.';
    if (++written > 8) return 'The end.';
    const call = { name: 'write_file', args: { path: `${written}.md`, content: 'And so on. '.repeat(500) } };
    // Reports 15,000 of 16,000 tokens whatever the messages hold, so a summary seems to free
    // nothing.
    return { toolCalls: [call], usage: { prompt_tokens: 15_000, completion_tokens: 500 } };
  });
  const config = { providerId: 'played', modelId: 'played-large', contextWindow };
  expect(await answer({ text: 'Write a book', config })).toBe('answered');
  // One try shows that compacting does not help. Without that rule, each further reply would ask
  // for another summary.
  expect(model.requests.filter(({ system }) => system.startsWith('你是一个对话摘要专家'))).toHaveLength(1);
});

test.each([
  ['', false],
  [', also after a question in between', true],
])('a task whose goal pauses half-way, because its judge fails, is no success%s', async (_, isAsked) => {
  const { model, answer } = await prepare();
  // A settled question makes the judge fail at its first call. Otherwise its first call starts a
  // second run in the same conversation and lets the goal continue, and only the next call fails.
  let question = isAsked ? undefined : Promise.resolve('answered');
  model.replyTo(/^你是 Marigrove AI 的目标达成判断器/, () => {
    if (question) return { status: 500 };
    question = answer({ text: 'How far are you?' });
    return JSON.stringify({ verdict: 'continue' });
  });
  model.reply('Chapter one.', 'Half-way.');
  await expect(answer({ text: '/goal Write a book', obeysGoalCommands: true })).rejects.toThrow('has paused');
  // The question in between has a result of its own, which the failure of the goal does not touch.
  expect(await question).toBe('answered');
});

test('a model whose context is filled by the tools alone is named as the cause', async () => {
  const { model, answer } = await prepare();
  saveModels(modelSettings(model).models.map((one) => ({ ...one, contextWindow: 4000 })));
  const refusal = { status: 400, body: 'This model has a maximum context length of 4000 tokens' };
  model.reply(refusal, refusal, refusal, refusal);
  // Turns the rejection into the classified failure. Had the run succeeded, this would be a plain
  // string and the next line would fail.
  const failure = await answer().catch((error: unknown) => classifyFailure(error));
  expect(failure).toMatchObject({ hint: expect.stringMatching(/^Choose only the tools that you need/) });
});

test('a goal waits for the network, and so does its judge; a question alone does not', async () => {
  vi.spyOn(Math, 'random').mockReturnValue(0);
  onTestFinished(() => void vi.restoreAllMocks());
  const { model, session, answer } = await prepare();
  const loginPage = { status: 511, body: '<!DOCTYPE html><title>Welcome to our hotel</title>' };
  // No goal is set yet, so a single login page is enough to end the run with an error.
  model.reply(loginPage);
  await expect(answer()).rejects.toThrow('511');

  let judged = 0;
  const done = JSON.stringify({ verdict: 'done', reason: 'Sorted.' });
  // The judge gets the login page five times and gives its verdict at the sixth call.
  model.replyTo(/^你是 Marigrove AI 的目标达成判断器/, () => (++judged > 5 ? done : loginPage));
  const goal = { name: 'create_goal', args: { description: 'A sorted inbox' } };
  // The model sets the goal itself in its first reply. From then on, five login pages in a row are
  // waited out until the text arrives.
  model.reply({ toolCalls: [goal] }, loginPage, loginPage, loginPage, loginPage, loginPage, 'Sorted.');
  expect(await answer()).toBe('answered');
  expect(session.getLastSessionMeta()?.goal).toMatchObject({ status: 'done', doneSummary: 'Sorted.' });
});

test('while goals are switched off, a message that begins with "/goal" goes out as it was written', async () => {
  const { model, answer } = await prepare();
  const goal = getGoalSettings();
  setConfig('goal', { ...goal, enabled: false });
  onTestFinished(() => setConfig('goal', goal));
  model.reply('Done.');
  // The request would allow goal commands, so it is the setting alone that lets the text through
  // unchanged.
  await answer({ text: '/goal Tidy up', obeysGoalCommands: true });
  expect(model.requests[0]?.question).toBe('/goal Tidy up');
});

test('an answer that reaches its longest length says so, outside of its code', async () => {
  const { model, session, answer } = await prepare();
  let text = '';
  model.reply(
    { text: '```js\nlet x', finishReason: 'length' },
    { reasoning: 'Hm', text: '', finishReason: 'length' },
  );
  await answer({ onTextDelta: (delta) => (text += delta) });
  // The cut came inside a code block. It is closed before the notice, which would otherwise be
  // shown as part of the code.
  expect(text).toMatch(/^```js\nlet x\n```\n\n⚠️ The answer was cut off here, at its longest length\./);
  // The notice is stored with the conversation and not only streamed.
  expect(JSON.stringify(session.getEntries())).toContain('cut off');
  text = '';
  await answer({ onTextDelta: (delta) => (text += delta) });
  // Thoughts without any text get a notice of their own, since there is no visible answer that was
  // cut off.
  expect(text).toMatch(/^⚠️ The thoughts of the model have filled the whole answer/);
});

test('an answer to a request that the service has cut says how much the model has read', async () => {
  const { model, answer } = await prepare();
  const read = (prompt_tokens: number) => ({ usage: { prompt_tokens, completion_tokens: 5 } });
  const call = { toolCalls: [{ name: 'list_files', args: { path: '.' } }] };
  // The first round uses three replies: a tool call, a tool call written out as text, and the
  // answer. The other two rounds use one each.
  model.reply(
    { ...call, ...read(4096) },
    { text: '{"name": "list_files", "arguments": {}}', ...read(4096) },
    { text: 'Nothing there.', ...read(4096) },
    { text: 'All read.', ...read(6500) },
    { text: 'Only the new part is counted.', ...read(60) },
  );
  const texts: string[] = [];
  const onTextDelta = (delta: string) => void texts.push(delta);
  // 5000 characters, sent once more in each round, so the prompt grows while the reported count
  // stays at 4096 in the first round.
  const text = 'I planted tomatoes and basil in the garden today. '.repeat(100);
  for (let round = 0; round < 3; round++) await answer({ text, onTextDelta });
  // The call written as text in the second reply does not show up among the texts. Counts of 6500
  // and 60 bring no warning: the first is no cut, and the second is far too small to be the whole
  // prompt.
  expect(texts.filter(Boolean)).toEqual([
    expect.stringMatching(
      /^Nothing there\.\n\n⚠️ The model has read only 4,096 tokens, .*OLLAMA_CONTEXT_LENGTH/,
    ),
    'All read.',
    'Only the new part is counted.',
  ]);
});

test('an empty answer is a failure', async () => {
  const { model, answer } = await prepare();
  // Thoughts alone do not make an answer either, when the model was not stopped by its length.
  model.reply({ text: '' }, { text: '', reasoning: 'Hm' });
  await expect(answer()).rejects.toThrow('The model sent an empty answer');
  await expect(answer()).rejects.toThrow('The model sent an empty answer');
});

test('a text whose run fails is kept in the conversation', async () => {
  const { session, answer } = await prepare();
  await expect(answer({ config: { providerId: 'gone', modelId: 'm' } })).rejects.toThrow('No API key');
  await expect(answer({ config: { providerId: '', modelId: '' } })).rejects.toThrow('No model is set up');
  const asked = session.getMessages().filter(({ role }) => role === 'user');
  // Both runs fail for want of a usable model, yet each leaves its text in the conversation, so
  // "Hello" is there twice.
  expect(asked.map(({ content }) => content)).toEqual(['Hello', 'Hello']);
});
