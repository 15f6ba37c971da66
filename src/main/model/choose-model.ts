import { chatModelOf, secondaryModelOf } from '../../shared/model-choice';
import type { AppSettings, ModelConfig } from '../../shared/types/settings';
import { getDefaultModelId, getModels, getProviders } from '../settings/config-store';

// Store the id of a model and choose at each use: a change of the default model holds from the next call on.

/**
 * The model for a chat or a question: the wanted one, by the id of its record or the endpoint's name for it, else the
 * default model. Undefined when there is no chat model.
 */
export const chooseChatModel = (wanted?: string): ModelConfig | undefined =>
  chatModelOf(storedLists(), wanted);

/** The model for summaries: a secondary one, else the default model. */
export function chooseSummaryModel(): ModelConfig | undefined {
  const lists = storedLists();
  return secondaryModelOf(lists) ?? chatModelOf(lists);
}

/** The model that names conversations, if there is one. */
export const chooseTitleModel = (): ModelConfig | undefined => secondaryModelOf(storedLists());

/**
 * Finds the provider of a model when only the endpoint's name for the model is known: the given provider, unless only
 * another one has that model.
 */
export function chooseProviderOf(modelName: string, providerId: string): string {
  const isThere = getModels().some((model) => model.providerId === providerId && model.modelId === modelName);
  const other = chooseChatModel(modelName);
  return !isThere && other?.modelId === modelName ? other.providerId : providerId;
}

/** Has no fallback for a missing model, because embeddings of different models cannot be compared. */
export const findEmbeddingModel = (id: string): ModelConfig | undefined =>
  getModels().find((model) => model.id === id && model.kind === 'embedding');

const storedLists = (): Pick<AppSettings, 'providers' | 'models' | 'defaultModelId'> => ({
  providers: getProviders(),
  models: getModels(),
  defaultModelId: getDefaultModelId(),
});
