import { create } from 'zustand';

import type { ModelConfig, ProviderConfig } from '../../../shared/types/settings';

export interface ModelLists {
  providers: ProviderConfig[];
  models: ModelConfig[];
  defaultModelId: string;
}

/**
 * The providers and models as the window shows them. What is true lies in the settings, where the cloud account and the
 * memory write too: never save these lists, hand `changeModelLists` the change.
 */
export const useModelLists = create<ModelLists>(() => ({ providers: [], models: [], defaultModelId: '' }));

/** Reads the stored lists and shows them. */
export async function loadModelLists(): Promise<ModelLists> {
  const stored = await readModelLists();
  useModelLists.setState((shown) => ({
    providers: keepEqual(shown.providers, stored.providers),
    models: keepEqual(shown.models, stored.models),
    defaultModelId: stored.defaultModelId,
  }));
  return stored;
}

let lastChange: Promise<unknown> = Promise.resolve();

/**
 * Applies a change to what is stored at that moment, stores what it answers and shows the result. Changes wait for one
 * another, so none is lost; a field that the answer leaves out stays as it is. Never await this inside a change.
 *
 *   await changeModelLists(({ models }) => ({ models: models.filter(({ id }) => id !== deleted) }));
 */
export function changeModelLists(
  change: (stored: ModelLists) => Partial<ModelLists> | Promise<Partial<ModelLists>>,
): Promise<ModelLists> {
  const changed = lastChange.then(async () => {
    const stored = await readModelLists();
    const { providers, models, defaultModelId } = await change(stored);
    try {
      if (providers) await window.api.saveProviders(providers);
      if (models) await window.api.saveModels(models); // also moves the default when its model is gone
      if (defaultModelId !== undefined) await window.api.setDefaultModelId(defaultModelId);
    } catch (error) {
      await loadModelLists().catch(() => {}); // shows what was stored before it went wrong
      throw error;
    }
    return loadModelLists();
  });
  lastChange = changed.catch(() => {});
  return changed;
}

async function readModelLists(): Promise<ModelLists> {
  const [providers, models, defaultModelId] = await Promise.all([
    window.api.getProviders(),
    window.api.getModels(),
    window.api.getDefaultModelId(),
  ]);
  return { providers: providers ?? [], models: models ?? [], defaultModelId: defaultModelId ?? '' };
}

/**
 * A list that says the same stays the same object: a dialog that offers the providers starts over when it gets another
 * one. The cloud account's provider is made anew at every pull, with nothing changed but its time.
 */
function keepEqual<Item>(shown: Item[], stored: Item[]): Item[] {
  const text = (list: Item[]) =>
    JSON.stringify(list, (key, value: unknown) => (key === 'createdAt' ? undefined : value));
  return text(shown) === text(stored) ? shown : stored;
}
