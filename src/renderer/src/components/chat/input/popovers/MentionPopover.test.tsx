/*
 * Plays a whole session of the mention popover with fake timers and a bridge whose searches are
 * answered by hand. Rerendering with a longer query stands for typing, so the test decides whether
 * an answer comes before or after the next query, and compares the visible entries along the way.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { later, playBridge } from '../../../../../../../tests/support/window/played-bridge';
import type { ToolCatalogEntry } from '../../../../../../shared/types/chat';
import type { NoteSearchResult } from '../../../../../../shared/types/notes';
import { MentionPopover } from './MentionPopover';

const note = (name: string): NoteSearchResult => ({ name, path: `Notes/${name}.md`, snippet: '' });
const tool = (name: string, isAvailable = true) =>
  ({ name, label: name, description: '', category: 'web', isAvailable }) as ToolCatalogEntry;

test('only what fits the query can be chosen, whenever an answer comes', async () => {
  vi.useFakeTimers();
  // Pending searches by the text sent to the bridge; the empty query is found under a single
  // blank.
  const searches: Record<string, ReturnType<typeof later<NoteSearchResult[]>>> = {};
  playBridge({ searchQuery: (query) => (searches[query] = later<NoteSearchResult[]>()).promise });
  const onSelect = vi.fn();
  const type = (query: string) => (
    <MentionPopover
      query={query}
      position={{ top: 0, left: 0, room: 0 }}
      tools={[tool('web_search'), tool('web_off', false)]}
      onSelect={onSelect}
      onToolSelect={vi.fn()}
      onClose={vi.fn()}
    />
  );
  // The second child of an option holds its name, behind the icon.
  const entries = () => screen.queryAllByRole('option').map((entry) => entry.children[1]?.textContent);
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

  const { rerender } = render(type(''));
  expect(entries()).toEqual(['web_search']);
  await pass(50);
  searches[' ']!.resolve([note('Plan'), note('Garden')]);
  await pass(0);
  expect(entries()).toEqual(['web_search', 'Plan', 'Garden']);

  rerender(type('G'));
  expect(entries()).toEqual(['Garden']); // the next search is still pending
  await pass(150);
  rerender(type('Ga'));
  await pass(150);
  searches.Ga!.resolve([note('Gate')]);
  // The answer to "G" comes last, after the cleanup for that query has run, so "Glue" must not
  // replace "Gate".
  searches.G!.resolve([note('Glue')]);
  await pass(0);
  expect(entries()).toEqual(['Gate']);
  fireEvent.keyDown(window, { key: 'Enter' });
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(note('Gate'));
  vi.useRealTimers();
});
