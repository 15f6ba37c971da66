/*
 * Tests the general settings through a played bridge, which answers the calls of the window and
 * records them. The cases check that nothing is shown before it is known, that a failed write
 * leaves the old choice standing, and that typed values are corrected before they are stored.
 * Panels are rendered alone where one is enough.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { later, playBridge } from '../../../../../../tests/support/window/played-bridge';
import { AutoArchiveSettings } from './AutoArchiveSettings';
import { GeneralSettingsPanel } from './GeneralSettingsPanel';
import { LangfuseSettings } from './LangfuseSettings';

/**
 * `vi.mock` is moved above the imports, so the object it uses has to be hoisted along with it; a
 * plain constant would not be set yet.
 */
const toast = vi.hoisted(() => ({ error: vi.fn() }));
vi.mock('sonner', () => ({ toast }));
// The mock is shared by all tests here, so its calls must not carry over to the next one.
beforeEach(() => toast.error.mockClear());

/**
 * Does nothing itself, but gives promises already under way time to settle and React time to
 * render.
 */
const settle = () => act(async () => {});
const press = async (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })));

const openPanel = () =>
  render(
    <GeneralSettingsPanel
      vaultPath="/notes"
      inboxPath="Inbox"
      vaultFolders={[]}
      onChangeVault={async () => {}}
      onInboxPathChange={() => {}}
      onSaveInboxPath={async () => {}}
      onLanguageChange={() => {}}
    />,
  );
/**
 * The text of the pressed button, or undefined if none is pressed. That lets a test tell "not
 * known" from "Safe".
 */
const chosenMode = () =>
  within(screen.getAllByRole('group', { name: 'Bash YOLO Mode' })[0]!).queryByRole('button', {
    pressed: true,
  })?.textContent;

test('the command mode shows nothing until it is read, and moves once it is stored', async () => {
  // A promise the test fulfils itself, to look at the panel while the mode is still being read.
  const stored = later<boolean>();
  const bridge = playBridge({ getBashYoloMode: () => stored.promise, setBashYoloMode: async () => true });
  openPanel();
  await settle();
  expect(chosenMode()).toBeUndefined();
  await act(async () => stored.resolve(true));
  expect(chosenMode()).toBe('YOLO');

  await press('Safe');
  expect(bridge.callsOf('setBashYoloMode')).toEqual([[false]]);
  expect(chosenMode()).toBe('Safe');
  // From here on storing fails, while the mode last stored is "Safe".
  bridge.play({ setBashYoloMode: () => Promise.reject(new Error('disk full')) });
  await press('YOLO');
  // The choice must not move ahead of a write that failed, or the panel would show a mode that
  // does not hold.
  expect(chosenMode()).toBe('Safe');
  expect(toast.error).toHaveBeenCalledOnce();
});

test('a command mode that cannot be read is never shown as safe', async () => {
  playBridge({ getBashYoloMode: () => Promise.reject(new Error('gone')) });
  openPanel();
  await settle();
  expect(chosenMode()).toBeUndefined();
});

// Typed text and the number it becomes: nothing and negative numbers give 0, fractions are cut
// off, and 365 is the most.
test.each([
  ['', '0'],
  ['-5', '0'],
  ['12.7', '12'],
  ['400', '365'],
])('%j days are archived as %s', async (typed, shown) => {
  const bridge = playBridge({ getConfig: async () => 30 });
  render(<AutoArchiveSettings />);
  await settle();
  const field = screen.getByRole<HTMLInputElement>('spinbutton');
  fireEvent.change(field, { target: { value: typed } });
  // Corrected while typing, before anything is saved.
  expect(field.value).toBe(shown);
  expect(screen.queryByText('Disabled (0)') !== null).toBe(shown === '0');
  // 30 is stored and none of the cases gives 30, so each of them leaves something to save.
  expect(field.getAttribute('aria-description')).toBe('Not saved yet');
  await press('Save');
  expect(field.getAttribute('aria-description')).toBeNull();
  // Stored as a number, though the field works with text.
  expect(bridge.callsOf('setConfig')).toEqual([['autoArchiveDays', Number(shown)]]);
  expect(screen.getByRole('button').textContent).toBe('Auto archive setting saved.');
});

test('the days of the archive are those that count when nothing is stored', async () => {
  // Null is not a number, so the default takes its place.
  playBridge({ getConfig: async () => null });
  render(<AutoArchiveSettings />);
  await settle();
  expect(screen.getByRole<HTMLInputElement>('spinbutton').value).toBe('30');
});

test('the account for tracing is saved whole and without blanks', async () => {
  // Has no `userId`, which is nevertheless written below, as an empty text.
  const config = { enabled: false, host: 'https://trace.test', publicKey: '', secretKey: '' };
  const bridge = playBridge({ getLangfuseConfig: async () => config, setLangfuseConfig: async () => true });
  render(<LangfuseSettings />);
  await settle();
  await act(async () => fireEvent.click(screen.getByRole('switch', { name: 'Enable Tracking' })));
  fireEvent.change(screen.getByLabelText('Public Key', { selector: 'input' }), { target: { value: 'pk ' } });
  fireEvent.change(screen.getByLabelText('Secret Key', { selector: 'input' }), { target: { value: ' sk' } });
  await press('Save');
  // The switch is stored at once and alone. The text fields follow in a second call, trimmed and
  // without `enabled`.
  expect(bridge.callsOf('setLangfuseConfig')).toEqual([
    [{ enabled: true }],
    [{ host: 'https://trace.test', publicKey: 'pk', secretKey: 'sk', userId: '' }],
  ]);
});

test('settings that cannot be read can be asked for again', async () => {
  const bridge = playBridge({ getLangfuseConfig: () => Promise.reject(new Error('busy')) });
  render(<LangfuseSettings />);
  await settle();
  expect(screen.queryByRole('switch')).toBeNull();
  // Replaces the failing answer, so that the retry succeeds in the same panel.
  bridge.play({
    getLangfuseConfig: async () => ({ enabled: true, host: '', publicKey: '', secretKey: '' }),
  });
  await press('Try again');
  expect(screen.getByRole('switch', { checked: true })).toBeTruthy();
});
