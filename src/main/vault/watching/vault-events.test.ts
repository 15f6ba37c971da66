/*
 * Checks on a fake clock how deletions, creations and changes become moves, replacements and
 * debounced events. All tests share one instance, which is stopped before each of them so that no
 * removal or timer is carried over. Events that are due at once are told while handle runs, the
 * others only when a test moves the clock.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import type { VaultFileEvent } from '../../../shared/types/notes';
import { createVaultEvents } from './vault-events';

vi.useFakeTimers();

let told: VaultFileEvent[] = [];
const events = createVaultEvents((event) => told.push(event));
beforeEach(() => {
  events.stop();
  told = [];
});

test('a deletion and a creation of the same name in quick succession are a move', () => {
  events.handle({ type: 'unlink', path: 'a/note.md' });
  events.handle({ type: 'unlinkDir', path: 'note.md' });
  // One millisecond before the deletion would be told. The folder of the same name is kept under
  // another key, so the new file does not claim it and its deletion follows 1 ms after the move.
  vi.advanceTimersByTime(599);
  events.handle({ type: 'add', path: 'b/note.md' });
  vi.advanceTimersByTime(1000);
  expect(told).toEqual([
    { type: 'move', path: 'b/note.md', oldPath: 'a/note.md', itemType: 'file' },
    { type: 'delete', path: 'note.md', itemType: 'dir' },
  ]);
});

// The old path with the fewest differing folders wins. For Q/README.md, P/README.md differs by 2
// (P and Q) and P/a/README.md by 3, so the first is taken and no longer stands for the files after
// it. For c/n.md both a/n.md and b/n.md differ by 2, and a tie gives a creation. The same path
// differs by 0 and counts as a change.
test.each([
  [
    'a renamed folder with files of one name',
    ['P/README.md', 'P/a/README.md', 'P/b/README.md'],
    ['Q/README.md', 'Q/a/README.md', 'Q/b/README.md'],
    [
      'move P/README.md > Q/README.md',
      'move P/a/README.md > Q/a/README.md',
      'move P/b/README.md > Q/b/README.md',
    ],
  ],
  [
    'files of one name from anywhere to anywhere',
    ['a/n.md', 'b/n.md'],
    ['c/n.md'],
    ['create c/n.md', 'delete a/n.md', 'delete b/n.md'],
  ],
  ['a file that is replaced', ['a/n.md'], ['a/n.md'], ['change a/n.md']],
])('%s: no file is taken for another', (_, removed, added, expected) => {
  // All deletions come first, so that every candidate is waiting when the first new file has to
  // choose.
  for (const path of removed) events.handle({ type: 'unlink', path });
  for (const path of added) events.handle({ type: 'add', path });
  vi.advanceTimersByTime(1000);
  expect(
    told.map(({ type, path, oldPath }) => (oldPath ? `${type} ${oldPath} > ${path}` : `${type} ${path}`)),
  ).toEqual(expected);
});

test('after the timeout they are a deletion and a creation', () => {
  events.handle({ type: 'unlink', path: 'a/note.md' });
  // The timer fires at exactly 600 ms and removes the entry, so the new file finds nothing to be
  // moved from.
  vi.advanceTimersByTime(600);
  events.handle({ type: 'add', path: 'b/note.md' });
  expect(told.map(({ type, path }) => `${type} ${path}`)).toEqual(['delete a/note.md', 'create b/note.md']);
});

test('repeated changes are debounced to one event', () => {
  for (let n = 0; n < 3; n++) {
    events.handle({ type: 'change', path: 'a.md' });
    vi.advanceTimersByTime(299);
  }
  expect(told).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(told).toEqual([{ type: 'change', path: 'a.md', itemType: 'file' }]);
});

test('pending events are dropped by a stop', () => {
  events.handle({ type: 'unlink', path: 'a.md' });
  events.handle({ type: 'change', path: 'b.md' });
  // One removal and one change are pending here, so both kinds of timers have to be cleared.
  events.stop();
  vi.advanceTimersByTime(1000);
  expect(told).toEqual([]);
});
