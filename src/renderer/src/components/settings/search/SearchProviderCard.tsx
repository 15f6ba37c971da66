/*
 * Shows one search provider with its masked key and a form to change, test or save that key. What
 * is stored comes in through props, while the typed key lives in a draft until it is saved; the
 * parent decides which card is being edited. Whether the card counts as configured depends on the
 * stored provider alone, so typing does not change it. Each edit of the key also forgets the last
 * test, since that result belonged to another key.
 */
import { Trash2 } from 'lucide-react';

import { sayPreset } from '../../../../../shared/preset-words';
import type { TestOutcome } from '../../../../../shared/types/outcome';
import type { SearchProviderConfig } from '../../../../../shared/types/settings';
import { useForm } from '../../../hooks/useDraft';
import { useLanguage } from '../../../lib/language';
import { Button, IconButton } from '../../ui/Button';
import { Input } from '../../ui/Input';
import { TestNote } from '../../ui/TestNote';
import { ServiceCard, ServiceForm } from '../ServiceCard';
import { SEARCH_TEXT } from '../texts/search';
import { maskKey } from './mask-key';
import { toRecord, type useSearchProviders } from './useSearchProviders';

interface SearchProviderCardProps {
  /** As it is stored. */
  provider: SearchProviderConfig;
  isDefault: boolean;
  /**
   * Three states: undefined means no test, an object without an outcome means one is running, and
   * an outcome means it has finished.
   */
  test?: { outcome?: TestOutcome };
  isEditing: boolean;
  onEditingChange: (isEditing: boolean) => void;
  actions: Pick<
    ReturnType<typeof useSearchProviders>,
    'save' | 'setDefault' | 'test' | 'forgetTest' | 'remove'
  >;
}

export function SearchProviderCard({
  provider,
  isDefault,
  test,
  isEditing,
  onEditingChange,
  actions,
}: SearchProviderCardProps) {
  const language = useLanguage();
  const text = SEARCH_TEXT[language];
  const { id } = provider;
  const name = sayPreset(provider.name, language);
  const draft = useForm({ apiKey: provider.apiKey }, 'apiKey');
  const { apiKey } = draft.value;
  // Reads the stored key, not the typed one, so clearing the field leaves the provider marked as
  // configured until the empty key is saved.
  const isConfigured = provider.enabled && provider.apiKey !== '';
  // An unsaved change keeps the form open even when the parent has moved on to editing another
  // card.
  const isFormOpen = isEditing || draft.isChanged;
  const isTesting = test !== undefined && !test.outcome;
  // Lays the typed key over the stored provider, so its other fields are sent along unchanged.
  const save = () => void draft.save((typed) => actions.save({ ...provider, ...typed }));
  // Tests the key in the field, which need not be saved yet. A blank one, spaces included, starts
  // no test.
  const runTest = () => {
    if (apiKey.trim()) actions.test(toRecord({ ...provider, apiKey }));
  };
  // Drops the draft first, so an unsaved key does not outlive the removal.
  const remove = () => {
    draft.drop();
    actions.remove(id);
  };
  // Closing must drop the draft as well, because a changed draft alone would hold the form open.
  // isFormOpen is the value from this render, so the negation below still means "close" after the
  // drop.
  const toggleForm = () => {
    if (isFormOpen) {
      draft.drop();
      actions.forgetTest(id);
    }
    onEditingChange(!isFormOpen);
  };

  return (
    <ServiceCard
      name={name}
      badge={provider.providerType}
      description={text.providerDesc[provider.providerType]}
      isDefault={isDefault}
      setDefaultLabel={text.setDefault}
      onSetDefault={() => actions.setDefault(id)}
      actions={
        isConfigured && (
          <>
            <Button variant="ghost" size="sm" aria-expanded={isFormOpen} onClick={toggleForm}>
              {text.edit}
            </Button>
            <IconButton label={text.delete} className="text-destructive" onClick={remove}>
              <Trash2 />
            </IconButton>
          </>
        )
      }
    >
      {isConfigured && (
        <p className="flex flex-wrap gap-x-3 text-xs text-muted-foreground">
          <span className="font-mono">API Key: {maskKey(provider.apiKey)}</span>
          <span className="text-success">{text.configured}</span>
        </p>
      )}
      {(!isConfigured || isFormOpen) && (
        <ServiceForm className="flex flex-wrap gap-2" onSave={save}>
          <Input
            type="password"
            autoComplete="off"
            className="w-auto flex-[1_1_12rem]"
            aria-label={`${name} API Key`}
            placeholder={isConfigured ? text.newKey : 'API Key'}
            stored={provider.apiKey}
            value={apiKey}
            onChange={({ target }) => {
              draft.change({ apiKey: target.value });
              actions.forgetTest(id);
            }}
          />
          {isConfigured && (
            <Button variant="outline" disabled={isTesting} onClick={runTest}>
              {isTesting ? text.testing : text.test}
            </Button>
          )}
          <Button type="submit" disabled={!apiKey.trim() && !provider.apiKey}>
            {text.save}
          </Button>
        </ServiceForm>
      )}
      {test?.outcome && (
        <TestNote
          success={test.outcome.success}
          message={test.outcome.success ? text.connected : test.outcome.message || text.testFailed}
        />
      )}
    </ServiceCard>
  );
}
