/*
 * Changes a section of the system prompt and switches off a tool in the app's own screens, then
 * reads from the recorded model requests what took effect. The three questions stand for three
 * states: text typed but not saved, saved, and reset to the default.
 */
import { expect, test, vi } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import type { ModelRequest } from './support/model/request';

test('the model gets the prompt that the person wrote, and no tool that is switched off', async () => {
  const chat = await openChatScreen();
  const { page, click, press, sees, model } = chat;
  const editor = 'main textarea';
  // The request is found by its question among all recorded so far, so each call needs a question
  // of its own; a repeated one would return the older request.
  const ask = async (question: string) => {
    await click('Chat');
    model.reply('Good morning.');
    await chat.send(question);
    // The request for a title may come first, and has no tools.
    const isAsked = (request: ModelRequest) =>
      request.question.includes(question) && request.tools.length > 0;
    return vi.waitUntil(() => model.requests.find(isAsked), 20_000);
  };

  await click('System Prompt');
  await click('Principles');
  await page.locator(editor).click();
  await press('Control+a');
  await page.keyboard.type('Speak like a gardener.');
  await click('Tools'); // leaves the text unsaved
  await click('Write file');

  const before = await ask('First?');
  expect(before.system).not.toContain('gardener');
  expect(before.tools).toContain('edit_file');
  expect(before.tools).not.toContain('write_file');

  await click('System Prompt');
  await page.waitForSelector(editor);
  // The unsaved text has outlived the visits to the tools and the chat, although the first
  // question went out without it.
  expect(await page.$eval(editor, (field) => 'value' in field && field.value)).toBe('Speak like a gardener.');
  await click('Save');
  await sees('Saved');
  await page.waitForSelector('::-p-aria(Customized)');
  expect((await ask('Second?')).system).toContain('Speak like a gardener.');

  await click('System Prompt');
  // The mark for a changed section is part of the button's accessible name, hence the longer name
  // than at the first click.
  await click('Principles Customized');
  await click('Reset to default');
  // The button that opened the dialog has the same name, so the search is confined to the dialog.
  await page.locator('[role=alertdialog] ::-p-aria(Reset to default)').click();
  await page.waitForSelector('::-p-aria(Customized)', { hidden: true });
  expect((await ask('Third?')).system).not.toContain('gardener');
});
