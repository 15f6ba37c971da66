import { chatModelOf, secondaryModelOf } from '../../shared/model-choice';
import type { AppSettings, ModelConfig } from '../../shared/types/settings';
import { getDefaultModelId, getModels, getProviders } from '../settings/config-store';
import type { ModelSetting } from './model-access';
import { DEFAULT_CONTEXT_WINDOW } from './token-estimation';

// Store the id of a model and choose at each use: a change of the default model holds from the next call on.

/**
 * The model for a chat or a question: the wanted one, by the id of its record or the endpoint's name for it, else the
 * default model. Undefined when there is no chat model.
 */
export const chooseChatModel = (wanted?: string): ModelConfig | undefined =>
  chatModelOf(storedLists(), wanted);

/** The model that has given an answer, by the endpoint's name for it. Several providers may have one of that name. */
export const chooseModelAgain = (answered?: { modelId: string; providerId?: string }) =>
  getModels().find(
    ({ modelId, providerId }) => modelId === answered?.modelId && providerId === answered.providerId,
  ) ?? chooseChatModel(answered?.modelId);

/**
 * The model for summaries: a secondary one, else that of the conversation, whose text may be meant for no other service; else
 * the default model.
 */
export function chooseSummaryModel(chatModel?: ModelSetting): ModelSetting | undefined {
  const lists = storedLists();
  return secondaryModelOf(lists) ?? chatModel ?? chatModelOf(lists);
}

/** Context window of a model in tokens. Several providers may have one of that name: without a provider, the first counts. */
export function contextWindowOf(modelName: string, providerId?: string): number {
  const named = getModels().filter(({ modelId }) => modelId === modelName);
  const model = named.find((one) => one.providerId === providerId) ?? named[0];
  return model?.contextWindow || DEFAULT_CONTEXT_WINDOW;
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
