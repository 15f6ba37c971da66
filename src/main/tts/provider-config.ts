/*
 * Stores the speech providers of a vault, one JSON file each, with _active.json beside them to
 * name the active one. A read parses the file, normalizes it and then adds the auth values that
 * are kept outside the vault; a write takes the opposite way and leaves auth_values empty in the
 * file. Reading a single provider or the pointer gives null for a missing or malformed file, while
 * saving throws.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

import { isFileStem, readPlainText, writeFileAtomic } from '../../platform/files';
import type { TTSProviderConfig, TTSProviderRuntime, TTSProviderSettings } from '../../shared/types/speech';
import { requireVaultPath } from '../vault/current-vault';
import { changeFile } from '../vault/files/change-file';
import { audioFolderOf } from '../vault/files/entered-folder';
import { makeFolder } from '../vault/files/vault-folder';
import { storeAuthValues, withStoredValues } from './auth-values';
import { TTS_PROVIDER_PRESETS } from './presets';
import { normalizeTTSActiveProvider, normalizeTTSProviderRuntime } from './provider-normalizers';

/**
 * Looks up the vault on each call, because another one can be opened meanwhile. Throws when none
 * is open.
 */
export function getProvidersDir(): string {
  const vault = requireVaultPath();
  return join(vault, '.marigrove', 'tts-providers');
}

/** Validates the id against path traversal. A leading "_" would name a file that belongs to no provider. */
export function getProviderFilePath(providerId: string): string {
  if (!isFileStem(providerId) || providerId.startsWith('_')) throw new Error('Invalid TTS provider config');
  return join(getProvidersDir(), `${providerId}.json`);
}

/**
 * Cannot collide with a provider, since getProviderFilePath refuses ids with a leading "_".
 */
const getActiveFilePath = (): string => join(getProvidersDir(), '_active.json');

function ensureProvidersDir(): string {
  const folder = getProvidersDir();
  makeFolder(folder);
  return folder;
}

/** The id of the active provider; null when there is none. */
export async function readActiveProvider(): Promise<string | null> {
  const pointer = await readJson(getActiveFilePath).then(normalizeTTSActiveProvider, () => null);
  return pointer?.provider.trim() || null;
}

/**
 * Does not check that the provider exists, so the pointer may name one without a file.
 */
export async function setActiveProvider(providerId: string): Promise<void> {
  ensureProvidersDir();
  await writeJson(getActiveFilePath(), { provider: providerId });
}

export const readProviderRuntime = (providerId: string): Promise<TTSProviderRuntime | null> =>
  readJson(() => getProviderFilePath(providerId)).then(
    (stored) => readRuntime(providerId, stored),
    () => null,
  );

/** All valid providers of the vault; skips invalid files. */
export async function listProviderRuntimes(): Promise<TTSProviderRuntime[]> {
  // Creates the folder first, because readdir would reject in a vault that has none yet. The name
  // _active passes the filter below, but its id is refused and becomes null.
  const names = await readdir(ensureProvidersDir());
  const ids = names.filter((name) => name.endsWith('.json')).map((name) => name.slice(0, -'.json'.length));
  const providers = await Promise.all(ids.map(readProviderRuntime));
  return providers.filter((provider) => provider !== null);
}

export async function readTTSProviderSettings(): Promise<TTSProviderSettings> {
  const providers = await listProviderRuntimes();
  return { activeProvider: await readActiveProvider(), providers, presets: TTS_PROVIDER_PRESETS };
}

/** Saves a provider: its API keys in the encrypted settings, everything else in its file. */
export async function writeProviderConfig(
  config: TTSProviderConfig,
  authValues: Record<string, string> = {},
): Promise<void> {
  // Comes first so that an invalid id throws before any key is stored.
  const path = getProviderFilePath(config.id);
  ensureProvidersDir();
  storeAuthValues(config, authValues);
  const { outputPath } = config;
  // For an empty or absent outputPath this is not an object, and spreading it below changes
  // nothing.
  const folder = outputPath && { outputPath: audioFolderOf(outputPath, requireVaultPath()) };
  await writeJson(path, { ...config, ...folder, auth_values: {} });
}

/**
 * Takes unchecked input and returns what a fresh read finds. Saving with active false leaves the
 * pointer as it is, even if it names this provider.
 */
export async function saveProviderRuntime(input: unknown): Promise<TTSProviderRuntime> {
  const provider = normalizeTTSProviderRuntime(input);
  if (!provider) throw new Error('Invalid TTS provider config');
  await writeProviderConfig(provider, provider.auth_values);
  if (provider.active) await setActiveProvider(provider.id);
  const saved = await readProviderRuntime(provider.id);
  if (!saved) throw new Error(`Failed to save TTS provider "${provider.id}"`);
  return saved;
}

async function readRuntime(providerId: string, stored: unknown): Promise<TTSProviderRuntime | null> {
  const provider = normalizeTTSProviderRuntime(stored);
  if (!provider) return null;
  // Looks up the stored values under the name of the file, not under the id written inside it.
  const auth_values = await withStoredValues({ ...provider, id: providerId }, provider.auth_values);
  return { ...provider, auth_values };
}

/**
 * Takes the path as a function so that an error in building it, such as no open vault, becomes a
 * rejection that the readers turn into null.
 */
const readJson = async (path: () => string): Promise<unknown> => JSON.parse(await readPlainText(path()));
const writeJson = (path: string, value: object) =>
  changeFile(path, () => writeFileAtomic(path, JSON.stringify(value, null, 2))); // an agent may be editing the file
