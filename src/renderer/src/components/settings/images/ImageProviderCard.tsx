import { Trash2 } from 'lucide-react';

import type { TestOutcome } from '../../../../../shared/types/outcome';
import type { ImageProviderConfig, ProviderConfig } from '../../../../../shared/types/settings';
import { useText } from '../../../lib/language';
import { Badge } from '../../ui/Badge';
import { Button, IconButton } from '../../ui/Button';
import { Input, Select } from '../../ui/Input';
import { FormRow } from '../../ui/Section';
import { TestNote } from '../../ui/TestNote';
import { ServiceCard, ServiceForm } from '../ServiceCard';
import { SETTINGS_TEXT } from '../settings-text';
import type { useImageProviders } from './useImageProviders';

interface ImageProviderCardProps {
  provider: ImageProviderConfig;
  isReady: boolean;
  isDefault: boolean;
  description?: string;
  test?: { outcome?: TestOutcome };
  isEditing: boolean;
  onEditingChange: (isEditing: boolean) => void;
  globalProviders: ProviderConfig[];
  actions: Pick<
    ReturnType<typeof useImageProviders>,
    'edit' | 'dropEdits' | 'changeSource' | 'saveAll' | 'setDefault' | 'test' | 'remove'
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
  const text = useText(SETTINGS_TEXT);
  const { id, name, providerId, apiKey, baseURL, defaultModel } = provider;
  const source = globalProviders.find((one) => one.id === providerId);
  const save = () => void actions.saveAll();
  const toggleForm = () => {
    if (isEditing) actions.dropEdits(id); // the next save of any card would store them
    onEditingChange(!isEditing);
  };
  const keyField = (names: { placeholder: string; 'aria-label'?: string }) => (
    <Input
      type="password"
      autoComplete="off"
      value={apiKey}
      onChange={({ target }) => actions.edit(id, { apiKey: target.value })}
      {...names}
    />
  );

  return (
    <ServiceCard
      name={name}
      badge={typeLabel(provider, text.imageCustom)}
      description={description}
      isDefault={isDefault}
      setDefaultLabel={text.imageSetDefault}
      onSetDefault={() => actions.setDefault(id)}
      actions={
        isReady && (
          <>
            <Button variant="ghost" size="sm" onClick={toggleForm}>
              {isEditing ? text.imageCancelEditing : text.imageEditing}
            </Button>
            <IconButton
              label={text.imageDelete}
              className="text-destructive"
              onClick={() => actions.remove(id)}
            >
              <Trash2 />
            </IconButton>
          </>
        )
      }
    >
      <FormRow label={text.imageCredential}>
        <div className="flex gap-2">
          <Select value={providerId} onChange={({ target }) => actions.changeSource(id, target.value)}>
            <option value="">{text.imageStandaloneKey}</option>
            {providerId !== '' && !source && (
              <option value={providerId}>{text.imageDeletedSource + text.imageNotReady}</option>
            )}
            {globalProviders.map((global) => (
              <option key={global.id} value={global.id}>
                {global.name}
                {!(global.enabled && global.apiKey) && text.imageNotReady}
              </option>
            ))}
          </Select>
          <Button variant="outline" onClick={save}>
            {text.save}
          </Button>
        </div>
      </FormRow>
      {!isReady && providerId !== '' && (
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
      {isReady && !isEditing && (
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1 text-xs text-muted-foreground">
          <span>
            {text.imageSource}: {source?.name ?? text.imageStandalone}
          </span>
          <span aria-hidden>•</span>
          <Badge tone="success">
            <span className="size-1.5 animate-pulse rounded-full bg-current [animation-iteration-count:3]" />
            {text.imageConfigured}
          </Badge>
        </p>
      )}
      {isReady && isEditing && (
        <ServiceForm onSave={save}>
          <div className="grid animate-rise-in gap-3 sm:grid-cols-2">
            {providerId === '' && (
              <div className="sm:col-span-2">
                <FormRow label={text.imageKey}>{keyField({ placeholder: 'New API Key' })}</FormRow>
              </div>
            )}
            <FormRow label="Base URL">
              <Input
                placeholder="Base URL"
                spellCheck={false}
                disabled={providerId !== ''}
                value={baseURL}
                onChange={({ target }) => actions.edit(id, { baseURL: target.value })}
              />
            </FormRow>
            <FormRow label={text.imageModel}>
              <Input
                placeholder="Model"
                spellCheck={false}
                value={defaultModel}
                onChange={({ target }) => actions.edit(id, { defaultModel: target.value })}
              />
            </FormRow>
          </div>
          <div className="mt-3 flex justify-end gap-2">
            <Button variant="outline" disabled={test && !test.outcome} onClick={() => actions.test(provider)}>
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

const TYPE_LABELS: Partial<Record<ImageProviderConfig['providerType'], string>> = {
  'openai-image2': 'OpenAI Image',
  'volcengine-seedream': 'Seedream',
  'google-nano-banana-pro': 'Nano Banana',
};

const typeLabel = ({ id, providerType }: ImageProviderConfig, customLabel: string): string =>
  id.startsWith('custom-') ? customLabel : (TYPE_LABELS[providerType] ?? 'OpenAI');
