/*
 * Tests the auto-scroll on a list whose height and position are plain numbers, with a fake clock.
 * `openList` builds that list, reports a first state to `keepEndInView` and returns helpers that
 * send events, grow the content and measure how far away the end is. A distance of 0 means that
 * the view has followed; a paused view falls behind by exactly what was added.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { ChatStatus } from '../../../../../shared/types/chat';
import type { ChatMessage } from '../../../../../shared/types/messages';
import { keepEndInView } from './keep-end-in-view';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

type Change = Partial<Parameters<ReturnType<typeof keepEndInView>['update']>[0]>;
const question: ChatMessage = { id: 'q', role: 'user', parts: [], createdAt: 0 };

/** A view of 400 pixels onto a conversation of 2,000, which has just been opened. */
function openList(status: ChatStatus = 'streaming') {
  // Must be in the document: the keys are listened for there, and reach it only by bubbling up
  // from the list.
  const list = document.body.appendChild(document.createElement('div'));
  const sizes = { scrollHeight: 2000, clientHeight: 400 };
  let scrollTop = 0;
  Object.defineProperties(list, {
    scrollHeight: { get: () => sizes.scrollHeight },
    clientHeight: { get: () => sizes.clientHeight },
    scrollTop: {
      get: () => scrollTop,
      set: (top: number) => {
        // Clamps as a browser does: setting 2000 on opening lands on 1600, the end.
        scrollTop = Math.max(0, Math.min(top, sizes.scrollHeight - sizes.clientHeight));
      },
    },
  });
  const end = keepEndInView(list);
  let shown: Required<Change> = { conversationKey: 'a', messages: [question], status, isReading: false };
  // Changes persist: after a switch to 'b', later calls report 'b' again and do not count as
  // opening it.
  const tell = (changed: Change = {}) => {
    shown = { ...shown, ...changed };
    end.update(shown);
  };
  const distance = () => sizes.scrollHeight - sizes.clientHeight - scrollTop;
  tell();
  // The fake position fires no events itself. This one records 1600 as the last position, against
  // which later scrolling is measured.
  list.dispatchEvent(new Event('scroll'));
  return {
    element: list,
    tell,
    distance,
    stretch: (by: number) => (sizes.scrollHeight += by),
    /** Answers how far the end is away a second after the text has grown. */
    grow(by = 300): number {
      sizes.scrollHeight += by;
      tell();
      vi.advanceTimersByTime(1000);
      return distance();
    },
    // Plain events, because `key` and `deltaY` are read-only on the real ones and could not be
    // assigned.
    press: (type: string, more = {}) =>
      list.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), more)),
    scrollBy(pixels: number): void {
      list.scrollTop += pixels;
      list.dispatchEvent(new Event('scroll'));
    },
  };
}

test('The end stays in view while the text grows, also faster than anybody can read', () => {
  const list = openList();
  expect(list.distance()).toBe(0);
  expect(list.grow()).toBe(0);
  for (let second = 0; second < 10; second++) list.grow(1500);
  // Ten seconds at 1500 pixels each may leave a lag, but less than the height of the view.
  expect(list.distance()).toBeLessThan(400);
});

test.each([
  ['presses something', 'pointerdown', {}],
  ['touches the list', 'touchstart', {}],
  ['turns the wheel up', 'wheel', { deltaY: -50 }],
  ['opens something with a key', 'keydown', { key: 'Enter' }],
  ['pages up', 'keydown', { key: 'PageUp' }],
])('The view stays where it is when the person %s', (_, type, more) => {
  const list = openList();
  list.press(type, more);
  expect(list.grow()).toBe(300);
});

test('Whoever answers a question of the agent at the end stays there', () => {
  const list = openList();
  const card = list.element.appendChild(document.createElement('button'));
  card.dataset.awaitsAnswer = 'true';
  card.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  // Enter anywhere else in the list would pause.
  card.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(list.grow()).toBe(0);
});

test('A small step up is not taken back, and a step down to the end takes the text up again', () => {
  const list = openList();
  list.press('wheel', { deltaY: -50 });
  list.scrollBy(-50);
  // The 50 pixels scrolled plus the 20 added: being near the end alone does not resume.
  expect(list.grow(20)).toBe(70);
  list.press('wheel', { deltaY: 50 });
  list.scrollBy(50);
  expect(list.grow()).toBe(0);
});

test('Content that is inserted before the last scroll event arrives does not pause the auto-scroll', () => {
  const list = openList();
  list.stretch(-1000);
  list.tell({ conversationKey: 'b' });
  vi.advanceTimersByTime(100);
  list.stretch(1200); // earlier messages
  // The position drops from 1600 to 600, which looks like scrolling up. The height changing from
  // 2000 to 2200 tells it apart.
  list.scrollBy(0);
  expect(list.grow()).toBe(0);
});

test('Scrolling down at the end does not pause the auto-scroll', () => {
  const list = openList();
  list.press('wheel', { deltaY: 50 });
  list.press('keydown', { key: 'PageDown' });
  expect(list.grow()).toBe(0);
});

test.each<[string, Change]>([
  ['Sending a message', { status: 'submitted', messages: [question, { ...question, id: 'new' }] }],
  ['Opening another conversation', { conversationKey: 'b' }],
])('%s brings a person who has left the end back to it', (_, change) => {
  const list = openList('ready');
  list.press('wheel', { deltaY: -900 });
  list.scrollBy(-900);
  list.tell();
  vi.advanceTimersByTime(1000);
  expect(list.distance()).toBe(900);

  list.tell(change);
  // A sent message is followed smoothly, which needs time for 900 pixels; opening a conversation
  // jumps.
  vi.advanceTimersByTime(3000);
  expect(list.distance()).toBe(0);
});
