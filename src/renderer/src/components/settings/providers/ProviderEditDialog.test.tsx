/*
 * Renders the provider dialog against a stubbed window API and follows it through testing an
 * endpoint, ticking models and saving. The mocks answer at once with success unless a test
 * replaces them, and what was saved is read from the calls of onSave. Where timing matters, a test
 * keeps the resolve functions of the promises in an array and answers when it wants to.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { playedModel, playedProvider } from '../../../../../../tests/support/window/played-settings';
import type { FetchedModelInfo, ProviderTestResult } from '../../../../../shared/types/settings';
import { useModelLists } from '../../../services/model-lists';
import { ProviderEditDialog } from './ProviderEditDialog';

const testProvider = vi.fn(async (): Promise<ProviderTestResult> => ({
  success: true,
  message: 'Connected',
}));
const fetchProviderModels = vi.fn(async (): Promise<FetchedModelInfo[]> => [{ id: 'a' }, { id: 'b' }]);
const onSave = vi.fn(async () => true);

beforeEach(() => {
  vi.stubGlobal('api', { testProvider, fetchProviderModels });
  // Forgets the recorded calls, so that counts such as "exactly once" hold for one test alone.
  vi.clearAllMocks();
});

const dialog = (open: boolean, provider = playedProvider('p')) => (
  <ProviderEditDialog open={open} provider={provider} onSave={onSave} onClose={() => {}} />
);
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
/**
 * The async act also lets the promises run on that the click sets off, so the answer of a mock is
 * on the screen by the next line.
 */
const press = (name: string) => act(async () => void fireEvent.click(button(name)));
/**
 * The group around the field for typed models has the same label as the field, so the selector
 * narrows the search to the input.
 */
const fill = (name: string, value: string) =>
  fireEvent.change(screen.getByLabelText(name, { selector: 'input' }), { target: { value } });

test('an answer that comes after the dialog was opened for another provider is dropped', async () => {
  const answers: ((models: FetchedModelInfo[]) => void)[] = [];
  // Only this one fetch hangs. It is answered after the dialog has been closed and opened again
  // for another provider.
  fetchProviderModels.mockImplementationOnce(() => new Promise((resolve) => answers.push(resolve)));
  const { rerender } = render(dialog(true));
  await press('Test Connection');
  rerender(dialog(false));
  rerender(dialog(true, playedProvider('other')));
  await act(async () => answers[0]!([{ id: 'late' }]));
  expect(screen.queryByText('Connected')).toBeNull();
  expect(screen.queryByText('late')).toBeNull();
  expect(button('Test Connection').disabled).toBe(false);
});

test('a model that is set up is ticked for good', async () => {
  // Has to be set before rendering, because the dialog reads the models only once, when it starts.
  useModelLists.setState({ models: [playedModel('a', 'p')] });
  render(dialog(true));
  fill('Name', 'Renamed');
  await press('Test Connection');
  expect(testProvider).toHaveBeenCalledWith({ baseURL: 'https://p.test/v1', apiKey: 'sk' });
  // The label of this row also contains the word "Added", hence the pattern instead of the plain
  // ID.
  expect(screen.getByLabelText(/^a/)).toMatchObject({ checked: true, disabled: true });
  // Only b can still be ticked, so it is 1 of 1: the model a counts on neither side.
  await press('Select all');
  screen.getByText('1 / 1 selected');
  await press('Save');
  expect(onSave).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ name: 'Renamed', apiKey: 'sk' }), [
    { modelId: 'b', name: 'b' },
  ]);
});

test('a new provider is one provider, however often it is saved', async () => {
  const ends: ((isSaved: boolean) => void)[] = [];
  onSave.mockImplementation(() => new Promise((resolve) => ends.push(resolve)));
  render(<ProviderEditDialog open provider={null} onSave={onSave} onClose={() => {}} />);
  await press('Custom');
  fill('API Endpoint', '  ');
  fill('API Key', ' ');
  // The test button accepts blanks as input, while saving needs text that remains after trimming.
  expect([button('Test Connection').disabled, button('Save').disabled]).toEqual([false, true]);
  fill('API Endpoint', ' http://localhost/v1 ');
  fill('API Key', ' sk ');
  await press('Test Connection');
  expect(testProvider).toHaveBeenCalledWith({ baseURL: ' http://localhost/v1 ', apiKey: ' sk ' });
  await act(async () => void fireEvent.click(screen.getByLabelText('b')));
  fill('Add Model Manually', 'typed'); // without "Add"
  await press('Save');
  // Comes while the first save is still running and must not reach onSave. After the failure the
  // third press does, so three presses make two calls.
  await press('Save');
  await act(async () => ends[0]!(false)); // it could not be stored
  await press('Save');

  const provider = {
    id: expect.any(String),
    name: 'Custom',
    baseURL: 'http://localhost/v1',
    apiKey: 'sk',
    enabled: true,
    createdAt: expect.any(Number),
  };
  const chosen = [
    { modelId: 'b', name: 'b' },
    { modelId: 'typed', name: 'typed', kind: 'chat' },
  ];
  const calls = onSave.mock.calls as unknown[][];
  expect(calls).toEqual([
    [provider, chosen],
    [provider, chosen],
  ]);
  // The expected provider accepts any string as its ID, so that both attempts used the same one is
  // checked separately.
  expect(calls[0]![0]).toHaveProperty('id', (calls[1]![0] as { id: string }).id);
});
