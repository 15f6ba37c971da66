/*
 * Sends Enter to a text area in a form under changing conditions and counts the submit events. The
 * presses that must do nothing come first, so a single check covers them all.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { Button } from './Button';
import { Textarea } from './Input';

test('Control+Enter submits the form around a text field, unless its button is off', () => {
  const submit = vi.fn((event: React.FormEvent) => event.preventDefault());
  const form = (isOff: boolean) => (
    <form onSubmit={submit}>
      <Textarea />
      <Button type="submit" disabled={isOff} />
    </form>
  );
  const { rerender } = render(form(true));
  const press = (keys: object) => fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter', ...keys });
  // The shortcut clicks the submit button, and a click on a disabled button submits nothing.
  press({ ctrlKey: true });
  rerender(form(false));
  press({});
  press({ ctrlKey: true, isComposing: true });
  expect(submit).not.toHaveBeenCalled();
  press({ ctrlKey: true });
  expect(submit).toHaveBeenCalledOnce();
});
