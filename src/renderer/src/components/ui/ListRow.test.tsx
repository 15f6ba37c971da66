import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { ListRow } from './ListRow';

test('the focus of a deleted row goes to its neighbour, and in the end to the button of the list', async () => {
  const list = (names: string[]) => (
    <section>
      <button type="button">Add</button>
      <ul>
        {names.map((name) => (
          <ListRow key={name}>
            <button type="button">{name}</button>
          </ListRow>
        ))}
      </ul>
    </section>
  );
  const { rerender } = render(list(['a', 'b', 'c']));
  screen.getByText('b').focus();
  for (const [names, focused] of [
    [['a', 'c'], 'c'],
    [['a'], 'a'],
    [[], 'Add'],
  ] as const) {
    rerender(list([...names]));
    await Promise.resolve();
    expect(document.activeElement?.textContent).toBe(focused);
  }
});
