/*
 * Turns each action of the model settings into a change of the stored model lists, followed by a
 * notice. The handlers build a change with the helpers of `model-list-changes` and hand it to
 * `save`, which applies it and runs the follow-up only on success. Dialog state is kept here too,
 * and a dialog closes through `finish` after its save. Deletions remember the lists from before,
 * so that they can be undone.
 */
import { useState } from 'react';
import { toast } from 'sonner';

import { sayPreset } from '../../../shared/preset-words';
import type { ModelConfig, ProviderConfig } from '../../../shared/types/settings';
import { getLanguage } from '../lib/language';
import { offerUndo } from '../lib/offer-undo';
import { plural } from '../lib/plural';
import { reportUnsaved } from '../lib/report-unsaved';
import {
  addModels,
  deleteModel,
  deleteProvider,
  duplicateModel,
  editModel,
  type ModelEdits,
  restoreModel,
  restoreProvider,
  saveProvider,
  type SelectedModelInfo,
} from '../services/model-list-changes';
import { changeModelLists, type ModelLists } from '../services/model-lists';

/**
 * The notices that the caller does not supply. The language is read when a notice is shown, not
 * when the hook is set up.
 */
const TEXT = {
  en: {
    providerUpdated: 'Provider updated',
    providerAdded: 'Provider added',
    providerDeleted: 'Provider deleted',
    modelsAdded: (count: number) => `${plural(count, 'model')} added`,
  },
  zh: {
    providerUpdated: '已更新供应商',
    providerAdded: '已添加供应商',
    providerDeleted: '已删除供应商',
    // Chinese has no plural form, so the number is simply inserted.
    modelsAdded: (count: number) => `已添加 ${count} 个模型`,
  },
};

interface ModelProviderText {
  modelUpdated: string;
  modelKeepOne: string;
  modelDeleted: string;
  modelSetDefault: string;
  modelDuplicated: string;
}

/**
 * The operations of the settings on providers and models, and the state of their dialogs. The chat's selected model
 * follows these lists by itself.
 */
export function useModelProviderSettings(text: ModelProviderText) {
  const editDialog = useDialog();
  const providerDialog = useDialog();
  const modelFetchDialog = useDialog();
  const [editingModel, setEditingModel] = useState<ModelConfig | null>(null);
  const [editingProvider, setEditingProvider] = useState<ProviderConfig | null>(null);

  // Null opens the dialog for a new provider. The same value later decides between the "added" and
  // "updated" notices.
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

    // Without a model being edited nothing is saved, and the answer is false without a notice.
    handleSaveModel: async (edits: ModelEdits) => {
      if (!editingModel) return false;
      return save(editModel(editingModel.id, edits), () => {
        editDialog.finish();
        toast.success(text.modelUpdated);
      });
    },
    handleDeleteModel: (id: string) => {
      let before: ModelLists;
      // Captures the lists as they are when the change is applied, which may be newer than those
      // of the last render. `before` is therefore set by the time the follow-up runs.
      const remove = (stored: ModelLists) => deleteModel(id)((before = stored));
      void save(remove, ({ models }) => {
        // A refused deletion is not a failed save: it shows only in the model still being in the
        // resulting lists. There is nothing to undo then.
        if (models.some((model) => model.id === id)) return void toast.error(text.modelKeepOne);
        // The new lists no longer have the model, so its name comes from the earlier ones.
        const name = before.models.find((model) => model.id === id)?.name ?? '';
        offerUndo(text.modelDeleted, name, () => save(restoreModel(id, before)));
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
    // Has no follow-up, so a successful change of role is silent; a failure is still reported.
    handleRoleChange: (id: string, role: ModelConfig['role']) => {
      void save(editModel(id, { role }));
    },
    // `editingProvider` is that of the render in which the save began, so opening another provider
    // meanwhile does not change the wording.
    handleSaveProvider: (provider: ProviderConfig, models: SelectedModelInfo[]) =>
      save(saveProvider(provider, models), () => {
        providerDialog.finish();
        const { providerUpdated, providerAdded } = TEXT[getLanguage()];
        toast.success(editingProvider ? providerUpdated : providerAdded);
      }),
    handleDeleteProvider: (id: string) => {
      let before: ModelLists;
      // Undo needs the complete provider, so the lists are captured here in the same way as for a
      // model.
      const remove = (stored: ModelLists) => deleteProvider(id)((before = stored));
      // Nothing asks before, and a deleted API key cannot be read again at most services.
      void save(remove, () => {
        const name = before.providers.find((provider) => provider.id === id)?.name ?? '';
        offerUndo(TEXT[getLanguage()].providerDeleted, sayPreset(name, getLanguage()), () =>
          save(restoreProvider(id, before)),
        );
      });
    },
    handleAddModelsFromProvider: (providerId: string, models: SelectedModelInfo[]) =>
      save(addModels(providerId, models), () => {
        // Runs only after the models are stored; after a failure the dialog stays, and the person
        // can try again.
        modelFetchDialog.finish();
        toast.success(TEXT[getLanguage()].modelsAdded(models.length));
      }),
  };
}

/**
 * Saves a change, then calls `andThen`. After a failure it shows an error, and the dialog stays open for a retry.
 * Resolves with whether it was saved.
 */
async function save(
  change: (stored: ModelLists) => Partial<ModelLists>,
  andThen?: (lists: ModelLists) => void,
): Promise<boolean> {
  try {
    const lists = await changeModelLists(change);
    andThen?.(lists);
    return true;
  } catch (error) {
    // The error ends here as false instead of a rejection, which is why handlers can drop the
    // promise with `void`.
    reportUnsaved(error);
    return false;
  }
}

/**
 * Each opening is an object of its own, and `finish` compares it by identity with the one from its
 * own render. If a save starts in opening X, and the dialog is closed and reopened as Y, then
 * `finish` finds Y instead of X and leaves it open. A plain boolean could not tell the two apart.
 */
function useDialog() {
  const [opening, setOpening] = useState<object | null>(null);
  return {
    isOpen: opening !== null,
    // Passing true to a dialog that is already open also counts as a new opening, so an earlier
    // save no longer closes it.
    setOpen: (open: boolean) => setOpening(open ? {} : null),
    /** Closes the dialog after a save, unless it was reopened since the save began. */
    finish: () => setOpening((current) => (current === opening ? null : current)),
  };
}
