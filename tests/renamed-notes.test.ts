/*
 * Renames notes on disk while the program shows them, or while it is stopped, and checks that the
 * window still finds the right text. Each test opens its own chat screen and waits until a file
 * event has reached the page before the first rename, because a change made before the vault is
 * watched could go unnoticed.
 */
import { appendFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';

test('the card of an output opens its note under the name that it has now, also after a restart', async () => {
  const chat = await openChatScreen();
  const { model, vault } = chat;
  const file = (path: string) => join(vault, path);
  const card = () => chat.page.locator('.deliverable-open');
  const toolCalls = [{ name: 'write_file', args: { path: 'Trip.md', content: 'To Rome in May' } }];
  model.reply({ toolCalls }, 'It is written.');
  await chat.send('Plan my trip');
  await chat.shows(/^Plan my trip/, /It is written/);

  const isTold = expect.arrayContaining([expect.objectContaining({ path: 'Trip.md' })]);
  // Waits for the event about the new note, which proves that the vault is being watched and that
  // the rename below can be followed.
  await expect.poll(() => chat.app.events('onVaultFileEvent')).toEqual(isTold);

  // The open preview follows the note, and so does the card.
  renameSync(file('Trip.md'), file('Rome.md'));
  await expect
    .poll(() => chat.page.$$eval('[role=tab]', (tabs) => tabs.map((tab) => tab.textContent)))
    .toContain('Rome.md');
  await chat.page.locator('.deliverable-open ::-p-text(Rome.md)').wait();

  // With the program stopped, nobody sees the second rename, and another note then takes the name
  // Rome.md. A card that went by its last path alone would open "An old city".
  await chat.app.kill();
  renameSync(file('Rome.md'), file('Rome in May.md'));
  writeFileSync(file('Rome.md'), 'An old city');
  await chat.app.restart();
  await chat.page.locator('::-p-text(Plan my trip)').click();
  await card().click();
  await chat.sees('To Rome in May');
});

test('the note that is read in "Notes" stays open when another program renames it', async () => {
  const chat = await openChatScreen();
  const file = (path: string) => join(chat.vault, path);
  const isTold = async () => {
    chat.writeNote('Trip.md', 'To Rome in May'); // again, until the vault is watched
    chat.writeNote('Beans.md', 'They like the sun');
    return expect.poll(() => chat.app.events('onVaultFileEvent'), { timeout: 2000 }).not.toEqual([]);
  };
  // The first round may write too early to be noticed. Its poll gives up after two seconds, and
  // the whole function, writes included, runs once more.
  await isTold().catch(isTold);
  await chat.page.goto('http://app.localhost/?view=notes');
  await chat.page.locator('[role=option] ::-p-text(Trip)').click();
  await chat.sees('To Rome in May');
  renameSync(file('Trip.md'), file('Rome.md'));
  await chat.page.locator('[role=option][aria-selected=true] ::-p-text(Rome)').wait();
  // Text added under the new name shows that the open note is really read from there and not
  // merely relabelled.
  appendFileSync(file('Rome.md'), ', by train');
  await chat.sees('To Rome in May, by train');
});
