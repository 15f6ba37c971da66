/*
 * Renders the settings with invented providers and models and compares the cards as flat text.
 * open checks that the first tab is shown and focused before it goes to the wanted one, and
 * cardsOf then reads a single named region. The last test hides the whole view and shows it again.
 */
import { fireEvent, render, screen, within } from '@testing-library/react';
import { Activity } from 'react';
import { expect, test } from 'vitest';

import { playBridge } from '../../../../tests/support/window/played-bridge';
import { playedModel, playedProvider } from '../../../../tests/support/window/played-settings';
import type { ProviderConfig } from '../../../shared/types/settings';
import type { SettingsPanelProps } from '../components/settings/settings-tabs';
import { SettingsView } from './SettingsView';

const deepSeek = 'https://api.deepseek.com/v1';
/**
 * The two addresses differ only in the slash at the end: the exact one is listed as domestic, the
 * other as custom.
 */
const own: ProviderConfig[] = [
  { ...playedProvider('own'), name: 'Slash', baseURL: `${deepSeek}/` },
  { ...playedProvider('cn'), name: 'DeepSeek', baseURL: deepSeek, enabled: false },
];
const cloud = { ...playedProvider('cloud'), name: 'Cloud', isCloud: true };
/**
 * b belongs to the cloud provider but is not marked itself, and is listed with the ordinary
 * models; only c, with its own isCloud, counts as managed.
 */
const models = [
  { ...playedModel('a', 'own'), contextWindow: 65_536 },
  { ...playedModel('b', 'cloud'), contextWindow: 128_000 },
  { ...playedModel('c', 'cloud'), isCloud: true },
];

function open(providers: ProviderConfig[], tab: string) {
  // A promise that never settles, so no answer can change the screen between the checks.
  playBridge({ getCompactThreshold: () => new Promise(() => {}) });
  const props = { providers, models, defaultModelId: 'a' } as SettingsPanelProps;
  render(<SettingsView {...props} />);
  expect(screen.getByRole('heading', { level: 2, name: 'General Settings' })).toBeTruthy();
  expect(document.activeElement?.textContent).toBe('General'); // nothing else had the focus
  fireEvent.click(screen.getByRole('button', { name: tab }));
}
/**
 * textContent joins the parts of a card without spaces, hence texts such as "DeepSeek0
 * modelsDisabled".
 */
const cardsOf = (group: string) =>
  within(screen.getByRole('region', { name: group }))
    .getAllByRole('listitem')
    .map(({ textContent }) => textContent);

test('providers stand by region, as far as their address is that of a preset', () => {
  open([...own, cloud], 'Providers');
  expect(cardsOf('🇨🇳 Domestic Providers')).toEqual([`DeepSeek0 modelsDisabled${deepSeek}`]);
  expect(cardsOf('🌐 International & Custom Providers')).toEqual([
    `Slash1 modelEnabled${deepSeek}/`,
    'Cloud2 modelsEnabledhttps://cloud.test/v1',
  ]);
});

test('managed models are counted apart, and need a provider of the person to add others', () => {
  open([cloud], 'Models');
  // 65,536 is shown in thousands with one decimal, 65.5K, and 128,000 as 128K.
  expect(cardsOf('Enabled Models')).toEqual([
    expect.stringMatching(/^aDefaulta65\.5K/),
    expect.stringMatching(/^bbCloud128K/),
  ]);
  expect(cardsOf('Marigrove Managed Models')).toEqual([expect.stringMatching(/^ccCloud128K context/)]);
  expect(screen.getByText('2 models')).toBeTruthy();
  expect(screen.getByText('1 managed model')).toBeTruthy();
  // The only provider here is the cloud one, so there is none to which models could be added.
  expect(screen.queryByRole('button', { name: 'Add Models' })).toBeNull();
});

test('the settings open on their first tab each time they are shown', async () => {
  playBridge();
  const view = (mode: 'visible' | 'hidden') => (
    <Activity mode={mode}>
      <SettingsView {...({ providers: [], models: [] } as unknown as SettingsPanelProps)} />
    </Activity>
  );
  const { rerender } = render(view('visible'));
  fireEvent.click(screen.getByRole('button', { name: 'Providers' }));
  // A hidden Activity keeps the state of its children, so the chosen tab would still be there if
  // the view did not go back to the first.
  rerender(view('hidden'));
  rerender(view('visible'));
  expect(await screen.findByRole('heading', { level: 2, name: 'General Settings' })).toBeTruthy();
});
