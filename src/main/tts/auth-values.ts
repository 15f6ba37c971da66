import { resolve } from 'node:path';

import { mayShareSecrets } from '../../platform/http';
import type { TTSProviderConfig } from '../../shared/types/speech';
import { isRecord, textOr } from '../../shared/values';
import { findMovedVault } from '../sessions/find-moved-vault';
import { getConfig, setConfig } from '../settings/config-store';
import { getVaultPath } from '../vault/current-vault';
import { TTS_PROVIDER_PRESETS } from './presets';
import { normalizeTTSAuthValues } from './provider-normalizers';
import { resolveTemplate } from './resolve-template';

// API keys are stored in the encrypted settings, because vaults are synced and shared. Each vault has its own keys, and
// each key remembers its site: the template lies in the vault, where an agent or a sync could redirect it.

type Values = Record<string, string>;

/** Adds the stored API keys to the values in the file itself, which a person or an agent has just written. */
export async function withStoredValues({ id, request }: TTSProviderConfig, own: Values): Promise<Values> {
  const stored = readStored(id);
  const all = { ...stored.values, ...own };
  return (await mayReceive(stored.address, resolveTemplate(request.url, all))) ? all : own;
}

export function storeAuthValues({ id, request }: TTSProviderConfig, values: Values): void {
  const stored = getConfig('ttsAuthValues');
  const address = resolveTemplate(request.url, values);
  setConfig('ttsAuthValues', {
    ...(isRecord(stored) && stored),
    [vaultKey()]: { ...valuesOfVault(), [id]: { address, values } },
  });
}

async function mayReceive(known: string, address: string): Promise<boolean> {
  if (!URL.canParse(address)) return address === known; // incomplete, for want of a value
  const { username, password } = new URL(address); // a placeholder before an "@" could become another host
  if (username || password || !URL.canParse(known)) return false;
  return mayShareSecrets(new URL(known), new URL(address));
}

/** Some files hold the values alone; those of a preset belong to its own site. */
function readStored(providerId: string): { address: string; values: Values } {
  const stored = valuesOfVault()[providerId];
  if (isRecord(stored) && isRecord(stored.values)) {
    return { address: textOr(stored.address, ''), values: normalizeTTSAuthValues(stored.values) };
  }
  const values = normalizeTTSAuthValues(stored);
  const preset = TTS_PROVIDER_PRESETS.find(({ id }) => id === providerId);
  return { address: resolveTemplate(preset?.provider.request.url ?? '', values), values };
}

const vaultKey = () => resolve(getVaultPath());

function valuesOfVault(): Record<string, unknown> {
  const stored = getConfig('ttsAuthValues');
  if (!isRecord(stored)) return {};
  const path = Object.hasOwn(stored, vaultKey())
    ? vaultKey()
    : findMovedVault(getVaultPath(), Object.keys(stored));
  const values = path === undefined ? undefined : stored[path];
  return isRecord(values) ? values : {};
}
