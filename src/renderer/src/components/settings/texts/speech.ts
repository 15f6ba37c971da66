/**
 * Supplies the words of the voice panel in two groups: texts that exist once per language, and
 * labels that are shared by both and are read without choosing a language.
 */
const en = {
  ttsTitle: 'Voice Synthesis (TTS)',
  ttsDesc: 'Choose and configure a voice provider for text-to-speech generation.',
  ttsDefaultVoice: 'Default Voice ID',
  ttsVoicePlaceholder: 'e.g. zh_female_cancan_mars_bigtts',
  ttsOutputPath: 'Audio Output Path',
  ttsOutputPlaceholder: 'Default: {vault}/.marigrove/tts/',
  ttsChooseFolder: 'Choose a folder',
};

/**
 * The sample voice ID is an identifier and stays untranslated. In the placeholder, {vault} is
 * literal text, since an ordinary quoted string fills nothing in.
 */
const zh: typeof en = {
  ttsTitle: '语音合成 (TTS)',
  ttsDesc: '选择并配置语音供应商，在 AI 对话中使用语音合成功能。',
  ttsDefaultVoice: '默认音色 ID',
  ttsVoicePlaceholder: '例如 zh_female_cancan_mars_bigtts',
  ttsOutputPath: '音频保存路径',
  ttsOutputPlaceholder: '默认: {vault}/.marigrove/tts/',
  ttsChooseFolder: '选择文件夹',
};

/**
 * Only these texts follow the language. One that is to be translated belongs in en and zh, not
 * among the labels below.
 */
export const SPEECH_TEXT = { en, zh };

/** The same in both languages. */
export const SPEECH_LABELS = {
  loading: '加载语音供应商...',
  provider: 'TTS Provider',
  active: '当前启用',
  configured: '已配置',
  enabled: '已启用',
  customVoice: '自定义音色',
  save: '保存并启用',
  test: '测试试听',
  saved: 'TTS provider 已保存并启用。',
  tested: '测试成功：',
  audioMade: '音频已生成',
  loadFailed: 'Failed to load TTS providers',
  saveFailed: 'Failed to save TTS provider',
  testFailed: 'TTS test failed',
};
