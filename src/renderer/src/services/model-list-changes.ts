import type { ModelConfig, ProviderConfig } from '../../../shared/types/settings';
import { getLanguage } from '../lib/language';
import type { ModelLists } from './model-lists';

/** A model as the dialogs hand it over when it is to be added. */
export type SelectedModelInfo = Pick<
  ModelConfig,
  'modelId' | 'name' | 'contextWindow' | 'supportsVision' | 'kind'
>;

/** What the model dialog can change. A key whose value is undefined clears the field. */
export type ModelEdits = Pick<ModelConfig, 'name' | 'role'> &
  Partial<Pick<ModelConfig, 'contextWindow' | 'supportsVision' | 'kind' | 'embeddingDims'>>;

/**
 * Each of these makes a change for `changeModelLists`. None names a default model: the settings give that place to the
 * first model whenever the default one is not in the list.
 */
type Change = (stored: ModelLists) => Partial<ModelLists>;

/** Adds models to those that the provider has already, even under the same name. */
export const addModels =
  (providerId: string, chosen: SelectedModelInfo[]): Change =>
  ({ models }) => {
    const added = chosen.map(
      ({ modelId, name, contextWindow, supportsVision, kind }, place): ModelConfig => ({
        id: crypto.randomUUID(),
        providerId,
        modelId,
        name,
        role: 'primary',
        isDefault: models.length === 0 && place === 0,
        ...(contextWindow && { contextWindow }),
        ...(supportsVision !== undefined && { supportsVision }),
        ...(kind && { kind }),
      }),
    );
    return { models: [...models, ...added] };
  };

export const editModel = (id: string, edits: Partial<ModelEdits>): Change =>
  changeModel(id, (model) => {
    const edited = { ...model, ...edits };
    if (edited.contextWindow === undefined) delete edited.contextWindow;
    if (edited.embeddingDims === undefined) delete edited.embeddingDims;
    return edited;
  });

/** The copy begins as a plain chat model: what was found out about the other one may not hold for it. */
export const duplicateModel =
  ({ providerId, modelId, name, role }: ModelConfig): Change =>
  ({ models }) => {
    const copy: ModelConfig = {
      id: crypto.randomUUID(),
      providerId,
      name: getLanguage() === 'zh' ? `${name}（副本）` : `${name} (Copy)`,
      modelId,
      role: role ?? 'primary',
      isDefault: false,
    };
    return { models: [...models, copy] };
  };

/** The last model stays: without one nobody can chat. */
export const deleteModel =
  (id: string): Change =>
  ({ models }) =>
    models.length > 1 ? { models: models.filter((model) => model.id !== id) } : {};

/** Takes the deletion of a model back. Tasks and the memory know it by its id, which a new one would not have. */
export const restoreModel =
  (id: string, before: ModelLists): Change =>
  ({ models }) => ({
    models: putBack(models, before.models, (model) => model.id === id),
    ...(before.defaultModelId === id && { defaultModelId: id }),
  });

/** A provider that is known keeps its place in the list. */
export const saveProvider =
  (provider: ProviderConfig, chosen: SelectedModelInfo[]): Change =>
  (stored) => {
    const isKnown = stored.providers.some(({ id }) => id === provider.id);
    return {
      providers: isKnown
        ? stored.providers.map((one) => (one.id === provider.id ? provider : one))
        : [...stored.providers, provider],
      ...(chosen.length > 0 && addModels(provider.id, chosen)(stored)),
    };
  };

/** Its models go with it, even the last one. */
export const deleteProvider =
  (id: string): Change =>
  ({ providers, models }) => ({
    providers: providers.filter((provider) => provider.id !== id),
    models: models.filter(({ providerId }) => providerId !== id),
  });

/** Takes the deletion of a provider back: it and its models return to their places in the lists of `before`. */
export const restoreProvider =
  (id: string, before: ModelLists): Change =>
  ({ providers, models }) => {
    const isItsModel = ({ providerId }: ModelConfig) => providerId === id;
    const hadDefault = before.models.some((model) => isItsModel(model) && model.id === before.defaultModelId);
    return {
      providers: putBack(providers, before.providers, (provider) => provider.id === id),
      models: putBack(models, before.models, isItsModel),
      ...(hadDefault && { defaultModelId: before.defaultModelId }),
    };
  };

function putBack<Item extends { id: string }>(
  list: Item[],
  before: Item[],
  isDeleted: (item: Item) => boolean,
): Item[] {
  const result = [...list];
  for (const [place, item] of before.entries()) {
    if (isDeleted(item) && !list.some(({ id }) => id === item.id)) result.splice(place, 0, item);
  }
  return result;
}

const changeModel =
  (id: string, change: (model: ModelConfig) => ModelConfig): Change =>
  ({ models }) => ({ models: models.map((model) => (model.id === id ? change(model) : model)) });
