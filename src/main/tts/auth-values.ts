import { resolve } from 'node:path';

import { isRecord } from '../../shared/values';
import { getConfig, setConfig } from '../settings/config-store';
import { getVaultPath } from '../vault/file-service';
import { normalizeTTSAuthValues } from './provider-normalizers';

// API keys are stored in the encrypted settings, because vaults are synced and shared. Each vault has its own keys,
// because a template that came with somebody else's vault could send them anywhere.

export const readAuthValues = (providerId: string): Record<string, string> =>
  normalizeTTSAuthValues(valuesOfVault()[providerId]);

export function storeAuthValues(providerId: string, values: Record<string, string>): void {
  const stored = getConfig('ttsAuthValues');
  setConfig('ttsAuthValues', {
    ...(isRecord(stored) && stored),
    [vaultKey()]: { ...valuesOfVault(), [providerId]: values },
  });
}

const vaultKey = () => resolve(getVaultPath());

function valuesOfVault(): Record<string, unknown> {
  const stored = getConfig('ttsAuthValues');
  const values = isRecord(stored) && Object.hasOwn(stored, vaultKey()) ? stored[vaultKey()] : undefined;
  return isRecord(values) ? values : {};
}
