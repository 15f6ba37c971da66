import { useState } from 'react';
import { toast } from 'sonner';

import type { ModelConfig, ProviderConfig } from '../../../shared/types/settings';
import { reportUnsaved } from '../lib/report-unsaved';
import {
  addModels,
  deleteModel,
  deleteProvider,
  duplicateModel,
  editModel,
  type ModelEdits,
  saveProvider,
  type SelectedModelInfo,
} from '../services/model-list-changes';
import { changeModelLists, type ModelLists } from '../services/model-lists';

interface ModelProviderText {
  modelUpdated: string;
  modelKeepOne: string;
  modelDeleted: string;
  modelSetDefault: string;
  modelDuplicated: string;
}

/**
 * Everything that the settings can do to providers and models, and the dialogs for it. The chat's model needs no care
 * here: it follows the lists.
 */
export function useModelProviderSettings(text: ModelProviderText) {
  const editDialog = useDialog();
  const providerDialog = useDialog();
  const modelFetchDialog = useDialog();
  const [editingModel, setEditingModel] = useState<ModelConfig | null>(null);
  const [editingProvider, setEditingProvider] = useState<ProviderConfig | null>(null);

  const openProviderDialog = (provider: ProviderConfig | null) => {
    setEditingProvider(provider);
    providerDialog.setOpen(true);
  };

  return {
    editDialogOpen: editDialog.isOpen,
    editingModel,
    providerDialogOpen: providerDialog.isOpen,
    editingProvider,
    modelFetchDialogOpen: modelFetchDialog.isOpen,
    setEditDialogOpen: editDialog.setOpen,
    setProviderDialogOpen: providerDialog.setOpen,
    setEditingProvider,
    setModelFetchDialogOpen: modelFetchDialog.setOpen,

    handleEditModel: (model: ModelConfig) => {
      setEditingModel(model);
      editDialog.setOpen(true);
    },
    handleAddProvider: () => openProviderDialog(null),
    handleEditProvider: openProviderDialog,

    handleSaveModel: async (edits: ModelEdits) => {
      if (!editingModel) return;
      await save(editModel(editingModel.id, edits), () => {
        editDialog.finish();
        toast.success(text.modelUpdated);
      });
    },
    handleDeleteModel: (id: string) => {
      void save(deleteModel(id), ({ models }) => {
        if (models.some((model) => model.id === id)) toast.error(text.modelKeepOne);
        else toast.success(text.modelDeleted);
      });
    },
    handleSetDefault: (id: string) => {
      void save(
        () => ({ defaultModelId: id }),
        () => toast.success(text.modelSetDefault),
      );
    },
    handleDuplicateModel: (model: ModelConfig) => {
      void save(duplicateModel(model), () => toast.success(text.modelDuplicated));
    },
    handleRoleChange: (id: string, role: ModelConfig['role']) => {
      void save(editModel(id, { role }));
    },
    handleSaveProvider: (provider: ProviderConfig, models: SelectedModelInfo[]) =>
      save(saveProvider(provider, models), () => {
        providerDialog.finish();
        toast.success(editingProvider ? 'Provider updated' : 'Provider added');
      }),
    handleDeleteProvider: (id: string) => {
      void save(deleteProvider(id), () => toast.success('Provider deleted'));
    },
    handleAddModelsFromProvider: (providerId: string, models: SelectedModelInfo[]) =>
      save(addModels(providerId, models), () => {
        modelFetchDialog.finish();
        toast.success(`${models.length} models added`);
      }),
  };
}

/** What follows a change happens only once it is stored. Otherwise the person is told, and can try again. */
async function save(
  change: (stored: ModelLists) => Partial<ModelLists>,
  andThen?: (lists: ModelLists) => void,
): Promise<void> {
  await changeModelLists(change).then(andThen, reportUnsaved);
}

function useDialog() {
  const [opening, setOpening] = useState<object | null>(null);
  return {
    isOpen: opening !== null,
    setOpen: (open: boolean) => setOpening(open ? {} : null),
    /** For the end of a save: closes the dialog, unless it has been opened anew since the save began. */
    finish: () => setOpening((current) => (current === opening ? null : current)),
  };
}
