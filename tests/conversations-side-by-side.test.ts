/*
 * Tests how conversations answer at the same time, stop, fail, outlive a reload and are stored.
 * One app and one scripted model endpoint serve all tests, and chat is the handle to the page,
 * replaced when the page is loaded anew. A test sets replies by a pattern on the question, acts
 * through chat, and compares what the page shows with what the app has saved. Replies stay
 * registered from one test to the next, and a later one for the same pattern takes over, so the
 * order of the tests matters.
 */
import { execFileSync } from 'node:child_process';
import { cpSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeAll, beforeEach, expect, test } from 'vitest';

import { type App, startApp } from './support/app';
import { openChatInPage } from './support/chat-in-page';
import { type ModelEndpoint, startModelEndpoint } from './support/model-endpoint';
import { modelSettings } from './support/model-settings';

const vault = mkdtempSync(join(tmpdir(), 'vault-'));
let model: ModelEndpoint;
let app: App;
let chat: Awaited<ReturnType<typeof openChatInPage>>;

beforeAll(async () => {
  model = await startModelEndpoint();
  app = await startApp({ vault, settings: modelSettings(model) });
  chat = await openChatInPage(app);
  return () => model.close();
});

// The variable is read when the hook runs, so tests after the reload use the new handle.
beforeEach(() => chat.call('newConversation'));

/** Streams a text word by word, which takes some seconds. */
const slowly = (text: string) => ({ text: text.split(/(?<= )/), delayMs: 250 });
/**
 * Streaming the 13 words of TEA at 250 ms takes about three seconds, longer than the one second
 * that poll waits by default.
 */
const eventually = <Value>(look: () => Value) => expect.poll(look, { timeout: 15_000 });
const stored = async (id: string) => {
  const conversation = await app.api('conversationGet', id);
  // Gives one string for each message: the texts of its parts, or the type of a part without text,
  // joined by commas. A conversation that is not found yields undefined, which the test with two
  // vaults relies on.
  return conversation?.messages.map(({ parts }) =>
    parts.map((part) => ('text' in part ? part.text : part.type)).join(),
  );
};
const look = async () => {
  const { status, texts } = await chat.look();
  // Leaves out the id, so that toEqual can compare the whole result.
  return { status, texts };
};
/**
 * True while the endpoint holds an unfinished request about tea. It tells that a question has
 * arrived, and later that its answer was cut off.
 */
const isAsked = () => model.requests.some(({ open, question }) => open && question.endsWith('of tea'));
/** Sends a message in a new conversation and waits until its answer begins. */
async function begin(question: string): Promise<string> {
  await chat.send(question);
  // Index 0 is the question and index 1 the answer, so text there means that the first word has
  // come.
  await eventually(async () => (await chat.look()).texts[1]).toBeTruthy();
  return (await chat.look()).id;
}

const TEA = 'Assam comes from the valley of a river and is drunk with milk.';
const BEES = 'Bees dance to tell one another where the flowers are this week.';

test('two answers grow side by side, one is left and found again, and each is kept in its own file', async () => {
  model.replyTo(/^(Tell me|More) of tea/, slowly(TEA));
  model.replyTo(/^(Tell me|And now) of bees/, slowly(BEES));
  const tea = await begin('Tell me of tea');
  await chat.call('newConversation');
  const bees = await begin('Tell me of bees');
  await chat.call('switchConversation', tea);
  // The tea answer must still be running, as switching away may not stop it. Its length is open at
  // this moment, hence the match on its beginning.
  expect(await look()).toMatchObject({
    status: 'streaming',
    texts: ['Tell me of tea', expect.stringMatching(/^Assam/)],
  });

  await eventually(look).toEqual({ status: 'ready', texts: ['Tell me of tea', TEA] });
  await chat.call('switchConversation', bees);
  await eventually(look).toEqual({ status: 'ready', texts: ['Tell me of bees', BEES] });
  expect(await stored(tea)).toEqual(['Tell me of tea', TEA]);
  expect(await stored(bees)).toEqual(['Tell me of bees', BEES]);
});

test('a message sent right after a stop gets its own answer', async () => {
  model.replyTo(/^(Tell me|More) of tea/, slowly(TEA));
  const id = await begin('Tell me of tea');
  await chat.call('stopGeneration');
  // The reply to this question was registered by the test before.
  await chat.send('And now of bees');
  await eventually(look).toMatchObject({
    status: 'ready',
    texts: ['Tell me of tea', expect.anything(), 'And now of bees', BEES],
  });
  const { texts } = await chat.look();
  // How many words came before the stop depends on timing, so the kept text is checked as a
  // beginning of TEA.
  expect(TEA.startsWith(texts[1]!)).toBe(true);
  expect(await stored(id)).toEqual(texts);
});

test('a stop before the first word is no failure, and the question is kept', async () => {
  // The first word is a minute away, far beyond the 15 seconds of eventually, so the stop comes
  // before it.
  model.replyTo(/^(Tell me|More) of tea/, { text: TEA, delayMs: 60_000 });
  await chat.send('Tell me of tea');
  // Without this wait, the stop could come before the request had reached the model.
  await eventually(isAsked).toBe(true);
  await chat.call('stopGeneration');
  await eventually(look).toEqual({ status: 'ready', texts: ['Tell me of tea'] });
  const { id } = await chat.look();
  await eventually(() => stored(id)).toEqual(['Tell me of tea']);
});

test('a conversation can be renamed and deleted in mid-answer', async () => {
  model.replyTo(/^(Tell me|More) of tea/, slowly(TEA));
  const renamed = await begin('Tell me of tea');
  await chat.call('renameConversation', renamed, 'Mine');
  await eventually(look).toEqual({ status: 'ready', texts: ['Tell me of tea', TEA] });
  expect(await stored(renamed)).toEqual(['Tell me of tea', TEA]);

  await chat.send('More of tea');
  await eventually(async () => (await chat.look()).texts[3]).toBeTruthy();
  await chat.call('deleteConversation', renamed);
  expect(await look()).toEqual({ status: 'ready', texts: [] });
  // The request has to be closed before the folder is read, or a file written late could be
  // missed.
  await eventually(isAsked).toBe(false);
  const files = readdirSync(join(vault, '.marigrove', 'sessions'));
  expect(files.filter((name) => name.includes(renamed))).toEqual([]);
});

test('a page that is loaded anew in mid-answer shows it go on, and takes the next message', async () => {
  const pipe = join(vault, '.marigrove/pipe');
  // Reading from a named pipe blocks until a writer has opened and closed it, so the command runs
  // for as long as the test wants.
  execFileSync('mkfifo', [pipe]);
  const untilWritten = { name: 'bash', args: { command: 'cat .marigrove/pipe' } };
  model.replyTo(/^(Tell me|More) of tea/, { toolCalls: [untilWritten] });
  model.replyTo(/^And now of bees/, BEES);
  await chat.send('Tell me of tea');
  await eventually(async () => (await chat.look()).texts[1]).toBe('bash');
  const { id } = await chat.look();
  await app.page.reload();
  chat = await openChatInPage(app);
  await chat.call('openLastConversation');
  expect(await look()).toEqual({ status: 'streaming', texts: ['Tell me of tea', 'bash'] }); // the command still runs

  // Replaces the tool call, or the model would ask for the command again once its result is in.
  model.replyTo(/^(Tell me|More) of tea/, TEA);
  // Sent while the command still runs, so it has to wait: in the list below it comes after the
  // finished tea answer.
  await chat.send('And now of bees');
  await writeFile(pipe, 'Boiled');
  // The pipe has to go because the last test copies the vault, and cpSync refuses named pipes.
  rmSync(pipe);
  const all = ['Tell me of tea', 'bash', TEA, 'And now of bees', BEES];
  await eventually(look).toEqual({ status: 'ready', texts: all });
  // The page shows the tool's name, while stored gives the type of a part without text, so index 1
  // differs.
  expect(await stored(id)).toEqual(all.with(1, 'tool_call'));
});

test('a question stays, even when the model refuses to answer it', async () => {
  model.replyTo(/^More of tea/, { status: 400, body: { error: { message: 'No tea today' } } });
  await chat.send('More of tea');
  await eventually(async () => (await look()).status).toBe('error');
  const { id } = await chat.look();
  expect(await stored(id)).toEqual(['More of tea']);
});

test('of two vaults, each keeps its own conversations, even where one is a copy of the other', async () => {
  model.replyTo(/^(Tell me|More) of tea/, TEA);
  const id = await begin('Tell me of tea');
  // The answer has to be saved in full before the vault is copied, so that both vaults hold the
  // same conversation under the same id.
  await eventually(() => stored(id)).toEqual(['Tell me of tea', TEA]);
  const copy = mkdtempSync(join(tmpdir(), 'copy-'));
  cpSync(vault, copy, { recursive: true });
  await app.api('setConfig', 'vaultPath', copy);
  await app.api('conversationDelete', id);
  expect(await stored(id)).toBeUndefined();
  await app.api('setConfig', 'vaultPath', vault);
  expect(await stored(id)).toEqual(['Tell me of tea', TEA]);
});
