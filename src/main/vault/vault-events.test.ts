/*
 * Checks on a fake clock how raw file events are combined before they are told. One instance
 * serves all the tests; whatever it broadcasts lands in told, so each test feeds it events, moves
 * the clock and compares that list. Stopping it before each test keeps timers left by the previous
 * one from adding events.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import type { VaultFileEvent } from '../../shared/types/notes';
import { createVaultEvents } from './vault-events';

vi.useFakeTimers();

let told: VaultFileEvent[] = [];
const events = createVaultEvents((event) => told.push(event));
beforeEach(() => {
  events.stop();
  told = [];
});

test('a file that appears elsewhere right after it has gone was moved', () => {
  events.take({ type: 'unlink', path: 'a/note.md' });
  events.take({ type: 'unlinkDir', path: 'note.md' });
  vi.advanceTimersByTime(149);
  events.take({ type: 'add', path: 'b/note.md' });
  vi.advanceTimersByTime(1000);
  expect(told).toEqual([
    { type: 'move', path: 'b/note.md', oldPath: 'a/note.md', itemType: 'file' },
    { type: 'delete', path: 'note.md', itemType: 'dir' },
  ]);
});

test('later it is a file gone and another one made', () => {
  events.take({ type: 'unlink', path: 'a/note.md' });
  vi.advanceTimersByTime(150);
  events.take({ type: 'add', path: 'b/note.md' });
  expect(told.map(({ type, path }) => `${type} ${path}`)).toEqual(['delete a/note.md', 'create b/note.md']);
});

// The changes come at 0, 299 and 598 ms, and each restarts the wait of 300 ms. After the loop the
// clock is at 897, so the single event is due 1 ms later.
test('changes in a row are told once, after the last', () => {
  for (let n = 0; n < 3; n++) {
    events.take({ type: 'change', path: 'a.md' });
    vi.advanceTimersByTime(299);
  }
  expect(told).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(told).toEqual([{ type: 'change', path: 'a.md', itemType: 'file' }]);
});

test('what was held back at the end is never told', () => {
  events.take({ type: 'unlink', path: 'a.md' });
  events.take({ type: 'change', path: 'b.md' });
  events.stop();
  vi.advanceTimersByTime(1000);
  expect(told).toEqual([]);
});
