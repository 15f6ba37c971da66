/*
 * These tests hold scripted conversations with a played model and check what remains when work is
 * cut short or the vault changes underway. Replies are queued or bound to a pattern, a message is
 * sent without awaiting it, and a poll waits for the right moment before the stop or the switch.
 * The app and model are shared between tests, so settings and recorded events carry over; tests
 * that count events reload the page first. The last test replaces both with an app that has
 * sub-agents and memory enabled.
 */
import { existsSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

import { beforeAll, expect, test } from 'vitest';

import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../src/shared/default-settings';
import type { App } from './support/app';
import { startChatting, startConversation } from './support/conversation';
import type { ModelEndpoint, Reply } from './support/model-endpoint';

const PICTURE = fileURLToPath(new URL('support/sample-vault/Attachments/balcony.png', import.meta.url));

let model: ModelEndpoint;
let app: App;
beforeAll(async () => {
  const imageDescribeModel = { providerId: 'played', modelId: 'played-large' };
  ({ model, app } = await startChatting({ imageDescribeModel }));
});

/**
 * Sends the text and then leaves the request open, so only a stop can end it; with an empty text
 * the model appears to be still thinking.
 */
const silent = (text: string): Reply => ({ text, ending: 'silence' });
const call = (name: string, args: Record<string, unknown>): Reply => ({ toolCalls: [{ name, args }] });
/**
 * Returns a function, not a number, because expect.poll has to call it again for a fresh count.
 */
const seen = (member: Parameters<App['events']>[0]) => async () => (await app.events(member)).length;

// The last column lists the transcript lines expected between the two user messages. A command
// that was already running is kept as done, while one still waiting for consent is kept as error.
test.each<[phase: string, reply: Reply, hasBegun: () => unknown, kept: string[]]>([
  ['the model is thinking', silent(''), () => model.openRequests, []],
  ['the answer is coming', silent('Once upon'), seen('onAIStreamChunk'), ['assistant: Once upon']],
  [
    'a tool is working',
    call('bash', { command: 'sleep 50' }),
    seen('onAIStreamToolCall'),
    ['assistant: bash done'],
  ],
  [
    'a question waits',
    call('ask_user', { type: 'confirm', title: 'Really?' }),
    seen('onAIHilRequest'),
    ['assistant: ask_user done'],
  ],
  [
    'a command waits for consent',
    call('bash', { command: 'rm -r old' }),
    seen('onAIBashConfirmRequest'),
    ['assistant: bash error'],
  ],
  ['it is being prepared', 'Here I am.', () => model.openRequests, []],
])('a request that is stopped while %s ends at once, and the next is answered', async (phase, ...given) => {
  const [reply, hasBegun, kept] = given;
  await app.page.reload(); // clears the recorded events of the previous case
  const talk = await startConversation(app);
  model.reply(reply);
  const isPrepared = phase === 'it is being prepared'; // the picture has to be described first
  model.replyTo(/图片描述助手/, silent(''));
  const imageRefs = isPrepared ? [{ path: PICTURE, mimeType: 'image/png' }] : [];

  // Not awaited here, since the stop has to arrive while the answer is still pending.
  const asked = talk.say('Tell me a story.', { context: { imageRefs } });
  await expect.poll(hasBegun).toBeTruthy();
  const stoppedAt = performance.now();
  await talk.stop();
  expect(await asked).toBeUndefined();
  // Five seconds is far below the 50 of the sleep command, so a stop that merely waited for the
  // tool to finish would fail.
  expect(performance.now() - stoppedAt).toBeLessThan(5000);
  expect(model.openRequests).toBe(0);

  // When stopped during preparation, the reply queued above was never fetched and still serves the
  // next question; queuing another would leave one over.
  if (!isPrepared) model.reply('Here I am.');
  expect(await talk.say('Are you there?')).toBeUndefined();
  // The last message is the question itself, so the one before it shows what the model is told
  // about the stopped turn. It is marked as stopped even where the transcript keeps no assistant
  // line.
  const before = model.requests.findLast(({ question }) => question === 'Are you there?')?.messages.at(-2);
  expect(before).toEqual({ role: 'assistant', text: expect.stringMatching(/\(stopped\)$/) });
  expect(await talk.read()).toEqual([
    `user: ${isPrepared ? 'image | ' : ''}Tell me a story.`,
    ...kept,
    'user: Are you there?',
    'assistant: Here I am.',
  ]);
});

test('a compaction that gets no answer ends when it is stopped, and the next message is answered', async () => {
  const talk = await startConversation(app);
  // Each message carries 2000 times 9 characters, so three rounds give the compaction about 54,000
  // characters to summarise.
  for (let round = 0; round < 3; round++) await talk.say(`Why? ${'Because. '.repeat(2000)}`);
  model.replyTo(/对话摘要专家/, silent(''));
  const compaction = app.api('sessionCompact');
  await expect.poll(() => model.openRequests).toBe(1);
  await talk.stop();
  expect(await compaction).toBeNull();
  expect(model.openRequests).toBe(0);

  model.reply('Here I am.');
  expect(await talk.say('Are you there?')).toBeUndefined();
  expect((await talk.read()).at(-1)).toBe('assistant: Here I am.');
});

test('a conversation outlives 200 stops at any moment', async () => {
  const talk = await startConversation(app);
  // A full walk takes three replies: two with a tool call, then the closing text once two tool
  // results are present.
  model.replyTo(/Walk \d+$/, ({ toolResults }) =>
    toolResults.length < 2
      ? { text: 'One more step.', toolCalls: [{ name: 'list_files', args: { path: '.' } }], delayMs: 1 }
      : { text: 'I have arrived.', delayMs: 1 },
  );
  for (let round = 0; round < 200; round++) {
    const walk = talk.say(`Walk ${round}`);
    // Since 7 and 60 share no factor, the delays cover every value from 0 to 59 ms at least three
    // times; round 9, for instance, waits 63 % 60 = 3 ms.
    await wait((round * 7) % 60);
    await talk.stop();
    expect(await walk).toBeUndefined();
  }
  model.reply('Here I am.');
  expect(await talk.say('Are you there?')).toBeUndefined();
  const kept = await talk.read();
  expect(kept.filter((line) => line.startsWith('user: Walk'))).toHaveLength(200);
  expect(kept.at(-1)).toBe('assistant: Here I am.');
});

test('an agent at work writes nothing into a vault that is chosen meanwhile', async () => {
  await app.page.reload();
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  const talk = await startConversation(app);
  // The delay leaves time to switch vaults between the first tool result and the second write.
  const write = (path: string) => ({
    toolCalls: [{ name: 'write_file', args: { path, content: 'Assam' } }],
    delayMs: 100,
  });
  model.reply(write('one.md'), write('two.md'), 'Done.');
  const asked = talk.say('Write two notes.');
  await expect.poll(seen('onAIStreamToolResult')).toBe(1);
  await app.api('setConfig', 'vaultPath', vault);
  expect(await asked).toBeUndefined();
  expect(existsSync(join(vault, 'two.md'))).toBe(false);
});

test('after two vaults are chosen at the same moment, the last one is open', async () => {
  const vault = String(await app.api('getConfig', 'vaultPath'));
  const other = mkdtempSync(join(tmpdir(), 'vault-'));
  // Both calls start within the page before either is awaited, and the original vault comes
  // second, so it must win.
  await app.page.evaluate(
    `Promise.all(${JSON.stringify([other, vault])}.map((path) => api.setConfig('vaultPath', path)))`,
  );
  await app.api('writeFile', 'mine.md', 'Mine');
  expect(existsSync(join(vault, 'mine.md'))).toBe(true);
});

test('a sub-agent knows what is remembered, and after a stop the next answer knows what it had done', async () => {
  const memorySystem = { ...DEFAULT_MEMORY_SYSTEM_CONFIG, enabled: true };
  ({ model, app } = await startChatting({ subagentEnabled: true, memorySystem }));
  const talk = await startConversation(app);
  const metric = { content: 'Always use metric units', category: 'preference' };
  model.reply({ toolCalls: [{ name: 'save_memory', args: metric }] }, 'Noted.');
  await talk.say('Always use metric units.');

  const book = { name: 'write_file', args: { path: 'Bills/1.md', content: 'Paid: 20 km of cable.' } };
  const wait = { name: 'bash', args: { command: 'sleep 60' } };
  // The anchored pattern matches the sub-agent's prompt but not the user's "Book my bills." It
  // writes the file first, and once that result is back it hangs in the sleep command.
  model.replyTo(/^Book the bills$/, ({ toolResults }) => ({
    toolCalls: [toolResults.length > 0 ? wait : book],
  }));
  const task = { description: 'Bills', prompt: 'Book the bills' };
  model.reply({ toolCalls: [{ name: 'spawn_subagent', args: task }] }, 'Two to go.');
  const asked = talk.say('Book my bills.');
  const calls = async () => (await app.events('onAIStreamToolCall')).map(({ name }) => name);
  // Seeing bash means the write has already returned its result, so the stop falls between
  // finished and unfinished work.
  await expect.poll(calls).toContain('bash');
  await talk.stop();
  await asked;
  await talk.say('Go on.');
  const { messages = [] } = model.requests.findLast(({ question }) => question === 'Go on.') ?? {};
  const report = messages.findLast(({ role }) => role === 'tool')?.text ?? '';
  expect(JSON.parse(report)).toMatchObject({
    success: false,
    made: ['Bills/1.md'],
    calls: expect.stringMatching(/^write_file .*Bills.*\nbash {"command":"sleep 60"} \(stopped\)$/),
  });
  const { system, body } = model.requests.find(({ question }) => question === 'Book the bills') ?? {};
  expect(system).toMatch(/Always use metric units[^]*Nobody replies to what you write/);
  expect(body?.model).toBe('played-large');
});
