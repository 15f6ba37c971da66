/*
 * Sends pairs of mouse presses and clicks through the window's double click protection and checks
 * what still gets through. `detail` carries the click count, as a browser sets it for the second
 * click of a pair.
 */
import { expect, test, vi } from 'vitest';

import { ignoreSecondClicks } from './first-click';

/**
 * Returns false when a listener has called `preventDefault`, which works only on cancelable
 * events.
 */
const send = (type: string, target: Element, detail: number) =>
  target.dispatchEvent(new MouseEvent(type, { detail, bubbles: true, cancelable: true }));

// Once for all tests: the listeners stay on the window, and each first press resets what they
// remember.
ignoreSecondClicks();

test('the second click on a button that is gone selects no word in its place', () => {
  document.body.innerHTML = '<button>Write</button><p>A text</p>';
  const [button, text] = document.body.children as unknown as [Element, Element];
  const press = (target: Element, detail: number) => send('mousedown', target, detail);

  expect([press(text, 1), press(text, 2)]).toEqual([true, true]);
  expect([press(button, 1), press(button, 2)]).toEqual([true, true]);
  expect([press(button, 1), press(text, 2)]).toEqual([true, false]); // in a dialog that fades away
  press(button, 1);
  button.remove();
  // The removed button is still the remembered one, so the third click is held back too.
  expect([press(text, 2), press(text, 3)]).toEqual([false, false]);
  expect([press(text, 1), press(text, 2)]).toEqual([true, true]);
});

test.each([
  // first click, second click, what was pressed
  ['apply', 'apply', ['apply']],
  ['apply', 'reject', ['apply']], // has taken its place
  ['apply', 'row', ['apply']], // a part of the page that takes clicks without being a button
  ['row', 'apply', ['row']],
  ['row', 'row', ['row', 'row']],
  ['next', 'next', ['next', 'next']],
  ['apply', 'next', ['apply']],
])('a double click on "%s", then "%s" presses %j', (first, second, expected) => {
  document.body.innerHTML = `
    <button id="apply"></button><button id="reject"></button>
    <button id="next" data-repeats></button><div id="row"></div>`;
  const clicked = vi.fn();
  document.body.addEventListener('click', ({ target }) => clicked((target as Element).id));
  for (const [place, id] of [first, second].entries()) {
    // The press goes first, because it sets the control that the click is compared with.
    for (const type of ['mousedown', 'click']) send(type, document.getElementById(id) as Element, place + 1);
  }
  expect(clicked.mock.calls.flat()).toEqual(expected);
});
