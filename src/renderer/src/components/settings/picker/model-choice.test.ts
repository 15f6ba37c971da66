/*
 * Checks the pure functions behind the model picker: ticking, "Select all", typed models and the
 * conversion to the models that are added. The tests build a choice from NO_CHOICE or startChoice,
 * pass it through these functions and compare the result, without rendering anything.
 */
import { expect, test } from 'vitest';

import { playedModel } from '../../../../../../tests/support/window/played-settings';
import {
  addManualModel,
  isAllSelected,
  type ModelChoice,
  NO_CHOICE,
  removeManualModel,
  replaceRemoteModels,
  startChoice,
  toggleAll,
  toggleModel,
  toSelectedModels,
  withTypedModel,
} from './model-choice';

/**
 * Three models with different gaps: a has all details, b an empty name, c no name and a context
 * length of 0. So b and c must end up with their ID as the name, and c without a contextWindow.
 */
const offered: ModelChoice = {
  ...NO_CHOICE,
  remoteModels: [
    { id: 'a', name: 'Alpha', contextLength: 8000, supportsVision: false },
    { id: 'b', name: '' },
    { id: 'c', contextLength: 0 },
  ],
};
/**
 * Toggles one ID after another, so an ID that is given twice ends up as it was, though perhaps at
 * another place in the order.
 */
const tick = (choice: ModelChoice, ...ids: string[]) => ids.reduce(toggleModel, choice);
const ticked = (choice: ModelChoice) => [...choice.selectedModelIds].join(' ');
const search = (choice: ModelChoice, modelSearch: string) => ({ ...choice, modelSearch });

test('models are handed over in the order of ticking, with what the endpoint says of them', () => {
  // The ticks go a, a b, a b c, b c, b c a, c a. The typed ' e ' is trimmed and ticked at once,
  // which gives "c a e"; ticking b once more puts it last.
  const choice = addManualModel(tick(offered, 'a', 'b', 'c', 'a', 'a', 'b'), ' e ', 'embedding');
  expect(ticked(choice)).toBe('c a e');
  expect(toSelectedModels(toggleModel(choice, 'b'))).toStrictEqual([
    { modelId: 'c', name: 'c' },
    { modelId: 'a', name: 'Alpha', contextWindow: 8000, supportsVision: false },
    { modelId: 'e', name: 'e', kind: 'embedding' },
    { modelId: 'b', name: 'b' },
  ]);
});

test('a popular model is known to read images where its endpoint does not tell', () => {
  // A false from the endpoint must survive: only a missing value is looked up by the model's name.
  const models = [{ id: 'gpt-4o' }, { id: 'o3', supportsVision: false }];
  const selected = toSelectedModels(tick(replaceRemoteModels(NO_CHOICE, models), 'gpt-4o', 'o3'));
  expect(selected.map(({ supportsVision }) => supportsVision)).toEqual([true, false]);
});

test('an embedding model is known by its name, unless the person says otherwise', () => {
  // The capital E shows that case does not matter. The typed 'embedded-chat' matches the same
  // pattern, but its chosen kind wins.
  const choice = tick(replaceRemoteModels(NO_CHOICE, [{ id: 'text-Embedding-3' }]), 'text-Embedding-3');
  const kinds = toSelectedModels(addManualModel(choice, 'embedded-chat', 'chat')).map(({ kind }) => kind);
  expect(kinds).toEqual(['embedding', 'chat']);
});

// In the third row 'ALPHA' finds only a while a and c are ticked: 2 ticks against 1 row is not
// "all", so the selection becomes a alone. In the last row the counts are 1 and 1, so the toggle
// clears the selection.
test.each([
  ['nothing ticked', offered, 'a b c'],
  ['everything ticked', tick(offered, 'c', 'b', 'a'), ''],
  ['a tick that the search hides', search(tick(offered, 'a', 'c'), 'ALPHA'), 'a'],
  ['as many hidden ticks as rows', search(tick(offered, 'c'), 'alp'), ''],
])('"Select all" with %s', (_, choice, after) => {
  expect(isAllSelected(choice)).toBe(after === '');
  expect(ticked(toggleAll(choice))).toBe(after);
});

test('models that the provider has already are not added again', () => {
  const models = [playedModel('a', 'own'), playedModel('e', 'own'), playedModel('b', 'other')];
  // Only a and e belong to 'own'. The b of the other provider does not count as added, so it can
  // still be ticked here.
  const choice = { ...startChoice(models, 'own'), remoteModels: offered.remoteModels };
  expect(ticked(toggleAll(choice))).toBe('b c');
  expect(isAllSelected(toggleAll(choice))).toBe(true);
  expect(withTypedModel({ ...choice, typedModelId: 'e' }).manualModels).toEqual([]);
  expect(startChoice(models, undefined).addedModelIds.size).toBe(0);
});

test('typed models are known once, and outlive a new list without their tick', () => {
  const typed = addManualModel(offered, 'e', 'chat');
  // toBe compares identity: a refused ID must return the very same object, not an equal copy.
  for (const known of ['', '  ', 'a', ' e ']) expect(addManualModel(typed, known, 'chat')).toBe(typed);
  const again = replaceRemoteModels(typed, [{ id: 'z' }]);
  expect([again.manualModels, ticked(again)]).toEqual([typed.manualModels, '']);
  expect(removeManualModel(tick(again, 'z', 'e'), 'e')).toEqual(tick({ ...again, manualModels: [] }, 'z'));
});
