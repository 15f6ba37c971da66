/*
 * Checks the pause that RowButtons keeps after its row has moved, with a clock that the test moves
 * by hand.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import type { InboxRow } from '../../services/inbox-triage';
import { RowButtons } from './RowButtons';

beforeEach(() => {
  vi.useFakeTimers();
});

test('the second click of a double click does not accept the next note, which has moved under the pointer', () => {
  // The manual folder alone makes the note acceptable, so the first button reads "Accept" without
  // any proposal.
  const row = { file: { path: 'Inbox/tea.md' }, manualFolderPath: 'Garden' } as InboxRow;
  const onAccept = vi.fn();
  const actions = { onAccept, change: vi.fn(), scan: vi.fn(), ignore: vi.fn() };
  const { rerender } = render(<RowButtons row={row} place={1} actions={actions} />);
  vi.advanceTimersByTime(1000);
  // The new place restarts the 400 ms of reading time: a click after 200 ms is ignored, one after
  // 500 ms counts.
  rerender(<RowButtons row={row} place={0} actions={actions} />);
  const click = () => fireEvent.click(screen.getByRole('button', { name: /Accept|接受/ }));
  vi.advanceTimersByTime(200);
  click();
  expect(onAccept).not.toHaveBeenCalled();
  vi.advanceTimersByTime(300);
  click();
  expect(onAccept).toHaveBeenCalledOnce();
});
