/*
 * Reads and stores the app's configuration: single values by key, the lists of providers and
 * models, and the themes. Theme changes are also pushed as events, so that a page need not poll
 * for them. A cloud request passes through here as well.
 */
import { event, request } from '../channel';
import type {
  AppSettings,
  CloudFetchRequest,
  CloudFetchResponse,
  ColorTheme,
  FetchedModelInfo,
  ModelConfig,
  ProviderConfig,
  ProviderEndpoint,
  ProviderTestResult,
  ResolvedTheme,
  Theme,
  ThemeAnswer,
} from '../types/settings';

/**
 * The key of GET_CONFIG is checked, but the value is unknown in both directions: the caller has to
 * narrow what it reads, and a wrong type for a key compiles on writing. Setting, reading and
 * announcing the theme use three different types, so a value from one does not simply fit another.
 */
export const SETTINGS_CHANNELS = {
  GET_CONFIG: request<[key: keyof AppSettings], unknown>('config:get'),
  SET_CONFIG: request<[key: keyof AppSettings, value: unknown], void>('config:set'),
  PROVIDER_GET_ALL: request<[], ProviderConfig[]>('config:get-providers'),
  PROVIDER_SAVE_ALL: request<[providers: ProviderConfig[]], void>('config:save-providers'),
  PROVIDER_TEST: request<[config: ProviderEndpoint], ProviderTestResult>('config:test-provider'),
  PROVIDER_FETCH_MODELS: request<[config: ProviderEndpoint], FetchedModelInfo[]>('config:fetch-models'),
  MODEL_GET_ALL: request<[], ModelConfig[]>('config:get-models'),
  MODEL_SAVE_ALL: request<[models: ModelConfig[]], void>('config:save-models'),
  MODEL_GET_DEFAULT_ID: request<[], string>('config:get-default-model-id'),
  MODEL_SET_DEFAULT_ID: request<[id: string], void>('config:set-default-model-id'),
  THEME_GET: request<[], ThemeAnswer>('config:get-theme'),
  THEME_SET: request<[theme: Theme], void>('config:set-theme'),
  COLOR_THEME_GET: request<[], ColorTheme>('config:get-color-theme'),
  COLOR_THEME_SET: request<[theme: ColorTheme], void>('config:set-color-theme'),

  THEME_CHANGED: event<ResolvedTheme>('config:theme-changed'),
  COLOR_THEME_CHANGED: event<ColorTheme>('config:color-theme-changed'),

  CLOUD_FETCH: request<[req: CloudFetchRequest], CloudFetchResponse>('cloud:fetch'),
};
