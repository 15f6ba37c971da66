/*
 * Renders the list of configured model providers, split by region into a domestic and an
 * international group. It holds no state: models and providers come in as props, and adding,
 * editing and deleting go straight back to the parent through callbacks. A provider's region is
 * not stored on it but worked out on each render from its base URL. The count, the note for an
 * empty list and the two groups are all derived from the same providers array, so they change
 * together.
 */
import { Cloud, Plus } from 'lucide-react';

import { matchProviderPreset } from '../../../../../shared/model-presets';
import type { ModelConfig, ProviderConfig } from '../../../../../shared/types/settings';
import { useLanguage } from '../../../lib/language';
import { plural } from '../../../lib/plural';
import { Button } from '../../ui/Button';
import { ListRow } from '../../ui/ListRow';
import { Section } from '../../ui/Section';
import { EmptyBox } from '../EmptyBox';
import { SETTINGS_TEXT } from '../settings-text';
import { ProviderCard } from './ProviderCard';

const TEXT = {
  en: {
    count: (providers: number) => plural(providers, 'provider'),
    add: 'Add Provider',
    none: 'No providers configured. Click "Add Provider" to get started.',
  },
  zh: {
    count: (providers: number) => `${providers} 个供应商`,
    add: '添加供应商',
    none: '尚未配置供应商。点击"添加供应商"开始。',
  },
};

interface ProviderSettingsPanelProps {
  models: ModelConfig[];
  providers: ProviderConfig[];
  onAddProvider: () => void;
  onEditProvider: (provider: ProviderConfig) => void;
  onDeleteProvider: (id: string) => void;
  /**
   * Takes no provider, so the parent is not told from which card the request came, unlike with
   * edit and delete.
   */
  onAddModelsFromProvider: () => void;
}

export function ProviderSettingsPanel({
  models,
  providers,
  onAddProvider,
  onEditProvider,
  onDeleteProvider,
  onAddModelsFromProvider,
}: ProviderSettingsPanelProps) {
  const language = useLanguage();
  const text = TEXT[language];
  const settingsText = SETTINGS_TEXT[language];
  // Only a base URL that matches a preset of region "cn" counts as domestic. A custom endpoint
  // without a matching preset gives undefined here and so lands in the international group.
  const isDomestic = ({ baseURL }: ProviderConfig) => matchProviderPreset(baseURL)?.region === 'cn';
  // The second filter negates the first, so a provider appears in exactly one group, in its
  // original order. With three providers of which one is domestic, the groups hold 1 and 2; a
  // group with no members is left out below, heading included.
  const groups = [
    { title: `🇨🇳 ${settingsText.domesticProviders}`, members: providers.filter(isDomestic) },
    {
      title: `🌐 ${settingsText.internationalProviders}`,
      members: providers.filter((provider) => !isDomestic(provider)),
    },
  ];

  return (
    <Section title={settingsText.providersTitle} icon={<Cloud />} description={settingsText.providersDesc}>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <p className="text-sm text-muted-foreground">{text.count(providers.length)}</p>
        <Button variant="outline" size="sm" onClick={onAddProvider}>
          <Plus />
          {text.add}
        </Button>
      </div>
      {providers.length === 0 && <EmptyBox>{text.none}</EmptyBox>}
      {groups.map(
        ({ title, members }) =>
          members.length > 0 && (
            <section key={title} aria-label={title}>
              <h4 className="mb-2 text-xs font-medium text-muted-foreground">{title}</h4>
              <ul className="flex flex-col gap-2">
                {members.map((provider) => (
                  <ListRow key={provider.id}>
                    <ProviderCard
                      provider={provider}
                      modelCount={models.filter(({ providerId }) => providerId === provider.id).length}
                      status={provider.enabled ? 'connected' : 'idle'}
                      onEdit={() => onEditProvider(provider)}
                      onDelete={() => onDeleteProvider(provider.id)}
                      onAddModels={onAddModelsFromProvider}
                    />
                  </ListRow>
                ))}
              </ul>
            </section>
          ),
      )}
    </Section>
  );
}
