/*
 * Gives typed access to the settings, which lie in one store under `settings.<key>`. Reading
 * starts with the raw value from `getConfig`; most typed getters then replace what is invalid, so
 * callers need not check it again. Larger sections pass through `readSection` first, which stores
 * the defaults when no record is there, so reading such a section can also write. Setters end in
 * `setConfig`, and they differ in whether they merge with the stored section or replace it. The
 * functions for models and providers are passed on from `ai-config-store`.
 */
import {
  DEFAULT_AUTO_COMPACT_TOKEN_THRESHOLD,
  DEFAULT_GOAL_SETTINGS,
  DEFAULT_IMAGE_GEN_CONFIG,
  DEFAULT_LANGFUSE_CONFIG,
  DEFAULT_PET_CONFIG,
  DEFAULT_SEARCH_CONFIG,
  DEFAULT_TTS_CONFIG,
} from '../../shared/default-settings';
import { DEFAULT_SCHEDULE_STORE, type ScheduleStore } from '../../shared/types/schedule';
import type {
  AppSettings,
  ColorTheme,
  GoalSettings,
  ImageGenConfig,
  LangfuseConfig,
  PetConfig,
  SearchConfig,
  Theme,
  TTSConfig,
} from '../../shared/types/settings';
import { booleanOr, isRecord, numberOr, textList, textOr } from '../../shared/values';
import { log } from '../logging/logger';
import {
  normalizeImageGenConfig,
  normalizeLangfuseConfig,
  normalizePetConfig,
  normalizeScheduleStore,
  normalizeSearchConfig,
  normalizeTTSConfig,
} from './config-normalizers';
import { store } from './settings-store';

export {
  getDefaultModelId,
  getModels,
  getProviderById,
  getProviders,
  saveModels,
  saveProviders,
  setDefaultModelId,
} from './ai-config-store';
export { store };

const logger = log.scope('config-store');

/** The stored value of a setting, not normalized; null when there is none. */
export const getConfig = (key: keyof AppSettings): unknown => store.get(`settings.${key}`) ?? null;
/**
 * Stores the value unchecked, because validation happens on reading. With undefined the setting is
 * removed.
 */
export const setConfig = (key: keyof AppSettings, value: unknown): void =>
  store.set(`settings.${key}`, value);
/**
 * The cast checks nothing: fields can be missing or have another type than `AppSettings` says.
 */
export const getAllSettings = (): Partial<AppSettings> => store.get('settings') as Partial<AppSettings>;

/** The vault that the program opens when it starts; empty when none has been chosen. */
export const getStoredVaultPath = (): string => textOr(getConfig('vaultPath'), '');

export function getTheme(): Theme {
  const theme = getConfig('theme');
  // A missing or unknown value, such as 'blue', ends as 'system'.
  return theme === 'light' || theme === 'dark' ? theme : 'system';
}
export const setTheme = (theme: Theme): void => setConfig('theme', theme);

export function getColorTheme(): ColorTheme {
  // 'reredorid' is absent because it is the fallback, for itself as well as for missing and
  // unknown names. Any other new theme must be added here, or it is read back as 'reredorid' after
  // being stored.
  const known: ColorTheme[] = ['cupertino', 'gruvbox', 'aurora', 'linear'];
  return known.find((theme) => theme === getConfig('colorTheme')) ?? 'reredorid';
}
export const setColorTheme = (theme: ColorTheme): void => setConfig('colorTheme', theme);

/**
 * Only a stored boolean true turns this on; the text 'true' does not.
 */
export const getBashYoloMode = (): boolean => booleanOr(getConfig('bashYoloMode'), false);
export const setBashYoloMode = (enabled: boolean): void => setConfig('bashYoloMode', enabled);

export const getSubagentEnabled = (): boolean => booleanOr(getConfig('subagentEnabled'), false);
export const setSubagentEnabled = (enabled: boolean): void => setConfig('subagentEnabled', enabled);

export const getDisabledBuiltinTools = (): string[] => textList(getConfig('disabledBuiltinTools'));

export const getAutoCompactTokenThreshold = (): number =>
  numberOr(getConfig('autoCompactTokenThreshold'), DEFAULT_AUTO_COMPACT_TOKEN_THRESHOLD);
export const setAutoCompactTokenThreshold = (tokens: number): void =>
  setConfig('autoCompactTokenThreshold', tokens);

/** A stored record is returned as it is, without defaults for missing fields. */
export function getGoalSettings(): GoalSettings {
  const stored = getConfig('goal');
  // The defaults are copied so that a caller who changes the result does not change the shared
  // object. Unlike the sections below, they are not stored here.
  return isRecord(stored) ? (stored as GoalSettings & typeof stored) : { ...DEFAULT_GOAL_SETTINGS };
}

export function getLangfuseConfig(): LangfuseConfig {
  return normalizeLangfuseConfig(readSection('langfuse', 'Langfuse', DEFAULT_LANGFUSE_CONFIG));
}
/**
 * Merges into the normalized section, so invalid fields that were still on disk are repaired by
 * this write. A field passed as undefined overrides the current one; to keep a field, leave it
 * out.
 */
export const setLangfuseConfig = (changes: Partial<LangfuseConfig>): void =>
  setConfig('langfuse', { ...getLangfuseConfig(), ...changes });

export function getTTSConfig(): TTSConfig {
  return normalizeTTSConfig(readSection('tts', 'TTS', DEFAULT_TTS_CONFIG), DEFAULT_TTS_CONFIG);
}
/**
 * Replaces the whole section without merging; `getTTSConfig` normalizes it when it is read.
 */
export const setTTSConfig = (config: TTSConfig): void => setConfig('tts', config);

export function getImageGenConfig(): ImageGenConfig {
  // The defaults serve twice: here for a section that is missing, and in the normalizer for single
  // fields that are invalid.
  const stored = readSection('imageGen', 'Image generation', DEFAULT_IMAGE_GEN_CONFIG);
  return normalizeImageGenConfig(stored, DEFAULT_IMAGE_GEN_CONFIG);
}
export function setImageGenConfig(config: ImageGenConfig): void {
  // Fields missing from `config` come from the defaults, not from what was stored before.
  // `providers` and `outputSubdir` stand after `...config` so that their completed forms win. The
  // folder needs `||`, because trimming '  ' gives '', which `??` would keep.
  setConfig('imageGen', {
    ...DEFAULT_IMAGE_GEN_CONFIG,
    ...config,
    providers: config.providers.map((provider) => ({
      ...provider,
      providerType: provider.providerType ?? 'openai-compatible',
      providerId: provider.providerId ?? '',
    })),
    outputSubdir: config.outputSubdir?.trim() || DEFAULT_IMAGE_GEN_CONFIG.outputSubdir,
  });
}

export function getSearchConfig(): SearchConfig {
  const stored = readSection('search', 'Search', DEFAULT_SEARCH_CONFIG);
  return normalizeSearchConfig(stored, DEFAULT_SEARCH_CONFIG);
}
/**
 * A field that is left out returns to its default, even if another value was stored.
 */
export const setSearchConfig = (config: SearchConfig): void =>
  setConfig('search', { ...DEFAULT_SEARCH_CONFIG, ...config });

export function getPetConfig(): PetConfig {
  return normalizePetConfig(readSection('pet', 'Pet', DEFAULT_PET_CONFIG), DEFAULT_PET_CONFIG);
}
export function setPetConfig(changes: Partial<PetConfig>): void {
  const current = getPetConfig();
  // The set keeps the first of equal paths in their order: ['a', 'b', 'a', 5] becomes ['a', 'b'].
  // Anything but a list leaves the current paths alone.
  const importedPetPaths = Array.isArray(changes.importedPetPaths)
    ? [...new Set(textList(changes.importedPetPaths))]
    : current.importedPetPaths;
  // `importedPetPaths` must come last, or the raw list in `changes` would replace the cleaned one.
  setConfig('pet', { ...current, ...changes, importedPetPaths });
}

export function getScheduleStore(): ScheduleStore {
  return normalizeScheduleStore(readSection('schedule', 'Schedule', DEFAULT_SCHEDULE_STORE));
}
export const setScheduleStore = (schedule: ScheduleStore): void => setConfig('schedule', schedule);

/**
 * Reads a section and stores its defaults if it is missing. Invalid fields stay on disk; the normalizers replace them
 * in the returned values.
 */
function readSection(key: keyof AppSettings, title: string, defaults: object): unknown {
  const stored = getConfig(key);
  // Any record is enough, even one with invalid fields; overwriting it would lose the fields that
  // are still good.
  if (isRecord(stored)) return stored;
  logger.debug(`${title} config missing, initializing defaults`);
  try {
    setConfig(key, defaults);
  } catch (error) {
    logger.warn(`${title} defaults could not be stored:`, error); // reading must work on a full disk
  }
  // This is the shared default object itself, so whoever receives it must not modify it.
  return defaults;
}
