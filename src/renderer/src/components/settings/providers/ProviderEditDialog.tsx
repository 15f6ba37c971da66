/*
 * Edits the name, address and key of a provider, tests the endpoint and collects the models to
 * add. Two states stand side by side: a form draft for the text fields, and a ModelChoice that is
 * handed to the endpoint test and to both model pickers. Saving joins them: the trimmed fields
 * become the provider, the selection becomes the new models, and both go to onSave. The outer
 * component mounts the inner one anew when its key changes, which resets all of this.
 */
import { useState } from 'react';

import type { ProviderConfig } from '../../../../../shared/types/settings';
import { useForm } from '../../../hooks/useDraft';
import { useLastWhile, useOpening } from '../../../hooks/useOpening';
import { useSaving } from '../../../hooks/useSaving';
import { useSteadyHeight } from '../../../hooks/useSteadyHeight';
import { useLanguage } from '../../../lib/language';
import type { SelectedModelInfo } from '../../../services/model-list-changes';
import { useModelLists } from '../../../services/model-lists';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { Spinner } from '../../ui/EmptyState';
import { Input } from '../../ui/Input';
import { FormRow } from '../../ui/Section';
import { TestNote } from '../../ui/TestNote';
import { ManualModels } from '../picker/ManualModels';
import {
  isAllSelected,
  selectableModels,
  startChoice,
  toggleAll,
  toSelectedModels,
  withTypedModel,
} from '../picker/model-choice';
import { ModelPicker } from '../picker/ModelPicker';
import { PresetChips } from './PresetChips';
import { PROVIDER_EDIT_TEXT } from './provider-dialog-texts';
import { useEndpointTest } from './useEndpointTest';

interface ProviderEditDialogProps {
  open: boolean;
  /** Null for a new provider. */
  provider: ProviderConfig | null;
  /** Resolves with whether the provider was saved; the person has been told of a failure. */
  onSave: (provider: ProviderConfig, models: SelectedModelInfo[]) => Promise<boolean>;
  /**
   * Called when the person cancels. Nothing here calls it after a successful save, so closing the
   * dialog then is up to the parent.
   */
  onClose: () => void;
}

/** Adds or edits a provider: tests its endpoint and lets the person choose among its models. */
export function ProviderEditDialog({ open, provider, ...rest }: ProviderEditDialogProps) {
  // The initial values of the inner component are read only when it is mounted. Without a new key,
  // the fields and ticks of one provider would still be there when the dialog opens for the next.
  const opening = useOpening(open, provider);
  return <OpenDialog key={opening.key} open={open} provider={opening.subject} {...rest} />;
}

function OpenDialog({ open, provider, onSave, onClose }: ProviderEditDialogProps) {
  const language = useLanguage();
  const text = PROVIDER_EDIT_TEXT[language];
  // Generated once, so that saving again after a failure does not add a second provider.
  const [id] = useState(() => provider?.id ?? crypto.randomUUID());
  // The starting values of the form, read once: a later change of the provider does not overwrite
  // what is being typed. A new provider starts with the placeholder address as real text, so that
  // it can be tested once a key is entered.
  const [stored] = useState({
    name: provider?.name ?? '',
    baseURL: provider?.baseURL ?? text.endpointPlaceholder,
    apiKey: provider?.apiKey ?? '',
  });
  const draft = useForm(stored);
  const { change: edit } = draft;
  // The inputs, the endpoint test and saving all read from this value, while changes go to the
  // draft through edit.
  const fields = useLastWhile(open, draft.value);
  // Read with getState and not subscribed to, so a change of the model lists while the dialog is
  // open does not disturb the ticks. A new provider passes undefined here instead of its generated
  // ID, and no model counts as added.
  const [choice, setChoice] = useState(() => startChoice(useModelLists.getState().models, provider?.id));
  // The test gets the setter itself, so the fetched models land in the same state that the pickers
  // show and change.
  const { testResult, isTesting, isFetching, fetchAttempted, handleTest } = useEndpointTest(setChoice);
  const { isSaving, save } = useSaving(open);
  const content = useSteadyHeight(isTesting);
  // Used by the Cancel button and by the dialog's own closing alike, so that unsaved input is
  // dropped on both ways out.
  const cancel = () => {
    draft.drop();
    onClose();
  };

  // Only for saving: the inputs keep their blanks, and the endpoint test gets the text as typed.
  // An entered ' sk ' is stored as 'sk'.
  const trimmed = {
    name: fields.name.trim(),
    baseURL: fields.baseURL.trim(),
    apiKey: fields.apiKey.trim(),
  };
  // Ticks count as well as rows, because a search may hide every row. With 0 rows and 2 ticks the
  // button stays, and toggleAll then selects the 0 rows, which clears the ticks.
  const canTick = selectableModels(choice).length > 0 || choice.selectedModelIds.size > 0;
  // One field that is empty or holds only blanks is enough to disable Save.
  const canSave = Object.values(trimmed).every(Boolean);
  const handleSave = async () => {
    // The order matters. The current time comes first, so the createdAt of an existing provider
    // replaces it; for a new one, spreading null adds nothing and the time stays. The ID, the
    // trimmed fields and enabled come last and win, so saving also enables a provider that was
    // disabled.
    const saved = { createdAt: Date.now(), ...provider, id, ...trimmed, enabled: true };
    // An ID left in the field for typed models is added only to what is handed over, not to the
    // state. If saving fails, the text is still in the field and goes along with the next attempt.
    await draft.save(() => onSave(saved, toSelectedModels(withTypedModel(choice))));
  };

  return (
    <Dialog
      open={open}
      onClose={cancel}
      title={provider ? text.edit : text.add}
      width={580}
      dismissable={false}
      footer={
        <>
          <Button
            variant="outline"
            className="mr-auto"
            busy={isTesting}
            disabled={!fields.baseURL || !fields.apiKey}
            onClick={() => void handleTest(fields)}
          >
            {isTesting ? text.testing : text.testConnection}
          </Button>
          <Button variant="outline" onClick={cancel}>
            {text.cancel}
          </Button>
          <Button disabled={isSaving || !canSave} onClick={() => void save(handleSave)}>
            {text.save}
          </Button>
        </>
      }
    >
      <div ref={content} className="flex flex-col gap-4">
        {!provider && (
          <PresetChips
            label={text.selectProvider}
            baseURL={fields.baseURL}
            onSelect={(preset) => edit({ baseURL: preset.baseURL, name: preset.name[language] })}
          />
        )}
        <FormRow label={text.name}>
          <Input
            stored={provider?.name}
            value={fields.name}
            placeholder={text.namePlaceholder}
            onChange={({ target }) => edit({ name: target.value })}
          />
        </FormRow>
        <FormRow label={text.apiEndpoint}>
          <Input
            stored={provider?.baseURL}
            value={fields.baseURL}
            placeholder={text.endpointPlaceholder}
            spellCheck={false}
            onChange={({ target }) => edit({ baseURL: target.value })}
          />
        </FormRow>
        <FormRow label={text.apiKey}>
          <Input
            type="password"
            autoComplete="off"
            stored={provider?.apiKey}
            value={fields.apiKey}
            placeholder={text.keyPlaceholder}
            onChange={({ target }) => edit({ apiKey: target.value })}
          />
        </FormRow>
        {testResult && (
          <TestNote
            success={testResult.success}
            message={
              testResult.success
                ? text.connected(testResult.latencyMs ?? 0)
                : testResult.message || text.unknownError
            }
          />
        )}
        <ModelPicker
          choice={choice}
          onChange={setChoice}
          count={text.selected(choice.selectedModelIds.size, selectableModels(choice).length)}
          action={
            canTick && (
              <button
                type="button"
                className="text-xs text-primary hover:underline"
                onClick={() => setChoice(toggleAll)}
              >
                {isAllSelected(choice) ? text.deselectAll : text.selectAll}
              </button>
            )
          }
        />
        {isFetching && (
          <p role="status" className="flex items-center gap-2 text-sm text-muted-foreground">
            <Spinner />
            {text.fetchingModels}
          </p>
        )}
        {fetchAttempted && <ManualModels choice={choice} onChange={setChoice} />}
      </div>
    </Dialog>
  );
}
