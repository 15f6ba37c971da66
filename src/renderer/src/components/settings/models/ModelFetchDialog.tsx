/*
 * Lets a person pick models that a provider offers and hands them to `onAdd`. Choosing a provider
 * restarts the choice and requests its list; the answer goes into the choice, which the picker and
 * the manual entry both read and change. `fetching` decides which of the spinner, the failure, the
 * fetch button and the manual entry is on screen. Requests may overlap, so a counter lets only the
 * answer to the latest one through.
 */
import { CircleAlert, RefreshCw } from 'lucide-react';
import { useRef, useState } from 'react';

import { describeFailure } from '../../../../../shared/describe-failure';
import { sayPreset } from '../../../../../shared/preset-words';
import type { ProviderConfig } from '../../../../../shared/types/settings';
import { useOpening } from '../../../hooks/useOpening';
import { useSaving } from '../../../hooks/useSaving';
import { useSteadyHeight } from '../../../hooks/useSteadyHeight';
import { useLanguage } from '../../../lib/language';
import type { SelectedModelInfo } from '../../../services/model-list-changes';
import { useModelLists } from '../../../services/model-lists';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { Spinner } from '../../ui/EmptyState';
import { Select } from '../../ui/Input';
import { FormRow } from '../../ui/Section';
import { ManualModels } from '../picker/ManualModels';
import { NO_CHOICE, startChoice, toSelectedModels, withTypedModel } from '../picker/model-choice';
import { ModelPicker } from '../picker/ModelPicker';
import { MODEL_FETCH_TEXT } from './model-dialog-texts';

interface ModelFetchDialogProps {
  open: boolean;
  /** A new array resets the dialog, so pass the same object while the providers are equal. */
  providers: ProviderConfig[];
  /** Resolves when the models are saved, or when the person has been told of the failure. */
  onAdd: (providerId: string, models: SelectedModelInfo[]) => Promise<unknown>;
  onClose: () => void;
}

/** Adds models to an existing provider. */
export function ModelFetchDialog({ open, providers, ...rest }: ModelFetchDialogProps) {
  const opening = useOpening(open, providers);
  return <OpenDialog key={opening.key} open={open} providers={opening.subject} {...rest} />;
}

/**
 * A failure is wrapped in an object, so `typeof fetching === 'object'` recognises it even when the
 * thrown value is a string or undefined.
 */
type Fetching = 'not yet' | 'under way' | 'done' | { error: unknown };

function OpenDialog({ open, providers, onAdd, onClose }: ModelFetchDialogProps) {
  const language = useLanguage();
  const text = MODEL_FETCH_TEXT[language];
  const enabled = providers.filter((provider) => provider.enabled);
  // A sole enabled provider is chosen at once, but nothing is requested for it here. An empty
  // string means that no provider is chosen.
  const [selectedProviderId, setSelectedProviderId] = useState(enabled.length === 1 ? enabled[0]!.id : '');
  const [choice, setChoice] = useState(NO_CHOICE);
  const [fetching, setFetching] = useState<Fetching>('not yet');
  // A ref, because a handler waiting for its answer has to see the count as later calls left it; a
  // state value would stay as it was when the handler was created.
  const choices = useRef(0);
  const { isSaving, save } = useSaving(open);
  const content = useSteadyHeight(fetching === 'under way');
  const add = () => onAdd(selectedProviderId, toSelectedModels(withTypedModel(choice)));

  // Serves the select as well as the fetch button, which passes the current ID again to repeat the
  // request. A repeat therefore resets the choice too.
  const handleProviderChange = async (providerId: string) => {
    // Raised before the early return below, so that going back to no provider also voids a request
    // under way. If one provider gets 1 and the next gets 2, the first answer finds 1 !== 2 and is
    // dropped.
    const own = ++choices.current;
    setSelectedProviderId(providerId);
    // Begins anew, so models ticked for the former provider can't be added under the new ID.
    // `getState` reads the store at this moment without subscribing to it.
    setChoice(startChoice(useModelLists.getState().models, providerId));
    setFetching('not yet');
    const provider = providers.find(({ id }) => id === providerId);
    if (!provider) return;
    setFetching('under way');
    const { baseURL, apiKey } = provider;
    // The `catch` turns a rejection into a value, which leaves two shapes to tell apart: an array
    // is the list, and the `{ error }` object is what `setFetching` takes as it is.
    const answer = await window.api
      .fetchProviderModels({ baseURL, apiKey })
      .catch((error: unknown) => ({ error }));
    if (own !== choices.current) return; // another provider has been chosen meanwhile
    // The updater works on the current choice, so changes made to it while the request ran are
    // kept.
    if (Array.isArray(answer)) setChoice((started) => ({ ...started, remoteModels: answer }));
    setFetching(Array.isArray(answer) ? 'done' : answer);
  };

  // An empty list still counts as done: it brings up the `noList` message and the manual entry, so
  // a model can be added by its ID.
  return (
    <Dialog
      open={open}
      onClose={onClose}
      title={text.title}
      width={520}
      dismissable={false}
      footer={
        <>
          <Button variant="outline" onClick={onClose}>
            {text.cancel}
          </Button>
          <Button
            disabled={isSaving || !selectedProviderId || choice.selectedModelIds.size === 0}
            onClick={() => void save(add)}
          >
            {text.add} ({choice.selectedModelIds.size})
          </Button>
        </>
      }
    >
      <div ref={content} className="flex flex-col gap-4">
        <FormRow label={text.selectProvider}>
          {enabled.length > 0 ? (
            <Select
              value={selectedProviderId}
              onChange={({ target }) => void handleProviderChange(target.value)}
            >
              <option value="">-- {text.selectProvider} --</option>
              {enabled.map(({ id, name }) => (
                <option key={id} value={id}>
                  {sayPreset(name, language)}
                </option>
              ))}
            </Select>
          ) : (
            <p className="text-sm text-muted-foreground">{text.noProviders}</p>
          )}
        </FormRow>
        {fetching === 'under way' && (
          <p role="status" className="flex items-center gap-2 text-sm text-muted-foreground">
            <Spinner />
            {text.fetching}
          </p>
        )}
        {typeof fetching === 'object' && (
          <p
            role="alert"
            className="flex gap-2 rounded-md bg-destructive/10 px-3 py-2 text-sm text-destructive"
          >
            <CircleAlert className="mt-0.5 size-4 shrink-0" />
            {describeFailure(fetching.error, language) || text.fetchFailed}
          </p>
        )}
        {selectedProviderId && (fetching === 'not yet' || typeof fetching === 'object') && (
          // The only provider is chosen from the start, so the select offers no change that would fetch its models.
          <Button
            variant="outline"
            size="sm"
            className="self-start"
            onClick={() => void handleProviderChange(selectedProviderId)}
          >
            <RefreshCw />
            {text.fetch}
          </Button>
        )}
        <ModelPicker
          choice={choice}
          onChange={setChoice}
          count={text.selected(choice.selectedModelIds.size)}
          showsDetails
        />
        {fetching === 'done' && choice.remoteModels.length === 0 && (
          <p role="status" className="text-sm text-muted-foreground">
            {text.noList}
          </p>
        )}
        {fetching === 'done' && <ManualModels choice={choice} onChange={setChoice} />}
      </div>
    </Dialog>
  );
}
