/*
 * Plays the provider's answers by hand to check which of them the fetch dialog accepts and when it
 * asks at all. One test lets two requests finish in reverse order; the other starts with a single
 * provider, whose first request fails and is repeated.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { playedProvider } from '../../../../../../tests/support/window/played-settings';
import type { FetchedModelInfo, ProviderEndpoint } from '../../../../../shared/types/settings';
import { ModelFetchDialog } from './ModelFetchDialog';

test('the list is that of the chosen provider, whichever answers last', async () => {
  // Keeps the `resolve` of a request under its base URL, so the test decides when and in which
  // order the providers answer.
  const answers = new Map<string, (models: FetchedModelInfo[]) => void>();
  const fetchProviderModels = ({ baseURL }: ProviderEndpoint) =>
    new Promise<FetchedModelInfo[]>((resolve) => answers.set(baseURL, resolve));
  vi.stubGlobal('api', { fetchProviderModels });
  const providers = [
    playedProvider('slow'),
    playedProvider('quick'),
    { ...playedProvider('off'), enabled: false },
  ];
  const onAdd = vi.fn(async () => {});
  render(<ModelFetchDialog open providers={providers} onAdd={onAdd} onClose={() => {}} />);
  const choose = (value: string) => fireEvent.change(screen.getByRole('combobox'), { target: { value } });
  const answer = (id: string) =>
    act(async () => answers.get(playedProvider(id).baseURL)!([{ id: `${id}-model`, contextLength: 32_768 }]));

  expect(screen.getAllByRole('option').map(({ textContent }) => textContent)).toEqual([
    '-- Select Provider --',
    'slow',
    'quick',
  ]);
  choose('slow');
  choose('quick');
  await answer('quick');
  // This late answer belongs to a provider that is no longer chosen; it must neither replace nor
  // extend the list.
  await answer('slow');
  expect(screen.getAllByRole('checkbox')).toHaveLength(1);
  // The label joins the ID and the rounded size: 32,768 / 1000 gives 33K.
  fireEvent.click(screen.getByLabelText('quick-model33K'));
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Add Selected (1)' })));
  // `contextLength` is handed on as `contextWindow`, and the ID serves as the name, since the
  // answer carried none.
  expect(onAdd).toHaveBeenCalledWith('quick', [
    { modelId: 'quick-model', name: 'quick-model', contextWindow: 32_768 },
  ]);
});

test('the models of the only provider can be fetched, again after a failure', async () => {
  const fetchProviderModels = vi
    .fn()
    .mockRejectedValueOnce(new Error('No network'))
    .mockResolvedValue([{ id: 'a' }]);
  vi.stubGlobal('api', { fetchProviderModels });
  const host = { onAdd: async () => {}, onClose: () => {} };
  render(<ModelFetchDialog open providers={[playedProvider('only')]} {...host} />);
  const fetchModels = () => fireEvent.click(screen.getByRole('button', { name: 'Fetch models' }));
  // Being chosen from the start must not send a request by itself.
  expect(fetchProviderModels).not.toHaveBeenCalled();
  fetchModels();
  await screen.findByText('No network');
  fetchModels();
  await screen.findByLabelText('a');
  // Once a list has arrived, the button is gone.
  expect(screen.queryByRole('button', { name: 'Fetch models' })).toBeNull();
});
