/*
 * Checks the goal settings panel against a played bridge and model lists placed straight into the
 * store. Each test renders the panel, works its controls by their accessible names and compares
 * what goalSetSettings received. The first covers a model id that two providers share, the second
 * covers changes that follow each other closely and the budget that can be unlimited.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';

import { playBridge } from '../../../../../../tests/support/window/played-bridge';
import { playedModel, playedProvider } from '../../../../../../tests/support/window/played-settings';
import { DEFAULT_GOAL_SETTINGS } from '../../../../../shared/default-settings';
import { useModelLists } from '../../../services/model-lists';
import { GoalSettingsPanel } from './GoalSettingsPanel';

test('the same model of two providers can be told apart, and each can be chosen as the judge', async () => {
  const stored = { ...DEFAULT_GOAL_SETTINGS, judgeModelId: 'small' }; // chosen before its provider was stored
  const bridge = playBridge({ goalGetSettings: async () => stored, goalSetSettings: async (all) => all });
  // Both models share the modelId 'small' and differ in id and provider, so the modelId alone
  // cannot tell which one is meant.
  const models = ['home', 'cloud'].map((at) => ({ ...playedModel(at, at), modelId: 'small', name: 'Small' }));
  useModelLists.setState({ models, providers: ['home', 'cloud'].map(playedProvider) });
  await act(async () => void render(<GoalSettingsPanel />));
  const judge = screen.getByRole<HTMLSelectElement>('combobox', { name: 'Judge Model' });
  const chosen = () => judge.selectedOptions[0]?.text;
  // Two models match and no provider is stored, so neither is picked and the bare model id is
  // shown.
  expect(chosen()).toBe('small');
  // The value of an option is the id of the model, here 'cloud', while the modelId 'small' is what
  // gets stored.
  await act(async () => fireEvent.change(judge, { target: { value: 'cloud' } }));
  expect(chosen()).toBe('Small (small) · cloud');
  expect(bridge.callsOf('goalSetSettings')).toMatchObject([
    [{ judgeModelId: 'small', judgeProviderId: 'cloud' }],
  ]);
});

test('every change is saved with those before it, and the judge is one of the chat models', async () => {
  const stored = { ...DEFAULT_GOAL_SETTINGS, judgeModelId: 'small' };
  const bridge = playBridge({ goalGetSettings: async () => stored, goalSetSettings: async (all) => all });
  const small = { ...playedModel('1', 'p'), modelId: 'small', name: 'Small' };
  // The embedding model is there to be left out of the options.
  useModelLists.setState({ models: [small, { ...playedModel('2', 'p'), kind: 'embedding' }] });
  await act(async () => void render(<GoalSettingsPanel />));

  const judge = screen.getByRole<HTMLSelectElement>('combobox', { name: 'Judge Model' });
  // A single match is enough without a stored provider, so the option with id '1' is selected.
  expect(judge.value).toBe('1');
  expect([...judge.options].map(({ text }) => text)).toEqual([
    'The model of the conversation',
    'Small (small)',
  ]);
  const turns = screen.getByRole<HTMLInputElement>('spinbutton', { name: 'Default Turn Budget' });
  // Three changes with no wait for a save in between; the last call must still carry all of them.
  await act(async () => {
    fireEvent.click(screen.getByRole('switch', { name: 'Enable Goal Mode' }));
    // An emptied field counts as 0, which is also the stored form of unlimited.
    fireEvent.change(turns, { target: { value: '' } });
    fireEvent.change(judge, { target: { value: '' } });
  });
  expect(bridge.callsOf('goalSetSettings').at(-1)).toEqual([
    { ...DEFAULT_GOAL_SETTINGS, enabled: false, defaultTurnBudget: 0 },
  ]);
  expect([turns.value, turns.disabled]).toEqual(['', false]); // another number may follow
  // Only leaving the field makes the 0 take effect on the input, which is then disabled.
  fireEvent.blur(turns);
  expect(turns.disabled).toBe(true);
  await act(async () =>
    fireEvent.click(screen.getByRole('switch', { name: 'Default Turn Budget: Unlimited' })),
  );
  // Switching unlimited off brings back the default budget, not the number from before.
  expect(turns.value).toBe('50');
});
