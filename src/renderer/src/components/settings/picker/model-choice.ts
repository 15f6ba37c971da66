import type { FetchedModelInfo, ModelConfig } from '../../../../../shared/types/settings';
import type { SelectedModelInfo } from '../../../services/model-list-changes';

export type ModelKind = NonNullable<ModelConfig['kind']>;

/** A model whose name a person typed. */
interface ManualModel {
  id: string;
  name: string;
  kind: ModelKind;
}

/** What a provider offers, and which of it the person has ticked. */
export interface ModelChoice {
  remoteModels: FetchedModelInfo[];
  manualModels: ManualModel[];
  /** In the order of ticking, which becomes the order of the new models. */
  selectedModelIds: ReadonlySet<string>;
  modelSearch: string;
}

export const NO_CHOICE: ModelChoice = {
  remoteModels: [],
  manualModels: [],
  selectedModelIds: new Set(),
  modelSearch: '',
};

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

export const isAllSelected = (choice: ModelChoice): boolean =>
  choice.selectedModelIds.size === filteredModels(choice).length;

export function toggleModel(choice: ModelChoice, id: string): ModelChoice {
  const selectedModelIds = new Set(choice.selectedModelIds);
  if (!selectedModelIds.delete(id)) selectedModelIds.add(id);
  return { ...choice, selectedModelIds };
}

/** Ticks what the search shows, and nothing else; or nothing at all. */
export const toggleAll = (choice: ModelChoice): ModelChoice => ({
  ...choice,
  selectedModelIds: new Set(isAllSelected(choice) ? [] : filteredModels(choice).map(({ id }) => id)),
});

/** For a new list. What the person typed stays, but wants to be ticked again. */
export const replaceRemoteModels = (choice: ModelChoice, remoteModels: FetchedModelInfo[]): ModelChoice => ({
  ...choice,
  remoteModels,
  selectedModelIds: new Set(),
});

/** The new model is ticked at once. Answers the same choice when there is nothing to add. */
export function addManualModel(choice: ModelChoice, typed: string, kind: ModelKind): ModelChoice {
  const id = typed.trim();
  if (!id || allModels(choice).some((model) => model.id === id)) return choice;
  return {
    ...choice,
    manualModels: [...choice.manualModels, { id, name: id, kind }],
    selectedModelIds: new Set([...choice.selectedModelIds, id]),
  };
}

export const removeManualModel = (choice: ModelChoice, removed: string): ModelChoice => ({
  ...choice,
  manualModels: choice.manualModels.filter(({ id }) => id !== removed),
  selectedModelIds: new Set([...choice.selectedModelIds].filter((id) => id !== removed)),
});

/** The ticked models as they are to be added. */
export function toSelectedModels(choice: ModelChoice): SelectedModelInfo[] {
  const models = allModels(choice);
  return [...choice.selectedModelIds].map((modelId) => {
    const { name, contextLength, supportsVision, kind } = models.find(({ id }) => id === modelId) ?? {};
    return {
      modelId,
      name: name || modelId,
      ...(contextLength && { contextWindow: contextLength }),
      ...(supportsVision !== undefined && { supportsVision }),
      ...(kind && { kind }),
    };
  });
}
