/*
 * Drives the app against a played model and checks three sides of each turn: what the conversation
 * keeps, what the model was asked, and which events went out. Vault, model and app are started
 * once and shared, so requests and events pile up from test to test, and settings stay changed.
 * The checks therefore look at the end of those lists or search them by question. Each test opens
 * a conversation of its own, queues the replies it needs and then speaks.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeAll, expect, test } from 'vitest';

import type { App } from './support/app';
import { startChatting, startConversation } from './support/conversation';
import type { ModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';

let vault: string;
let model: ModelEndpoint;
let app: App;
// The parentheses allow destructuring into variables declared outside the hook, and void drops the
// value, so the hook resolves to nothing.
beforeAll(async () => void ({ vault, model, app } = await startChatting()));

test('a message is answered with tools, shown as it grows, kept, and known to the next one', async () => {
  writeFileSync(join(vault, 'tea.md'), 'Assam');
  const talk = await startConversation(app);
  const toolCalls = [{ name: 'list_files', args: { path: '.' } }];
  // The first message uses up two replies: the tool call in the first makes the agent ask again
  // with the result. 'Assam.' is left for the second message.
  model.reply({ reasoning: 'Look first.', text: 'Let me see.', toolCalls }, 'There is one note.', 'Assam.');

  // A turn that fails resolves to its error (see the test of the API key), so undefined means that
  // it went through.
  expect(await talk.say('What is in my vault?')).toBeUndefined();
  const kept = [
    'user: What is in my vault?',
    'assistant: Look first. | Let me see. | list_files done',
    'assistant: There is one note.',
  ];
  expect(await talk.read()).toEqual(kept);
  // The last request is the one after the tool call, so it has to carry the listing with the note
  // written above.
  expect(model.requests.at(-1)?.toolResults).toEqual([expect.stringContaining('tea.md')]);
  const snapshots = await app.events('onConversationSnapshotUpdate');
  // toMatchObject compares the length of arrays too: the last snapshot has exactly one part, with
  // the texts of both replies run together and without the reasoning or the tool call.
  expect(snapshots.at(-1)).toMatchObject({
    status: 'done',
    message: { parts: [{ type: 'text', text: 'Let me see.There is one note.' }] },
  });

  expect(await talk.say('Which tea?')).toBeUndefined();
  const asked = model.requests.at(-1)?.messages ?? [];
  // In order: instructions, first question, answer with its tool call, the result of the tool,
  // second answer, new question.
  expect(asked.map(({ role }) => role)).toEqual(['system', 'user', 'assistant', 'tool', 'assistant', 'user']);
  expect(asked[1]?.text).toBe('What is in my vault?'); // the context added to a question is not kept in the history
  expect(asked[5]?.text).toMatch(/^<system-reminder>[^]*Which tea\?$/);
});

test('tools that are picked for a message bring along what they need', async () => {
  const talk = await startConversation(app);
  const task = { agent_type: 'research', description: 'Count', prompt: 'Count the notes' };
  // The question is compared by its end because a reminder can stand in front of it. Requests
  // without tools are skipped, as they do not show what was picked.
  const toolsOf = (asked: string) =>
    model.requests
      .find(({ question, tools }) => tools.length > 0 && question.endsWith(asked))
      ?.tools.join(' ');
  // The sub-agent asks the model between the two requests of the main conversation. Answering it
  // by its question keeps it from taking 'There are two.' out of the queue.
  model.replyTo(/^Count the notes$/, 'Two.');
  model.reply({ toolCalls: [{ name: 'spawn_subagent', args: task }] }, 'There are two.', 'Changed.');

  await app.api('setConfig', 'subagentEnabled', true);
  await talk.say('How many?', { context: { selectedTools: ['spawn_subagent'] } });
  expect(toolsOf('How many?')).toBe('spawn_subagent');
  expect(toolsOf('Count the notes')).toMatch(/^query_vault_db read_note_content .*glob grep/);
  await talk.say('Change it', { context: { selectedTools: ['edit_file'] } });
  // Only edit_file was picked; reading and finding notes come along with it.
  expect(toolsOf('Change it')).toBe('read_note_content edit_file glob');
});

test('a conversation does not wait for the answer in another', async () => {
  const [one, two] = [await startConversation(app), await startConversation(app)];
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => (release = resolve));
  model.replyTo(/^One$/, () => isReleased.then(() => 'First.'));
  model.replyTo(/^Two$/, 'Second.');
  const asked = one.say('One');
  // The first answer is released only after this line. If conversations shared one queue, this
  // await would never end and the test would time out.
  await two.say('Two');
  release();
  await asked;

  expect([await one.read(), await two.read()]).toEqual([
    ['user: One', 'assistant: First.'],
    ['user: Two', 'assistant: Second.'],
  ]);
  // Only the last two chunks belong to this test. Their order shows that the second conversation
  // was answered while the first was still held.
  const chunks = (await app.events('onAIStreamChunk')).slice(-2);
  expect(chunks.map(({ sessionId, chunk }) => [sessionId, chunk])).toEqual([
    [two.sessionId, 'Second.'],
    [one.sessionId, 'First.'],
  ]);
});

test('two messages to one conversation are answered one after the other', async () => {
  const talk = await startConversation(app);
  // The delay keeps the first answer open while the second message arrives.
  model.reply({ text: 'First.', delayMs: 50 }, 'Second.');
  const config = { providerId: 'played', modelId: 'played-large' };
  const ask = (content: string) =>
    app.api('aiStreamChat', { messages: [{ role: 'user', content }], config, sessionId: talk.sessionId });
  await Promise.all([ask('A'), ask('B')]);
  expect(await talk.read()).toEqual(['user: A', 'assistant: First.', 'user: B', 'assistant: Second.']);
});

test('a wrong API key is reported, and the right one works', async () => {
  const talk = await startConversation(app);
  const { providers } = modelSettings(model);
  // Saves all providers with the given key and leaves their other settings as they are.
  const keep = (apiKey: string) =>
    app.api(
      'saveProviders',
      providers.map((one) => ({ ...one, apiKey })),
    );
  await keep('sk-wrong');
  const error = await talk.say('Hi');
  expect(error?.category).toBe('auth');
  // The whole error is searched, so the key may not appear in any of its fields.
  expect(JSON.stringify(error)).not.toContain('sk-wrong');

  // The app is shared, so the test after this one needs the right key as well.
  await keep(model.apiKey);
  model.reply('Hello.');
  expect(await talk.say('And now?')).toBeUndefined();
  expect((await talk.read()).at(-1)).toBe('assistant: Hello.');
});

test('a conversation that has grown too long goes on with a summary of its beginning', async () => {
  const talk = await startConversation(app);
  // 19 characters repeated 400 times make 7,600 for each chapter.
  const longAnswer = 'And so it went on. '.repeat(400);
  // Takes the last match, because a refused question is asked again and only the final attempt
  // shows the shortened context.
  const contextOf = (question: string) =>
    model.requests
      .findLast((request) => request.question.endsWith(question))
      ?.messages.map(({ text }) => text) ?? [];
  await app.api('setCompactThreshold', 20_000);
  // Writes chapters until the first compaction is reported. The check on the number ends the loop
  // at chapter 12 if none ever is.
  for (let chapter = 1; (await app.events('onCompactDone')).length === 0; chapter++) {
    model.reply(longAnswer);
    expect(await talk.say(`Write chapter ${chapter}.`)).toBeUndefined();
    expect(chapter).toBeLessThan(12);
  }
  // Read after the compaction, so it proves at the end that neither this one nor the next removes
  // anything from the visible conversation.
  const written = await talk.read();

  const refusal = { status: 400, body: 'This model has a maximum context length of 100 tokens' };
  model.reply(refusal, refusal, 'The end.'); // the retry without a limit for the answer is rejected, too
  expect(await talk.say('Write the last chapter.')).toBeUndefined();
  const context = contextOf('Write the last chapter.');
  // The instructions stand at index 0, so the summary comes directly behind them.
  expect(context[1]).toMatch(/^\[Previous conversation summary/);
  expect(context.join('')).not.toContain(longAnswer); // the model had rejected even this much
  const more = ['user: Write the last chapter.', 'assistant: The end.'];
  expect(await talk.read()).toEqual([...written, ...more]); // the person still sees everything
});
