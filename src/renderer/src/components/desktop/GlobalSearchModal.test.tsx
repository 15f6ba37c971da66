/*
 * Checks that Enter in the search field opens the hit for the current words and not one from an
 * earlier search.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { playBridge } from '../../../../../tests/support/window/played-bridge';
import { GlobalSearchModal } from './GlobalSearchModal';

test('Enter opens a hit for the words in the field, also when they have just been typed', async () => {
  playBridge({
    // The id repeats the query, so the opened id tells which search it came from.
    conversationSearchFull: async (query) => [
      { id: `about ${query}`, title: query, updatedAt: 0, matches: [] },
    ],
  });
  const open = vi.fn();
  render(<GlobalSearchModal open onClose={() => {}} onSelectConversation={open} />);
  const field = screen.getByRole('combobox');
  fireEvent.change(field, { target: { value: 'beans' } });
  await waitFor(() => expect(screen.getByRole('option').textContent).toContain('beans'));
  fireEvent.change(field, { target: { value: 'tea' } });
  // Pressed without waiting for the results of "tea"; the exact list of calls also rules out a hit
  // for "beans".
  fireEvent.keyDown(field, { key: 'Enter' });
  await waitFor(() => expect(open.mock.calls).toEqual([['about tea']]));
});
