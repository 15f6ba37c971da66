/*
 * Checks where the message list of a chat stands while answers stream in, older messages load, the
 * window changes its width, and cards ask for something. A single chat window, opened before the
 * first test, serves them all, so its size and the conversation on the screen pass from one test
 * to the next, and the last test writes into the conversation that the one before it has left
 * open. Replies are queued at the scripted model before the message that uses them is sent. Then a
 * test scrolls with the real mouse wheel and compares measured pixels.
 */
import { beforeAll, expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import { writeConversations } from './support/sample-conversations';

let chat: Awaited<ReturnType<typeof openChatScreen>>;
beforeAll(async () => {
  chat = await openChatScreen();
  // The pointer positions and the limits in pixels further down, such as 540, count on this height
  // of 700. A test that resizes the window has to restore it.
  await chat.page.setViewport({ width: 1200, height: 700 });
});

/** Scroll position of the message list, and its distance from the end, in whole pixels. */
const look = () =>
  chat.page.$eval('[role=log]', ({ scrollTop, scrollHeight, clientHeight }) => ({
    top: Math.round(scrollTop),
    toEnd: Math.round(scrollHeight - clientHeight - scrollTop),
  }));
/**
 * This polls, because scrolling lags behind the text. It has to be awaited, or the check outlives
 * its step.
 */
const atEnd = () => expect.poll(look).toMatchObject({ toEnd: 0 });
const countsBubbles = (count: number) =>
  expect.poll(() => chat.page.$$eval('[data-message-id]', ({ length }) => length)).toBe(count);

/** As it was painted: between a change of the text and the next frame the page has not scrolled yet. */
const placeOf = (text: string) =>
  chat.page.$eval(`::-p-text(${text})`, async (element) => {
    const { IntersectionObserver: Observer } = element.ownerDocument.defaultView!;
    type Painted = { boundingClientRect: { top: number } };
    // A new observer reports its target once even if that is out of view, so the promise settles
    // without any scrolling. Later reports change nothing, since a promise settles once.
    const top = await new Promise<number>((resolve) =>
      new Observer(([painted]: [Painted]) => resolve(painted.boundingClientRect.top)).observe(element),
    );
    return Math.round(top);
  });

test('auto-scroll follows an answer until the person scrolls up, and starts again with the next question', async () => {
  const story = Array.from({ length: 80 }, (_, line) => `Line ${line} of the story.\n\n`);
  // These three replies belong to the three messages below, in this order. The second has the
  // longer delay, so that it is still being written when the wheel turns.
  chat.model.reply({ text: story, delayMs: 10 }, { text: story, delayMs: 30 }, 'The end.');
  await chat.send('Tell me a story');
  await chat.shows('Tell me a story', /Line 79/);
  await atEnd();

  await chat.send('Again');
  const hasWritten = (line: number) =>
    expect.poll(async () => (await chat.read()).at(-1)).toContain(`Line ${line} `);
  await hasWritten(30);
  // The wheel acts on what lies under the pointer, so the pointer goes over the list first.
  await chat.page.mouse.move(700, 300);
  await chat.page.mouse.wheel({ deltaY: -900 });
  await hasWritten(50); // smooth scrolling has ended by now
  const { top, toEnd } = await look();
  expect(toEnd).toBeGreaterThan(800);
  await chat.shows('Tell me a story', /Line 79/, 'Again', /Line 79/);
  // Some thirty lines have been added below since the position was taken, and it must not have
  // moved by a pixel.
  expect((await look()).top).toBe(top);

  await chat.send('And then?');
  await chat.sees('The end.');
  await atEnd();
});

test('a long conversation opens at its end, and loading older messages keeps the scroll position', async () => {
  // Odd messages have nine paragraphs and even ones a single one. With such uneven heights the
  // position can't be kept by assuming that messages are equally tall.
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
  // The last 16 messages are numbers 64 to 79, so number 66 is there both before and after older
  // ones are put above it.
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
  // Each paragraph is over 400 characters long and wraps into more lines at 800 pixels than at
  // 1200. An unchanged scroll position would therefore show other text.
  model.reply(
    Array.from({ length: 60 }, (_, line) => `Part ${line}. ${'And so on. '.repeat(40)}`).join('\n\n'),
  );
  await chat.click('New conversation');
  await chat.send('Tell me more');
  await chat.sees('Part 59.');
  await atEnd();
  await page.mouse.move(700, 300);
  await page.mouse.wheel({ deltaY: -3000 });
  // An exact distance of 3000 means that smooth scrolling is over. Taken earlier, the reference
  // below would belong to a moving list.
  await expect.poll(async () => (await look()).toEnd).toBe(3000);
  // The first paragraph that reaches below 100 pixels from the top counts as the one being read.
  // Eight characters are enough to tell "Part 41." from its neighbours.
  const firstInView = () =>
    page.$$eval('[role=log] p', (parts) =>
      parts.find((part) => part.getBoundingClientRect().bottom > 100)?.textContent.slice(0, 8),
    );
  const before = await firstInView();
  await page.setViewport({ width: 800, height: 700 });
  await expect.poll(firstInView).toBe(before);
  // Checks the way back as well, and gives the next tests the width they expect.
  await page.setViewport({ width: 1200, height: 700 });
  await expect.poll(firstInView).toBe(before);
});

test('whoever has scrolled up sees a request for consent, also one with a long command, and answers it', async () => {
  const { page, model } = chat;
  // The command spans 80 lines, more than fit into the window.
  const command = `rm -r ${Array.from({ length: 80 }, (_, index) => `Folder${index}`).join(' \\\n')}`;
  const text = Array.from({ length: 60 }, (_, line) => `Tale ${line}.\n\n`);
  const removal = { text, delayMs: 20, toolCalls: [{ name: 'bash', args: { command } }] };
  // The second reply stays open, so the position is compared while the agent is still at work, and
  // "Stop generation" is there to be clicked at the end.
  model.reply(removal, { text, ending: 'silence' });
  await chat.click('New conversation');
  await chat.send('Tell me a tale, and tidy up');
  await chat.sees('Tale 30.');
  await page.mouse.move(700, 200);
  await page.mouse.wheel({ deltaY: -600 });
  await page.waitForSelector('.danger-card button:first-of-type:enabled');
  const { top, toEnd } = await look();
  expect(toEnd).toBeGreaterThan(600);
  await chat.click('Allow execution');
  await expect.poll(() => model.requests.at(-1)!.toolResults).toHaveLength(1);
  expect((await look()).top).toBe(top);
  await chat.click('Stop generation');
});

test('whoever has scrolled up is led to a question of the agent', async () => {
  const { page, model } = chat;
  const text = Array.from({ length: 60 }, (_, line) => `Tale ${line}.\n\n`);
  const question = { type: 'confirm', title: 'Shall I go on?' };
  model.reply({ text, delayMs: 20, toolCalls: [{ name: 'ask_user', args: question }] }, 'The end.');
  await chat.click('New conversation');
  await chat.send('Tell me a tale, and ask me');
  await chat.sees('Tale 30.');
  await page.mouse.move(700, 200);
  await page.mouse.wheel({ deltaY: -600 });
  // Unlike the request for consent above, which leaves the list where it is, a question has to
  // bring itself into view: nobody scrolls here, yet it must end up in the upper part of the
  // window.
  await expect.poll(() => placeOf('Shall I go on')).toBeLessThan(540);
  await chat.click('OK');
  await chat.sees('The end.');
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
  // Proves that the card really lies under the resting pointer. Without this the test could pass
  // without its special case.
  expect(await page.$$eval('.question-card:hover', (cards) => cards.length)).toBe(1);
  await chat.click('Dill');
  await chat.click('Submit');
  await chat.sees('Both, then.');
});

test('the end of a conversation stays above the composer, however many messages are queued', async () => {
  const song = Array.from({ length: 60 }, (_, line) => `Verse ${line}.\n\n`);
  // An answer that does not end keeps the four messages below in the queue.
  chat.model.reply({ text: song, ending: 'silence' });
  await chat.send('Sing');
  await chat.sees('Verse 59');
  for (const text of ['One', 'Two', 'Three', 'Four']) await chat.send(text);
  await chat.sees('4 queued');
  const room = () =>
    chat.page.$$eval('[data-message-id], .chat-composer', (elements) => {
      // Elements come in document order, so the last two are the last message and the composer
      // after it.
      const [message, composer] = elements.slice(-2).map((element) => element.getBoundingClientRect());
      return composer!.top - message!.bottom;
    });
  await expect.poll(room).toBeGreaterThan(0);
});
