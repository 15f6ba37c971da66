/*
 * Keeps the old settings for a single speech provider working on top of the provider files. Reads
 * prefer the active provider and fall back to the old settings field by field; writes go to the
 * old settings and to the volcengine provider. The migration and the compat write both end in
 * activate, which stores a provider and then points to it.
 */
import type { TTSConfig } from '../../shared/types/settings';
import type { TTSProviderConfig } from '../../shared/types/speech';
import { log } from '../logging/logger';
import { getTTSConfig, setTTSConfig } from '../settings/config-store';
import { DEFAULT_TEST_TEXT, VOLCENGINE } from './presets';
import {
  readActiveProvider,
  readProviderRuntime,
  setActiveProvider,
  writeProviderConfig,
} from './provider-config';

// Backward compatibility: there was only one speech provider once, and some callers still use its old settings.

const logger = log.scope('tts/migration');
const DEFAULT_VOICE = 'zh_female_cancan_mars_bigtts';
const AUTH_VARS = { api_key: { label: '火山引擎 API Key', required: true } };

/** Migrates the old settings to a provider, once, for people who set up speech before there were several. */
export async function migrateLegacyTTSConfig(): Promise<void> {
  const { apiKey, defaultVoice, outputPath } = getTTSConfig();
  // Without an old key there is nothing to migrate. Any active id ends it too, even one whose file
  // is gone, so a later start cannot overwrite a provider that the user has edited.
  if (!apiKey || (await readActiveProvider()) !== null) return;
  logger.debug('Migrating legacy TTS config to volcengine.json');
  const voice = defaultVoice || DEFAULT_VOICE;
  await activate(
    {
      ...VOLCENGINE,
      defaultVoice: voice,
      outputPath,
      auth_vars: AUTH_VARS,
      test: { text: DEFAULT_TEST_TEXT, voice },
    },
    { api_key: apiKey },
  );
  logger.info('Migration complete: volcengine.json created and activated');
}

/** Returns the settings of the active provider in the old format. */
export async function readTTSConfigCompat(): Promise<TTSConfig> {
  const legacy = getTTSConfig();
  const id = await readActiveProvider();
  const provider = id === null ? null : await readProviderRuntime(id);
  if (!provider) return legacy;
  // The ?? operator lets an empty text of the provider win: a defaultVoice of '' is returned as
  // '', not as the old voice. The old value fills in for a field that is absent, such as a missing
  // api_key.
  return {
    apiKey: provider.auth_values.api_key ?? legacy.apiKey,
    defaultVoice:
      provider.defaultVoice ?? provider.test?.voice ?? provider.voices[0]?.id ?? legacy.defaultVoice,
    outputPath: provider.outputPath ?? legacy.outputPath,
  };
}

/**
 * Makes volcengine the active provider, whichever one was active before. Its template, name and
 * other auth values survive when the file exists; an empty voice list is replaced by that of the
 * preset.
 */
export async function writeTTSConfigCompat(config: TTSConfig): Promise<void> {
  setTTSConfig(config);
  const existing = await readProviderRuntime(VOLCENGINE.id);
  const { apiKey, defaultVoice: voice, outputPath } = config;
  await activate(
    {
      id: VOLCENGINE.id,
      name: existing?.name ?? VOLCENGINE.name,
      active: true,
      defaultVoice: voice || existing?.defaultVoice || DEFAULT_VOICE,
      outputPath,
      request: existing?.request ?? VOLCENGINE.request,
      response: existing?.response ?? VOLCENGINE.response,
      voices: existing?.voices.length ? existing.voices : VOLCENGINE.voices,
      auth_vars: existing?.auth_vars ?? AUTH_VARS,
      test: {
        text: existing?.test?.text ?? DEFAULT_TEST_TEXT,
        voice: voice || existing?.test?.voice || DEFAULT_VOICE,
      },
    },
    { ...existing?.auth_values, api_key: apiKey },
  );
}

/**
 * The file comes first: if writing it throws, the pointer still names the previous provider.
 */
async function activate(provider: TTSProviderConfig, authValues: Record<string, string>): Promise<void> {
  await writeProviderConfig(provider, authValues);
  await setActiveProvider(provider.id);
}
