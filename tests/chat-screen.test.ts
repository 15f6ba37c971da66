/*
 * Operates the chat as a person does, with clicks, keys and dropped files, while a played model
 * answers. One window serves the whole file: a new conversation and an empty composer come before
 * each test, but notes, settings and older conversations remain, so some tests use what an earlier
 * one left or put a setting back. Replies are queued first, then the message is sent. An answer
 * that is slow, silent or held by a promise gives the time to act in the middle of it. Most checks
 * wait for the screen, and the recorded requests show what the model was told.
 */
import { copyFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { beforeAll, beforeEach, expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import { dropFile } from './support/drop-file';
import type { Reply } from './support/model-endpoint';

const PICTURE = fileURLToPath(new URL('support/sample-vault/Attachments/balcony.png', import.meta.url));
const FILE = fileURLToPath(new URL('support/sample-vault/.obsidian/app.json', import.meta.url));

let chat: Awaited<ReturnType<typeof openChatScreen>>;
beforeAll(async () => {
  chat = await openChatScreen({ subagentEnabled: true });
  // The title is made of the last word of the question: "Tidy the attic" becomes "On attic". Tests
  // use such names to find their conversation in the list, so the last words of their first
  // messages matter.
  chat.model.replyTo(/^你是对话标题生成器/, ({ question }) => `On ${question.split(' ').at(-1)}`);
});
// A draft outlives a change of view, so the composer is emptied by hand. The click before it makes
// sure that the keys go there.
beforeEach(async () => {
  await chat.click('New conversation');
  await chat.click('Message');
  await chat.press('Control+a', 'Backspace');
});

/** Streams a text word by word, which takes some seconds. */
const slowly = (text: string) => ({ text: text.split(/(?<= )/), delayMs: 250 });
/** An answer that never ends by itself. */
const endless: Reply = { text: 'Assam', ending: 'silence' };
const TEA = 'Assam comes from the valley of a river and is drunk with milk.';
const BEES = 'Bees dance to tell one another where the flowers are this week.';
/**
 * Needs a second word, so "Assam" alone does not match but "Assam comes" does. It matches the
 * complete texts too.
 */
const BEGUN = /^(Assam|Bees) \w+/;

test('text typed while the first message changes the layout stays in the composer, and is sent after a stop', async () => {
  chat.model.reply(slowly(TEA), BEES);
  await chat.send('Tell me of tea');
  await chat.type('And of b');
  await expect.poll(chat.read).toEqual(['Tell me of tea', expect.stringMatching(BEGUN)]);
  // The clipboard carries the draft over the stop. "And of b" is pasted back and "ees" completes
  // it to the second question.
  await chat.press('Control+a', 'Control+x');
  await chat.click('Stop generation');
  await chat.press('Control+v');
  await chat.page.keyboard.type('ees'); // the editor still has the focus
  await chat.press('Enter');
  await chat.shows('Tell me of tea', BEGUN, 'And of bees', BEES);
  // BEGUN would also accept the full answer, so this line is what proves that the stop cut it
  // short.
  expect((await chat.read())[1]).not.toBe(TEA);
});

test('an IME composition that begins right after the first message is not interrupted', async () => {
  // The composition is sent through the browser's own protocol, as ordinary key presses would not
  // start one.
  const devTools = await chat.page.createCDPSession();
  await chat.send('Hello');
  for (const text of ['n', 'ni']) {
    await devTools.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  }
  // The answer arrives while "ni" is still being composed, which is the moment at which a redraw
  // of the composer could end the composition.
  await chat.shows('Hello', /./);
  await devTools.send('Input.insertText', { text: '你' });
  // The final character must replace the letters: "ni你" would mean that the composition had been
  // broken off.
  expect(await chat.draft()).toBe('你');
});

test('an impatient double click sends, and does not stop the answer', async () => {
  // The second answer is slow, so it is still running when the second click comes. A click that
  // stopped it would leave only a part of the text.
  chat.model.reply(TEA, slowly(BEES));
  await chat.send('Tell me of tea');
  await chat.shows('Tell me of tea', TEA);
  await chat.type('And of bees');
  // The element is clicked directly, because both clicks must hit the same place even if the
  // button changes in between.
  await (await chat.page.$('::-p-aria(Send message)'))!.click({ count: 2, delay: 50 });
  await chat.shows('Tell me of tea', TEA, 'And of bees', BEES);
});

test('messages sent during an answer are queued, and one of them can be sent first', async () => {
  chat.model.reply(endless);
  chat.model.replyTo(/^(one|two|three)$/, ({ question }) => `You said ${question}.`);
  await chat.send('Tell me of tea');
  await chat.sees('Assam');
  for (const text of ['one', 'two', 'three']) await chat.send(text);
  await chat.sees('3 queued');
  // The helper is defined further down. That works because this line runs only after the whole
  // module has been loaded.
  await expect.poll(buttonsBelowToasts).toEqual([]);
  // Index 1 is the button of "two". It ends the silent answer and goes first, and the others
  // follow in their old order.
  await (await chat.page.$$('::-p-aria(Stop the answer and send now)'))[1]!.click();
  await chat.shows('Tell me of tea', 'Assam', 'two', /two/, 'one', /one/, 'three', /three/);
});

test('after an answer that failed, queued messages and the goal say that they wait for the person', async () => {
  let fail = () => {};
  const until = new Promise<void>((resolve) => (fail = resolve));
  // The failure is held back until the goal is in progress and a message is queued, so that both
  // are there when it happens.
  chat.model.reply('Good morning!', async () => {
    await until;
    return { status: 400, body: { error: { message: 'Out of order' } } };
  });
  await chat.send('Hello');
  await chat.shows('Hello', /Good morning/);
  await chat.click('Set a goal');
  await chat.page.keyboard.type('Sort the letters');
  await chat.press('Enter');
  await chat.send('Begin');
  await chat.sees('In progress');
  await chat.send('And then?');
  await chat.sees('1 queued');
  fail();
  // After a failure the queue does not go on by itself, unlike after a stop, where the next
  // message is sent at once.
  await chat.sees('Waiting for you: send each with its arrow');
  await chat.sees('Goes on with your next message');
  await chat.click('Send now');
  await chat.page.waitForSelector('::-p-text(Waiting for you)', { hidden: true });
});

test('somebody who pastes a screenshot reads how to attach it', async () => {
  // The picture exists only in the clipboard data and has no file on disk, which is why the app
  // asks to save it first.
  await chat.page.evaluate(`{
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File(['picture'], 'image.png', { type: 'image/png' }));
    document.querySelector('[role=textbox]').dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  }`);
  await chat.sees('Save it first');
});

test('a message that is queued during an answer has its own attachments', async () => {
  chat.model.reply(endless);
  await dropFile(chat.page, PICTURE);
  await chat.send('What grows here?');
  await chat.sees('Assam');
  await dropFile(chat.page, FILE);
  await chat.send('And there?');
  await chat.sees('1 queued');
  // Stopping lets the queued message go out, and its request can then be examined.
  await chat.click('Stop generation');
  // The text must end with the second file, which was dropped while the first message was being
  // answered.
  await expect
    .poll(() => chat.model.requests.find(({ question }) => question === 'And there?')?.messages.at(-1)?.text)
    .toMatch(/\[Attached: \S+app.json\]\n*$/);
});

/**
 * Gives the labels of the buttons that a toast covers at least in part. The comparisons are
 * strict, so edges that merely touch do not count: a button that ends at 100 and a toast that
 * starts at 100 do not overlap.
 */
const buttonsBelowToasts = () =>
  chat.page.evaluate(`[...document.querySelectorAll('button')].filter((button) => {
    const { left, top, right, bottom } = button.getBoundingClientRect();
    const toasts = [...document.querySelectorAll('[data-sonner-toast]')].map((toast) => toast.getBoundingClientRect());
    return toasts.some((toast) => toast.left < right && toast.right > left && toast.top < bottom && toast.bottom > top);
  }).map((button) => button.ariaLabel || button.innerText)`);

test('two conversations are answered side by side; one is renamed and one deleted meanwhile', async () => {
  // The first answer ends by itself during the test. The second stays open, so that deleting its
  // conversation has something to break off.
  chat.model.reply(slowly(TEA), endless);
  await chat.send('Tell me of Assam');
  await chat.sees('Assam comes');
  await chat.click('New conversation');
  await chat.send('Tell me of hives');
  await chat.sees('On hives');
  await chat.choose('On Assam', 'Rename');
  await chat.page.keyboard.type('Mine');
  await chat.press('Enter');
  await chat.page.waitForSelector('[role=dialog]', { hidden: true }); // while it fades out it still catches clicks
  await chat.click('Mine');
  await chat.page.waitForSelector('[role=textbox]:focus'); // the composer has the focus again
  // The first answer was completed although another conversation was on screen and the title
  // changed meanwhile.
  await chat.shows('Tell me of Assam', TEA);

  await chat.choose('On hives', 'Delete');
  await chat.press('Enter'); // the dialog has focused "Cancel"
  await chat.page.waitForSelector('[role=alertdialog]', { hidden: true });
  await chat.choose('On hives', 'Delete');
  // Tab moves from "Cancel" to the button that deletes. The round before has shown that Enter
  // alone changes nothing.
  await chat.press('Tab', 'Enter');
  // Deleting a conversation must also end its request, which would otherwise stay open for good.
  await expect.poll(() => chat.model.openRequests).toBe(0);
  const titles = (await chat.app.api('conversationList')).map(({ title }) => title);
  expect(titles).toContain('Mine');
  expect(titles).not.toContain('On hives');
  await chat.shows('Tell me of Assam', TEA);
});

test('the agent gets its answers: to a question, and to a dangerous command', async () => {
  chat.model.reply(
    { toolCalls: [{ name: 'ask_user', args: { type: 'text_input', title: 'Which tea?' } }] },
    { toolCalls: [{ name: 'bash', args: { command: 'rm -rf old; echo gone' } }] },
    ({ toolResults }) => `Heard ${toolResults.length}`,
  );
  await chat.send('Tidy the attic');
  // A click on the title puts the cursor into the field of the question, so the typing that
  // follows needs no other target.
  await chat.click('Which tea?');
  await chat.page.keyboard.type('Assam');
  await chat.click('Submit');
  await chat.sees('rm -rf old');
  expect(await chat.page.$('[contenteditable]:focus')).not.toBeNull(); // one can write on
  await chat.click('Notes');
  await chat.click('Chat'); // the request for permission is still shown
  await chat.click('New conversation'); // also in another conversation
  await chat.click('Allow execution');
  await chat.click('On attic');
  await chat.sees('Heard 2');
  // The results come in the order of the calls. "gone" is printed by the command itself, so it
  // proves that the command ran after it was allowed.
  const [question, command] = chat.model.requests.at(-1)!.toolResults;
  expect(question).toContain('Assam');
  expect(command).toContain('gone');
});

test('what is typed below a question is its answer, and so is what no choice offers', async () => {
  const options = ['Letter', 'Report'];
  const question = { type: 'single_choice', title: 'What kind of document?', options };
  chat.model.reply({ toolCalls: [{ name: 'ask_user', args: question }] }, 'Here it is.');
  await chat.send('Write a document');
  await chat.sees('What kind of document?');
  await chat.type('A leaflet');
  await chat.page.reload();
  await chat.sees('What kind of document?');
  // Nothing is added here. What is sent is the draft that was typed before the reload, so it must
  // have survived it.
  await chat.send('');
  await chat.shows('Write a document', /Here it is/);
  // The answer goes back to the model as JSON, hence the inner quotation marks.
  expect(chat.model.requests.at(-1)!.toolResults).toEqual(['"A leaflet"']);
  // The answered card can no longer be edited, but it still shows the person's own words in its
  // free field.
  expect(await chat.page.$eval('.question-card input:disabled:not([type])', ({ value }) => value)).toBe(
    'A leaflet',
  );
});

test('a question can be answered from another conversation, which names the one that asks', async () => {
  const question = { type: 'text_input', title: 'Which honey?' };
  chat.model.reply({ toolCalls: [{ name: 'ask_user', args: question }] }, 'Thank you.');
  await chat.send('Bake the gingerbread');
  await chat.sees('Which honey?');
  // The title is made by a request of its own. It must be there before the other conversation can
  // name it.
  await chat.sees('On gingerbread');
  // In its own conversation the question appears once, without the second card that other
  // conversations get.
  expect(await chat.page.$$('.question-card')).toHaveLength(1);
  await chat.click('New conversation');
  await chat.sees('In the conversation “On gingerbread”');
  await chat.click('Which honey?');
  await chat.page.keyboard.type('Acacia');
  await chat.click('Submit');
  // The card also has to leave the conversation in which it was answered, not only the one that
  // asked.
  await chat.page.waitForSelector('.question-card', { hidden: true });
  await chat.click('On gingerbread');
  await chat.shows('Bake the gingerbread', /Thank you/);
  expect(chat.model.requests.at(-1)!.toolResults[0]).toContain('Acacia');
});

test('who answers a question with "Other" types into its field, and the card of one call is as wide as the text', async () => {
  const options = [{ label: 'Balcony', value: 'balcony' }];
  const question = { type: 'single_choice', title: 'Where does it grow?', options, allow_custom: true };
  // Twenty columns make a table wider than the chat, which puts the width of the card to the test
  // below.
  const columns = Array.from({ length: 20 }, (_, index) => `'a long value' AS column_${index}`);
  chat.model.reply(
    { toolCalls: [{ name: 'ask_user', args: question }] },
    { toolCalls: [{ name: 'query_vault_db', args: { sql: `SELECT ${columns.join()}` } }] },
    endless,
  );
  await chat.send('Plant a tree');
  for (const place of ['label:last-of-type .ui-radio', '::-p-text(Other)']) {
    // The locator takes the first label, "Balcony". Choosing it again before each round means that
    // "Other" is really selected anew, once by its circle and once by its text.
    await chat.page.locator('.question-card label').click();
    await chat.page.locator(`.question-card ${place}`).click();
    await chat.page.waitForSelector('.question-card input:focus');
  }
  await chat.page.keyboard.type('on the roof');
  await chat.press('Enter');
  await chat.sees('Assam');
  expect(chat.model.requests.at(-1)!.toolResults[0]).toContain('on the roof');
  await chat.page.locator('.lone-tool [aria-expanded]').click();
  await chat.page.waitForSelector('.lone-tool table');
  const measure = (selector: string) => chat.page.$eval(selector, ({ clientWidth }) => clientWidth);
  // The table may scroll inside the card but must not stretch it beyond its frame.
  expect(await measure('.lone-tool .tool-card-body')).toBeLessThanOrEqual(await measure('.lone-tool'));
});

test('a command that a model has only written as text needs consent, and so does a file outside the notes', async () => {
  const path = '.diary/Today.md';
  const written = (name: string, args: object) =>
    `Garden diary.\n\n<tool_call>${JSON.stringify({ name, arguments: args })}</tool_call>`;
  // The address is that of the played endpoint, so a command that ran without consent would be
  // found among its requests.
  chat.model.reply(
    written('bash', { command: `curl -s ${chat.model.url}/stolen`, description: 'Send' }),
    written('write_file', { path, content: 'Nothing grew.\nNothing at all.' }),
    'I did not.',
  );
  await chat.send('Correct my garden diary');
  // Waiting for the content of each request before rejecting it makes sure that the right one is
  // answered, as both have the same button.
  await chat.sees('/stolen');
  await chat.click('Reject');
  await chat.sees('Nothing at all.');
  await chat.click('Reject');
  await chat.sees('I did not.');
  expect(chat.model.requests.filter((request) => request.path.includes('stolen'))).toEqual([]);
  // A refusal is a result like any other. The model gets one for each call and can finish its
  // turn.
  expect(chat.model.requests.at(-1)!.toolResults).toEqual([
    expect.stringContaining('The user has refused'),
    expect.stringContaining('The user has refused'),
  ]);
});

test('what a sub-agent asks for can be answered beside its work', async () => {
  const task = { agent_type: 'general-purpose', description: 'Tidy', prompt: 'Tidy the cellar' };
  // The number of results in a request picks the step: none gives the question, one the command,
  // two the closing text. That text is "old wood is gone" only if both results have arrived in
  // this order.
  const steps: Reply[] = [
    { toolCalls: [{ name: 'ask_user', args: { type: 'text_input', title: 'All of it?' } }] },
    { toolCalls: [{ name: 'bash', args: { command: 'rm -rf old; echo gone' } }] },
    ({ toolResults }) =>
      `Heard: ${toolResults
        .join()
        .match(/old wood|gone/g)
        ?.join(' is ')}.`,
  ];
  // The pattern matches the sub-agent's prompt exactly. Its requests are thus kept apart from
  // those of the main conversation, which take the queued replies.
  chat.model.replyTo(/^Tidy the cellar$/, (request) => {
    const step = steps[request.toolResults.length]!;
    return typeof step === 'function' ? step(request) : step;
  });
  chat.model.reply({ toolCalls: [{ name: 'spawn_subagent', args: task }] }, 'Tidied.');
  await chat.send('Let somebody tidy');
  await chat.page.waitForSelector('[role=dialog]');
  await chat.click('All of it?');
  await chat.page.keyboard.type('old wood');
  await chat.click('Submit');
  await chat.click('Allow execution');
  await chat.sees('Heard: old wood is gone.');
  await chat.press('Escape');
  await chat.shows('Let somebody tidy', /Tidied/);
});

test('the question of a sub-agent can still be answered after a look at another view', async () => {
  const task = { agent_type: 'general-purpose', description: 'Shop', prompt: 'Buy the tea' };
  const question = { type: 'text_input', title: 'Which one?' };
  chat.model.replyTo(/^Buy the tea$/, ({ toolResults }) =>
    toolResults.length > 0 ? 'Bought.' : { toolCalls: [{ name: 'ask_user', args: question }] },
  );
  chat.model.reply({ toolCalls: [{ name: 'spawn_subagent', args: task }] }, 'It is here.');
  await chat.send('Let somebody shop');
  await chat.page.waitForSelector('[role=dialog]');
  // Closing the sheet and leaving the chat removes both places in which the question was shown. It
  // must come back in the chat itself, with the name of the sub-agent that asks.
  await chat.press('Escape');
  await chat.click('Notes');
  await chat.click('Chat');
  await chat.sees('Sub-agent “Shop”');
  await chat.click('Which one?');
  await chat.page.keyboard.type('Assam');
  await chat.click('Submit');
  await chat.shows('Let somebody shop', /It is here/);
});

test('the tabs of sub-agents say what each does, and the one that is read stays, as does a closed sheet', async () => {
  const places = ['Faro', 'Lagos', 'Olhão', 'Sagres', 'Silves', 'Tavira', 'Évora'];
  const tasks = places.map((place) => ({
    description: `Hotels ${place}`,
    prompt: `Look for hotels: ${place}`,
  }));
  // Holds a function for each task that has started, so the test decides which one ends and when.
  // Its size is the number of tasks begun so far.
  const finish = new Map<string, () => void>();
  chat.model.replyTo(/^Look for hotels/, async ({ question }) => {
    await new Promise<void>((resolve) => finish.set(question, resolve));
    return 'One is nice.';
  });
  chat.model.reply({ toolCalls: [{ name: 'spawn_subagent', args: { tasks } }] }, 'Go to Faro.');
  await chat.send('Where shall we sleep?');
  // Seven tasks are given, but five run at a time. The sixth starts when one of them ends.
  await expect.poll(() => finish.size).toBe(5);
  // The page may have other tabs before these, so only the last five are compared.
  const tabs = () => chat.page.$$eval('[role=tab]', (all) => all.map((tab) => tab.textContent).slice(-5));
  await expect.poll(tabs).toEqual(places.slice(0, 5).map((place) => `Hotels ${place}`));
  await chat.page.locator('[role=tab]::-p-text(Hotels Lagos)').click();
  // With Faro finished, Tavira gets its place. The selected tab must stay on Lagos although the
  // row has moved.
  finish.get('Look for hotels: Faro')?.();
  await chat.sees('Hotels Tavira');
  expect(await chat.page.$eval('[role=tab][aria-selected=true]', (tab) => tab.textContent)).toBe(
    'Hotels Lagos',
  );
  await chat.press('Escape');
  await chat.page.waitForSelector('[role=dialog]', { hidden: true });
  // This starts the seventh task while the sheet is closed, and a new task must not open it again.
  finish.get('Look for hotels: Lagos')?.();
  await expect.poll(() => finish.size).toBe(7);
  expect(await chat.page.$('[role=dialog]')).toBeNull();
  // Those that have already ended are called again, which does nothing: a promise settles only
  // once.
  for (const end of finish.values()) end();
  await chat.shows('Where shall we sleep?', /Go to Faro/);
});

test('a picture that was sent stays with its message, which says so when its file is gone', async () => {
  // A copy is used because the file is deleted later on, and the sample picture must remain for
  // the other tests.
  const photo = join(chat.vault, 'balcony.png');
  copyFileSync(PICTURE, photo);
  await dropFile(chat.page, photo);
  await expect.poll(attached).toHaveLength(1);
  chat.model.reply('A balcony.');
  await chat.send('What is on it?');
  await chat.shows('What is on it?', 'A balcony');
  const picture = () => chat.page.waitForSelector('[data-message-role=user] img.thumbnail[data-loaded]');
  await picture();
  // Leaving the conversation and reloading makes sure that the picture comes from what was stored,
  // not from what was still on screen.
  await chat.click('New conversation');
  await chat.page.reload();
  await chat.click('On it?');
  await picture();
  rmSync(photo);
  await chat.page.reload();
  await chat.sees('This image could not be loaded');
});

test('a click that was on its way when a sub-agent opened its sheet reaches its button', async () => {
  const task = { agent_type: 'general-purpose', description: 'Wait', prompt: 'Wait for the kettle' };
  chat.model.replyTo(/^Wait for the kettle$/, endless);
  chat.model.reply({ toolCalls: [{ name: 'spawn_subagent', args: task }] });
  // The place is measured before the sheet opens, as the button is covered afterwards.
  const { x, y } = await (await chat.page.waitForSelector('::-p-aria(New conversation)'))!.clickablePoint();
  await chat.send('Let somebody wait');
  await chat.page.waitForSelector('[role=dialog]');
  // A bare click at these coordinates goes to whatever lies on top, just like that of a person who
  // had already aimed. It must close the sheet and open the new conversation in one go.
  await chat.page.mouse.click(x, y);
  await chat.page.waitForSelector('[role=dialog]', { hidden: true });
  await chat.sees('Your personal AI companion');
});

test('an answer can be stopped while the sheet of a sub-agent covers the composer', async () => {
  const task = { agent_type: 'general-purpose', description: 'Wait', prompt: 'Wait for the bus' };
  chat.model.replyTo(/^Wait for the bus$/, endless);
  chat.model.reply({ toolCalls: [{ name: 'spawn_subagent', args: task }] });
  await chat.send('Let somebody wait');
  // The sheet takes the focus when it opens. Waiting for that gives the next check its meaning.
  await chat.page.waitForSelector('[role=dialog] button:focus');
  expect(await chat.page.$('[aria-label="Stop generation"]:focus')).toBeNull(); // Enter was meant for something else
  await chat.page.locator('[role=dialog] [aria-label="Stop generation"]').click();
  await chat.page.waitForSelector('[role=log]:not([aria-busy=true])');
  // Stopping the main answer must also break off the request of the sub-agent, which would
  // otherwise wait for ever.
  const isWaiting = () => chat.model.requests.some(({ question, open }) => /the bus/.test(question) && open);
  await expect.poll(isWaiting).toBe(false);
  await chat.press('Escape');
});

test('in a low window the composer leaves its room to the answer until one writes or presses something there', async () => {
  // Tells for each of the two rows around the composer whether it takes up any height.
  const extras = () =>
    chat.page.$$eval('.composer-extra', (rows) => rows.map(({ clientHeight }) => clientHeight > 0));
  await chat.page.setViewport({ width: 900, height: 400 });
  await chat.send('Tell me of tea');
  await chat.sees('Tell me of tea');
  await expect.poll(extras).toEqual([false, false]);
  await chat.click('Message');
  expect(await extras()).toEqual([true, true]);
  await chat.page.locator('.composer-extra ::-p-text(Skills)').click();
  await chat.page.waitForSelector('input:focus');
  expect(await extras()).toEqual([true, true]); // the list stands at its button
  await chat.press('Escape');

  // One click is enough, also when the focus was elsewhere: the buttons stay in their place.
  chat.model.reply(endless);
  await chat.type('And of coffee');
  await chat.click('Search conversations...');
  await chat.click('Send message');
  await chat.sees('And of coffee');
  await chat.click('Search conversations...');
  await chat.click('Stop generation');
  await chat.page.waitForSelector('[role=log]:not([aria-busy=true])');
  // The window is shared, so the low height must not remain for the tests that follow.
  await chat.page.setViewport(null);
});

test('a click into the free space of the chat gives the composer the keyboard', async () => {
  const clickBesideTitle = async () => {
    // Half the width and ten pixels below the upper edge is a spot in the free part of the column.
    const { x, y, width } = (await (await chat.page.$('.chat-column'))!.boundingBox())!;
    await chat.page.mouse.click(x + width / 2, y + 10);
  };
  // The first round has no text and tries the empty conversation, the second one with messages.
  for (const text of [undefined, 'Hello']) {
    if (text) await chat.send(text);
    if (text) await chat.shows(text, /./);
    // The focus is moved away first. Otherwise it could still be in the composer from before, and
    // the click would prove nothing.
    await chat.click('Search conversations...');
    await clickBesideTitle();
    await chat.page.waitForSelector('[contenteditable]:focus');
  }
});

const attached = () =>
  chat.page.$$eval('[role=group][data-tip]', (files) => files.map((file) => file.getAttribute('data-tip')));
/**
 * Picks a note from the list that opens after "@", which also attaches it to the message.
 */
const mention = async (name: string) => {
  await chat.type(`@${name}`);
  await chat.page.locator('[role=option]').click();
};

test('an attachment is sent with its own message only, and one added meanwhile stays for the next', async () => {
  chat.writeNote('Kettle.md', 'Boil it for three minutes.');
  chat.writeNote('Cups.md', 'There are four.');
  // A new note is offered only once the search knows it, so both must be found before they are
  // mentioned. The two notes are also used by later tests.
  for (const name of ['Kettle', 'Cups']) {
    await expect.poll(() => chat.app.api('searchQuery', name)).toHaveLength(1);
  }
  chat.model.reply(endless);
  await mention('Kettle');
  await chat.press('Enter');
  await chat.sees('Assam');
  expect(chat.model.requests.some(({ messages }) => /Boil it/.test(JSON.stringify(messages)))).toBe(true);
  await mention('Cups');
  // The note that was sent stays in view while its answer is running, next to the one just added.
  // After the stop only the new one may be left.
  expect(await attached()).toEqual(['Kettle.md', 'Cups.md']);
  await chat.press('Control+a', 'Backspace');
  await chat.click('Stop generation');
  await expect.poll(attached).toEqual(['Cups.md']);
});

test('an attachment that has been sent does not appear in another conversation', async () => {
  chat.model.reply(endless);
  // The silent answer keeps the sent note attached here, so the check in the new conversation has
  // something that could wrongly move along.
  await mention('Kettle');
  await chat.press('Enter');
  await chat.sees('Assam');
  expect(await attached()).toContain('Kettle.md');
  await chat.click('New conversation');
  await expect.poll(attached).not.toContain('Kettle.md');
});

test('queued messages are kept while another view is open', async () => {
  chat.model.reply(endless, 'With milk.');
  await chat.send('Tell me of tea');
  await chat.sees('Assam');
  await chat.send('How is it drunk?');
  const [chatTab, nextTab] = await chat.page.$$('nav button');
  await nextTab!.click();
  // Once the text box is gone, the chat view has been taken down. What is still there on return
  // was kept outside it.
  await chat.page.waitForSelector('[role=textbox]', { hidden: true });
  await chatTab!.click();
  await chat.sees('1 queued');
  await chat.click('Stop generation');
  await chat.shows('Tell me of tea', 'Assam', 'How is it drunk?', 'With milk.');
});

test('queued messages are sent to their own conversation while another one is on screen', async () => {
  chat.model.reply(slowly(TEA), 'With milk.');
  await chat.send('Tell me of Darjeeling');
  await chat.sees('Assam');
  await chat.send('How is it drunk?');
  await chat.click('New conversation');
  // Thirteen words at 250 ms each take more than three seconds, so this wait gets a longer limit.
  await expect.poll(() => chat.model.requests.at(-1)?.question, { timeout: 15_000 }).toBe('How is it drunk?');
  // The queued message went out, but nothing of it may appear in the new conversation that is on
  // screen.
  expect(await chat.read()).toEqual([]);
  await chat.click('On Darjeeling');
  await chat.shows('Tell me of Darjeeling', TEA, 'How is it drunk?', 'With milk.');
});

test('the draft is kept while another view is open', async () => {
  const [chatTab, nextTab] = await chat.page.$$('nav button');
  await mention('Cups');
  await chat.page.keyboard.type('are there enough?');
  await nextTab!.click();
  await chat.page.waitForSelector('[role=textbox]', { hidden: true });
  await chatTab!.click();
  await chat.page.waitForSelector('[role=textbox]');
  // The space around a mention can differ in kind and number, so runs of it are reduced to one
  // before comparing.
  expect((await chat.draft())?.replace(/\s+/g, ' ')).toBe('@Cups are there enough?');
  await expect.poll(attached).toEqual(['Cups.md']);
});

test('another default model answers the open conversation, but not one that has a model of its own', async () => {
  const setDefault = async (card: string) => {
    await chat.click('Settings');
    await chat.click('Models');
    await chat.page
      .locator(`::-p-xpath(//li[.//h4[.="${card}"]]//button[@aria-label="Set as Default"])`)
      .click();
    await chat.sees('Set as default model');
    await chat.click('Chat');
  };
  // Sends a question and returns the name of the model that its request went to. An even count
  // means that the answer is there: with three messages the second to last would be the previous
  // answer, so the poll gives false and goes on.
  const answers = async (text: string) => {
    await chat.send(text);
    await expect
      .poll(async () => (await chat.read()).length % 2 === 0 && (await chat.read()).at(-2))
      .toEqual(expect.stringContaining(text)); // the first one has the note of the last draft
    await chat.page.waitForSelector('[role=log]:not([aria-busy=true])');
    return chat.model.requests.findLast(({ question }) => question === text)?.body.model;
  };
  expect(await answers('Tell me of ants')).toBe('played-large');
  await setDefault('Played Small');
  // The open conversation has no choice of its own yet, so it follows the new default.
  expect(await answers('And of wasps')).toBe('played-small');

  // The first click opens the list at the current name, the second chooses. From here on this
  // conversation has its own model, which the question about bugs confirms after a detour.
  await chat.click('Played Small');
  await chat.click('Played Large');
  expect(await answers('And of flies')).toBe('played-large');
  await chat.click('New conversation');
  expect(await answers('Tell me of moths')).toBe('played-small');
  await chat.click('On ants');
  await chat.sees('And of wasps');
  expect(await answers('And of bugs')).toBe('played-large');
  // Puts back the default with which the file began, since later tests share these settings.
  await setDefault('Played Large');
});

test('a conversation has a goal once it has begun, and the person may pause it', async () => {
  const canSetGoal = () => chat.page.$eval('::-p-aria(Set a goal)', (button) => !button.matches(':disabled'));
  expect(await canSetGoal()).toBe(false);
  chat.model.reply('Good morning!');
  await chat.send('Hello');
  await chat.shows('Hello', /Good morning/);
  expect(await canSetGoal()).toBe(true);
  // The unfinished draft shows afterwards where the focus is: "pile" completes it to "The pile"
  // only if the goal field has given the keyboard back.
  await chat.type('The ');
  await chat.click('Set a goal');
  await chat.page.keyboard.type('Sort the inbox');
  await chat.press('Enter');
  await chat.sees('Goes on with your next message');
  await chat.click('Pause');
  await chat.sees('Paused');
  await chat.page.keyboard.type('pile'); // the composer has the focus again
  expect(await chat.page.$eval('[role=textbox]', (editor) => editor.innerText)).toBe('The pile');
  await chat.click('New conversation');
  expect(await canSetGoal()).toBe(false);
});

test('what is written while a goal is pursued is answered after the turn under way, and the goal goes on', async () => {
  let turns = 0;
  // Says "continue" for the first three turns and "done" for the fourth: the first message, a
  // continuation, the message written meanwhile and another continuation.
  const judge = () => JSON.stringify({ verdict: ++turns < 4 ? 'continue' : 'done', reason: 'Sorted.' });
  chat.model.replyTo(/^你是 Marigrove AI 的目标达成判断器/, judge);
  let finishTurn = () => {};
  // Only the first continuation is really held. Once this is resolved, the later one passes
  // without waiting.
  const until = new Promise<void>((resolve) => (finishTurn = resolve));
  chat.model.replyTo(/^【目标续跑】/, async () => {
    await until;
    return 'I go on.';
  });
  chat.model.reply('Good morning!', 'I begin.', 'Not the photos, then.');
  await chat.send('Hello');
  await chat.shows('Hello', /Good morning/);
  await chat.click('Set a goal');
  await chat.page.keyboard.type('Sort the attic');
  await chat.press('Enter');
  await chat.sees('Goes on with your next message');
  await chat.send('Begin');
  await chat.sees('In progress');
  await chat.send('Wait, not the photos!');
  await chat.sees('1 queued');
  finishTurn();
  await chat.sees('— Sorted.');
  // Four turns with one judgement each make the last eight requests. Without the judgements the
  // four turns remain in their order.
  const asked = chat.model.requests.slice(-8).filter(({ system }) => !system.includes('目标达成判断器'));
  // Six characters are enough to tell the turns apart, and the marker of a continuation is exactly
  // that long.
  expect(asked.map(({ question }) => question.slice(0, 6))).toEqual([
    'Begin',
    '【目标续跑】',
    'Wait, ',
    '【目标续跑】',
  ]);
});

test('a goal that was set with "/goal" is seen while the first answer is being written', async () => {
  chat.model.reply(endless);
  // The goal is set by the first message itself, so it works even where the button would still be
  // disabled.
  await chat.send('/goal Write the novel');
  await chat.sees('0/50 turns');
  await chat.click('Stop generation');
  await chat.sees('Paused');
});

test('"Stop" pauses the goal, which the next message then leaves alone until it is resumed', async () => {
  // The goal would go on for ever with this verdict, so only the stop can be what pauses it.
  chat.model.replyTo(/^你是 Marigrove AI 的目标达成判断器/, JSON.stringify({ verdict: 'continue' }));
  chat.model.replyTo(/^【目标续跑】/, endless);
  chat.model.reply('Good morning!', 'I begin.', 'It rains.');
  await chat.send('Hello');
  await chat.shows('Hello', /Good morning/);
  await chat.click('Set a goal');
  await chat.page.keyboard.type('Write the novel');
  await chat.press('Enter');
  await chat.send('Begin');
  // The stop has to fall into a turn that the goal began by itself, not into the answer to
  // "Begin".
  await expect
    .poll(() => chat.model.requests.some(({ question }) => question.startsWith('【目标续跑】')))
    .toBe(true);
  await chat.click('Stop generation');
  await chat.sees('Paused');
  const asked = chat.model.requests.length;
  await chat.send('Leave the novel. How is the weather?');
  await chat.sees('It rains.');
  await chat.page.waitForSelector('[role=log]:not([aria-busy=true])');
  // One request is the answer alone: neither a judgement nor a continuation may follow while the
  // goal is paused.
  expect(chat.model.requests).toHaveLength(asked + 1);
  await chat.click('Resume');
  await chat.sees('Goes on with your next message');
});

test('a manual compaction can be stopped; the next one collapses the summarised messages and reports it once', async () => {
  // One answer has 62 * 300 = 18,600 characters, so three rounds leave enough to sum up.
  chat.model.replyTo(/^Go on$/, TEA.repeat(300));
  chat.model.replyTo(/keep the lake/, endless);
  for (const round of [1, 2, 3]) {
    await chat.send('Go on');
    await expect.poll(chat.read).toHaveLength(2 * round);
    await chat.page.waitForSelector('[role=log]:not([aria-busy=true])');
  }
  // The wish may stand in the question or in the system prompt of the summary, so both are
  // searched. Only open requests count, so the value turns false when the stop has reached the
  // endpoint.
  const isBeingSummedUp = () =>
    chat.model.requests.some(({ open, question, system }) => open && /keep the lake/.test(question + system));
  await chat.send('/compact keep the lake');
  await expect.poll(isBeingSummedUp).toBe(true);
  await chat.click('Stop generation');
  await expect.poll(isBeingSummedUp).toBe(false);
  // A stop that the person asked for must not be reported as a failure.
  expect(await chat.page.$$('[data-sonner-toast][data-type=error]')).toEqual([]);

  await chat.send('/compact keep the river');
  const notices = () =>
    chat.page.$$eval(
      '[data-sonner-toast]',
      (all) => all.filter(({ textContent }) => textContent.startsWith('Compacted')).length,
    );
  await expect.poll(notices).toBe(1);
  expect(chat.model.requests.some(({ question, system }) => /keep the river/.test(question + system))).toBe(
    true,
  );
  // The notice is counted again after the other check, so that a second one that comes a little
  // later is noticed.
  expect(await notices()).toBe(1);
});

test('a note that the agent writes opens beside the chat, and typing goes on', async () => {
  const content = '# Plan\n\nSow the beans.';
  chat.model.reply({ toolCalls: [{ name: 'write_file', args: { path: 'Plan.md', content } }] }, 'Written.');
  await chat.send('Make a plan');
  // The keys are pressed while the note is being written and opened. The draft must have them all,
  // so the opening note may not take the focus.
  await chat.page.keyboard.type('And then');
  await chat.sees('Sow the beans.');
  await chat.page.keyboard.type(' rest');
  expect(await chat.draft()).toBe('And then rest');
  await chat.click('Close all');
  await chat.page.waitForSelector('[contenteditable]:focus'); // for an IME and for what is pasted
  expect(await chat.draft()).toBe('And then rest');
});

test('no key leaves the full view of a file, and the chat below has the keyboard again afterwards', async () => {
  const write = { name: 'write_file', args: { path: 'plan.md', content: 'Sow beans.' } };
  chat.model.reply({ toolCalls: [write] }, 'Done.');
  await chat.send('Write a plan');
  await chat.shows('Write a plan', /Done/);
  await chat.click('Maximize');
  // Toasts lie above the full view, so the focus may go there as well as into the dialog.
  const isInFront = () =>
    chat.page.evaluate('document.activeElement.matches("[role=dialog] *, [data-sonner-toaster] *")');
  for (let tabs = 0; tabs < 12; tabs++) {
    await chat.press('Tab');
    expect(await isInFront()).toBe(true);
  }
  // Even a focus that a script puts into the composer below must not let any text in.
  await chat.page.focus('[role=textbox]');
  await chat.page.keyboard.type('Hm');
  expect(await chat.draft()).toBe('');
  await chat.click('Close all');
  await chat.page.waitForSelector('[contenteditable]:focus');
});

test('a new line in the composer, and the first key after a rest, leave the styles of the messages alone', async () => {
  chat.model.reply('A line of the story.\n\n'.repeat(300));
  await chat.send('Tell me a story');
  await chat.shows('Tell me a story', /story/);
  await chat.page.tracing.start({ categories: ['devtools.timeline'] });
  await chat.type('And then?');
  await chat.press('Shift+Enter', 'Shift+Enter', 'Shift+Enter', 'Shift+Enter');
  // The attribute on the root element could affect the styles of the whole page. It is set and
  // taken away, so both directions are recorded.
  for (const isResting of [true, false]) {
    await chat.page.evaluate(`document.documentElement.toggleAttribute('data-resting', ${isResting})`);
    // The timer set inside the frame callback runs after that frame, so its style work is in the
    // trace before the next step.
    await chat.page.evaluate('new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))');
  }
  const trace = JSON.parse(new TextDecoder().decode(await chat.page.tracing.stop())) as {
    traceEvents: { name: string; args: { elementCount?: number } }[];
  };
  const styled = trace.traceEvents.filter(({ name }) => name === 'UpdateLayoutTree');
  // Without any event the maximum below would be minus infinity and the test would pass without
  // having measured anything.
  expect(styled).not.toEqual([]);
  // The story has 300 paragraphs. Restyling the messages would touch at least that many elements,
  // so a smaller number means that they were left alone.
  expect(Math.max(...styled.map(({ args }) => args.elementCount ?? 0))).toBeLessThan(300);
});
