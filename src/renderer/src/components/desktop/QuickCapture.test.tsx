/*
 * Checks that the text field of `QuickCapture` has the focus again once a click has saved a web
 * page.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { playBridge } from '../../../../../tests/support/window/played-bridge';
import { QuickCapture } from './QuickCapture';

test('the next thought can be typed at once after a click has saved a web page', async () => {
  playBridge({ captureUrl: async () => ({ path: 'Inbox/Beans.md', result: { title: 'Beans' } }) as never });
  render(<QuickCapture open onClose={() => {}} inboxPath="Inbox" />);
  const field = screen.getByRole('textbox');
  fireEvent.change(field, { target: { value: 'https://example.com/beans' } });
  const button = screen.getByRole('button', { name: 'Save to Inbox' });
  // `fireEvent.click` does not move the focus as a real click does, so the button gets it by hand;
  // otherwise the last check could pass without the focus ever having left the field.
  button.focus();
  // The asynchronous `act` lets the promise of the capture and the state updates after it settle
  // before the checks.
  await act(async () => void fireEvent.click(button));
  expect(screen.getByRole('status').textContent).toContain('Beans');
  expect(document.activeElement).toBe(field);
});
