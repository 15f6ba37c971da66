import type { AppSettings, ModelConfig } from './types/settings';

type ModelLists = Pick<AppSettings, 'providers' | 'models' | 'defaultModelId'>;

/**
 * The model for a chat: the wanted one, by the id of its record or the endpoint's name for it, else the default model.
 * Undefined only when there is no chat model at all.
 */
export function chatModelOf(lists: ModelLists, wanted = ''): ModelConfig | undefined {
  const models = rankChatModels(lists);
  return (
    models.find(({ id }) => id === wanted) ?? models.find(({ modelId }) => modelId === wanted) ?? models[0]
  );
}

/** The model for small tasks like titles and summaries, if the person has set one aside for them. */
export const secondaryModelOf = (lists: ModelLists): ModelConfig | undefined =>
  rankChatModels(lists).find(({ role }) => role === 'secondary');

/**
 * The default model comes first. The flag `isDefault` counts after it: it stays on the first model that was ever added.
 * A model whose provider has been deleted is left out, unless that goes for all of them.
 */
function rankChatModels({ providers, models, defaultModelId }: ModelLists): ModelConfig[] {
  const chatModels = models.filter(({ kind }) => kind !== 'embedding');
  const reachable = chatModels.filter(({ providerId }) => providers.some(({ id }) => id === providerId));
  const rank = ({ id, isDefault }: ModelConfig) => (id === defaultModelId ? 2 : isDefault ? 1 : 0);
  return (reachable.length > 0 ? reachable : chatModels).toSorted((a, b) => rank(b) - rank(a));
}
