/*
 * Lists the stored models in two sections, the local and the managed ones, below the compact
 * threshold. Both sections build their cards with one helper, which looks up a model's provider,
 * compares its ID with the default one and binds the handlers to that model. No model is changed
 * here: the actions go to callbacks from the props. The add button and the text of an empty local
 * list depend on whether a non-cloud provider exists.
 */
import { Bot, Plus } from 'lucide-react';

import { CLOUD_BASE_URL } from '../../../../../shared/cloud';
import { sayPreset } from '../../../../../shared/preset-words';
import type { ModelConfig, ProviderConfig } from '../../../../../shared/types/settings';
import { useLanguage } from '../../../lib/language';
import { plural } from '../../../lib/plural';
import { Button } from '../../ui/Button';
import { ListRow } from '../../ui/ListRow';
import { Section } from '../../ui/Section';
import { EmptyBox } from '../EmptyBox';
import { SETTINGS_TEXT } from '../settings-text';
import { CompactThreshold } from './CompactThreshold';
import { ModelSettingsCard } from './ModelSettingsCard';

const TEXT = {
  en: {
    enabledTitle: 'Enabled Models',
    enabledDesc: 'Manage the models available for chat.',
    enabledCount: (models: number) => plural(models, 'model'),
    add: 'Add Models',
    managedDesc: 'Provided by Marigrove managed service. Sign in to use (no API key needed).',
    managedCount: (models: number) => plural(models, 'managed model'),
    signIn: 'Sign in to your Marigrove account to unlock managed models.',
  },
  zh: {
    enabledTitle: '已启用模型',
    enabledDesc: '管理当前可用于对话的模型列表。',
    // Chinese nouns take no plural form, so the number is simply put in front.
    enabledCount: (models: number) => `${models} 个模型`,
    add: '添加模型',
    managedDesc: '由 Marigrove 托管服务提供，登录账号后即可使用（无需自备 API 密钥）。',
    managedCount: (models: number) => `${models} 个托管模型`,
    signIn: '请在账户设置中登录 Marigrove 账号以解锁托管模型。',
  },
};

interface ModelSettingsPanelProps {
  models: ModelConfig[];
  providers: ProviderConfig[];
  /**
   * If it matches no model, no card is marked as the default.
   */
  defaultModelId: string;
  onEditModel: (model: ModelConfig) => void;
  onDeleteModel: (id: string) => void;
  onSetDefault: (id: string) => void;
  onDuplicateModel: (model: ModelConfig) => void;
  onRoleChange: (id: string, role: ModelConfig['role']) => void;
  onAddModelsFromProvider: () => void;
}

export function ModelSettingsPanel({
  models,
  providers,
  defaultModelId,
  onEditModel,
  onDeleteModel,
  onSetDefault,
  onDuplicateModel,
  onRoleChange,
  onAddModelsFromProvider,
}: ModelSettingsPanelProps) {
  const language = useLanguage();
  const text = TEXT[language];
  const settingsText = SETTINGS_TEXT[language];
  // A model whose `isCloud` is false or unset counts as local. The two filters are opposites, so a
  // model lands in exactly one section.
  const local = models.filter(({ isCloud }) => !isCloud);
  const managed = models.filter(({ isCloud }) => isCloud);
  // Looks at `isCloud` alone, so a disabled provider counts as well.
  const hasProvider = providers.some(({ isCloud }) => !isCloud);
  // A provider that can't be found leads to an empty name instead of an exception, and the card
  // leaves an empty name out. The key is the model's ID, so a card keeps its identity when the
  // list is reordered.
  const cards = (members: ModelConfig[]) => (
    <ul className="flex flex-col gap-2">
      {members.map((model) => (
        <ListRow key={model.id}>
          <ModelSettingsCard
            model={model}
            providerName={sayPreset(
              providers.find(({ id }) => id === model.providerId)?.name ?? '',
              language,
            )}
            isDefault={model.id === defaultModelId}
            onEdit={() => onEditModel(model)}
            onDelete={() => onDeleteModel(model.id)}
            onSetDefault={() => onSetDefault(model.id)}
            onDuplicate={() => onDuplicateModel(model)}
            onRoleChange={(role) => onRoleChange(model.id, role)}
          />
        </ListRow>
      ))}
    </ul>
  );

  // The managed section appears when there are managed models or when `CLOUD_BASE_URL` is set;
  // with the address alone it asks the person to sign in. An empty address would make the whole
  // condition an empty string, which React renders as nothing.
  return (
    <>
      <CompactThreshold />
      <Section title={text.enabledTitle} icon={<Bot />} description={text.enabledDesc}>
        <div className="flex flex-wrap items-center justify-between gap-2">
          <p className="text-sm text-muted-foreground">{text.enabledCount(local.length)}</p>
          {hasProvider && (
            <Button variant="outline" size="sm" onClick={onAddModelsFromProvider}>
              <Plus />
              {text.add}
            </Button>
          )}
        </div>
        {local.length > 0 ? (
          cards(local)
        ) : (
          <EmptyBox>{hasProvider ? settingsText.noModels : settingsText.noProviders}</EmptyBox>
        )}
      </Section>
      {(managed.length > 0 || CLOUD_BASE_URL) && (
        <Section title={settingsText.managedTitle} icon={<Bot />} description={text.managedDesc}>
          {managed.length > 0 ? (
            <>
              <p className="text-sm text-muted-foreground">{text.managedCount(managed.length)}</p>
              {cards(managed)}
            </>
          ) : (
            <EmptyBox dashed>
              <p>{settingsText.managedDesc}</p>
              <p className="mt-1 text-xs text-faint">{text.signIn}</p>
            </EmptyBox>
          )}
        </Section>
      )}
    </>
  );
}
