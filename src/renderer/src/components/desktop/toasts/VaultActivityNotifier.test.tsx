/*
 * Runs the notifier with its real cards under fake timers and feeds it events by hand. Rendering
 * stores the component's listener in report; after that, happen sends an event through it and pass
 * moves the clock. Both work inside act, so React has applied the changes before cards reads the
 * text from the document.
 */
import { act, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { VaultFileEvent } from '../../../../../shared/types/notes';
import { VaultActivityNotifier } from './VaultActivityNotifier';

let report: (event: VaultFileEvent) => void;

beforeEach(() => {
  vi.useFakeTimers();
  const onVaultFileEvent = (listener: typeof report) => {
    report = listener;
    return () => {};
  };
  Object.assign(window, { api: { onVaultFileEvent } });
  render(<VaultActivityNotifier view="chat" />);
});
afterEach(() => vi.useRealTimers());

const cards = () => [...document.querySelectorAll('.activity-card')].map((card) => card.textContent);
const pass = (ms: number) =>
  act(() => {
    vi.advanceTimersByTime(ms);
  });
const happen = (event: VaultFileEvent) => act(() => report(event));

test('the last three changes are shown, each until its time is over, and what is new stands last', () => {
  for (const name of ['one', 'two', 'three'])
    happen({ type: 'create', path: `Inbox/${name}.md`, itemType: 'file' });
  pass(2000);
  happen({ type: 'delete', path: 'Old', itemType: 'dir' });
  happen({ type: 'create', path: 'Memory/tea.md', itemType: 'file', isSilent: true });
  // The late removal goes in before "three", which makes one, two, Old, three; the cut to three
  // cards then drops "one". The silent event adds nothing.
  expect(cards()).toEqual(['NewFileInbox/two.md', 'RemovedFolderOld', 'NewFileInbox/three.md']);
  pass(1700);
  // The first cards are now 3700 ms old, their full time, but "Old" only 1700 ms.
  expect(cards()).toEqual(['RemovedFolderOld']);
  pass(2000);
  expect(cards()).toEqual([]);
});

test('a move shows where from and where to, and stands below the folder that has gone with it', () => {
  happen({ type: 'move', path: 'New/plan.md', oldPath: 'Old/plan.md', itemType: 'file' });
  happen({ type: 'delete', path: 'Old', itemType: 'dir' });
  expect(cards()).toEqual(['RemovedFolderOld', 'MovedFileFROMOld/plan.mdDESTNew/plan.md']);
});
