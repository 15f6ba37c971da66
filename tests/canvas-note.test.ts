/*
 * Lets a scripted model work on canvases through its tools and checks which notes they become in
 * the vault, while a person edits, moves, renames or deletes these notes inside and outside the
 * app. The helpers share one running app and read and write the vault directly on the disk, so
 * they see what was really saved. A talk queues a tool call, sends a message, and takes the result
 * of the tool from the next request to the model. The last test watches an open note in the chat
 * window instead.
 */
import { readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import { startChatting, startConversation } from './support/conversation';

const startWriting = async () => {
  const { model, app, vault } = await startChatting();
  const read = (path: string) => readFileSync(join(vault, path), 'utf8');
  return {
    app,
    vault,
    read,
    /** The path of a note that a click on the card opens. */
    click: async (identifier: string) => (await app.api('canvasPublish', identifier))?.publishedPath,
    /** A person corrects a note in another program. */
    correct: (path: string, before: string, after: string) =>
      writeFileSync(join(vault, path), read(path).replace(before, after)),
    // Sorted paths of all notes, without those under a top folder that starts with a dot.
    // Comparing the whole list also reveals a second copy that nobody asked for.
    notes: () =>
      readdirSync(vault, { recursive: true, encoding: 'utf8' })
        .filter((path) => path.endsWith('.md') && !path.startsWith('.'))
        .toSorted(),
    /** A conversation in which the model calls one tool after each message. Answers the result. */
    startTalk: async () => {
      const talk = await startConversation(app);
      return async (name: string, args: Record<string, unknown>) => {
        // The first reply calls the tool, and the second ends the turn once the result has come
        // back.
        model.reply({ toolCalls: [{ name, args }] }, 'Done.');
        expect(await talk.say(name)).toBeUndefined();
        // A result reaches the model with its next request, so it is the last one of the latest
        // request. Objects are parsed, while refusals stay plain text, and the tests match either
        // form.
        const answer = model.requests.at(-1)?.toolResults.at(-1) ?? '';
        return answer.startsWith('{') ? JSON.parse(answer) : answer;
      };
    },
  };
};

test('a letter keeps what a person corrects in it between the changes of the agent', async () => {
  const { app, startTalk, click, correct, read, notes } = await startWriting();
  // Two conversations work on the same canvas. What one of them has read does not count as read by
  // the other.
  const [call, callElsewhere] = [await startTalk(), await startTalk()];
  const letter = { identifier: 'letter' };
  const change = (content: string, by = call) => by('update_canvas', { ...letter, content });
  const readFirst = expect.stringContaining('Read it first with read_canvas: letter');
  // The text after the properties at the top of the note.
  const text = () => read('Letter.md').split('---\n').at(-1);

  await call('create_canvas', { ...letter, title: 'Letter', content: 'Dear Anna,\nsee you on May 1.\nTom' });
  expect(await click('letter')).toBe('Letter.md');
  await change('Dear Anna,\nsee you on May 1 at noon.\nTom');
  correct('Letter.md', 'May 1', 'May 2');
  expect(await change('Dear Anna,\nsee you on May 1 at noon.\nTom, 555-1234')).toEqual(readFirst);
  // The refused change has left no trace: the telephone number is missing, and the correction to
  // May 2 is there.
  expect(await call('read_canvas', letter)).toMatchObject({
    content: 'Dear Anna,\nsee you on May 2 at noon.\nTom',
  });
  await change('Dear Anna,\nsee you on May 2 at noon.\nTom, 555-1234');

  await app.api('writeFile', 'Letter.md', read('Letter.md').replace('Anna', 'Anne')); // in the window
  expect(await change('Dear Anna', callElsewhere)).toEqual(readFirst);
  await callElsewhere('read_canvas', letter);
  await change('Dear Anne,\nsee you on May 2 at 1.\nTom, 555-1234', callElsewhere);
  // The other conversation has changed the text in the meantime, which makes the knowledge of this
  // one as outdated as a correction by a person would.
  expect(await change('Dear Anna')).toEqual(readFirst);
  await call('read_canvas', letter);
  await change('Dear Anne,\nsee you on May 2 at 1 sharp.\nTom, 555-1234');
  correct('Letter.md', 'Tom', 'Thomas');
  expect(await click('letter')).toBe('Letter.md');
  expect(text()).toBe('Dear Anne,\nsee you on May 2 at 1 sharp.\nThomas, 555-1234');
  expect(notes()).toEqual(['Letter.md']);
});

test('a canvas stays one note, wherever a person files it, and another letter gets another note', async () => {
  const { app, vault, startTalk, click, correct, read, notes } = await startWriting();
  const talk = await startTalk();
  // Uses "trip" unless the arguments bring an identifier of their own, as they do for Oslo below.
  const call = (name: string, args = {}) => talk(name, { identifier: 'trip', ...args });
  const move = (from: string, to: string) => renameSync(join(vault, from), join(vault, to));

  await call('create_canvas', { title: 'Trip', content: 'To Rome in May' });
  expect(await click('trip')).toBe('Trip.md');
  expect(await call('publish_canvas', { targetFolder: 'Inbox' })).toEqual({ publishedPath: 'Inbox/Trip.md' });

  // "Accept" in the inbox
  await app.api('updateFrontmatter', 'Inbox/Trip.md', { tags: ['travel'] });
  await app.api('moveFile', 'Inbox/Trip.md', 'Travels/Trip.md');
  await call('update_canvas', { content: 'To Rome in May, with a hat' });
  // The folder is asked for again, but a person has filed the note since, and their place wins.
  expect(await call('publish_canvas', { targetFolder: 'Inbox' })).toEqual({
    publishedPath: 'Travels/Trip.md',
  });
  expect(read('Travels/Trip.md')).toMatch(/travel[^]*with a hat$/);

  // Another program renames it and sorts its properties, and another note gets its name.
  await app.kill();
  // The app is not running while this happens, so it can't follow the rename. Since a different
  // note now has the old path, going by the path alone would overwrite that one.
  correct('Travels/Trip.md', 'created: ', 'since: ');
  move('Travels/Trip.md', 'Travels/Rome.md');
  writeFileSync(join(vault, 'Travels/Trip.md'), 'Mine: a week in Paris');
  await app.restart();
  await expect.poll(() => app.api('dbGetStatus')).toMatchObject({ ready: true });
  await call('update_canvas', { content: 'To Rome in June' });
  expect(await click('trip')).toBe('Travels/Rome.md');
  move('Travels/Rome.md', 'Summer.md');
  expect(await click('trip')).toBe('Summer.md');
  expect([read('Summer.md').slice(-15), read('Travels/Trip.md')]).toEqual([
    'To Rome in June',
    'Mine: a week in Paris',
  ]);

  // The identifier "trip" goes along here too, and the title is refused. With a new title the tool
  // answers with an identifier of its own, which the steps for Oslo use from then on.
  expect(await call('create_canvas', { title: 'Trip', content: 'To Oslo' })).toContain(
    'choose another title',
  );
  const { identifier } = await call('create_canvas', { title: 'Trip to Oslo', content: 'To Oslo' });
  expect(await click(identifier)).toBe('Trip to Oslo.md');
  await call('update_canvas', { identifier, content: 'By train' });
  move('Trip to Oslo.md', 'Oslo.md');
  expect(await click(identifier)).toBe('Oslo.md');
  rmSync(join(vault, 'Summer.md'));
  // Reading and changing the canvas does not bring back a note that was deleted. The click below
  // does, under the title of the canvas, and leaves the other Trip.md alone.
  await call('read_canvas');
  await call('update_canvas', { content: 'To Rome in July' });
  expect(notes()).toEqual(['Oslo.md', 'Travels/Trip.md']);
  expect(await click('trip')).toBe('Trip.md');
  expect(notes()).toEqual(['Oslo.md', 'Travels/Trip.md', 'Trip.md']);
});

test('the open note of a canvas shows what the agent has just changed', async () => {
  const chat = await openChatScreen();
  // Only queues the replies. The message sent afterwards sets them off.
  const call = (name: string, args: object) =>
    chat.model.reply({ toolCalls: [{ name, args: { identifier: 'list', ...args } }] }, 'It is on the list.');
  call('create_canvas', { title: 'Packing', content: 'Shoes' });
  await chat.send('Make a list');
  await chat.page.locator('.deliverable-open').click();
  await chat.sees('Shoes');
  call('update_canvas', { content: 'Shoes and a sun hat' });
  await chat.send('Add a hat');
  // Neither the question nor the closing answer contains these words.
  await chat.sees('Shoes and a sun hat');
});
