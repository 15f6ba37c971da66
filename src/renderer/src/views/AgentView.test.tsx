/*
 * Runs the view against a stubbed `window.api` whose sections live in `stored`, which is renewed
 * before each test. The tests work through the visible controls and follow what happens to typed
 * text when a save is slow or a read fails.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';

import { later } from '../../../../tests/support/window/played-bridge';
import { AgentView } from './AgentView';

const DEFAULTS: Record<string, string> = { identity: 'Helper', principles: 'Careful' };
let stored: Record<string, string>;
const systemPromptSaveSection = vi.fn(async (id: string, text: string) => {
  stored[id] = text;
  return true;
});
/**
 * An emptied section reads as null, not as its default: '' passes `??` and then turns into null at
 * `||`. A section that was never stored gives its default.
 */
const systemPromptGetSection = vi.fn(async (id: string) => (stored[id] ?? DEFAULTS[id]) || null);

beforeEach(() => {
  stored = { principles: '' };
  vi.stubGlobal('api', {
    getConfig: async () => '/vault',
    systemPromptGetMeta: async () =>
      ['identity', 'principles', 'environment'].map((id) => ({
        id,
        title: id,
        editMode: id in DEFAULTS ? 'editable' : 'auto',
      })),
    systemPromptGetDefaults: async () => DEFAULTS,
    systemPromptGetSection,
    systemPromptSaveSection,
  });
});

const editor = () => screen.getByRole<HTMLTextAreaElement>('textbox');
const type = (text: string) => fireEvent.change(editor(), { target: { value: text } });
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
const rows = () =>
  screen.getAllByRole('button', { current: undefined }).map(({ textContent }) => textContent);

test('an emptied section is a custom one, and what is typed during a save stays unsaved', async () => {
  render(<AgentView />);
  await screen.findByRole('textbox');
  expect(screen.getByRole('button', { name: 'principles Customized' })).toBeTruthy();
  expect(rows()).not.toContain('environment');

  type('Gardener');
  const saving = later<boolean>();
  // This one save bypasses the mock's own code, so `stored` stays untouched and the check at the
  // end can only be met by the second save.
  systemPromptSaveSection.mockReturnValueOnce(saving.promise);
  press('Save');
  type('Gardener and cook');
  await act(async () => saving.resolve(true));
  expect(editor().value).toBe('Gardener and cook');
  expect(screen.getByRole('button', { name: 'identity Customized' })).toBeTruthy();

  // The text typed during the save is still a draft, so leaving the section has to ask first.
  press('principles Customized');
  await screen.findByText('You have unsaved changes. Discard and continue?');
  press('Cancel');
  expect(editor().value).toBe('Gardener and cook');
  press('Save');
  await waitFor(() => expect(screen.getByRole('button', { name: 'Save' })).toHaveProperty('disabled', true));
  expect(stored.identity).toBe('Gardener and cook');
});

test('a section that cannot be read has no field, which could be saved over it', async () => {
  vi.spyOn(toast, 'error');
  vi.spyOn(console, 'error').mockReturnValue();
  render(<AgentView />);
  await screen.findByRole('textbox');
  // Set only after the first editor is there, because loading the list and that editor read
  // sections too and would use up the single rejection.
  systemPromptGetSection.mockRejectedValueOnce(new Error('The disk is gone'));
  press('principles Customized');
  await waitFor(() => expect(toast.error).toHaveBeenCalledWith('Failed to load section'));
  expect(screen.queryByRole('textbox')).toBeNull();
});
