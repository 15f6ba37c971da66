import {
  appendFileSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import { startChatting, startConversation } from './support/conversation';

test('a canvas stays one note, wherever a person files it and whoever writes into it', async () => {
  const { model, app, vault } = await startChatting();
  const talk = await startConversation(app);
  const call = async (name: string, args: object) => {
    model.reply({ toolCalls: [{ name, args: { identifier: 'trip', ...args } }] }, 'Done.');
    expect(await talk.say(name)).toBeUndefined();
    const answer = model.requests.at(-1)?.toolResults.at(-1) ?? '';
    return answer.startsWith('{') ? JSON.parse(answer) : answer;
  };
  const click = async () => (await app.api('canvasPublish', 'trip'))?.publishedPath;
  const notes = () =>
    readdirSync(vault, { recursive: true, encoding: 'utf8' })
      .filter((path) => path.endsWith('.md') && !path.startsWith('.'))
      .toSorted();
  const file = (path: string) => join(vault, path);
  const read = (path: string) => readFileSync(file(path), 'utf8');

  await call('create_canvas', { title: 'Trip', content: 'To Rome in May' });
  expect(await click()).toBe('Trip.md');
  expect(await call('publish_canvas', { targetFolder: 'Inbox' })).toEqual({ publishedPath: 'Inbox/Trip.md' });
  expect(notes()).toEqual(['Inbox/Trip.md']);

  // "Accept" in the inbox
  await app.api('updateFrontmatter', 'Inbox/Trip.md', { tags: ['travel'] });
  await app.api('moveFile', 'Inbox/Trip.md', 'Travels/Trip.md');
  await call('update_canvas', { content: 'To Rome in May, with a hat' });
  expect(await call('publish_canvas', { targetFolder: 'Inbox' })).toEqual({
    publishedPath: 'Travels/Trip.md',
  });
  expect(notes()).toEqual(['Travels/Trip.md']);
  expect(read('Travels/Trip.md')).toMatch(/travel[^]*with a hat$/);

  // Another program renames it and sorts its properties, and another note gets its name.
  await app.kill();
  const linted = read('Travels/Trip.md').replace(/created: .*/, 'created: 2026-01-01');
  writeFileSync(file('Travels/Trip.md'), linted);
  renameSync(file('Travels/Trip.md'), file('Travels/Rome.md'));
  writeFileSync(file('Travels/Trip.md'), 'Mine: a week in Paris');
  await app.restart();
  await expect.poll(() => app.api('dbGetStatus')).toMatchObject({ ready: true });
  await call('update_canvas', { content: 'To Rome in June' });
  expect(await click()).toBe('Travels/Rome.md');
  expect(notes()).toEqual(['Travels/Rome.md', 'Travels/Trip.md']);
  expect([read('Travels/Rome.md').slice(-15), read('Travels/Trip.md')]).toEqual([
    'To Rome in June',
    'Mine: a week in Paris',
  ]);

  appendFileSync(file('Travels/Rome.md'), ', and I bring a map');
  expect(await click()).toBe('Travels/Rome.md');
  const isChanged = expect.stringContaining('somebody has changed Travels/Rome.md');
  expect(await call('update_canvas', { content: 'To Rome in July' })).toEqual(isChanged);
  expect(await call('publish_canvas', {})).toEqual(isChanged);
  expect(read('Travels/Rome.md')).toMatch(/in June, and I bring a map$/);
  await call('update_canvas', { content: 'To Rome in July, and I bring a map' });
  expect(await click()).toBe('Travels/Rome.md');
  expect(read('Travels/Rome.md')).toMatch(/in July, and I bring a map$/);
  expect([notes(), existsSync(file('Trip.md'))]).toEqual([['Travels/Rome.md', 'Travels/Trip.md'], false]);

  // Two notes exchange their names.
  renameSync(file('Travels/Rome.md'), file('Other.md'));
  renameSync(file('Travels/Trip.md'), file('Travels/Rome.md'));
  renameSync(file('Other.md'), file('Travels/Trip.md'));
  await call('update_canvas', { content: 'To Rome in August' });
  expect(await click()).toBe('Travels/Trip.md');
  renameSync(file('Travels/Trip.md'), file('Other.md'));
  renameSync(file('Travels/Rome.md'), file('Travels/Trip.md'));
  renameSync(file('Other.md'), file('Travels/Rome.md'));
  expect(await click()).toBe('Travels/Rome.md');

  // Earlier versions did not store which note it is, nor where it was moved.
  await app.kill();
  rmSync(file('.marigrove/canvas/.versions/trip/note.json'));
  renameSync(file('Travels/Rome.md'), file('Done.md'));
  await app.restart();
  expect(await click()).toBe('Done.md');

  // The same after a move that nobody has noticed, because the index was lost.
  await app.kill();
  for (const end of ['', '-wal', '-shm']) rmSync(file(`.marigrove/analytics.db${end}`), { force: true });
  renameSync(file('Done.md'), file('Travels/Done.md'));
  await app.restart();
  expect(await click()).toBe('Travels/Done.md');
  expect(notes()).toEqual(['Travels/Done.md', 'Travels/Trip.md']);
});

test('the open note of a canvas shows what the agent has just changed', async () => {
  const chat = await openChatScreen();
  const call = (name: string, args: object) =>
    chat.model.reply({ toolCalls: [{ name, args: { identifier: 'list', ...args } }] }, 'It is on the list.');
  call('create_canvas', { title: 'Packing', content: 'Shoes' });
  await chat.send('Make a list');
  await (await chat.page.waitForSelector('.deliverable-open'))?.click();
  await chat.sees('Shoes');
  call('update_canvas', { content: 'Shoes and a sun hat' });
  await chat.send('Add a hat');
  await chat.sees('Shoes and a sun hat');
});
