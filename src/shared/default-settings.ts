/*
 * Holds the values that count until a person chooses others, and joins the groups into
 * DEFAULT_SETTINGS, the whole document of a new installation. The groups go in by reference:
 * DEFAULT_SETTINGS.goal is DEFAULT_GOAL_SETTINGS itself, so a change made in place to one shows in
 * the other.
 */
import { DEFAULT_SCHEDULE_STORE } from './types/schedule';
import type {
  AppSettings,
  GoalSettings,
  ImageGenConfig,
  LangfuseConfig,
  MemorySystemConfig,
  PetConfig,
  SearchConfig,
  TTSConfig,
} from './types/settings';

export const DEFAULT_LANGFUSE_CONFIG: LangfuseConfig = {
  enabled: false,
  host: 'https://cloud.langfuse.com',
  publicKey: '',
  secretKey: '',
};

export const DEFAULT_TTS_CONFIG: TTSConfig = {
  apiKey: '',
  defaultVoice: 'zh_female_cancan_mars_bigtts',
  outputPath: '',
};

export const DEFAULT_IMAGE_GEN_CONFIG: ImageGenConfig = {
  providers: [],
  defaultProviderId: '',
  outputSubdir: 'images',
};

/**
 * A shallow copy of such a default still shares its list `providers`. Replace the list in the
 * copy: pushing into it would alter the default for the whole process.
 */
export const DEFAULT_SEARCH_CONFIG: SearchConfig = { providers: [], defaultProviderId: '' };

export const DEFAULT_GOAL_SETTINGS: GoalSettings = {
  enabled: true,
  defaultTurnBudget: 50,
  defaultTokenBudget: 5_000_000,
  judgeEnabled: true,
};

export const DEFAULT_PET_CONFIG: PetConfig = {
  enabled: false,
  petType: 'obsidian',
  selectedPetId: '',
  importedPetPaths: [],
  companionEnabled: false,
  companionModelId: '',
};

/**
 * The two weights of `hybrid` add up to 1 (0.7 + 0.3). The cron expression of `deep` stands for
 * 03:17 each day. The group as a whole starts switched off, and within it so do `extract`, `rem`
 * and `deep`.
 */
export const DEFAULT_MEMORY_SYSTEM_CONFIG: MemorySystemConfig = {
  enabled: false,
  embeddingModelId: '',
  hybrid: {
    vectorWeight: 0.7,
    textWeight: 0.3,
    candidateMultiplier: 4,
    minScore: 0.2,
    maxResults: 6,
    recencyHalfLifeDays: 30,
  },
  injectionTokenBudget: 1500,
  memoryDirName: '🧠 Memory',
  dream: {
    light: { enabled: true, maxEntriesPerSession: 10 },
    extract: { enabled: false, maxEntriesPerRun: 10 },
    rem: {
      enabled: false,
      lightThreshold: 5,
      trigger: 'threshold',
      modelRole: 'secondary',
      idleTimeoutMin: 10,
    },
    deep: {
      enabled: false,
      minScore: 0.6,
      minRecallCount: 2,
      verifyAgainstFiles: true,
      scheduleCron: '17 3 * * *',
      promoteRecallCount: 5,
      promoteScore: 0.6,
      updateProfile: true,
    },
    archive: { maxUnusedDays: 90, minScore: 0.5 },
  },
};

/**
 * Unlike the days below, this number is written into DEFAULT_SETTINGS.
 */
export const DEFAULT_AUTO_COMPACT_TOKEN_THRESHOLD = 100_000;

/** Where nothing is stored: no default is written to the settings for it. */
export const DEFAULT_AUTO_ARCHIVE_DAYS = 30;

/** The settings document of a new installation. */
export const DEFAULT_SETTINGS: AppSettings = {
  vaultPath: '',
  inboxPath: '',
  providers: [],
  models: [],
  defaultModelId: '',
  theme: 'light',
  colorTheme: 'linear',
  bashYoloMode: false,
  subagentEnabled: false,
  language: 'en',
  langfuse: DEFAULT_LANGFUSE_CONFIG,
  skillsCompat: { claude: true, cursor: false, antigravity: false },
  tts: DEFAULT_TTS_CONFIG,
  imageGen: DEFAULT_IMAGE_GEN_CONFIG,
  search: DEFAULT_SEARCH_CONFIG,
  mcp: { servers: [], disabledTools: [] },
  disabledBuiltinTools: [],
  goal: DEFAULT_GOAL_SETTINGS,
  memorySystem: DEFAULT_MEMORY_SYSTEM_CONFIG,
  channels: {},
  autoCompactTokenThreshold: DEFAULT_AUTO_COMPACT_TOKEN_THRESHOLD,
  zoomFactor: 1,
  conversationPreviewLines: 0,
  schedule: DEFAULT_SCHEDULE_STORE,
  pet: DEFAULT_PET_CONFIG,
};
