import { matchProviderPreset } from '../../../../../../shared/model-presets';
import type { ModelConfig, ProviderConfig } from '../../../../../../shared/types/settings';

interface ModelGroup {
  providerId: string;
  /** Absent when the provider has been deleted. */
  provider?: ProviderConfig;
  /** Of the preset that the provider came from, or empty. */
  presetId: string;
  models: ModelConfig[];
}

/** By provider, each where its first model stands in the list; the domestic ones come before all others. */
export function groupModels(models: ModelConfig[], providers: ProviderConfig[]): ModelGroup[] {
  const groups = [...new Set(models.map(({ providerId }) => providerId))].map((providerId) => {
    const provider = providers.find(({ id }) => id === providerId);
    const preset = provider && matchProviderPreset(provider.baseURL);
    const own = models.filter((model) => model.providerId === providerId);
    return {
      group: { providerId, provider, presetId: preset?.id ?? '', models: own },
      region: preset?.region,
    };
  });
  const isDomestic = ({ region }: (typeof groups)[number]) => region === 'cn';
  return [...groups.filter(isDomestic), ...groups.filter((one) => !isDomestic(one))].map(
    ({ group }) => group,
  );
}
