/*
 * Renders the panel against a played bridge and checks two sides: which calls reach the bridge,
 * and what the person then reads on screen. Each test starts from `config` with `words` as the
 * stored model, and replaces single bridge answers where it needs a slow, failing or different
 * one. The helpers wrap rendering and clicks in an async `act`, so that promises settle before the
 * next expectation.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import { later, playBridge } from '../../../../../../tests/support/window/played-bridge';
import { playedModel } from '../../../../../../tests/support/window/played-settings';
import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../../../../../shared/default-settings';
import type { MemorySystemConfig, ModelConfig } from '../../../../../shared/types/settings';
import { VectorMemoryPanel } from './VectorMemoryPanel';

/**
 * Hoisted, because vitest lifts `vi.mock` above the other statements and its factory needs this
 * object by then.
 */
const toasts = vi.hoisted(() => ({ error: vi.fn() }));
vi.mock('sonner', () => ({ toast: toasts }));

/**
 * One model with known dimensions and one without, which gives the two label forms `words (256d)`
 * and `twin`.
 */
const words: ModelConfig = { ...playedModel('words', 'p'), kind: 'embedding', embeddingDims: 256 };
const twin: ModelConfig = { ...playedModel('twin', 'p'), kind: 'embedding' };
/**
 * The single disabled memory that the rebuild report has to count.
 */
const disabled = {
  id: 'a',
  content: 'Likes tea',
  category: '',
  source: 'user',
  createdAt: 0,
  updatedAt: 0,
  enabled: false,
};
/** With a value that the panel does not show. */
const config: MemorySystemConfig = {
  ...DEFAULT_MEMORY_SYSTEM_CONFIG,
  embeddingModelId: 'words',
  memoryDirName: 'Mine',
};

let bridge: ReturnType<typeof playBridge>;
beforeEach(() => {
  vi.clearAllMocks();
  // Saving answers with what was sent, so by default the stored settings equal the shown ones.
  bridge = playBridge({ memoryGetConfig: async () => config, memorySetConfig: async (sent) => sent });
});

const open = (models: ModelConfig[]) => act(async () => void render(<VectorMemoryPanel models={models} />));
const toggle = (name: string) => screen.getByRole<HTMLButtonElement>('switch', { name });
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
const choice = () => screen.getByRole<HTMLSelectElement>('combobox');

test('each change is stored after the one before it, with all other settings', async () => {
  // Held open by hand, so that the second change is made while the first save is still unanswered.
  const first = later<MemorySystemConfig>();
  await open([playedModel('chat', 'p'), words]);
  bridge.play({ memorySetConfig: () => first.promise });
  await act(async () => {
    fireEvent.click(toggle('Enable Vector Memory'));
    fireEvent.change(screen.getByRole('spinbutton'), { target: { value: '2.7' } });
  });
  const switchedOn = { ...config, enabled: true };
  // The second change is already made but must wait in the queue, so just one save has been sent.
  expect(bridge.callsOf('memorySetConfig')).toEqual([[switchedOn]]);

  bridge.play({ memorySetConfig: async (sent) => sent });
  await act(async () => first.resolve(switchedOn));
  // The typed 2.7 is rounded down to 2. The second save must also carry `enabled: true` from the
  // first, which shows that changes build on each other.
  const extract = { ...config.dream.extract, maxEntriesPerRun: 2 };
  expect(bridge.callsOf('memorySetConfig')[1]).toEqual([
    { ...switchedOn, dream: { ...config.dream, extract } },
  ]);
  fireEvent.blur(screen.getByRole('spinbutton'));
  // After leaving the field, the typed 2.7 gives way to the stored 2.
  expect(screen.getByRole('spinbutton')).toHaveProperty('value', '2');
});

test('switched on, the memory takes the first embedding model; without one it says that nothing is recalled', async () => {
  bridge.play({ memoryGetConfig: async () => ({ ...config, embeddingModelId: '' }) });
  await open([playedModel('chat', 'p'), words, twin]);
  await act(async () => void fireEvent.click(toggle('Enable Vector Memory')));
  // `config` names `words`, so this expects the model to be filled in along with the switch, in
  // one save. The chat model comes first in the list but is passed over.
  expect(bridge.callsOf('memorySetConfig')).toEqual([[{ ...config, enabled: true }]]);
  expect(choice().value).toBe('words');
  await act(async () => void fireEvent.change(choice(), { target: { value: '' } }));
  expect(screen.getByText('No memory is recalled until you choose a model.')).toBeTruthy();
});

test('without an embedding model the memory cannot be switched, and its consolidation only while it is on', async () => {
  // The settings still name `words`, but the list holds just a chat model.
  await open([playedModel('chat', 'p')]);
  expect(toggle('Enable Vector Memory').disabled).toBe(true);
  expect(screen.getByText(/^No embedding model configured/)).toBeTruthy();
  expect(toggle('REM (consolidate)').disabled).toBe(true);
  // The stored model is gone: nothing is chosen, and "— Select —" can be.
  expect(choice().selectedOptions[0]?.text).toBe('');
});

test('a test says what is wrong, and its result goes with the model', async () => {
  bridge.play({
    embeddingTest: async () => ({
      ok: false,
      dims: null,
      error: 'Error: embedding 请求失败 401 Unauthorized',
    }),
  });
  await open([words, twin]);
  expect([...choice().options].map(({ text }) => text)).toEqual(['— Select —', 'words (256d)', 'twin']);
  await press('Test Connection');
  expect(screen.getByText(/^✗ Failed: The embedding model refused: 401/)).toBeTruthy();
  expect(screen.getByText(/^The provider refuses this key/)).toBeTruthy();
  // The failed test belongs to `words`, so choosing `twin` must hide it.
  await act(async () => void fireEvent.change(choice(), { target: { value: 'twin' } }));
  expect(screen.queryByText(/^✗ Failed/)).toBeNull();

  bridge.play({ embeddingTest: async () => ({ ok: true, dims: 8 }) });
  await press('Test Connection');
  expect(screen.getByText('✓ Connected (8 dims)')).toBeTruthy();
  // The failed test before this one must not reload the models, so the one call comes from the
  // successful test.
  expect(bridge.callsOf('getModels')).toHaveLength(1); // the test may have stored the dimensions
});

test('a rebuild of the index says what it lacks', async () => {
  bridge.play({ memoryGetConfig: async () => ({ ...config, embeddingModelId: '' }) });
  await open([words]);
  // The memory is switched off here too, but the missing model is reported first.
  await press('Rebuild Index');
  expect(screen.getByText('Choose an embedding model first.')).toBeTruthy();
  await act(async () => void fireEvent.change(choice(), { target: { value: 'words' } }));
  await press('Rebuild Index');
  expect(screen.getByText('Enable Vector Memory first.')).toBeTruthy();
  // Both refusals come from the panel itself, before the bridge is asked.
  expect(bridge.callsOf('memoryReindex')).toEqual([]);
});

test('failures of the maintenance and of saving are told, not counted as done', async () => {
  bridge.play({
    memoryGetConfig: async () => ({ ...config, enabled: true }),
    // This failure comes as a field of a fulfilled answer, while the save below fails by
    // rejection; both must reach the message line.
    memoryMigrateFromJson: async () => ({ migrated: 0, error: 'The store is damaged' }),
    memoryReindex: async () => ({ total: 3, embedded: 2 }),
    memoryList: async () => [disabled],
    memorySetConfig: () => Promise.reject(new Error('The disk is full')),
  });
  await open([words]);
  await press('Migrate from JSON');
  expect(screen.getByText('The store is damaged')).toBeTruthy();
  await press('Rebuild Index');
  // 2 embedded and 1 disabled make up all 3, so nothing is said about a model that did not answer.
  expect(screen.getByText('Reindexed 2/3 (1 is disabled)')).toBeTruthy();
  // Now 0 embedded and 1 disabled leave 2 of 3 unexplained, which adds the sentence about the
  // embedding model.
  bridge.play({ memoryReindex: async () => ({ total: 3, embedded: 0 }) });
  await press('Rebuild Index');
  expect(
    screen.getByText(/^Reindexed 0\/3 \(1 is disabled\)\. The embedding model did not answer/),
  ).toBeTruthy();
  await act(async () => void fireEvent.click(toggle('Enable Vector Memory')));
  expect(screen.getByText('Save failed: The disk is full')).toBeTruthy();
  // The switch keeps the position the person gave it, although the save failed.
  expect(toggle('Enable Vector Memory').getAttribute('aria-checked')).toBe('false');
});
