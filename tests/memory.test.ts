/*
 * Follows a memory from the agent's tool call to the messages that the model gets in later
 * conversations. Each test starts an app of its own with a scripted model, so the answers prove
 * nothing and the checks read the requests instead. Between saving and asking, the tests kill the
 * program, change the vault, empty the note or let the embedding endpoint hang.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { listNotes } from '../src/platform/files';
import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../src/shared/default-settings';
import { startChatting, startConversation } from './support/conversation';

const { dream } = DEFAULT_MEMORY_SYSTEM_CONFIG;
/**
 * Spreading copies one level only, so dream and extract are spread again; otherwise their other
 * defaults would be lost.
 */
const memorySystem = {
  ...DEFAULT_MEMORY_SYSTEM_CONFIG,
  enabled: true,
  embeddingModelId: 'embedding',
  dream: { ...dream, extract: { ...dream.extract, enabled: true } },
};

test('what the agent saves is told in the next conversation, also after the program was killed', async () => {
  const { model, app, vault } = await startChatting({ memorySystem, language: 'en' });
  const content = 'The user grows tomatoes on the balcony';
  await app.page.goto('http://app.localhost/?view=memory');
  // The empty list has to be loaded before the memory is saved, or the later wait would not show
  // that an open list is updated.
  await app.page.locator('::-p-text(No memories yet)').wait();
  const first = await startConversation(app);
  model.reply({ toolCalls: [{ name: 'save_memory', args: { content } }] }, 'I will remember that.');
  expect(await first.say('Remember that I grow tomatoes on the balcony.')).toBeUndefined();
  expect(JSON.parse(model.requests.at(-1)?.toolResults[0] ?? '')).toMatchObject({
    saved: true,
    embedded: true,
  });
  await app.page.locator(`main li ::-p-text(${content})`).wait(); // the open list follows
  // Killed, not closed: only what is already on the disk by now can be told later.
  await app.kill();
  await app.restart();

  const ask = async () => {
    const talk = await startConversation(app);
    model.reply('Tomatoes.');
    const question = 'What does the user grow on the balcony?';
    expect(await talk.say(question)).toBeUndefined();
    // Picks the request by its question, as others may follow it, and takes its last message,
    // where the memories stand.
    const asked = model.requests.findLast((request) => request.question === question)?.messages.at(-1)?.text;
    // From a line such as "- [agent-x1] (...) Likes tea" this takes "Likes tea". Without such a
    // line the result is undefined.
    return /^- \[agent-\w+\] \(.*?\) (.*)$/m.exec(asked ?? '')?.[1];
  };
  expect(await ask()).toBe(content);

  // Another vault knows nothing of it.
  await app.api('setConfig', 'vaultPath', mkdtempSync(join(tmpdir(), 'other-vault-')));
  expect(await app.api('memoryList')).toEqual([]);
  expect(await ask()).toBeUndefined();
  await app.api('setConfig', 'vaultPath', vault);
  // Back in the first vault the memory is there again: it belongs to the vault, not to the
  // program.
  expect(await app.api('memoryList')).toMatchObject([{ content, source: 'agent' }]);
});

test('a new preference stands in the system prompt of the next question, which then stays the same', async () => {
  const { model, app } = await startChatting({ memorySystem: { ...memorySystem, embeddingModelId: '' } });
  const talk = await startConversation(app);
  const save = { name: 'save_memory', args: { content: 'Eats no meat', category: 'preference' } };
  model.reply({ toolCalls: [save] }, 'Noted.', 'Pasta.', 'Soup.');
  await talk.say('I eat no meat.');
  await talk.say('What is for dinner?');
  await talk.say('And tomorrow?');
  const systems = model.requests.map(({ system }) => system);
  // The first question takes two requests, because of the tool call. The prompt changes only with
  // the second question, not in the middle of the turn that saved the preference.
  expect(systems.map((system) => system.includes('- Eats no meat\n'))).toEqual([false, false, true, true]);
  expect([systems[1], systems[3]]).toEqual([systems[0], systems[2]]);
});

test.each([
  ['edit_file', { old_string: 'The user is pregnant', new_string: '' }],
  ['write_file', { content: '' }],
])(
  'what the agent forgets with %s is told in no later conversation, and is gone after a restart',
  async (name, args) => {
    const { model, app, vault } = await startChatting({ memorySystem, language: 'en' });
    const content = 'The user is pregnant';
    const talk = await startConversation(app);
    const save = { name: 'save_memory', args: { content, category: 'preference' } };
    model.reply({ toolCalls: [save] }, 'I will remember that.');
    await talk.say('I am pregnant.');
    const isTold = async () => {
      const next = await startConversation(app);
      model.reply('Hello!');
      await next.say('Is the user pregnant?');
      // Embedding requests reach the same endpoint, hence the path. If no chat request is found,
      // the next line throws, so a missing request cannot pass as "not told".
      const { body } = model.requests.findLast(({ path }) => path === '/chat/completions') ?? {};
      // Searches the whole request, wherever the sentence may stand. The question itself has
      // another word order and cannot match.
      return JSON.stringify(body).includes(content);
    };
    // The counter-check: without it, the false further down could also mean that the memory was
    // never told.
    expect(await isTold()).toBe(true);

    // The same memory is saved again after this, so the test also covers a save that follows a
    // deletion by hand.
    for (const name of listNotes(vault)) if (name.includes('pregnant')) rmSync(join(vault, name)); // by hand
    const find = { name: 'grep', args: { pattern: content } };
    model.reply({ toolCalls: [save] }, { toolCalls: [find] }, 'I have found it.');
    await talk.say('Forget that I am pregnant.');
    const { result } = JSON.parse(model.requests.at(-1)?.toolResults.at(-1) ?? '') as { result: string };
    // A hit of grep begins with the path, which ends at the first colon.
    const path = result.split(':')[0];
    const empty = { name, args: { path, ...args } };
    model.reply(
      { toolCalls: [{ name: 'read_note_content', args: { path } }] },
      { toolCalls: [empty] },
      'Forgotten.',
    );
    await talk.say('Do so.');
    // Extraction is switched on in memorySystem. Run now, it must not send this conversation to
    // the model, or the forgotten fact could return from it.
    await app.api('memoryDreamRun');
    expect(model.requests.filter(({ system }) => system.startsWith('你是记忆抽取助手'))).toEqual([]); // not even the answer
    expect(await isTold()).toBe(false);
    await app.kill();
    await app.restart();
    expect([await isTold(), await app.api('memoryList')]).toEqual([false, []]);
    expect(listNotes(vault).filter((name) => name.includes('pregnant'))).toEqual([]);
  },
);

test('an embedding endpoint that never answers holds up neither a message nor the saving of a memory', async () => {
  // Accepts connections and never writes, so a request hangs. A closed port would fail at once and
  // show nothing about waiting.
  const silent = createServer();
  await new Promise<void>((listening) => silent.listen(0, '127.0.0.1', listening));
  const address = silent.address();
  const port = typeof address === 'object' ? address?.port : 0;
  const { model, app } = await startChatting({ memorySystem });
  const providers = await app.api('getProviders');
  const models = await app.api('getModels');
  const [provider] = providers;
  if (!provider) throw new Error('There is no provider');
  await app.api('saveProviders', [
    provider,
    { ...provider, id: 'silent', baseURL: `http://127.0.0.1:${port}/v1` },
  ]);
  // Only the embedding model moves to the silent provider; the chat keeps its working one.
  await app.api(
    'saveModels',
    models.map((one) => (one.id === 'embedding' ? { ...one, providerId: 'silent' } : one)),
  );
  const talk = await startConversation(app);
  model.reply({ toolCalls: [{ name: 'save_memory', args: { content: 'The user rises early' } }] }, 'Hello!');
  const started = Date.now();
  expect(await talk.say('Good morning')).toBeUndefined();
  expect(model.requests.at(-1)?.toolResults[0]).toContain('"saved":true');
  // Covers the whole turn, with both requests and the saving between them.
  expect(Date.now() - started).toBeLessThan(15_000); // which the endpoint itself gets
  silent.close();
});
