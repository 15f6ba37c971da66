/*
 * Renders the dashboard on fake timers against a stubbed bridge, to check what it shows while
 * answers are under way. The tests set the shared variables for the number of notes, the delay and
 * the folder, trigger a load and then advance the clock in steps. The exact milliseconds matter,
 * since each check falls just before or after an answer.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { DashboardView } from './DashboardView';

vi.mock('../components/ui/EChart', () => ({ EChart: () => null }));
vi.mock('../lib/echarts', () => ({}));

/** The bridge: answers every statement after `answersAfterMs`, with `notes` as the number of notes. */
let notes: number;
let answersAfterMs: number;
let lastFullSync: string | null;
let folder: string;
const dbFullSync = vi.fn(async () => {
  await wait(1000);
  notes = 10_000;
});
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * Advances inside `act`, so that React has applied the updates before the next check.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

beforeEach(() => {
  vi.useFakeTimers();
  [notes, answersAfterMs, lastFullSync, folder] = [700, 0, '2026-12-30T10:00:00.000Z', 'Garden'];
  vi.stubGlobal('api', {
    dbGetStatus: async () => ({ lastFullSync }),
    dbFullSync,
    getFileTypeStats: async () => [{ ext: '.md', count: 1, size: 1 }],
    dbQuery: async (sql: string) => {
      // Taken before the wait: a slow answer carries the number from when it was asked, as an
      // outdated one would.
      const count = notes;
      if (sql.includes('COUNT(*) AS notes, SUM(word_count)')) await wait(answersAfterMs);
      // Each statement gets the same row, so it holds the columns for all of them.
      const row = { notes: count, folder, tag: 'seeds' };
      return { columns: Object.keys(row), rows: [row], rowCount: 1 };
    },
  });
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => vi.useRealTimers();
});

/**
 * The number stands in the element before its label; without the label the result is undefined.
 */
const noteCount = () => screen.queryByText('Notes', { selector: 'div' })?.previousElementSibling?.textContent;
const choose = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });
const skeleton = () => document.querySelector('.ui-skeleton');

test("during a vault's first index the dashboard waits for all notes", async () => {
  lastFullSync = null;
  notes = 3500;
  render(<DashboardView />);
  await pass(900);
  // At 900 ms the index, which takes 1000 ms, is still running, and the 3500 notes found so far
  // must not be shown as the total.
  expect(skeleton()).not.toBeNull();
  await pass(200);
  expect(noteCount()).toBe('10,000');
});

test('a filter shows the placeholder only when the answer takes long, and the focus stays', async () => {
  render(<DashboardView />);
  await pass(100);
  const choice = screen.getByLabelText('Folder:');
  choice.focus();

  answersAfterMs = 150;
  choose('Folder:', 'Garden');
  await pass(140);
  // No placeholder at 140 ms, but one at 250 ms further down: the delay before it appears has to
  // lie between the two.
  expect(skeleton()).toBeNull();
  await pass(100);

  answersAfterMs = 500;
  choose('Folder:', '');
  await pass(250);
  expect(skeleton()).not.toBeNull();
  await pass(300);
  expect(skeleton()).toBeNull();
  expect(document.activeElement).toBe(choice);
  // The select must be the same element as before; one that was built anew would have lost the
  // focus.
  expect(choice.isConnected).toBe(true);
});

test('of two overlapping loads the one started last wins', async () => {
  render(<DashboardView />);
  await pass(100);
  // The first load answers 1 after 800 ms, the second answers 2 after 50 ms. The last check comes
  // after the slow answer, which must not replace the newer number.
  [notes, answersAfterMs] = [1, 800];
  choose('Period:', '7d');
  await pass(10);
  [notes, answersAfterMs] = [2, 50];
  choose('Period:', '30d');
  await pass(100);
  expect(noteCount()).toBe('2');
  await pass(1000);
  expect(noteCount()).toBe('2');
});

test('the refresh button reads the notes again and shows that it is at work', async () => {
  render(<DashboardView />);
  await pass(100);
  const button = screen.getByRole('button', { name: 'Refresh data' });
  fireEvent.click(button);
  await pass(500);
  expect(button.getAttribute('aria-busy')).toBe('true');
  // The old number stays in view while the sync runs.
  expect(noteCount()).toBe('700');
  await pass(700);
  await pass(100);
  expect(button.getAttribute('aria-busy')).toBe('false');
  expect(noteCount()).toBe('10,000');
});

test('a chosen folder that is gone after a refresh still stands in the filter that asks for it', async () => {
  render(<DashboardView />);
  await pass(100);
  choose('Folder:', 'Garden');
  await pass(100);
  folder = 'Yard';
  fireEvent.click(screen.getByRole('button', { name: 'Refresh data' }));
  await pass(1200);
  const select = screen.getByLabelText<HTMLSelectElement>('Folder:');
  // The query now knows only Yard; the chosen Garden is added at the end, as a select cannot show
  // a value that it has no option for.
  expect([...select.options].map(({ value }) => value)).toEqual(['', 'Yard', 'Garden']);
  expect(select.value).toBe('Garden');
});
