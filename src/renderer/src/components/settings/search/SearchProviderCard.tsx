import { Trash2 } from 'lucide-react';

import type { TestOutcome } from '../../../../../shared/types/outcome';
import type { SearchProviderConfig } from '../../../../../shared/types/settings';
import { useText } from '../../../lib/language';
import { Button, IconButton } from '../../ui/Button';
import { Input } from '../../ui/Input';
import { TestNote } from '../../ui/TestNote';
import { ServiceCard, ServiceForm } from '../ServiceCard';
import { SEARCH_TEXT } from '../texts/search';
import { maskKey } from './mask-key';

interface SearchProviderCardProps {
  /** As it is stored. */
  provider: SearchProviderConfig;
  /** As it stands in the field. */
  apiKey: string;
  isDefault: boolean;
  test?: { outcome?: TestOutcome };
  isEditing: boolean;
  onEditingChange: (isEditing: boolean) => void;
  onKeyChange: (apiKey: string) => void;
  onSave: () => void;
  onSetDefault: () => void;
  onTest: () => void;
  onDelete: () => void;
}

export function SearchProviderCard({
  provider,
  apiKey,
  isDefault,
  test,
  isEditing,
  onEditingChange,
  onKeyChange,
  onSave,
  onSetDefault,
  onTest,
  onDelete,
}: SearchProviderCardProps) {
  const text = useText(SEARCH_TEXT);
  const isConfigured = provider.enabled && provider.apiKey !== '' && apiKey !== '';
  const isTesting = test !== undefined && !test.outcome;

  return (
    <ServiceCard
      name={provider.name}
      badge={provider.providerType}
      description={text.providerDesc[provider.providerType]}
      isDefault={isDefault}
      setDefaultLabel={text.setDefault}
      onSetDefault={onSetDefault}
      actions={
        isConfigured && (
          <>
            <Button
              variant="ghost"
              size="sm"
              aria-expanded={isEditing}
              onClick={() => onEditingChange(!isEditing)}
            >
              {text.edit}
            </Button>
            <IconButton label={text.delete} className="text-destructive" onClick={onDelete}>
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
      {/* One field for both states: clearing it makes the card unconfigured, and the focus must stay. */}
      {(!isConfigured || isEditing) && (
        <ServiceForm className="flex flex-wrap gap-2" onSave={onSave}>
          <Input
            type="password"
            autoComplete="off"
            className="w-auto flex-[1_1_12rem]"
            aria-label={`${provider.name} API Key`}
            placeholder={isConfigured ? 'New API Key' : 'API Key'}
            value={apiKey}
            onChange={({ target }) => onKeyChange(target.value)}
          />
          {isConfigured && (
            <Button variant="outline" disabled={isTesting} onClick={onTest}>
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
