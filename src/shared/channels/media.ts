/*
 * Groups three services behind similar requests: speech, image generation and web search. Each has
 * providers that can be listed, saved, tested and chosen as the one to use. There are no events,
 * so a page that shows providers has to ask again after an edit, unless the answer already holds
 * what it needs.
 */
import { request } from '../channel';
import type { ImageGenOptions, ImageGenResult, ImageProviderList } from '../types/images';
import type { EditOutcome, TestOutcome } from '../types/outcome';
import type { PresetSkillReset, SearchProviderList } from '../types/search';
import type { ImageProviderConfig, SearchProviderConfig, TTSConfig } from '../types/settings';
import type { TTSProviderRuntime, TTSProviderSettings, TTSSynthesisResult } from '../types/speech';

/**
 * Image and search edits report through EditOutcome, while the speech setters answer with nothing
 * or with the provider. A speech test names a provider by id; image and search tests take the
 * whole record, so values still being edited can be sent. TTS_GET_AUDIO may answer null,
 * IMAGE_GET_DATA may not. The 'search:' prefix is also used by the note index channels, so a new
 * name must be free in both groups, since equal strings are one channel.
 */
export const MEDIA_CHANNELS = {
  TTS_GET_CONFIG: request<[], TTSConfig>('tts:get-config'),
  TTS_SET_CONFIG: request<[config: TTSConfig], void>('tts:set-config'),
  TTS_GET_AUDIO: request<[filePath: string], string | null>('tts:get-audio'),
  TTS_GET_PROVIDER_SETTINGS: request<[], TTSProviderSettings>('tts:get-provider-settings'),
  TTS_SAVE_PROVIDER: request<[provider: TTSProviderRuntime], TTSProviderRuntime>('tts:save-provider'),
  TTS_SET_ACTIVE_PROVIDER: request<[providerId: string], void>('tts:set-active-provider'),
  TTS_TEST_PROVIDER: request<[providerId: string], TTSSynthesisResult>('tts:test-provider'),
  IMAGE_GENERATE: request<[options: ImageGenOptions], ImageGenResult>('image:generate'),
  /** With a side length in pixels: a small square copy, cut at the longer sides. */
  IMAGE_GET_DATA: request<[filePath: string, side?: number], string>('image:get-data'),
  IMAGE_GET_PROVIDERS: request<[], ImageProviderList>('image:get-providers'),
  /** Answers with the record as it was stored. */
  IMAGE_SAVE_PROVIDER: request<
    [provider: ImageProviderConfig],
    EditOutcome & { saved?: ImageProviderConfig }
  >('image:save-provider'),
  IMAGE_DELETE_PROVIDER: request<[providerId: string], EditOutcome>('image:delete-provider'),
  IMAGE_SET_DEFAULT: request<[providerId: string], EditOutcome>('image:set-default'),
  IMAGE_TEST_PROVIDER: request<[provider: ImageProviderConfig], TestOutcome>('image:test-provider'),
  SEARCH_GET_PROVIDERS: request<[], SearchProviderList>('search:get-providers'),
  SEARCH_SAVE_PROVIDER: request<[provider: SearchProviderConfig], EditOutcome>('search:save-provider'),
  SEARCH_DELETE_PROVIDER: request<[providerId: string], EditOutcome>('search:delete-provider'),
  SEARCH_SET_DEFAULT: request<[providerId: string], EditOutcome>('search:set-default'),
  SEARCH_TEST_PROVIDER: request<[provider: SearchProviderConfig], TestOutcome>('search:test-provider'),
  SEARCH_RESET_PRESET_SKILLS: request<[], PresetSkillReset>('search:reset-preset-skills'),
};
