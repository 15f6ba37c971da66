import { readsImages } from '../../../../../shared/model-presets';
import type { FetchedModelInfo, ModelConfig } from '../../../../../shared/types/settings';
import type { SelectedModelInfo } from '../../../services/model-list-changes';

export type ModelKind = NonNullable<ModelConfig['kind']>;

/** A model that the person entered by hand. */
interface ManualModel {
  id: string;
  name: string;
  kind: ModelKind;
}

/** The state of the model picker: the models of a provider, and which of them are selected. */
export interface ModelChoice {
  remoteModels: FetchedModelInfo[];
  manualModels: ManualModel[];
  /** In the order of ticking, which becomes the order of the new models. */
  selectedModelIds: ReadonlySet<string>;
  /** The provider has these already: they are shown as ticked, and not added again. */
  addedModelIds: ReadonlySet<string>;
  modelSearch: string;
  /** What stands in the field for a model that the endpoint does not list, and its kind. */
  typedModelId: string;
  typedModelKind: ModelKind;
}

export const NO_CHOICE: ModelChoice = {
  remoteModels: [],
  manualModels: [],
  selectedModelIds: new Set(),
  addedModelIds: new Set(),
  modelSearch: '',
  typedModelId: '',
  typedModelKind: 'chat',
};

/** For the models of this provider; undefined for a new one. */
export const startChoice = (models: ModelConfig[], providerId: string | undefined): ModelChoice => ({
  ...NO_CHOICE,
  addedModelIds: new Set(models.flatMap((model) => (model.providerId === providerId ? model.modelId : []))),
});

type ListedModel = FetchedModelInfo & { kind?: ModelKind };

export const allModels = ({ remoteModels, manualModels }: ModelChoice): ListedModel[] => [
  ...remoteModels,
  ...manualModels,
];

/** The rows of the list. */
export function filteredModels(choice: ModelChoice): ListedModel[] {
  const wanted = choice.modelSearch.toLowerCase();
  return allModels(choice).filter(({ id, name = '' }) =>
    [id, name].some((text) => text.toLowerCase().includes(wanted)),
  );
}

/** The rows that can be ticked. */
export const selectableModels = (choice: ModelChoice): ListedModel[] =>
  filteredModels(choice).filter(({ id }) => !choice.addedModelIds.has(id));

export const isAllSelected = (choice: ModelChoice): boolean =>
  choice.selectedModelIds.size === selectableModels(choice).length;

export function toggleModel(choice: ModelChoice, id: string): ModelChoice {
  const selectedModelIds = new Set(choice.selectedModelIds);
  if (!selectedModelIds.delete(id)) selectedModelIds.add(id);
  return { ...choice, selectedModelIds };
}

/** Selects exactly the models that match the search, or clears the selection when all are selected. */
export const toggleAll = (choice: ModelChoice): ModelChoice => ({
  ...choice,
  selectedModelIds: new Set(isAllSelected(choice) ? [] : selectableModels(choice).map(({ id }) => id)),
});

/** For a newly fetched list: models entered by hand stay, and the selection is cleared. */
export const replaceRemoteModels = (choice: ModelChoice, remoteModels: FetchedModelInfo[]): ModelChoice => ({
  ...choice,
  remoteModels,
  selectedModelIds: new Set(),
});

/** The new model is selected at once. Returns the same object when the id is empty or already known. */
export function addManualModel(choice: ModelChoice, typed: string, kind: ModelKind): ModelChoice {
  const id = typed.trim();
  const isKnown = choice.addedModelIds.has(id) || allModels(choice).some((model) => model.id === id);
  if (!id || isKnown) return choice;
  return {
    ...choice,
    manualModels: [...choice.manualModels, { id, name: id, kind }],
    selectedModelIds: new Set([...choice.selectedModelIds, id]),
    typedModelId: '',
  };
}

/** Includes the ID that was typed and not added yet: who saves the dialog wants that model, too. */
export const withTypedModel = (choice: ModelChoice): ModelChoice =>
  addManualModel(choice, choice.typedModelId, choice.typedModelKind);

export const removeManualModel = (choice: ModelChoice, removed: string): ModelChoice => ({
  ...choice,
  manualModels: choice.manualModels.filter(({ id }) => id !== removed),
  selectedModelIds: new Set([...choice.selectedModelIds].filter((id) => id !== removed)),
});

/** The selected models in the form in which they are added. */
export function toSelectedModels(choice: ModelChoice): SelectedModelInfo[] {
  const models = allModels(choice);
  return [...choice.selectedModelIds].map((modelId) => {
    const model = models.find(({ id }) => id === modelId);
    const { name, contextLength, kind = kindByName(modelId) } = model ?? {};
    const supportsVision = model?.supportsVision ?? readsImages(modelId);
    return {
      modelId,
      name: name || modelId,
      ...(contextLength && { contextWindow: contextLength }),
      ...(supportsVision !== undefined && { supportsVision }),
      ...(kind && { kind }),
    };
  });
}

/** Endpoints do not tell embedding models from the others: as the first in the list one would answer the chat. */
const kindByName = (modelId: string): ModelKind | undefined =>
  /embed/i.test(modelId) ? 'embedding' : undefined;
