/*
 * Drives the folder list with text and keys and checks which folder is reported. The same input
 * runs with and without `createLabel`, because that label changes what Enter and Tab do. One
 * helper opens the list and returns functions that type, press keys and read the rows.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { FolderCombobox } from './FolderCombobox';

const FOLDERS = ['Archive', 'Archive/Projects', 'Projects', 'Projects/AI'];

function open(props: { createLabel?: string } = {}) {
  const onChange = vi.fn();
  render(<FolderCombobox value="" onChange={onChange} folders={FOLDERS} {...props} />);
  fireEvent.click(screen.getByRole('button', { name: 'Select folder...' }));
  const field = screen.getByRole<HTMLInputElement>('combobox');
  const type = (value: string) => fireEvent.change(field, { target: { value } });
  // Each event is rendered before the next is sent, so a later key sees the highlight and the text
  // that the earlier one left.
  const press = (...keys: string[]) => keys.map((key) => fireEvent.keyDown(field, { key }));
  const rows = () => screen.queryAllByRole('option').map(({ textContent }) => textContent);
  return { onChange, field, type, press, rows };
}

test.each([
  // What is typed, the keys, the chosen folder without and with a row for a new one.
  ['', ['Enter'], undefined, 'Archive'],
  ['pro', ['Enter'], 'pro', 'pro'],
  ['projects', ['Enter'], 'Projects', 'Projects'], // no second folder, and not "Archive/Projects"
  ['pro', ['ArrowDown', 'Enter'], 'Archive/Projects', 'pro'],
  ['pro', ['ArrowDown', 'ArrowDown', 'Tab', 'Enter'], 'Projects', 'Archive/Projects'],
  ['proj', ['Tab', 'Enter'], 'proj', 'Archive/Projects'],
  ['ai', ['ArrowUp', 'Enter'], 'Projects/AI', 'ai'],
])('%j and %j choose %j, or %j', (typed, keys, plain, creating) => {
  const first = open();
  first.type(typed);
  first.press(...keys);
  // `lastCall` is undefined when nothing was chosen, as for Enter on an empty text without a
  // create row.
  expect(first.onChange.mock.lastCall?.[0]).toBe(plain);
  // Otherwise the first trigger would still be on the page, and `getByRole` throws on two matches.
  cleanup();

  const second = open({ createLabel: 'Create' });
  second.type(typed);
  second.press(...keys);
  expect(second.onChange.mock.lastCall?.[0]).toBe(creating);
});

test('a new folder is offered unless it exists or would be hidden', () => {
  const { type, rows, field } = open({ createLabel: 'Create' });
  type('pro');
  expect(rows()).toEqual(['Create "pro"', 'Archive/Projects', 'Projects', 'Projects/AI']);
  type('projects');
  expect(rows()).toEqual(['Archive/Projects', 'Projects', 'Projects/AI']);
  type('Notes/.drafts');
  expect(rows()).toEqual([]);
  type('pro');
  // An Enter that belongs to an input method must choose nothing: a choice would close the list
  // and leave no rows.
  fireEvent.keyDown(field, { key: 'Enter', isComposing: true });
  expect(rows()).toHaveLength(4);
});
