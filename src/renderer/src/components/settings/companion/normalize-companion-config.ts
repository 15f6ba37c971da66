import { DEFAULT_PET_CONFIG } from '../../../../../shared/default-settings';
import type { PetConfig } from '../../../../../shared/types/settings';

/** What the panel shows and writes: always the built-in pet, since no screen imports others. */
export const normalizeCompanionConfig = (config: Partial<PetConfig>): PetConfig => ({
  ...DEFAULT_PET_CONFIG,
  enabled: Boolean(config.enabled),
  companionEnabled: Boolean(config.companionEnabled),
  companionModelId: config.companionModelId || '',
});
