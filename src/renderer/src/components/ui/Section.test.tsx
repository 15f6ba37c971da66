/*
 * Renders a `FormRow` around an `Input` and a `Toggle`, and looks both up by accessible name: the
 * first takes the row's label and description, the second keeps its own `aria-label`.
 */
import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { Input } from './Input';
import { FormRow } from './Section';
import { Toggle } from './Toggle';

test('a control takes its name from its row, unless it has one of its own', () => {
  render(
    <FormRow label="Inbox" description="Where new notes go.">
      <Input />
      <Toggle on={false} onClick={() => {}} aria-label="Watch it" />
    </FormRow>,
  );
  expect(screen.getByRole('textbox', { name: 'Inbox', description: 'Where new notes go.' })).toBeTruthy();
  expect(screen.getByRole('switch', { name: 'Watch it' })).toBeTruthy();
});
