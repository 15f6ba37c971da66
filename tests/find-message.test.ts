/*
 * Checks that choosing a search result brings the matching words into view. One chat screen serves
 * the whole file, and its vault gets a long and a short conversation beforehand. `search` works
 * the search box by keyboard; `inSight` then reads the "found" highlight and keeps the ranges that
 * lie inside the message list and clear of the bottom 150 pixels of the window. The steps of the
 * test build on each other, as each search starts from the conversation the last one opened.
 */
import { beforeAll, expect, test } from 'vitest';

import { openChatScreen } from './support/chat-screen';
import { writeConversations } from './support/sample-conversations';

let chat: Awaited<ReturnType<typeof openChatScreen>>;
beforeAll(async () => {
  chat = await openChatScreen();
  const talk = Array.from({ length: 400 }, (_, index) =>
    index === 9
      ? 'Mr Brandt sent a letter.\n\n'.repeat(9) + 'The landlord keeps the deposit.\n\n去**清水寺**看樱花'
      : `Line ${index}.\n\nAnd so on.`,
  );
  writeConversations(chat.vault, [
    { title: 'Long talk', hoursAgo: 50, question: 'Shall we begin?', answer: 'Yes.', more: talk },
    { title: 'Short talk', hoursAgo: 5, question: 'Hello', answer: 'Good morning.' },
  ]);
  await chat.page.reload();
  await chat.sees('Short talk');
});

/** The marked words, when they are in sight. */
const inSight = () =>
  chat.page.evaluate(`(() => {
    const list = document.querySelector('[role=log]')?.getBoundingClientRect();
    return [...(CSS.highlights.get('found') ?? [])]
      .filter((range) => {
        const { top, bottom } = range.getBoundingClientRect();
        return list && top >= list.top && bottom <= list.bottom && bottom < innerHeight - 150;
      })
      .map(String);
  })()`) as Promise<string[]>;
/**
 * Each wait guards the next step: the box must have focus before the typing, a result must be
 * there before Enter, and the box must be gone before the caller looks at the messages.
 */
const search = async (query: string) => {
  await chat.press('Control+k');
  await chat.page.waitForSelector('[role=combobox]:focus');
  await chat.page.keyboard.type(query);
  await chat.page.waitForSelector('[role=option]');
  await chat.press('Enter');
  await chat.page.waitForSelector('[role=combobox]', { hidden: true });
};

test('a message that was found is in sight, however long ago it was written', async () => {
  await search('keeps the dep');
  await expect.poll(inSight).toEqual(['keeps the dep']);
  await chat.sees('Line 399.'); // the rest of the conversation follows below it
  expect(await inSight()).toEqual(['keeps the dep']);

  await search('line 3.'); // in the conversation on screen
  await expect.poll(inSight).toEqual(['Line 3.']);
  // "letter" occurs nine times and how many fit depends on the height of the window, so just the
  // first marked word is compared.
  await search('letter deposit');
  await expect.poll(async () => (await inSight()).slice(0, 1)).toEqual(['letter']);

  // The query runs across the end of the bold text; the asterisks in the source must not get in
  // its way.
  await search('清水寺看');
  await expect.poll(inSight).toEqual(['清水寺看']);

  // Matches the title alone, so no words in the messages are marked.
  await search('short');
  await chat.shows('Hello', 'Good morning.');
  expect(await inSight()).toEqual([]);

  // Hands the promise's `resolve` to the test, which thereby decides when the first answer ends.
  // Until then the second question stays queued.
  let answer = () => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  chat.model.reply(
    async () => {
      await answered;
      return 'On the shelf. '.repeat(900);
    },
    { text: 'Well', delayMs: 1000, ending: 'silence' },
  );
  await chat.send('Where is the lantern?');
  await chat.send('And the matches?');
  await chat.sees('1 queued');
  await search('the lantern'); // while the conversation is being answered
  await expect.poll(inSight).toEqual(['the lantern']);
  answer();
  await expect.poll(async () => (await chat.read()).at(-1)).toMatch(/^Well/);
  expect(await inSight()).toEqual(['the lantern']); // also when the queued message has left
});
