/*
 * Follows wiki links with a page and bridge answers made up here. A link leaves its heading in a
 * shared store, and the hook, mounted for the same note, scrolls as soon as that heading is in the
 * text.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import type { BridgeApi } from '../../../../bridge/api';
import { followWikiLink, useWantedPlace } from './follow-wiki-link';

test('a heading that is rendered later is scrolled to, unless the person has read on', async () => {
  const reached: string[] = [];
  Element.prototype.scrollIntoView = function scrolled(this: Element) {
    reached.push(this.textContent);
  };
  const text = { current: document.createElement('article') };
  document.body.append(text.current);
  renderHook(() => useWantedPlace(text, 'a.md'));
  // An empty target means the note of the link itself, so the bridge is not asked.
  const follow = (heading: string) =>
    act(async () => followWikiLink('', heading, { from: 'a.md', openNote: vi.fn(), onMissing: vi.fn() }));
  const add = (heading: string) =>
    text.current.append(Object.assign(document.createElement('h2'), { textContent: heading }));

  await follow('One');
  add('Other');
  add('One');
  await waitFor(() => expect(reached).toEqual(['One']));

  // The wheel makes the hook forget "Two" before its heading comes, while "One" is there already
  // and is reached at once.
  await follow('Two');
  act(() => void window.dispatchEvent(new Event('wheel')));
  add('Two');
  await follow('One');
  expect(reached).toEqual(['One', 'One']);
});

test('a link that names the folder of a note opens it after it was moved, too', async () => {
  // No note is found at the path, so the search for moved notes gets the target with ".md" added.
  window.api = { resolveNotePath: async () => null } as Partial<BridgeApi> as BridgeApi;
  window.internal.findMovedNote = async (path) => (path === 'Inbox/Trip.md' ? 'Travels/Trip.md' : null);
  const openNote = vi.fn();
  followWikiLink('Inbox/Trip', undefined, { from: 'a.md', openNote, onMissing: vi.fn() });
  await waitFor(() => expect(openNote).toHaveBeenCalledWith('Travels/Trip.md'));
});
