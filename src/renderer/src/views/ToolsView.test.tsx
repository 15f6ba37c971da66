/*
 * Checks which tools get a switch, what is stored when switches are clicked, and that an
 * unreadable list leaves none to click.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import type { ToolCatalogEntry } from '../../../shared/types/chat';
import { ToolsView } from './ToolsView';

/**
 * The label repeats the name, yet the view shows "Write file": the words do not come from the
 * catalog.
 */
const tool = (name: string, isAvailable = true): ToolCatalogEntry => ({
  name,
  label: name,
  description: '',
  category: 'file',
  isAvailable,
});
const catalog = [
  tool('write_file'),
  tool('glob'),
  tool('grep', false),
  tool('ask_user'),
  tool('web_search', false),
];
const setConfig = vi.fn(async () => {});

test('switching a tool keeps the other names in the list, with or without a switch', async () => {
  // One name is unavailable, one has a switch, and one is missing from the catalog.
  const getConfig = async () => ['grep', 'glob', 'gone'];
  vi.stubGlobal('api', { getToolCatalog: async () => catalog, getConfig, setConfig });
  render(<ToolsView />);
  const switches = await screen.findAllByRole('switch');
  // Two of five tools have a switch: 'ask_user' is a core tool, and the others are unavailable.
  expect(switches.map((one) => ['aria-label', 'aria-checked'].map((name) => one.getAttribute(name)))).toEqual(
    [
      ['Write file', 'true'],
      ['Find files', 'false'],
    ],
  );
  for (const one of switches) fireEvent.click(one);
  // The second list builds on the first: 'write_file' was added, then 'glob' removed.
  expect(setConfig.mock.calls).toEqual([
    ['disabledBuiltinTools', ['grep', 'glob', 'gone', 'write_file']],
    ['disabledBuiltinTools', ['grep', 'gone', 'write_file']],
  ]);
  expect(screen.getByText('Core')).toBeTruthy();
  expect(screen.getByText('No search provider configured')).toBeTruthy();
});

test('a list that cannot be read is not overwritten: there are no switches', async () => {
  const getConfig = () => Promise.reject(new Error('The disk is gone'));
  vi.stubGlobal('api', { getToolCatalog: async () => catalog, getConfig, setConfig });
  render(<ToolsView />);
  expect(await screen.findByText('No tools available.')).toBeTruthy();
  expect(screen.queryByRole('switch')).toBeNull();
});
