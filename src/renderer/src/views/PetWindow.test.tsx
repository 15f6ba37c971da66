/*
 * Checks the pet window through a played bridge, and the text functions of its bubble with plain
 * strings. The window tests fire chat states as the bridge would deliver them, click as a person
 * would, and then read the rendered bubble and the calls that the bridge has recorded. The
 * remaining tests are tables of an input and its expected text.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { playBridge } from '../../../../tests/support/window/played-bridge';
import type { PetChatItem } from '../../../shared/types/pet';
import {
  compactText,
  continueText,
  latestPart,
  normalizeState,
  writeInline,
} from '../components/pet/pet-bubble-text';
import { plainText } from '../lib/plain-text';
import { PetWindow } from './PetWindow';

/**
 * updatedAt is also the number of repeats, so a later item has a longer text that begins with the
 * earlier one, as a growing answer does.
 */
const item = (updatedAt: number, more: Partial<PetChatItem> = {}): PetChatItem => ({
  id: 'chat:a',
  conversationId: 'a',
  text: `Here is [the plan](#plan). ${'Water it daily. '.repeat(updatedAt)}`,
  status: 'streaming',
  updatedAt,
  ...more,
});
const bubbleHead = () => screen.getByRole('button', { name: /Bramble|hiccup/ });

test('an open bubble stays open and in place while the answer grows, and is unread again', async () => {
  const bridge = playBridge({ petGetChatState: async () => ({ items: [item(3)] }) });
  const { container } = render(<PetWindow />);
  const head = await screen.findByRole('button', { name: 'Bramble is writing' });
  const text = () => container.querySelector('.pet-text')?.textContent;
  const isUnread = () => container.querySelector('.pet-unread') !== null;
  // Closed, the bubble shows the first 36 characters without the link's signs, followed by three
  // dots.
  expect([text(), isUnread()]).toEqual(['Here is the plan. Water it daily. Wa...', true]);
  fireEvent.click(head);
  fireEvent.click(screen.getByText('the plan')); // opens the link, and leaves the bubble open
  // 18 characters up to the first repeat and 3 × 16 for the repeats make 66; without the last
  // space, 65 are left.
  expect([text()?.length, isUnread()]).toEqual([65, false]);

  bridge.fire('onPetChatState', { items: [item(4, { status: 'ready' })] });
  // One more repeat adds 16 characters: 65 + 16 = 81.
  await expect.poll(() => text()?.length).toBe(81);
  // The head being the same DOM node shows that the bubble was updated and not mounted anew.
  expect([bubbleHead() === head, head.textContent, isUnread()]).toEqual([true, 'Bramble whispers', true]);

  fireEvent.click(screen.getByTitle('Close this message'));
  expect([text(), bridge.callsOf('petChatClear')]).toEqual([undefined, [['chat:a']]]);

  // The chat sends the answer again when its conversation is opened again.
  const isOpenAfter = async (next: PetChatItem) => {
    await act(async () => bridge.fire('onPetChatState', { items: [next] }));
    return container.querySelector('.pet-bubble') !== null;
  };
  // The same answer with only a later time stays closed, whereas a newly submitted question opens
  // the bubble again.
  expect(await isOpenAfter(item(4, { status: 'ready', updatedAt: 9 }))).toBe(false);
  expect(await isOpenAfter(item(4, { status: 'submitted', updatedAt: 10 }))).toBe(true);
  fireEvent.click(screen.getByTitle('Close this message'));
  // After a submitted question is closed, its answer stays closed while it streams and when it
  // first becomes ready; the next, longer text opens the bubble.
  expect(await isOpenAfter(item(1, { updatedAt: 11 }))).toBe(false);
  expect(await isOpenAfter(item(2, { status: 'ready', updatedAt: 12 }))).toBe(false);
  expect(await isOpenAfter(item(3, { status: 'ready', updatedAt: 13 }))).toBe(true);
});

test('a click on the pet asks for one line, only with the smart companion on and a model chosen', async () => {
  // petGetConfig hands out this very object, so changing it further down is what switches the
  // companion on.
  const config = { enabled: true, companionEnabled: false, companionModelId: 'record' };
  const model = { id: 'record', providerId: 'p', modelId: 'small' };
  const bridge = playBridge({
    petGetConfig: async () => config as never,
    getModels: async () => [model as never],
    // The newer message comes first here, while the question expected below has the older one
    // first.
    petGetChatState: async () => ({ items: [item(2, { text: 'New' }), item(1, { text: 'Old' })] }),
    petChat: async () => '慢慢来。',
  });
  render(<PetWindow />);
  const grip = screen.getByLabelText('Bramble creature desktop pet').parentElement!;
  // A no-op is enough, since no real pointer is there to be captured.
  grip.setPointerCapture = () => {};
  const click = () => {
    fireEvent.pointerDown(grip, { button: 0 });
    fireEvent.pointerUp(grip);
  };
  click();
  // Waits until the first click has read the config with the companion off; switched on earlier,
  // that click might ask too.
  await expect.poll(() => bridge.callsOf('petGetConfig').length).toBe(1);
  config.companionEnabled = true;
  // Each try clicks again, in pairs, until the line appears.
  await vi.waitFor(async () => {
    click();
    click();
    await screen.findByText('慢慢来。');
  });
  const question = { messages: ['Old', 'New'], config: { providerId: 'p', modelId: 'small' } };
  // One question in all: the click with the companion off asked nothing, and the repeated clicks
  // did not add a second.
  expect(bridge.callsOf('petChat')).toEqual([[question]]);
});

test('only a well formed item is shown', () => {
  // The first item has no conversationId and the last has an updatedAt of 0; only the middle one
  // comes back.
  const items = [{ ...item(2), conversationId: undefined }, item(1), item(0)] as PetChatItem[];
  expect(normalizeState({ items })).toEqual([items[1]]);
  expect(normalizeState({} as never)).toEqual([]);
});

// Line breaks and repeated spaces shrink to one space. Exactly 36 characters stay whole, and a
// 37th brings the cut.
test.each([
  ['two\n\n words ', 'two words'],
  ['a'.repeat(36), 'a'.repeat(36)],
  ['a'.repeat(37), `${'a'.repeat(36)}...`],
])('%j is shown in short as %j', (text, short) => expect(compactText(text)).toBe(short));

// A link that breaks off inside its address still reads as its label, and the signs within
// snake_case and 2 * 3 stay.
test.each([
  [
    '**Bold** and `code`: see [the notes](https://a.b/c) and [half](https://a.',
    'Bold and code: see the notes and half',
  ],
  ['```bash grep -rn x . ``` ## Next', 'grep -rn x . Next'],
  ['| Kind | Notes | | --- | ---: | | snake_case | 2 * 3 |', 'Kind Notes snake_case 2 * 3'],
  ['> Open Settings > Models', 'Open Settings > Models'],
])('%j reads %j without its signs', (markdown, text) => expect(plainText(markdown)).toBe(text));

// A fence within a line becomes a pair of backticks, or is dropped if it has no partner; a fence
// on lines of its own is kept. A pipe inside backticks stays as well.
test.each([
  ['See: ```js f(x) ``` Done.', 'See: `` f(x) `` Done.'],
  ['f(x) ``` Done.', 'f(x)  Done.'],
  ['## Two | `a | b` | 5 > 3 | |---|---| | one |', ' Two  `a | b`  5 > 3  one  '],
  ['```js\nf(x)\n```', '```js\nf(x)\n```'],
])('the open bubble shows %j as %j', (text, shown) => expect(writeInline(text)).toBe(shown));

// A short answer stays whole although it has two sentences; of a long one, only the closing
// question is left.
test.each([
  ['A short answer. It is shown from its beginning.', 'A short answer. It is shown from its beginning.'],
  [`${'long '.repeat(90)}list. Shall I go on?`, 'Shall I go on?'],
  [`${'很长'.repeat(150)}。要继续吗？`, '要继续吗？'],
])('of %j the closed bubble shows %j', (text, part) => expect(latestPart(text)).toBe(part));

test('an answer that arrives by its last words is shown whole', () => {
  const answer = Array.from({ length: 200 }, (_, word) => `word${word}`).join(' ');
  let shown = 'Thinking...';
  // Each step adds 60 characters but passes on only the last 220, so neighbouring pieces overlap
  // by up to 160, and continueText can join them there.
  for (let length = 30; length <= answer.length; length += 60) {
    shown = continueText(shown, answer.slice(0, length).slice(-220));
  }
  // The answer has 1489 characters and the last step ends at 1470, so less than one step of 60 may
  // be missing.
  expect(answer.startsWith(shown) && shown.length > answer.length - 60).toBe(true);
  expect(continueText(shown, 'Another answer')).toBe('Another answer');
});
