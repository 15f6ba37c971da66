import type { ChannelConfigMap } from './im-channels';
import type { McpConfig } from './mcp';
import type { ScheduleStore } from './schedule';

export type Theme = 'light' | 'dark' | 'system';
export type ResolvedTheme = 'light' | 'dark';
export type ColorTheme = 'reredorid' | 'cupertino' | 'gruvbox' | 'aurora' | 'linear';
export type Language = 'en' | 'zh';
export type MessageDensity = 'compact' | 'default' | 'comfortable';

/** An LLM endpoint that speaks the OpenAI-compatible protocol. */
export interface ProviderConfig {
  id: string;
  name: string;
  baseURL: string;
  apiKey: string;
  enabled: boolean;
  createdAt: number;
  /** Set on the endpoint that the cloud account manages. */
  isCloud?: boolean;
}

/** What it takes to ask an endpoint something before its provider is saved. */
export type ProviderEndpoint = Pick<ProviderConfig, 'baseURL' | 'apiKey'>;

export interface ModelConfig {
  id: string;
  providerId: string;
  /** The endpoint's own name of the model. */
  modelId: string;
  name: string;
  role: 'primary' | 'secondary';
  isDefault: boolean;
  contextWindow?: number;
  supportsVision?: boolean;
  /** Absent means "chat". */
  kind?: 'chat' | 'embedding';
  embeddingDims?: number;
  isCloud?: boolean;
}

export interface ProviderTestResult {
  success: boolean;
  message: string;
  latencyMs?: number;
}

export interface FetchedModelInfo {
  id: string;
  name?: string;
  contextLength?: number;
  supportsVision?: boolean;
}

export interface LangfuseConfig {
  enabled: boolean;
  host: string;
  publicKey: string;
  secretKey: string;
  userId?: string;
}

export interface SkillsCompatConfig {
  claude: boolean;
  cursor: boolean;
  antigravity: boolean;
}

export interface TTSConfig {
  apiKey: string;
  defaultVoice: string;
  outputPath: string;
}

export const IMAGE_PROVIDER_TYPES = [
  'openai-compatible',
  'openai-image2',
  'volcengine-seedream',
  'google-nano-banana-pro',
] as const;
export type ImageProviderType = (typeof IMAGE_PROVIDER_TYPES)[number];

export interface ImageProviderConfig {
  id: string;
  name: string;
  /** The LLM provider whose endpoint and key are borrowed; empty when the record has its own. */
  providerId: string;
  baseURL: string;
  apiKey: string;
  defaultModel: string;
  providerType: ImageProviderType;
  active: boolean;
  /** Only on a preset that was never saved. */
  description?: string;
}

export interface ImageGenConfig {
  providers: ImageProviderConfig[];
  defaultProviderId: string;
  outputSubdir: string;
}

export const SEARCH_PROVIDER_TYPES = ['bocha', 'metaso', 'exa', 'brave', 'jina', 'custom'] as const;
export type SearchProviderType = (typeof SEARCH_PROVIDER_TYPES)[number];

export interface SearchProviderConfig {
  id: string;
  name: string;
  providerType: SearchProviderType;
  baseURL: string;
  apiKey: string;
  enabled: boolean;
  isDefault: boolean;
}

export interface SearchConfig {
  providers: SearchProviderConfig[];
  defaultProviderId: string;
}

export interface GoalSettings {
  enabled: boolean;
  defaultTurnBudget: number;
  defaultTokenBudget: number;
  judgeEnabled: boolean;
  /** The endpoint's name of the judge's model. */
  judgeModelId?: string;
  /** Absent: the conversation's own provider, if it has that model. */
  judgeProviderId?: string;
}

export interface PetConfig {
  enabled: boolean;
  petType: 'obsidian' | 'codex';
  selectedPetId: string;
  importedPetPaths: string[];
  companionEnabled: boolean;
  companionModelId: string;
}

export interface MemorySystemConfig {
  enabled: boolean;
  /** The `id` of an embedding `ModelConfig`; empty means entries are stored without vectors. */
  embeddingModelId: string;
  hybrid: {
    vectorWeight: number;
    textWeight: number;
    candidateMultiplier: number;
    minScore: number;
    maxResults: number;
    recencyHalfLifeDays: number;
  };
  injectionTokenBudget: number;
  memoryDirName: string;
  dream: {
    light: { enabled: boolean; maxEntriesPerSession: number };
    extract: { enabled: boolean; maxEntriesPerRun: number };
    rem: {
      enabled: boolean;
      lightThreshold: number;
      trigger: string;
      modelRole: string;
      idleTimeoutMin: number;
    };
    deep: {
      enabled: boolean;
      minScore: number;
      minRecallCount: number;
      verifyAgainstFiles: boolean;
      scheduleCron: string;
      promoteRecallCount: number;
      promoteScore: number;
      updateProfile: boolean;
    };
    archive: { maxUnusedDays: number; minScore: number };
  };
}

export interface CloudAuth {
  status: 'signed_in' | 'signed_out';
  email: string;
  accessToken: string;
  expiresAt: string;
  baseUrl: string;
  updatedAt: number;
}

export interface CloudFetchRequest {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  body?: unknown;
}

export interface CloudFetchResponse {
  ok: boolean;
  /** 0 when no response was received. */
  status: number;
  data: unknown;
  error?: string;
}

export interface ThemeAnswer {
  theme: Theme;
  resolved: ResolvedTheme;
}

/** The settings document. A section that is missing from an existing store stays missing until its reader fills it. */
export interface AppSettings {
  vaultPath: string;
  inboxPath: string;
  providers: ProviderConfig[];
  models: ModelConfig[];
  defaultModelId: string;
  theme: Theme;
  colorTheme: ColorTheme;
  bashYoloMode: boolean;
  subagentEnabled: boolean;
  language: Language;
  langfuse: LangfuseConfig;
  skillsCompat: SkillsCompatConfig;
  tts: TTSConfig;
  /** The keys of speech providers by vault path and provider id, with the address that they were entered for. */
  ttsAuthValues?: Record<string, Record<string, { address: string; values: Record<string, string> }>>;
  imageGen: ImageGenConfig;
  imageDescribeModel?: { providerId: string; modelId: string };
  search: SearchConfig;
  mcp: McpConfig;
  disabledBuiltinTools: string[];
  goal: GoalSettings;
  memorySystem: MemorySystemConfig;
  channels: ChannelConfigMap;
  autoCompactTokenThreshold: number;
  zoomFactor: number;
  conversationPreviewLines: number;
  schedule: ScheduleStore;
  pet: PetConfig;
  /** 0 means never. */
  autoArchiveDays?: number;
  /** Absolute or relative to the vault. */
  canvasDir?: string;
  cloudAuth?: CloudAuth;
  /** What the cloud service last sent; null after signing out. */
  cloudAiConfig?: unknown;
  messageDensity?: MessageDensity;
  /** Files of the settings that could not be read and were set aside, until the window has said so. */
  unreadableSettingsFiles?: string[];
}
