import { expect, test } from 'vitest';

import { keepDoubleClicksFromSelecting } from './first-click';

const press = (target: Element, detail: number) =>
  target.dispatchEvent(new MouseEvent('mousedown', { detail, bubbles: true, cancelable: true }));

test('the second click on a button that is gone selects no word in its place', () => {
  document.body.innerHTML = '<button>Write</button><p>A text</p>';
  const [button, text] = document.body.children as unknown as [Element, Element];
  keepDoubleClicksFromSelecting();

  expect([press(text, 1), press(text, 2)]).toEqual([true, true]);
  expect([press(button, 1), press(text, 2)]).toEqual([true, true]);
  press(button, 1);
  button.remove();
  expect([press(text, 2), press(text, 3)]).toEqual([false, false]);
  expect([press(text, 1), press(text, 2)]).toEqual([true, true]);
});
