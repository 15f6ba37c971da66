/*
 * Shows either a dashed button or the form for a new image provider, never both. The typed fields
 * live in a draft, and the form is open when it was opened by hand or the draft holds changes.
 * Submitting runs add through useSaving and closes the form only if the provider was stored;
 * cancelling drops the draft. A focus flag lets whichever of the two appears next take the focus.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';

import type { ImageProviderType } from '../../../../../shared/types/settings';
import { useForm } from '../../../hooks/useDraft';
import { useSaving } from '../../../hooks/useSaving';
import { useText } from '../../../lib/language';
import { Button } from '../../ui/Button';
import { Input, Select } from '../../ui/Input';
import { FormRow } from '../../ui/Section';
import { SETTINGS_TEXT } from '../settings-text';
import type { NewImageProvider } from './useImageProviders';

/**
 * Kept outside the component so that useForm receives the same object on each render.
 */
const EMPTY: NewImageProvider = {
  name: '',
  providerType: 'openai-compatible',
  baseURL: '',
  apiKey: '',
  defaultModel: '',
};

interface AddImageProviderProps {
  /** Resolves to whether the provider was stored; otherwise the form stays as it is. */
  onAdd: (provider: NewImageProvider) => Promise<boolean>;
}

/** A button that opens the form for a provider of the person's own. */
export function AddImageProvider({ onAdd }: AddImageProviderProps) {
  const text = useText(SETTINGS_TEXT);
  const draft = useForm(EMPTY);
  const { value: fields, change } = draft;
  const [isOpened, setIsOpened] = useState(false);
  // A changed draft keeps the form open even when isOpened is false, so typed text is not hidden
  // behind the button. Closing therefore takes both: the draft has to be unchanged again and
  // isOpened false.
  const isOpen = isOpened || draft.isChanged;
  const { isSaving, save } = useSaving(isOpen);
  // The button and the form take each other's place, and the focus goes with them; not with a form that was open before.
  const [isFocusHere, setIsFocusHere] = useState(false);
  // All hooks stand above this early return, because React needs the same hooks in the same order
  // on each render.
  if (!isOpen) {
    return (
      <Button
        variant="outline"
        className="border-dashed"
        autoFocus={isFocusHere}
        onClick={() => {
          // Set together with isOpened, so the name field already finds it true when it mounts and
          // takes the focus.
          setIsFocusHere(true);
          setIsOpened(true);
        }}
      >
        <Plus />
        {text.imageAddCustom}
      </Button>
    );
  }

  // Blanks do not count: a name of two spaces trims to an empty string and keeps the button
  // disabled. The model is not checked and may stay empty.
  const canAdd = [fields.name, fields.baseURL, fields.apiKey].every((value) => value.trim());
  const field = (key: keyof NewImageProvider, label: string, placeholder: string) => (
    <FormRow label={label}>
      <Input
        autoFocus={isFocusHere && key === 'name'}
        type={key === 'apiKey' ? 'password' : 'text'}
        autoComplete="off"
        spellCheck={false}
        placeholder={placeholder}
        value={fields[key]}
        onChange={({ target }) => change({ [key]: target.value })}
      />
    </FormRow>
  );
  // Tests canAdd again, so incomplete fields do not reach onAdd however the form is submitted.
  // When onAdd resolves to false, isOpened stays true and the form remains for another try.
  const add = async () => {
    if (canAdd && (await draft.save(onAdd))) setIsOpened(false);
  };
  const cancel = () => {
    // Clearing isOpened alone would not close a form with changes, since those hold it open.
    draft.drop();
    setIsOpened(false);
  };
  // Focus events bubble in React, so entering any control of the form sets the flag. A form that
  // was open from the start thus also hands the focus to the button when it closes.
  return (
    <form
      className="flex animate-rise-in flex-col gap-3 rounded-lg border border-dashed p-3.5"
      onFocus={() => setIsFocusHere(true)}
      onSubmit={(event) => {
        // Keeps the browser from submitting the form and leaving the page.
        event.preventDefault();
        void save(add);
      }}
    >
      <div className="flex items-center justify-between gap-3">
        <h4 className="text-sm font-medium">{text.imageNew}</h4>
        <Select
          aria-label={text.imageType}
          className="w-48"
          value={fields.providerType}
          onChange={({ target }) => change({ providerType: target.value as ImageProviderType })}
        >
          <option value="openai-compatible">{text.imageOpenAICompatible}</option>
          <option value="openai-image2">{text.imageOpenAIImage2}</option>
          <option value="google-nano-banana-pro">{text.imageNanoBananaPro}</option>
          <option value="volcengine-seedream">{text.imageVolcengineSeedream}</option>
        </Select>
      </div>
      <div className="grid gap-3 sm:grid-cols-2">
        {field('name', text.imageName, text.imageNamePlaceholder)}
        {field('defaultModel', text.imageDefaultModel, text.imageModelPlaceholder)}
      </div>
      {field('baseURL', text.imageEndpoint, 'https://api.openai.com/v1')}
      {field('apiKey', 'API Key', 'sk-...')}
      <div className="flex justify-end gap-2">
        <Button variant="outline" onClick={cancel}>
          {text.imageCancel}
        </Button>
        <Button type="submit" disabled={!canAdd || isSaving}>
          {text.imageAdd}
        </Button>
      </div>
    </form>
  );
}
