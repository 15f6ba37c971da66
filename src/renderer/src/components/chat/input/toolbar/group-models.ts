import { matchProviderPreset } from '../../../../../../shared/model-presets';
import type { ModelConfig, ProviderConfig } from '../../../../../../shared/types/settings';

interface ModelGroup {
  providerId: string;
  /** Absent when the provider has been deleted. */
  provider?: ProviderConfig;
  /** Id of the provider's preset, or empty. */
  presetId: string;
  models: ModelConfig[];
}

/** Groups models by provider, in the order of each provider's first model; domestic providers come first. */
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
