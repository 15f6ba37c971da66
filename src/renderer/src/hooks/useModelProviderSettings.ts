import { useState } from 'react';

import type { ModelConfig, ProviderConfig } from '../../../shared/types/settings';

/** A model as the dialogs hand it over when it is to be added. */
export type SelectedModelInfo = Pick<
  ModelConfig,
  'modelId' | 'name' | 'contextWindow' | 'supportsVision' | 'kind'
>;

/** What the model dialog can change. A key that is there without a value empties the field. */
export type ModelEdits = Pick<ModelConfig, 'name' | 'role'> &
  Partial<Pick<ModelConfig, 'contextWindow' | 'supportsVision' | 'kind' | 'embeddingDims'>>;

interface ModelProviderText {
  modelUpdated: string;
  modelKeepOne: string;
  modelDeleted: string;
  modelSetDefault: string;
  modelDuplicated: string;
}

interface Options {
  selectedModelId: string;
  setSelectedModelId: (id: string) => void;
  text: ModelProviderText;
}

/** The dialogs that change providers and models. What they change is still to come. */
export function useModelProviderSettings(_options: Options) {
  const [editDialogOpen, setEditDialogOpen] = useState(false);
  const [editingModel, setEditingModel] = useState<ModelConfig | null>(null);
  const [providerDialogOpen, setProviderDialogOpen] = useState(false);
  const [editingProvider, setEditingProvider] = useState<ProviderConfig | null>(null);
  const [modelFetchDialogOpen, setModelFetchDialogOpen] = useState(false);
  return {
    editDialogOpen,
    editingModel,
    providerDialogOpen,
    editingProvider,
    modelFetchDialogOpen,
    setEditDialogOpen,
    setProviderDialogOpen,
    setEditingProvider,
    setModelFetchDialogOpen,

    handleEditModel: (model: ModelConfig) => {
      setEditingModel(model);
      setEditDialogOpen(true);
    },
    handleAddProvider: () => {
      setEditingProvider(null);
      setProviderDialogOpen(true);
    },
    handleEditProvider: (provider: ProviderConfig) => {
      setEditingProvider(provider);
      setProviderDialogOpen(true);
    },
    handleDeleteModel: (_id: string): void => {},
    handleSetDefault: (_id: string): void => {},
    handleDuplicateModel: (_model: ModelConfig): void => {},
    handleRoleChange: (_id: string, _role: ModelConfig['role']): void => {},
    handleDeleteProvider: (_id: string): void => {},
    handleSaveModel: async (_edits: ModelEdits): Promise<void> => {},
    handleSaveProvider: async (_provider: ProviderConfig, _models: SelectedModelInfo[]): Promise<void> => {},
    handleAddModelsFromProvider: async (_id: string, _models: SelectedModelInfo[]): Promise<void> => {},
  };
}
