/*
 * Runs the skills view against a stubbed bridge and checks what becomes of text that is typed,
 * saved, left, restored or discarded. Tests open a skill from the list, wait for its dialog, then
 * type and press buttons; one-time answers of the bridge decide how a load, save or restore turns
 * out. Unsaved text is kept outside the component and outlasts an unmount, which some tests use
 * and which the setup therefore has to undo.
 */
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';

import { later } from '../../../../tests/support/window/played-bridge';
import type { SkillDocument, SkillUpdateParams } from '../../../shared/types/skills';
import { keepUnsavedSkill, readUnsavedSkill } from '../components/skills/skill-form';
import { setPageLanguage } from '../lib/language';
import { loadDrafts } from '../services/drafts';
import { SkillsView } from './SkillsView';

/**
 * The name serves as the id too, so an answer under another name also stands for a skill with
 * another id. The test of a rename relies on this.
 */
const documentOf = (name: string, promptTemplate: string): SkillDocument => ({
  id: name,
  relativePath: '',
  meta: { name, description: 'd', isPreset: false },
  promptTemplate,
});

const api = {
  getConfig: vi.fn(async () => '/vault'),
  // Only 'tea' has a category, which the test of categories expects to find selected.
  skillList: async () => [
    { id: 'tea', name: 'tea', description: 'd', source: 'vault', category: 'coding' },
    { id: 'a: b', name: 'a: b', description: 'd', source: 'vault' },
  ],
  skillLoad: vi.fn(async (id: string): Promise<SkillDocument | null> => documentOf(id, 'Old.')),
  skillUpdate: vi.fn(async (_id: string, { name = '', content = '' }: SkillUpdateParams) =>
    documentOf(name, content),
  ),
  skillUpdateMeta: vi.fn(async () => true),
  // A single version gives a single "Restore" button; the lookups by role throw when several
  // match.
  skillVersionsList: async () => [{ timestamp: '2026-01-01', file: '' }],
  skillVersionsRestore: vi.fn(async () => true),
};

beforeEach(() => {
  // Forgets recorded calls but keeps the implementations above, so that checks of whole call lists
  // see one test only.
  vi.clearAllMocks();
  vi.stubGlobal('api', api);
  vi.spyOn(toast, 'error');
  // Prints nothing from here on, whereas the spy on toast.error still calls the real function.
  vi.spyOn(console, 'error').mockReturnValue();
  // Text left by one test would otherwise open the sheet at the start of the next.
  keepUnsavedSkill(undefined);
  setPageLanguage('en');
});

/**
 * Looked up anew at each call, because a remounted form has a new element and a stored one would
 * be stale.
 */
const prompt = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Prompt Template' });
/**
 * Sets the whole value and does not append, so a longer text has to be given in full.
 */
const type = (text: string) => fireEvent.change(prompt(), { target: { value: text } });
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
/**
 * Waits for the list but not for the dialog, so that it also serves the test in which no dialog
 * appears.
 */
async function open(name: string) {
  const view = render(<SkillsView />);
  fireEvent.click(await screen.findByRole('button', { name }));
  return view;
}

test('a skill that cannot be read opens no empty form, which could be saved over it', async () => {
  api.skillLoad.mockResolvedValueOnce(null);
  await open('tea');
  await waitFor(() => expect(toast.error).toHaveBeenCalledWith('Failed to load skill'));
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('what is typed while a skill is being saved stays, and belongs to the next save', async () => {
  await open('a: b'); // a colon in a name does not lock a skill
  await screen.findByRole('dialog');
  type('New.');
  // The test settles this promise itself, which keeps the save under way while more is typed.
  const saving = later<SkillDocument>();
  api.skillUpdate.mockReturnValueOnce(saving.promise);
  press('Save');
  type('New. And more.');
  // The answer carries the text of the first save, which is older than what the form now holds.
  await act(async () => saving.resolve(documentOf('renamed', 'New.')));
  expect(prompt().value).toBe('New. And more.');
  press('Save');
  await screen.findByText('Saved');
  // The second save goes to 'renamed', the name in the first answer, and no longer to 'a: b'.
  expect(api.skillUpdate.mock.calls.map(([id, { content }]) => [id, content])).toEqual([
    ['a: b', 'New.'],
    ['renamed', 'New. And more.'],
  ]);
});

test('a change of the description alone keeps what the agent makes of everything else meanwhile', async () => {
  const { unmount } = await open('tea');
  await screen.findByRole('dialog');
  const description = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Description' });
  fireEvent.change(description(), { target: { value: 'Tea' } });
  unmount(); // to another view, and back
  // Stands for a change by the agent while the view was away: the prompt was 'Old.' when the draft
  // began.
  api.skillLoad.mockResolvedValueOnce(documentOf('tea', 'Written anew.'));
  render(<SkillsView />);
  await screen.findByRole('dialog');
  // The description comes from the draft and the prompt from the new load, since only the
  // description was edited.
  expect([description().value, prompt().value]).toEqual(['Tea', 'Written anew.']);
  // The answer differs from what was sent. The form takes it over without the line breaks around
  // it.
  api.skillUpdate.mockResolvedValueOnce(documentOf('tea', '\nRewritten.\n'));
  press('Save');
  await screen.findByText('Saved');
  // Only the edited field is sent. The prompt goes along as `replaces`, in the state last loaded,
  // not as new content.
  expect(api.skillUpdate.mock.calls).toEqual([['tea', { description: 'Tea', replaces: 'Written anew.' }]]);
  expect(prompt().value).toBe('Rewritten.');
});

test('a sheet that is closed while it saves asks nothing, unless the save fails', async () => {
  await open('tea');
  await screen.findByRole('dialog');
  const close = () => fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' });
  const saving = later<SkillDocument>();
  // The answers are used in order: the first save waits for the test, the second fails.
  api.skillUpdate.mockReturnValueOnce(saving.promise).mockRejectedValueOnce(new Error('disk full'));
  type('New.');
  press('Save');
  close();
  await act(async () => saving.resolve(documentOf('tea', 'New.')));
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  expect(screen.queryByRole('alertdialog')).toBeNull();

  fireEvent.click(screen.getByRole('button', { name: 'tea' }));
  await screen.findByRole('dialog');
  type('Newer.');
  press('Save');
  close();
  // The failed save leaves 'Newer.' unsaved, so closing now has something to ask about.
  await screen.findByRole('alertdialog');
  press('Discard');
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
});

test('a restored version is shown, after a question about unsaved changes', async () => {
  await open('tea');
  await screen.findByRole('dialog');
  press('Versions');
  type('Unsaved.');
  fireEvent.click(await screen.findByRole('button', { name: 'Restore' }));
  // Searches inside the question only, and afresh each time, because every press of "Restore"
  // opens a new one.
  const question = () => within(screen.getByRole('alertdialog'));
  await screen.findByRole('alertdialog');
  fireEvent.click(question().getByRole('button', { name: 'Cancel' }));
  // Cancelling keeps the text and never reaches the bridge.
  expect([prompt().value, api.skillVersionsRestore.mock.calls]).toEqual(['Unsaved.', []]);

  press('Restore');
  await screen.findByRole('alertdialog');
  // A failure can arrive as false instead of a rejection. The text stays then, although "Discard"
  // was chosen.
  api.skillVersionsRestore.mockResolvedValueOnce(false);
  fireEvent.click(question().getByRole('button', { name: 'Discard' }));
  await waitFor(() => expect(toast.error).toHaveBeenCalledWith('Failed to restore this version'));
  expect(prompt().value).toBe('Unsaved.');

  press('Restore');
  await screen.findByRole('alertdialog');
  // After a successful restore the skill is loaded again, so the new prompt comes from this
  // answer.
  api.skillLoad.mockResolvedValueOnce(documentOf('tea', 'Restored.'));
  fireEvent.click(question().getByRole('button', { name: 'Discard' }));
  await waitFor(() => expect(prompt().value).toBe('Restored.'));
  expect(screen.getByText('Saved')).toBeTruthy();
});

test('a skill of another program can only be viewed', async () => {
  const skills = await api.skillList();
  const skillList = async () => [
    ...skills,
    { id: 'claude:b', name: 'b', description: 'd', source: 'claude' },
  ];
  // Replaces the whole bridge for this test; the setup puts the shared one back.
  vi.stubGlobal('api', { ...api, skillList });
  render(<SkillsView />);
  await screen.findByRole('button', { name: 'b' });
  const count = (name: string) => screen.getAllByRole('button', { name }).length;
  // The two skills of the vault offer "Edit", the added one only "View".
  expect([count('Edit'), count('View')]).toEqual([2, 1]);
});

test('a category that is not among the offered ones is shown, and can be removed', async () => {
  await open('tea');
  await screen.findByRole('dialog');
  const select = screen.getByRole<HTMLSelectElement>('combobox', { name: 'Category' });
  expect(select.value).toBe('coding');
  fireEvent.change(select, { target: { value: '' } });
  await waitFor(() => expect(api.skillUpdateMeta).toHaveBeenCalledWith('tea', { category: undefined }));
});

test('unsaved text waits in its own vault, and is not offered for the same skill of another one', async () => {
  const { unmount } = await open('tea');
  await screen.findByRole('dialog');
  type('Typed here.');
  unmount();
  // Taken before the next load of drafts, which replaces the unsaved text in memory.
  const ofVault = { skill: readUnsavedSkill() };
  await loadDrafts(); // of the other vault, where nothing was typed
  const other = render(<SkillsView />);
  await screen.findByRole('button', { name: 'tea' });
  expect(screen.queryByRole('dialog')).toBeNull();
  other.unmount();
  // Hands the text back as the draft of its own vault, as if that vault were opened again.
  window.internal.readDrafts = async () => ({ vaultPath: '/vault', drafts: ofVault });
  await loadDrafts();
  render(<SkillsView />);
  await screen.findByRole('dialog');
  expect(prompt().value).toBe('Typed here.');
});
