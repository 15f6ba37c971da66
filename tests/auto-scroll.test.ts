import { afterEach, beforeAll, expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import { writeConversations } from './support/sample-conversations';

let chat: Awaited<ReturnType<typeof openChatScreen>>;
beforeAll(async () => {
  chat = await openChatScreen();
  await chat.page.setViewport({ width: 1200, height: 700 });
});

/** Scroll position of the message list, and its distance from the end, in whole pixels. */
const look = () =>
  chat.page.$eval('[role=log]', ({ scrollTop, scrollHeight, clientHeight }) => ({
    top: Math.round(scrollTop),
    toEnd: Math.round(scrollHeight - clientHeight - scrollTop),
  }));
const atEnd = () => expect.poll(look).toMatchObject({ toEnd: 0 });
const countsBubbles = (count: number) =>
  expect.poll(() => chat.page.$$eval('[data-message-id]', ({ length }) => length)).toBe(count);
/** Without the pointer, which may miss a card that still moves. */
async function rejectCommands(): Promise<void> {
  const reject = `document.querySelector('.danger-card button:last-of-type:enabled')?.click()`;
  await expect.poll(async () => (await chat.page.evaluate(reject), chat.page.$('.danger-card'))).toBeNull();
}
afterEach(rejectCommands); // a request that is left would stand above those of the next test

/** As it was painted: between a change of the text and the next frame the page has not scrolled yet. */
const placeOf = (text: string) =>
  chat.page.$eval(`::-p-text(${text})`, async (element) => {
    const { IntersectionObserver: Observer } = element.ownerDocument.defaultView!;
    type Painted = { boundingClientRect: { top: number } };
    const top = await new Promise<number>((resolve) =>
      new Observer(([painted]: [Painted]) => resolve(painted.boundingClientRect.top)).observe(element),
    );
    return Math.round(top);
  });

test('auto-scroll follows an answer until the person scrolls up, and starts again with the next question', async () => {
  const story = Array.from({ length: 80 }, (_, line) => `Line ${line} of the story.\n\n`);
  chat.model.reply({ text: story, delayMs: 10 }, { text: story, delayMs: 30 }, 'The end.');
  await chat.send('Tell me a story');
  await chat.shows('Tell me a story', /Line 79/);
  await atEnd();

  await chat.send('Again');
  const hasWritten = (line: number) =>
    expect.poll(async () => (await chat.read()).at(-1)).toContain(`Line ${line} `);
  await hasWritten(30);
  await chat.page.mouse.move(700, 300);
  await chat.page.mouse.wheel({ deltaY: -900 });
  await hasWritten(50); // smooth scrolling has ended by now
  const { top, toEnd } = await look();
  expect(toEnd).toBeGreaterThan(800);
  await chat.shows('Tell me a story', /Line 79/, 'Again', /Line 79/);
  expect((await look()).top).toBe(top);

  await chat.send('And then?');
  await chat.sees('The end.');
  await atEnd();
});

test('a long conversation opens at its end, and loading older messages keeps the scroll position', async () => {
  const more = Array.from({ length: 80 }, (_, line) =>
    `Message ${line} of many.\n\n`.repeat(line % 2 ? 9 : 1),
  );
  writeConversations(chat.vault, [{ title: 'Long talk', hoursAgo: 1, question: 'Where do I begin?', more }]);
  await chat.page.reload();
  await chat.click('Long talk');
  await chat.sees('Message 79 of many');
  await atEnd();

  await countsBubbles(16);
  await chat.page.$eval('[role=log]', (list) => list.scrollTo(0, 0));
  const before = await placeOf('Message 66 of many');
  await chat.click('Load 16 earlier messages');
  await countsBubbles(32);
  expect(Math.abs((await placeOf('Message 66 of many')) - before)).toBeLessThan(3);

  // All of it is printed, and the person finds the place again.
  await chat.page.pdf();
  await countsBubbles(82);
  expect(Math.abs((await placeOf('Message 66 of many')) - before)).toBeLessThan(3);
});

test('the text that is being read stays in view when the window gets narrower', async () => {
  const { page, model } = chat;
  model.reply(
    Array.from({ length: 60 }, (_, line) => `Part ${line}. ${'And so on. '.repeat(40)}`).join('\n\n'),
  );
  await chat.click('New conversation');
  await chat.send('Tell me more');
  await chat.sees('Part 59.');
  await atEnd();
  await page.mouse.move(700, 300);
  await page.mouse.wheel({ deltaY: -3000 });
  await expect.poll(async () => (await look()).toEnd).toBe(3000);
  const firstInView = () =>
    page.$$eval('[role=log] p', (parts) =>
      parts.find((part) => part.getBoundingClientRect().bottom > 100)?.textContent.slice(0, 8),
    );
  const before = await firstInView();
  await page.setViewport({ width: 800, height: 700 });
  await expect.poll(firstInView).toBe(before);
  await page.setViewport({ width: 1200, height: 700 });
  await expect.poll(firstInView).toBe(before);
});

test('a request for consent stays under the pointer while the answer above it grows', async () => {
  const { page, model } = chat;
  let ask = () => {};
  const isTime = new Promise<void>((resolve) => (ask = resolve));
  model.replyTo(/^Tidy up/, async ({ toolResults }) => {
    await isTime;
    return toolResults.length ? 'Tidied.' : { toolCalls: [{ name: 'bash', args: { command: 'rm -r Old' } }] };
  });
  await chat.click('New conversation');
  await chat.send('Tidy up');
  await chat.click('New conversation');
  model.reply({ text: Array.from({ length: 60 }, (_, line) => `Tale ${line}.\n\n`), delayMs: 80 });
  await chat.send('Tell me a tale');
  await chat.sees('Tale 15.');
  ask();
  await page.waitForSelector('::-p-text(Allow execution)');
  await expect.poll(() => placeOf('Allow execution')).toBeLessThan(540); // above the composer
  const aim = async () => {
    await page.hover('::-p-text(Allow execution)'); // the card moves with each line, and the pointer may miss it
    return page.$eval('.danger-card', (card) => card.matches(':hover'));
  };
  await expect.poll(aim).toBe(true);
  const top = await placeOf('Allow execution');
  await chat.sees('Tale 50.');
  expect(Math.abs((await placeOf('Allow execution')) - top)).toBeLessThan(3);
});

test('a request for consent that comes to rest under the pointer is seen whole', async () => {
  const { page, model } = chat;
  const remove = (folder: string) => [{ name: 'bash', args: { command: `rm -r ${folder}` } }];
  const text = Array.from({ length: 12 }, (_, line) => `Step ${line}.\n\n`);
  const answers = [
    { toolCalls: remove('One') },
    { text, delayMs: 20, toolCalls: remove('Two') },
    'One is left.',
  ];
  model.replyTo(/^Clear two folders/, ({ toolResults }) => answers[toolResults.length] ?? '');
  await chat.click('New conversation');
  await chat.send('Clear two folders');
  await expect.poll(() => placeOf('Allow execution')).toBeLessThan(540);
  await page.waitForSelector('.danger-card button:first-of-type:enabled'); // no click in its first moment counts
  await chat.click('Allow execution');
  await chat.sees('rm -r Two');
  await expect.poll(() => placeOf('Allow execution')).toBeLessThan(540); // above the composer
  expect(await page.$$eval('.danger-card:hover', (cards) => cards.length)).toBe(1);
  await page.mouse.move(700, 30);
  await atEnd();

  // A place that the person has chosen since then stays.
  await page.mouse.move(600, 300);
  await page.mouse.wheel({ deltaY: -250 });
  await expect.poll(look).toMatchObject({ toEnd: 250 });
  await page.mouse.wheel({ deltaY: 150 });
  await expect.poll(look).toMatchObject({ toEnd: 100 });
  await page.mouse.move(600, (await placeOf('Dangerous command')) + 5);
  expect(await page.$$eval('.danger-card:hover', (cards) => cards.length)).toBe(1);
  await page.mouse.move(700, 30);
  await placeOf('Dangerous command'); // the next frame
  expect(await look()).toMatchObject({ toEnd: 100 });
  await rejectCommands();
  await chat.sees('One is left.');
});

test('a question that comes to rest under the pointer is seen whole', async () => {
  const { page, model } = chat;
  const options = ['Basil', 'Chard', 'Dill', 'Endive'];
  const question = { type: 'multi_choice', title: 'Which of them?', options };
  const text = Array.from({ length: 12 }, (_, line) => `Step ${line}.\n\n`);
  model.reply({ text, toolCalls: [{ name: 'ask_user', args: question }] }, 'Both, then.');
  await chat.click('New conversation');
  await page.mouse.move(600, 400);
  await chat.send('Ask me');
  await expect.poll(() => placeOf('Submit')).toBeLessThan(540);
  expect(await page.$$eval('.question-card:hover', (cards) => cards.length)).toBe(1);
  await chat.click('Dill');
  await chat.click('Submit');
  await chat.sees('Both, then.');
});

test('the end of a conversation stays above the composer, however many messages are queued', async () => {
  const song = Array.from({ length: 60 }, (_, line) => `Verse ${line}.\n\n`);
  chat.model.reply({ text: song, ending: 'silence' });
  await chat.send('Sing');
  await chat.sees('Verse 59');
  for (const text of ['One', 'Two', 'Three', 'Four']) await chat.send(text);
  await chat.sees('4 queued');
  const room = () =>
    chat.page.$$eval('[data-message-id], .chat-composer', (elements) => {
      const [message, composer] = elements.slice(-2).map((element) => element.getBoundingClientRect());
      return composer!.top - message!.bottom;
    });
  await expect.poll(room).toBeGreaterThan(0);
});
