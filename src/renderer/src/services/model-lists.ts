import { create } from 'zustand';

import { createTaskQueue } from '../../../shared/task-queue';
import type { ModelConfig, ProviderConfig } from '../../../shared/types/settings';

export interface ModelLists {
  providers: ProviderConfig[];
  models: ModelConfig[];
  defaultModelId: string;
}

/**
 * The store of providers and models for the window. The source of truth is the settings, where the cloud account and
 * the memory write too: never save these lists, pass a change to `changeModelLists`.
 */
export const useModelLists = create<ModelLists>(() => ({ providers: [], models: [], defaultModelId: '' }));

/** Reads the stored lists and shows them. */
export async function loadModelLists(): Promise<ModelLists> {
  const stored = await readModelLists();
  useModelLists.setState((shown) => ({
    providers: keepIdentity(shown.providers, stored.providers),
    models: keepIdentity(shown.models, stored.models),
    defaultModelId: stored.defaultModelId,
  }));
  return stored;
}

const enqueue = createTaskQueue();

/**
 * Queues a change (read, modify, write): it receives the lists as they are stored at that moment, and its result is
 * saved and shown. A field that it leaves out stays unchanged. Never await this inside a change: that would be a
 * deadlock.
 *
 *   await changeModelLists(({ models }) => ({ models: models.filter(({ id }) => id !== deleted) }));
 */
export function changeModelLists(
  change: (stored: ModelLists) => Partial<ModelLists> | Promise<Partial<ModelLists>>,
): Promise<ModelLists> {
  return enqueue(async () => {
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
 * Keeps the identity of a list while its content is equal, because the dialog that offers the providers resets when it
 * gets a new list. `createdAt` is ignored: every pull of the cloud account sets it anew.
 */
function keepIdentity<Item>(shown: Item[], stored: Item[]): Item[] {
  const text = (list: Item[]) =>
    JSON.stringify(list, (key, value: unknown) => (key === 'createdAt' ? undefined : value));
  return text(shown) === text(stored) ? shown : stored;
}
