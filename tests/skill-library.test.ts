/*
 * Takes one skill through its life in the library: created, renamed, edited, left with unsaved
 * text and deleted. The steps depend on their order, because the same sheet stays with the skill
 * throughout and the conversation made at the start is the one that the search jumps to later.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';

const field = (name: string) => `::-p-aria([name="${name}"][role="textbox"])`;
const PROMPT = field('Prompt Template');

test('a person writes, renames and deletes a skill, and no text is lost on the way', async () => {
  const chat = await openChatScreen();
  const { page, app, press, click, sees } = chat;
  const fill = async (selector: string, text: string) => {
    await page.locator(selector).click();
    await press('Control+a', 'Backspace');
    await page.keyboard.type(text);
  };
  const read = (selector: string) => page.$eval(selector, (input) => 'value' in input && input.value);
  const isGone = (selector: string) => page.waitForSelector(selector, { hidden: true });
  const load = (id: string) => app.api('skillLoad', id);
  chat.model.reply('It is ready.');
  await chat.send('The kettle');
  await chat.shows('The kettle', 'It is ready.');

  await click('Skills');
  await page.locator('::-p-aria([name="brainstorming"][role="switch"])').click();
  await sees('Skill meta updated'); // and no sheet that would cover the next button
  await click('New');
  await fill(field('Name *'), '写作');
  await fill(PROMPT, 'Boil water.');
  await click('Save');
  // The Chinese name offers nothing to build a folder name like "tea-time" from. A skill that
  // already exists may take such a name, as the rename below shows.
  await sees('A new name needs at least one Latin letter or digit.');

  // Tab indents, so Control+Enter saves.
  await fill(field('Name *'), 'Tea Time');
  await page.locator('select').fill('distill');
  await page.focus(PROMPT);
  // Enter starts a line, two Tabs indent it by four blanks, and the undo takes back one Tab, which
  // leaves the two blanks before "Wait." in the saved text.
  await press('Control+End', 'Enter', 'Tab', 'Tab', 'Control+z');
  await page.keyboard.type('Wait.');
  await press('Control+Enter');
  await sees('Skill created');
  expect(await load('Tea Time')).toMatchObject({
    meta: { stage: 'distill' },
    promptTemplate: 'Boil water.\n  Wait.',
  });

  // The same sheet goes on with the created skill, under whatever name.
  await fill(field('Name *'), '茶');
  await page.locator('select').fill('');
  await click('Save');
  await sees('Skill updated');
  // Clearing the choice has to remove the stage that was saved as "distill", not keep the old one.
  expect((await load('茶'))?.meta).not.toHaveProperty('stage');
  expect(await load('Tea Time')).toBeNull();

  await fill(PROMPT, 'Unsaved.');
  await press('Escape');
  await sees('Abandon Changes?');
  await press('Escape'); // answers the question, which must not come back
  await isGone('[role=alertdialog]');
  expect(await read(PROMPT)).toBe('Unsaved.');

  // Leaves the library through the search while the text is still unsaved, to see that the draft
  // outlives the change of page.
  await press('Control+k');
  await page.keyboard.type('kettle');
  await page.locator('[role=option]').click();
  await chat.shows('The kettle', 'It is ready.');
  await click('Skills');
  await page.waitForSelector(PROMPT);
  expect(await read(PROMPT)).toBe('Unsaved.');

  // The sheet's own button is meant, so the search for it is limited to the dialog.
  await page.locator('[role=dialog] ::-p-aria(Delete)').click();
  await sees('Delete Skill “茶”?');
  await click('Delete Skill');
  await sees('Skill deleted');
  await isGone('[role=dialog]');
  // Looks for the folder under the first name, since the later one has no Latin letters to make a
  // folder name from.
  expect(readdirSync(join(app.home, '.marigrove/skills'))).not.toContain('tea-time');
});
