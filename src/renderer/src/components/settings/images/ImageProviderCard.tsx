/*
 * Draws one image provider and lets a person link it to a global provider, type its own key,
 * change its URL and model, test it or delete it. What is typed lives in a draft next to the
 * stored record, and the two are compared throughout to decide what is open, unsaved or in force.
 * Saving and testing both pass the draft through `withSource`, so that a linked provider carries
 * no key of its own. Every edit also drops the last test result.
 */
import { Trash2 } from 'lucide-react';

import { sayPreset } from '../../../../../shared/preset-words';
import type { TestOutcome } from '../../../../../shared/types/outcome';
import type { ImageProviderConfig, ProviderConfig } from '../../../../../shared/types/settings';
import { useForm } from '../../../hooks/useDraft';
import { useLanguage } from '../../../lib/language';
import { Badge } from '../../ui/Badge';
import { Button, IconButton } from '../../ui/Button';
import { Input, Select } from '../../ui/Input';
import { FormRow } from '../../ui/Section';
import { TestNote } from '../../ui/TestNote';
import { ServiceCard, ServiceForm } from '../ServiceCard';
import { SETTINGS_TEXT } from '../settings-text';
import { Unsaved } from '../Unsaved';
import type { useImageProviders } from './useImageProviders';

interface ImageProviderCardProps {
  /** As it is stored. */
  provider: ImageProviderConfig;
  /**
   * Decides the layout: a provider that is not ready shows its key field at once while no source
   * is chosen, and has no buttons for editing, testing or deleting.
   */
  isReady: boolean;
  isDefault: boolean;
  description?: string;
  /**
   * Undefined when there is no test to show. An object without an outcome means that the test is
   * still running, which disables the test button.
   */
  test?: { outcome?: TestOutcome };
  /**
   * The panel sets this for one card at a time, but a ready card with unsaved text stays open even
   * when it is false.
   */
  isEditing: boolean;
  onEditingChange: (isEditing: boolean) => void;
  globalProviders: ProviderConfig[];
  /**
   * Taken from the hook's return type, so that a changed signature there appears here as a type
   * error.
   */
  actions: Pick<
    ReturnType<typeof useImageProviders>,
    'save' | 'setDefault' | 'test' | 'forgetTest' | 'remove'
  >;
}

export function ImageProviderCard({
  provider,
  isReady,
  isDefault,
  description,
  test,
  isEditing,
  onEditingChange,
  globalProviders,
  actions,
}: ImageProviderCardProps) {
  const language = useLanguage();
  const text = SETTINGS_TEXT[language];
  const { id, apiKey, baseURL, defaultModel } = provider;
  const name = sayPreset(provider.name, language);
  // The draft covers just these four fields. `withSource` lays them over the stored record, which
  // carries the id, the name and the type along.
  const draft = useForm({ providerId: provider.providerId, apiKey, baseURL, defaultModel }, 'apiKey');
  const typed = draft.value;
  const { providerId } = typed;
  // Follows the choice in the select, saved or not, and drives the warnings and the borrowed base
  // URL. It is undefined for a standalone key as well as for a deleted source, so the markup
  // checks `providerId !== ''` before it speaks of a missing source.
  const source = globalProviders.find((one) => one.id === providerId);
  // The link in force until the next save, which the summary line of a closed card names even
  // while another source is selected.
  const storedSource = globalProviders.find((one) => one.id === provider.providerId);
  // Unsaved text stays in sight: the card's other "Save" would store it, too.
  const hasTypedText =
    typed.apiKey !== apiKey || typed.baseURL !== baseURL || typed.defaultModel !== defaultModel;
  // A changed source alone does not open the form, as it gets its own "unsaved" mark beside the
  // select. Typed text does: if the panel turns to another card while this one holds a new model
  // name, the form stays open here.
  const isFormOpen = isReady && (isEditing || hasTypedText);

  /** A linked provider uses the key of its source, whatever was typed here before. */
  const withSource = (fields: typeof typed): ImageProviderConfig => ({
    ...provider,
    ...fields,
    ...(fields.providerId && { apiKey: '' }),
  });
  // A test result belongs to the values that were tested, so every field changes through here and
  // takes the old result away.
  const change = (fields: Partial<typeof typed>) => {
    draft.change(fields);
    actions.forgetTest(id);
  };
  // Shared by the button next to the select and by both forms, so each of them stores the whole
  // draft and not just the field beside it.
  const save = () => void draft.save((fields) => actions.save(withSource(fields)));
  const toggleForm = () => {
    if (isFormOpen) {
      // Has to go along with closing: with a stored model 'a' and 'b' typed, `hasTypedText` would
      // stay true and hold the form open after `isEditing` became false.
      draft.drop();
      actions.forgetTest(id);
    }
    // `isFormOpen` is still the value of this render, before the draft was dropped, so its
    // opposite is what the click asked for.
    onEditingChange(!isFormOpen);
  };
  // Used in two places that never show together: the short form of a provider that is not ready,
  // and the full form of a ready one. Both leave it out when a source is selected, because the key
  // is then borrowed.
  const keyField = (names: { placeholder: string; 'aria-label'?: string }) => (
    <Input
      type="password"
      autoComplete="off"
      stored={apiKey}
      value={typed.apiKey}
      onChange={({ target }) => change({ apiKey: target.value })}
      {...names}
    />
  );

  return (
    <ServiceCard
      name={name}
      badge={typeLabel(provider, text.imageCustom)}
      description={description && sayPreset(description, language)}
      isDefault={isDefault}
      setDefaultLabel={text.imageSetDefault}
      onSetDefault={() => actions.setDefault(id)}
      actions={
        isReady && (
          <>
            <Button variant="ghost" size="sm" onClick={toggleForm}>
              {isFormOpen ? text.imageCancelEditing : text.imageEditing}
            </Button>
            <IconButton
              label={text.imageDelete}
              className="text-destructive"
              onClick={() => {
                draft.drop();
                actions.remove(id);
              }}
            >
              <Trash2 />
            </IconButton>
          </>
        )
      }
    >
      <FormRow label={text.imageCredential}>
        <div className="flex gap-2">
          <Select
            stored={provider.providerId}
            value={providerId}
            onChange={({ target }) => change({ providerId: target.value })}
          >
            <option value="">{text.imageStandaloneKey}</option>
            {providerId !== '' && !source && (
              <option value={providerId}>{text.imageDeletedSource + text.imageNotReady}</option>
            )}
            {globalProviders.map((global) => (
              <option key={global.id} value={global.id}>
                {sayPreset(global.name, language)}
                {!(global.enabled && global.apiKey) && text.imageNotReady}
              </option>
            ))}
          </Select>
          <Button variant="outline" onClick={save}>
            {text.save}
          </Button>
        </div>
        {providerId !== provider.providerId && <Unsaved />}
      </FormRow>
      {providerId !== '' && !(source?.enabled && source.apiKey) && (
        <p className="text-sm text-warning">{source ? text.imageLinkWarning : text.imageSourceGone}</p>
      )}
      {!isReady && providerId === '' && (
        <ServiceForm onSave={save}>
          <div className="flex gap-2">
            {keyField({ placeholder: 'API Key', 'aria-label': `${name} API Key` })}
            <Button type="submit">{text.save}</Button>
          </div>
        </ServiceForm>
      )}
      {isReady && !isFormOpen && (
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1 text-xs text-muted-foreground">
          <span>
            {text.imageSource}: {storedSource ? sayPreset(storedSource.name, language) : text.imageStandalone}
          </span>
          <span aria-hidden>•</span>
          <Badge tone="success">
            <span className="size-1.5 animate-pulse rounded-full bg-current [animation-iteration-count:3]" />
            {text.imageConfigured}
          </Badge>
        </p>
      )}
      {isFormOpen && (
        <ServiceForm onSave={save}>
          <div className="grid animate-rise-in gap-3 sm:grid-cols-2">
            {providerId === '' && (
              <div className="sm:col-span-2">
                <FormRow label={text.imageKey}>{keyField({ placeholder: text.imageNewKey })}</FormRow>
              </div>
            )}
            <FormRow label="Base URL">
              <Input
                placeholder="Base URL"
                spellCheck={false}
                disabled={providerId !== ''}
                stored={providerId ? undefined : baseURL}
                value={(providerId && source?.baseURL) || typed.baseURL}
                onChange={({ target }) => change({ baseURL: target.value })}
              />
            </FormRow>
            <FormRow label={text.imageModel}>
              <Input
                placeholder={text.imageModelEmpty}
                spellCheck={false}
                stored={defaultModel}
                value={typed.defaultModel}
                onChange={({ target }) => change({ defaultModel: target.value })}
              />
            </FormRow>
          </div>
          <div className="mt-3 flex justify-end gap-2">
            <Button
              variant="outline"
              disabled={test && !test.outcome}
              onClick={() => actions.test(withSource(typed))}
            >
              {test && !test.outcome && <span className="size-1.5 animate-pulse rounded-full bg-current" />}
              {test && !test.outcome ? text.imageTesting : text.imageTest}
            </Button>
            <Button type="submit">{text.save}</Button>
          </div>
        </ServiceForm>
      )}
      {test?.outcome && (
        <TestNote
          success={test.outcome.success}
          message={test.outcome.success ? text.imageTestOk : test.outcome.message || text.imageTestFailed}
        />
      )}
    </ServiceCard>
  );
}

/**
 * Partial, because `typeLabel` has a fallback for the types that are not listed. Standing below
 * the component is fine, as both constants are read only when a card renders, after the module has
 * loaded.
 */
const TYPE_LABELS: Partial<Record<ImageProviderConfig['providerType'], string>> = {
  'openai-image2': 'OpenAI Image',
  'volcengine-seedream': 'Seedream',
  'google-nano-banana-pro': 'Nano Banana',
};

/**
 * The prefix is the one that `add` in useImageProviders puts into new ids, and it wins over the
 * type: 'custom-1700000000000' gets the custom label even if its type has an entry above.
 */
const typeLabel = ({ id, providerType }: ImageProviderConfig, customLabel: string): string =>
  id.startsWith('custom-') ? customLabel : (TYPE_LABELS[providerType] ?? 'OpenAI');
