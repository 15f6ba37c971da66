/*
 * Takes the window away in the middle of something and checks that nothing is lost: drafts, queued
 * messages, requests for consent and open questions. The ways of leaving differ in what survives:
 * a reload or a closed window leaves the program running, while a restart or a kill ends it as
 * well. Most tests bring the screen into a waiting state, leave, come back and finish from there.
 * The screen is shared, so a hook opens a new conversation and empties the composer before each
 * test.
 */
import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { beforeAll, beforeEach, expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import type { Reply } from './support/model-endpoint';

let chat: Awaited<ReturnType<typeof openChatScreen>>;
beforeAll(async () => {
  // Sub-agents are switched on for the test in which one asks a question; the note is the one that
  // gets mentioned in the draft.
  chat = await openChatScreen({ subagentEnabled: true });
  chat.writeNote('Tea.md', 'Assam is drunk with milk.');
});
beforeEach(async () => {
  await chat.click('New conversation');
  await chat.click('Message');
  await chat.press('Control+a', 'Backspace');
});

const reload = async () => {
  await chat.page.reload();
};
const closeAndOpen = async () => {
  await chat.app.closeWindow();
  await chat.app.openWindow();
};
/**
 * Waits for the editor, as the page may just have been opened again. Runs of blanks count as one,
 * so that spacing around a chip does not matter.
 */
const draft = async () => {
  await chat.page.waitForSelector('[role=textbox]');
  return (await chat.draft())?.replace(/\s+/g, ' ').trim();
};
const attached = () =>
  chat.page.$$eval('[role=group][data-tip]', (files) => files.map((file) => file.getAttribute('data-tip')));

test.each([
  ['reloaded', reload],
  ['closed', closeAndOpen],
  ['closed together with the program', () => chat.app.restart()],
  [
    'killed together with the program, two seconds after the last letter',
    async () => {
      // A killed program cannot save anything on its way out, so the draft has to be stored by
      // itself within these two seconds.
      await sleep(2_000);
      await chat.app.kill();
      await chat.app.restart();
    },
  ],
])('a message that is not sent yet is there again after the window was %s', async (_, leave) => {
  await chat.type('@Tea');
  await chat.page.waitForSelector('[role=option]');
  await chat.press('Enter', 'Control+a', 'Backspace'); // the note stays attached
  await chat.type('read /');
  await chat.page.waitForSelector('[role=option]');
  await chat.press('Enter');
  // The tags are typed as letters and have to come back as letters, not as bold text.
  await chat.page.keyboard.type('and <b>tell</b> me');
  const written = await draft();
  // Any skill may be the first in the list, so the pattern leaves its name open.
  expect(written).toMatch(/^read \/\S+ and <b>tell<\/b> me$/);
  await leave();
  await expect.poll(draft).toBe(written);
  await expect.poll(attached).toEqual(['Tea.md']);
  // Typed without a click: the text lands at the end only if focus and caret were restored too.
  await chat.page.keyboard.type(' more');
  expect(await draft()).toBe(`${written} more`);

  await chat.press('Enter');
  await chat.page.waitForSelector('[data-message-id]');
  // The draft stays until the program has the message, a moment after it is shown.
  const kept = () => chat.page.evaluate('window.internal.readDrafts().then(JSON.stringify)');
  await expect.poll(kept).not.toContain('more');
  // A reload before the stored draft is gone would bring the sent text back into the composer.
  await reload();
  expect(await draft()).toBe('');
  expect(await attached()).toEqual([]);
});

test('queued messages are answered while the window is closed, and shown on return', async () => {
  let finish = () => {};
  const until = new Promise<void>((resolve) => (finish = resolve));
  // Holds the first answer until finish() is called, so the other three messages have to queue up.
  const late: Reply = async () => {
    await until;
    return 'Assam.';
  };
  chat.model.replyTo(/^Which tea\?$/, late);
  chat.model.replyTo(/^With milk\?$/, 'Yes, with milk.');
  // The text arrives but the answer never ends. This keeps the queue at a known place: 'And
  // sugar?' is being answered and 'Lemon?' is still waiting.
  chat.model.replyTo(/^And sugar\?$/, { text: 'Two', ending: 'silence' });
  chat.model.replyTo(/^Lemon\?$/, 'No lemon.');
  await chat.send('Which tea?');
  for (const text of ['With milk?', 'And sugar?', 'Lemon?']) await chat.send(text);
  await chat.sees('3 queued');
  await reload();
  await chat.sees('3 queued');
  await chat.sees('AI is preparing response');

  await chat.app.closeWindow();
  finish();
  // No window is open to look at, so the endpoint is asked. Once 'And sugar?' has arrived, the two
  // messages before it were answered without a window.
  await expect.poll(() => chat.model.requests.some(({ question }) => question === 'And sugar?')).toBe(true);
  await chat.app.openWindow();
  await chat.sees('1 queued');
  await chat.sees('Two');
  // Stopping ends only the silent answer; the queue then goes on with 'Lemon?'.
  await chat.click('Stop generation');
  await chat.shows(
    'Which tea?',
    'Assam.',
    'With milk?',
    'Yes, with milk.',
    'And sugar?',
    'Two',
    'Lemon?',
    'No lemon.',
  );
});

test('queued messages wait for the person after the program was ended', async () => {
  chat.model.reply({ text: 'Assam', ending: 'silence' });
  await chat.send('Tell me of tea');
  await chat.sees('Assam');
  await chat.send('With honey?');
  await chat.sees('1 queued');
  await chat.app.restart();
  await chat.sees('Interrupted: this answer is not complete');
  await chat.sees('Waiting for you: send each with its arrow');
  await chat.click('Send now');
  // Four messages: the question, its interrupted answer, the queued message and the answer to it.
  // The queued one is therefore at index 2.
  await expect.poll(async () => (await chat.read()).length).toBe(4);
  expect((await chat.read())[2]).toBe('With honey?');
});

test.each([
  ['reloaded', reload],
  ['closed', closeAndOpen],
])('a command waits for consent after the window was %s', async (_, leave) => {
  const folder = join(chat.vault, 'drafts');
  // Throws if the folder exists, so the second run also relies on the command of the first having
  // removed it.
  mkdirSync(folder);
  chat.model.reply({ toolCalls: [{ name: 'bash', args: { command: 'rm -r drafts' } }] }, 'Gone.');
  await chat.send('Throw the drafts away');
  // Shows that the request for consent is open; leaving earlier would not test the wait.
  await chat.sees('Auto-reject');
  await leave();
  await chat.click('Allow execution');
  // The model says this only after it got the result of the command, so the folder can be checked
  // right after it.
  await chat.sees('Gone.');
  expect(existsSync(folder)).toBe(false);
});

test.each([
  ['reloaded', reload],
  ['closed', closeAndOpen],
])('the question of a sub-agent waits for its answer after the window was %s', async (_, leave) => {
  const question = { type: 'confirm', title: 'May I brew it?' };
  // The sub-agent asks the model twice with the same question. The first request has no tool
  // message yet and gets the call of ask_user; the second carries the answer of the person and
  // gets the final text.
  chat.model.replyTo(/^Brew tea$/, ({ body }) =>
    JSON.stringify(body).includes('"role":"tool"')
      ? 'It is brewed.'
      : { toolCalls: [{ name: 'ask_user', args: question }] },
  );
  chat.model.reply(
    { toolCalls: [{ name: 'spawn_subagent', args: { description: 'Tea', prompt: 'Brew tea' } }] },
    'Here is your tea.',
  );
  await chat.send('Some tea, please');
  await chat.sees('May I brew it?');
  await leave();
  // The new window has to draw the open question again before it can be answered.
  await chat.sees('May I brew it?');
  await chat.click('OK');
  await chat.sees('Here is your tea.');
});

test.each([
  ['a question', { name: 'ask_user', args: { type: 'confirm', title: 'Shall I water?' } }, 'OK'],
  [
    'a change of project',
    { name: 'set_project', args: { project: 'Garden', reason: 'Plants' } },
    'Apply change',
  ],
])('%s waits for its answer after the window was closed', async (_, toolCall, button) => {
  // Runs once for each case in the same vault; with recursive an existing folder is no error. The
  // change of project needs it as its target.
  mkdirSync(join(chat.vault, '1. Project/Garden'), { recursive: true });
  chat.model.reply({ toolCalls: [toolCall] }, 'Then let us begin.');
  await chat.send('Let us plant');
  await chat.page.waitForSelector(`::-p-text(${button})`);
  await closeAndOpen();
  await chat.click(button);
  await chat.sees('Then let us begin.');
});
