/*
 * Opens the composer alone in a page and works it with real keys, mouse clicks, clipboard and
 * input method events. Requests to the program are answered from a table, and what the composer
 * reports is recorded and compared. One page serves all tests, so a hook empties the text and the
 * record before each, and tests that add elements or change the zoom undo it themselves. In what
 * is read back, chips stand in square brackets.
 */
import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { CDPSession } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';

import { IPC_CHANNELS } from '../src/shared/ipc-channels';
import { openComposer } from './support/composer-in-page';
import { dropFile } from './support/drop-file';

let composer: Awaited<ReturnType<typeof openComposer>>;
let typeIn: (text: string) => Promise<void>;
let devTools: CDPSession;

const writing = { id: 'writing', name: 'writing', description: 'Warm prose', source: 'vault' };
/**
 * Looked up anew at each request, so a test can exchange an answer while it runs. Channels that
 * are not listed get undefined.
 */
const ANSWERS: Record<string, unknown> = {
  [IPC_CHANNELS.SKILL_LIST]: [writing],
  [IPC_CHANNELS.AI_TOOLS_GET_CATALOG]: [],
  [IPC_CHANNELS.SEARCH_QUERY]: [
    { path: 'Notes/Plan.md', name: 'Plan', snippet: '' },
    { path: 'Notes/Quick switcher.md', name: 'Quick switcher', snippet: '' },
  ],
};

beforeAll(async () => {
  composer = await openComposer((channel) => ANSWERS[channel]);
  devTools = await composer.page.createCDPSession();
  typeIn = (text) => composer.page.keyboard.type(text);
});
afterAll(() => composer.close());
// Escape comes first, because an open list could take the keys that follow. Reading the calls also
// empties their record, so each test sees only its own.
beforeEach(async () => {
  await composer.press('Escape', 'Control+a', 'Backspace');
  await composer.calls();
});

/**
 * Waits for an entry, not just for the list, so that Enter has something to choose.
 */
const listIsOpen = () => composer.page.waitForSelector('[role=option]');

/** Copies HTML to the clipboard, then puts the focus back into the composer. */
async function copy(tag: string, html: string): Promise<void> {
  // The focus leaves the composer first, so that Control+c copies the new element and not the text
  // being written.
  await composer.page.evaluate(`
    document.activeElement.blur();
    document.body.append(Object.assign(document.createElement('${tag}'), { innerHTML: ${JSON.stringify(html)} }));
    getSelection().selectAllChildren(document.body.lastChild);
  `);
  await composer.press('Control+c');
  await composer.page.evaluate('document.body.lastChild.remove()');
  await composer.page.click('[role=textbox]');
}

test('Enter during an IME composition neither sends the text nor chooses from a list', async () => {
  const { press, calls, read } = composer;
  // Shows the text as an unfinished composition; only the insertText of commit makes it final.
  const compose = (text: string) =>
    devTools.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  const commit = (text: string) => devTools.send('Input.insertText', { text });
  // Key code 229: the input method (IME) has already processed the key.
  const pressEnter = () =>
    devTools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 });

  await typeIn('请');
  await compose('xie');
  await pressEnter();
  // The letters are visible, yet nothing was sent: this Enter belongs to the input method.
  expect([await read(), await calls()]).toEqual(['请xie', []]);
  await commit('写');

  await typeIn(' /');
  await listIsOpen();
  await compose('wri');
  await pressEnter();
  expect(await read()).toBe('请写 /wri');
  await commit('wri');
  // After the composition the keys count again: the first Enter chooses the skill, the second
  // sends.
  await press('Enter', 'Enter');
  expect(await calls()).toEqual([['onSend', '请写 /writing', [{ id: 'writing', name: 'writing' }], []]]);
});

test('a word is composed directly behind a chip, also by input methods that keep the caret before their letters', async () => {
  const { press, calls, read } = composer;
  const compose = async (...texts: string[]) => {
    for (const text of texts) {
      await devTools.send('Input.dispatchKeyEvent', {
        type: 'rawKeyDown',
        code: 'KeyX',
        key: 'Process',
        windowsVirtualKeyCode: 229,
      });
      // A selection from 0 to 0 keeps the caret before the letters, and each step replaces the
      // composition with a longer one.
      await devTools.send('Input.imeSetComposition', { text, selectionStart: 0, selectionEnd: 0 });
    }
    await devTools.send('Input.insertText', { text: '谢' });
  };
  await typeIn('/wr');
  await listIsOpen();
  // Enter makes the chip, and Backspace takes away the blank that follows it, so the caret stands
  // directly behind the chip.
  await press('Enter', 'Backspace');
  await compose('x', 'xi', 'xie');
  await press('Control+a', 'Control+x', 'Control+v');
  // No brackets: cutting and pasting has turned the chip into plain text.
  expect(await read()).toBe('/writing谢');
  // Two undos take back the paste and the cut. Two Backspaces then delete the letter and the chip,
  // which goes as a whole.
  await press('Control+z', 'Control+z', 'Backspace', 'Backspace');
  expect(await read()).toBe('');

  await press('Control+z');
  await press('Control+a');
  // Composes over the selected content. The empty list of skills in the call below shows that no
  // chip was left behind.
  await compose('x');
  await press('Enter');
  expect(await calls()).toEqual([['onSend', '谢', [], []]]);
});

test('what is pasted arrives as plain text, and Enter sends it', async () => {
  const { page, press, calls, read } = composer;
  // The link has a text that differs from its target, so the result tells that the text is pasted.
  await copy(
    'section',
    '<h1>Plan</h1><p style="color: red"><b>See</b> <a href="https://a.b">https://host/team/docs</a></p>',
  );
  await press('Control+v');
  expect(await page.$$('[role=textbox] :is(h1, b, a, [style])')).toEqual([]);
  expect(await read()).toMatch(/^Plan\s+See https:\/\/host\/team\/docs$/);
  await press('Enter');
  // The heading and the paragraph are separated by exactly one line break in what is sent.
  expect(await calls()).toEqual([['onSend', 'Plan\nSee https://host/team/docs', [], []]]);
  expect(await read()).toBe('');
});

test('a text that was copied together with an image is pasted before the next key is typed', async () => {
  const { page, press, read } = composer;
  // A page may write to the clipboard by script only with these permissions.
  await page
    .browserContext()
    .overridePermissions((await page.evaluate('origin')) as string, [
      'clipboard-write',
      'clipboard-sanitized-write',
    ]);
  await page.evaluate(`(async () => {
    const picture = await new Promise((done) => document.createElement('canvas').toBlob(done));
    const text = new Blob(['one two'], { type: 'text/plain' });
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture, 'text/plain': text })]);
  })()`);
  await press('Control+v');
  // Typed without waiting. If the paste were finished later, ' three' would come before the pasted
  // words.
  await typeIn(' three');
  expect(await read()).toBe('one two three');
});

test('the composer keeps focus and caret after a click on a button or a text of a message', async () => {
  const { page, press, read } = composer;
  // Puts a message beside the composer; the parser closes the open tags. It is removed at the end,
  // since the page is shared.
  await page.evaluate(
    `document.body.insertAdjacentHTML('beforeend', '<div role=log class=chat-column><button>Copy</button><p>Hi')`,
  );
  await typeIn('Hello wrld');
  // Three steps to the left put the caret before 'rld', so the 'o' typed after the clicks shows
  // whether the place was kept.
  await press('ArrowLeft', 'ArrowLeft', 'ArrowLeft');
  await page.click('[role=log] button');
  expect(await page.$('[role=textbox]:focus')).not.toBeNull(); // an IME needs the focus before its first letter
  await page.click('[role=log] p');
  // A click on text takes the focus away at first, so its return has to be awaited, unlike after
  // the button.
  await page.waitForSelector('[role=textbox]:focus');
  await typeIn('o');
  expect(await read()).toBe('Hello world');
  await page.evaluate('document.querySelector("[role=log]").remove()');
});

test('one can select and copy a text of a message although a click there gives the composer the focus', async () => {
  const { page } = composer;
  await page.evaluate(
    `document.body.insertAdjacentHTML('beforeend', '<div role=log class=chat-column><p>one two three')`,
  );
  const { x, y, width } = (await (await page.$('[role=log] p'))!.boundingBox())!;
  const selected = () => page.evaluate('String(getSelection())');
  await page.mouse.click(x + 5, y + 5, { count: 2 });
  // The double click selects a word; some platforms include the blank behind it.
  expect(await selected()).toMatch(/^one ?$/);

  // This click gives the focus to the composer but must also leave its place in the message as the
  // start of a selection. The click with Shift extends from there back to the beginning of the
  // line.
  await page.mouse.click(x + width - 1, y + 5);
  await page.waitForSelector('[role=textbox]:focus');
  await page.keyboard.down('Shift');
  await page.mouse.click(x, y + 5);
  await page.keyboard.up('Shift');
  expect(await selected()).toBe('one two three');
  await page.evaluate('document.querySelector("[role=log]").remove()');
});

test('undo and redo restore chips, deleted text and a message that was sent', async () => {
  const { press, read } = composer;
  await typeIn('ask /wr');
  await listIsOpen();
  await press('Enter');
  await typeIn('now');
  await press('Control+a', 'Backspace');
  expect(await read()).toBe('');
  await press('Control+z');
  expect(await read()).toBe('ask [/writing] now');
  // The steps go back one at a time: first the word 'now', then the chip, which becomes the typed
  // '/wr' again. Two redos bring both back.
  await press('Control+z', 'Control+z');
  expect(await read()).toBe('ask /wr');
  await press('Control+y', 'Control+y', 'Enter');
  expect(await read()).toBe('');
  // Sending empties the composer as a step that can be undone, chips included.
  await press('Control+z');
  expect(await read()).toBe('ask [/writing] now');
});

test('a mentioned note becomes a chip and goes along', async () => {
  const { press, calls, read } = composer;
  await typeIn('read @pl');
  await listIsOpen();
  await press('Enter');
  await typeIn('first');
  expect(await read()).toBe('read [@Plan] first');
  // The note is handed over as soon as it is chosen, not when the message is sent.
  expect(await calls()).toEqual([['onAttachFile', { path: 'Notes/Plan.md', name: 'Plan', snippet: '' }]]);
});

test('a blank closes the list of notes, and Enter sends the message then', async () => {
  const { page, press, calls } = composer;
  await typeIn('lunch with @pl');
  await listIsOpen();
  await typeIn(' at noon');
  await page.waitForSelector('[role=option]', { hidden: true });
  await press('Enter');
  expect(await calls()).toEqual([['onSend', 'lunch with @pl at noon', [], []]]);
});

test('Enter does nothing while notes are still being searched, and sends when there is none', async () => {
  const { press, calls, read } = composer;
  const notes = ANSWERS[IPC_CHANNELS.SEARCH_QUERY];
  let answer = (_notes: unknown) => {};
  // A search that stays open until answer() is called, so Enter is pressed while the result is
  // unknown.
  ANSWERS[IPC_CHANNELS.SEARCH_QUERY] = new Promise((resolve) => (answer = resolve));
  // Restores the usual answer even when the test fails, since the table is shared.
  onTestFinished(() => void (ANSWERS[IPC_CHANNELS.SEARCH_QUERY] = notes));
  await typeIn('张三@李四');
  await press('Enter');
  expect([await read(), await calls()]).toEqual(['张三@李四', []]);
  answer([]);
  // Presses Enter at every attempt, because the page shows no sign of the moment at which the
  // empty result has arrived.
  await expect.poll(async () => (await press('Enter'), calls())).toEqual([['onSend', '张三@李四', [], []]]);
});

test('the button for a context leaves no sign behind when nothing is chosen, and a typed one stays', async () => {
  const { page, press, read } = composer;
  await typeIn('Hello');
  await page.click('::-p-aria(Add context)');
  await listIsOpen();
  expect(await read()).toBe('Hello @');
  // The button put in a blank and the sign. Escape takes back the sign alone, so 'you' follows the
  // blank.
  await press('Escape');
  await typeIn('you');
  expect(await read()).toBe('Hello you');
  await typeIn(' @');
  await listIsOpen();
  await press('Escape');
  expect(await read()).toBe('Hello you @');
});

test('Enter sends a text with a slash for which no skill is listed', async () => {
  const { press, calls } = composer;
  // None of these slashes may open the skills. In the last text the 'w' would fit 'writing', but
  // the slash stands behind a tilde and not at the start of a word.
  for (const text of ['他/她怎么说', 'yes/warm', 'in ~/w']) {
    await typeIn(text);
    await press('Enter');
    expect(await calls()).toEqual([['onSend', text, [], []]]);
  }
});

test('a list opens just above the caret, in a magnified window too', async () => {
  const { page, press } = composer;
  const magnify = (zoom: number) => page.evaluate(`document.documentElement.style.zoom = ${zoom}`);
  await magnify(1.5);
  await typeIn('ask /');
  await listIsOpen();
  const gap = await page.evaluate(`
    getSelection().getRangeAt(0).getBoundingClientRect().top -
    document.querySelector('[role=listbox]').getBoundingClientRect().bottom
  `);
  // The list keeps 6 pixels above the caret, which a zoom of 1.5 turns into 9. Anything between 4
  // and 14 passes.
  expect(Math.abs(Number(gap) - 1.5 * 6)).toBeLessThan(5); // the list may still be growing
  await magnify(1);
  await press('Escape');
});

test('the caret position is restored after a list of the toolbar was open', async () => {
  const { page, press, read } = composer;
  await typeIn('Hello world');
  // Five steps put the caret before 'world'. The list then moves the focus to its own input, and
  // closing it has to bring back focus and caret.
  await press('ArrowLeft', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft');
  await page.click('button ::-p-text(Skills)');
  await page.waitForSelector('input:focus');
  await press('Escape');
  await page.waitForSelector('input', { hidden: true });
  await typeIn('new_');
  expect(await read()).toBe('Hello new_world');
});

test('a dropped file becomes an attachment, and the text stays as it is', async () => {
  const file = join(tmpdir(), 'a dropped file.md');
  writeFileSync(file, 'dropped');
  await typeIn('look');
  await dropFile(composer.page, file);
  // The drop is reported a little later than it happens, hence the poll.
  await expect.poll(composer.calls).toEqual([['onDropFiles', [file]]]);
  expect(await composer.read()).toBe('look');
});

test('one types on without delay after pasting 200,000 characters on one line', async () => {
  const { press, calls } = composer;
  // 5,000 pieces joined by blanks give one line of about 184,000 characters without any break.
  const text = Array.from({ length: 5000 }, (_, index) => `line ${index} 有中文 and with English in it`).join(
    ' ',
  );
  await copy('pre', text);
  // The clock starts after the copying, so only the paste, the scrolling and the typing count.
  const start = Date.now();
  await press('Control+v');
  const isEndInView = await composer.page.$eval(
    '[role=textbox]',
    (editor) => editor.scrollHeight - editor.scrollTop - editor.clientHeight < 20,
  );
  expect(isEndInView).toBe(true); // with the caret
  await typeIn(', and more');
  expect(Date.now() - start).toBeLessThan(5000); // in one block each letter would take as long
  await press('Enter');
  // However the long line is held in the editor, it has to leave as one line, with nothing added
  // or lost.
  expect(await calls()).toEqual([['onSend', `${text}, and more`, [], []]]);
});
