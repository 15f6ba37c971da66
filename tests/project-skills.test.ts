/*
 * Attaches a skill to a project through key presses and checks three results: the file in the
 * vault, the focus after the dialog closes, and the mark in the conversation list. The project
 * folder, a conversation that belongs to it and the skill are prepared first, because the keys act
 * on the reloaded page.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import { writeConversations } from './support/sample-conversations';

test('a skill is given to a project to grow, and the list of conversations marks the project', async () => {
  const chat = await openChatScreen();
  const folder = join(chat.vault, '1. Project/Garden');
  mkdirSync(folder, { recursive: true });
  writeConversations(chat.vault, [
    { title: 'Tomatoes', hoursAgo: 1, question: 'When?', meta: { projectId: 'Garden' } },
  ]);
  await chat.app.api('skillCreate', { name: 'tomato-care', description: 'When tomatoes need help' });
  await chat.page.reload();
  const row = await chat.page.waitForSelector('::-p-aria(Garden)');
  await row?.focus();
  await chat.press('ArrowRight', 'Tab', 'Enter');

  await chat.sees('Project Skills Hatchery');
  await chat.page.keyboard.type('tomato');
  await chat.sees('When tomatoes need help');
  await chat.press('Control+k', 'Tab', 'Enter'); // Control+k does not open the global search here
  await chat.sees('(1)');
  // While the file does not exist this throws, which the poll treats like a mismatch and tries
  // again.
  const read = () => JSON.parse(readFileSync(join(folder, '.marigrove/incubating.json'), 'utf8'));
  await expect.poll(read).toMatchObject({ incubating: ['tomato-care'] });

  await chat.press('Escape');
  await chat.page.waitForSelector('[role=dialog]', { hidden: true });
  // Closing has to hand the focus back to the project row.
  expect(await chat.page.evaluate('document.activeElement.ariaLabel')).toBe('Garden');
  await chat.page.waitForSelector('[data-tip="Incubating 1 skill(s)"]');
});
