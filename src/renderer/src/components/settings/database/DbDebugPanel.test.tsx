/*
 * Tests the database panel through a stubbed `window.api`, from the click or key to what is drawn.
 * The cases cover the drawing of large answers, refused and blank statements, answers that arrive
 * out of order, and an index that failed to open. `open` builds the stub and renders the panel,
 * and returns the stub so that a test can count calls or replace an answer.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { DbDebugPanel } from './DbDebugPanel';

const READY = {
  ready: true,
  noteCount: 12_345,
  lastFullSync: '2026-12-30T10:00:00.000Z',
  dbPath: '/notes/.marigrove/analytics.db',
  initError: null,
};

/**
 * The stub has to be in place before rendering, because the panel asks for the status as soon as
 * it is mounted.
 */
async function open(status: object, rows: Record<string, unknown>[] = []) {
  const api = {
    dbGetStatus: vi.fn(async () => status),
    dbFullSync: vi.fn(async () => {}),
    dbQuery: vi.fn(async (sql: string) => {
      // Stands for the refusal of the real query call, whose message the panel has to show.
      if (!sql.startsWith('SELECT')) throw new Error('Only SELECT queries are allowed');
      return { columns: Object.keys(rows[0] ?? {}), rows, rowCount: rows.length };
    }),
  };
  vi.stubGlobal('api', api);
  await act(async () => void render(<DbDebugPanel />));
  return api;
}

/**
 * The asynchronous `act` lets the promises behind a click settle before the test goes on.
 */
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
const editor = () => screen.getByRole<HTMLTextAreaElement>('textbox');
const type = (value: string) => fireEvent.change(editor(), { target: { value } });

test('an answer of 10,000 rows draws only those in sight, and the others as one scrolls', async () => {
  const rows = Array.from({ length: 10_000 }, (_, number) => ({
    number,
    name: null,
    odd: `<b>${number}</b>`,
  }));
  await open(READY, rows);
  await press('Run');
  // The count and the time are neighbouring elements, hence no space between them in the text.
  expect(screen.getByRole('status').textContent).toMatch(/^✅ 10000 rows\d+ms$/);
  const table = screen.getByRole('table');
  // At the top 10 rows in sight and 20 spare ones are drawn, 31 with the head. The two rows that
  // fill up the height are hidden from roles.
  expect(within(table).getAllByRole('row').length).toBeLessThan(50);
  expect(within(table).getAllByRole('cell')[1]?.textContent).toBe('∅');

  // 9000 rows down, the drawn part begins at row 8990, one step of ten above the first visible
  // row.
  fireEvent.scroll(table.parentElement!, { target: { scrollTop: 28 * 9000 } });
  expect(within(table).getByText('9,000')).toBeTruthy();
  expect(within(table).getByText('<b>9000</b>')).toBeTruthy();
  expect(within(table).queryByText('0')).toBeNull();
});

test('Control and Enter run the query, a refused one shows why, and a preset waits to be run', async () => {
  const { dbQuery } = await open(READY);
  type('  PRAGMA table_info(notes) ');
  await act(async () => void fireEvent.keyDown(editor(), { key: 'Enter', ctrlKey: true }));
  expect(screen.getByText('Only SELECT queries are allowed')).toBeTruthy();
  // The blanks around the statement are cut off before it is sent.
  expect(dbQuery).toHaveBeenLastCalledWith('PRAGMA table_info(notes)');

  await press('Tags Top 10');
  expect(editor().value).toContain('GROUP BY tag');
  expect(screen.queryByRole('status')).toBeNull();
  // Still the one refused call: choosing a preset fills the editor and removes the old answer, no
  // more.
  expect(dbQuery).toHaveBeenCalledTimes(1);
  await press('Run');
  expect(screen.getByText('Empty result set')).toBeTruthy();
  type('   ');
  await press('Run');
  // A statement of blanks is not sent, so the count stays at the refused one and the preset.
  expect(dbQuery).toHaveBeenCalledTimes(2);
});

test('of two queries at once the answer to the newer one is shown, and none after "Clear"', async () => {
  const { dbQuery } = await open(READY);
  // Holds one function for each query, in the order of the calls, so that the test decides which
  // is answered first.
  const answers: ((count: number) => Promise<void>)[] = [];
  dbQuery.mockImplementation(
    () =>
      new Promise((resolve) => {
        answers.push((rowCount) => act(async () => resolve({ columns: [], rows: [], rowCount })));
      }),
  );
  for (let runs = 0; runs < 3; runs++) await press('Run');
  // The second answer comes while the third query is still out, so it is already too old to be
  // shown.
  await answers[1]!(2);
  expect(screen.queryByRole('status')).toBeNull();
  await answers[2]!(3);
  await answers[0]!(1);
  expect(screen.getByRole('status').textContent).toMatch(/^✅ 3 rows/);

  await press('Run');
  await press('Clear');
  // "Clear" counts as a newer run, which makes the answer to the fourth query too late.
  await answers[3]!(4);
  expect(screen.queryByRole('status')).toBeNull();
});

test('an index that cannot be opened says why, and offers nothing that needs it', async () => {
  // The other details stay as in `READY`; the error is shown only while the index is not ready.
  await open({ ...READY, ready: false, noteCount: 0, lastFullSync: null, initError: 'disk is full' });
  expect(screen.getByRole('alert').textContent).toBe('Init error: disk is full');
  for (const name of ['Run', 'Full Sync']) {
    expect(screen.getByRole<HTMLButtonElement>('button', { name }).disabled).toBe(true);
  }
});
