/*
 * Finds the model by `modelId` in the list that its endpoint returns, then edits the stored entry
 * by `id`.
 */
import type { ModelConfig, ProviderConfig } from '../../../shared/types/settings';
import { editModel } from './model-list-changes';
import { changeModelLists } from './model-lists';

/** Stores whether a model reads images, where its endpoint tells it. */
export async function learnVision(
  { baseURL, apiKey }: ProviderConfig,
  { id, modelId }: ModelConfig,
): Promise<void> {
  const listed = await window.api.fetchProviderModels({ baseURL, apiKey });
  const supportsVision = listed.find((one) => one.id === modelId)?.supportsVision;
  // False is an answer too and gets stored; undefined leaves the settings alone.
  if (supportsVision !== undefined) await changeModelLists(editModel(id, { supportsVision }));
}
