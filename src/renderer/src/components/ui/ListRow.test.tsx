/*
 * Deletes rows one after another while their button has the focus, and checks where the focus
 * lands. Each case starts from the names that the one before it left.
 */
import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { ListRow } from './ListRow';

test('the focus of a deleted row goes to its neighbour, and in the end to the button of the list', async () => {
  const list = (names: string[]) => (
    <section>
      <p>
        <button type="button">Add</button>
      </p>
      {names.length === 2 && <p>Few are left</p>}
      {names.map((name) => (
        <ListRow key={name}>
          <button type="button">{name}</button>
        </ListRow>
      ))}
    </section>
  );
  const { rerender } = render(list(['a', 'b', 'c']));
  for (const [deleted, names, focused] of [
    ['a', ['b', 'c'], 'b'],
    ['c', ['b'], 'b'],
    ['b', [], 'Add'],
  ] as const) {
    screen.getByText(deleted).focus();
    rerender(list([...names]));
    // The focus is moved in a microtask after the row is gone, so the check has to wait for one.
    await Promise.resolve();
    expect(document.activeElement?.textContent).toBe(focused);
  }
});
