/*
 * Drives the whole wizard through its buttons and fields, as a person would, and checks what
 * reaches the parent or stands on the last step. Each test sets up the part of `window.api` it
 * needs, calls `open` to get past the language step and goes on from there. The helpers find
 * elements by role and name, so the English texts are part of what is tested.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { OnboardingWizard } from './OnboardingWizard';

/**
 * Throws unless exactly one button matches. Cards include their description in their name, hence
 * the patterns that fix only its beginning.
 */
const click = (name: RegExp) => fireEvent.click(screen.getByRole('button', { name }));
const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });
/**
 * Replaces the whole value in one event; it does not type key by key.
 */
const type = (element: HTMLElement, value: string) => fireEvent.change(element, { target: { value } });
const isDisabled = (name: RegExp) => screen.getByRole<HTMLButtonElement>('button', { name }).disabled;

/**
 * Leads to the service step with a vault and to the vault step without one. The returned mocks
 * stand for the parent.
 */
function open(hasVault: boolean, defaultModelName?: string) {
  const host = { onLanguageChange: vi.fn(), onVaultSelect: vi.fn(), onComplete: vi.fn() };
  const { unmount } = render(<OnboardingWizard {...{ hasVault, defaultModelName }} {...host} />);
  click(/^English/);
  return { ...host, unmount };
}

test('another provider brings its address and model, keeps the key, and is saved without blanks', () => {
  // The promise never settles, so the test of the model is still running on the last step;
  // finishing must not wait for it.
  vi.stubGlobal('api', { testProvider: () => new Promise(() => {}) });
  const { onComplete } = open(true);
  click(/^Bring Your Own Key/);
  click(/^OpenAI$/);
  // A function, because choosing another provider remounts the form and the old element is gone. A
  // password field has no textbox role, so `field` cannot find it.
  const key = () => document.querySelector<HTMLInputElement>('input[type=password]')!;
  type(key(), ' sk-1 ');
  expect(isDisabled(/^Continue$/)).toBe(false);

  click(/^Custom$/);
  expect([key().value, field('API Endpoint').value, field('Model ID').value]).toEqual([' sk-1 ', '', '']);
  type(field('Model ID'), 'm');
  // Key and model are there, but the custom provider brought no address.
  expect(isDisabled(/^Continue$/)).toBe(true);
  type(field('API Endpoint'), 'http://localhost/v1');

  click(/^Continue$/);
  click(/^Start Using/);

  const [result] = onComplete.mock.lastCall!;
  // The IDs are random, so they are read from the result and then used to check that model,
  // provider and default refer to each other.
  const [{ id: providerId }, { id: modelId }] = [result.provider, result.models[0]];
  expect(result).toMatchObject({
    action: 'start',
    provider: { name: 'Custom', baseURL: 'http://localhost/v1', apiKey: 'sk-1', enabled: true },
    models: [{ id: modelId, providerId, modelId: 'm', name: 'm', role: 'primary', isDefault: true }],
    defaultModelId: modelId,
  });
});

// The second choice replaces the entries without remounting the form, and the answer must still
// match them. The result has no latency, hence the 0ms.
test('a test answers also when the provider was chosen twice', async () => {
  const testProvider = vi.fn().mockResolvedValue({ success: true, message: '' });
  Object.assign(window, { api: { testProvider } });
  open(true);
  click(/^Bring Your Own Key/);
  click(/^OpenAI$/);
  type(document.querySelector('input[type=password]')!, 'sk-1');
  click(/^OpenAI$/);
  click(/^Test Connection$/);
  await screen.findByText('Connection successful (0ms)');
});

// With "before", the form hands over its failed result; with "after", it hands over undefined and
// the wizard runs the test itself. Both must end in the same message.
test.each(['before', 'after'])(
  'a model that fails its test %s "Continue" is not called ready',
  async (when) => {
    const testProvider = vi.fn().mockResolvedValue({ success: false, message: 'Auth failed (HTTP 401)' });
    Object.assign(window, { api: { testProvider } });
    open(true);
    click(/^Bring Your Own Key/);
    click(/^OpenAI$/);
    type(document.querySelector('input[type=password]')!, 'sk-1');
    if (when === 'before') {
      click(/^Test Connection$/);
      await screen.findByText(/refuses this key/);
    }
    click(/^Continue$/);
    await screen.findByText(/test of your model has failed/);
    expect(screen.queryByText("You're All Set!")).toBeNull();
  },
);

// No model is configured in this run, so only the name passed in can tell the last step that one
// exists.
test('who runs it again and skips the model is not told that none is set up', () => {
  open(true, 'Old Faithful');
  click(/^Bring Your Own Key/);
  click(/^GLM$/);
  click(/^Skip for now/);
  screen.getByText(/stay as they are\. Your default model is still Old Faithful\./);
  expect(screen.queryByText(/No model is set up/)).toBeNull();
  screen.getByText("You're All Set!");
});

// The folder arrives asynchronously, so the next step has to be awaited. A provider is chosen
// before skipping because the skip button belongs to the form, which appears only then.
test('without a vault the person picks one first, and may go on without a model', async () => {
  Object.assign(window, { api: { selectFolder: async () => '/notes' } });
  const { onVaultSelect, onComplete } = open(false);
  click(/^Select Vault Folder/);
  fireEvent.click(await screen.findByRole('button', { name: /^Bring Your Own Key/ }));
  expect(onVaultSelect).toHaveBeenCalledWith('/notes');
  click(/^GLM$/);
  click(/^Skip for now/);
  expect(screen.queryByText(/is configured/)).toBeNull();
  click(/^Continue Configuring/);
  expect(onComplete).toHaveBeenCalledWith({
    action: 'configure',
    provider: null,
    models: [],
    defaultModelId: '',
  });
});
