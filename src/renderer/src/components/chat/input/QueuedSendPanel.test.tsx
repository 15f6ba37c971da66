/*
 * Checks that removing queued messages tells mouse clicks from key presses. The detail of a click
 * event carries the difference: 1 and 2 count the clicks of a double click, 0 stands for a key.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';

import type { QueuedSend } from '../../../../../shared/internal-channels';
import { QueuedSendPanel } from './QueuedSendPanel';

const item = (text: string): QueuedSend => ({
  id: text,
  conversationId: 'a',
  text,
  toolNames: [],
  createdAt: 0,
});

test('a double click does not hit the next queued message, and a repeated key removes one after another', () => {
  const onSendNow = vi.fn();
  // Keeps the list in state, so that a removal really shortens it and the rows below move up.
  function Panel() {
    const [items, setItems] = useState(['one', 'two', 'three', 'four'].map(item));
    const remove = (removed: QueuedSend) => setItems(items.filter((other) => other !== removed));
    const state = { items, isPaused: false, isAnswering: false };
    return <QueuedSendPanel {...state} onRemove={remove} onSendNow={onSendNow} />;
  }
  render(<Panel />);
  const texts = () => screen.getAllByRole('listitem').map((row) => row.children[1]?.textContent);
  const press = (button: Element | null, detail: number) => fireEvent.click(button!, { detail });

  // Removes "four"; the second click then lands on "three", which has to stay.
  press(screen.getAllByLabelText('Remove')[3]!, 1);
  press(screen.getAllByLabelText('Remove')[2]!, 2); // the row above has moved to where the pointer is
  expect(texts()).toEqual(['one', 'two', 'three']);

  screen.getAllByLabelText('Remove')[0]!.focus();
  press(document.activeElement, 0); // by key
  // The focused element is read anew: the focus must have passed from the removed "one" to the
  // button of "two".
  press(document.activeElement, 0);
  expect(texts()).toEqual(['three']);
  expect(onSendNow).not.toHaveBeenCalled();
});
