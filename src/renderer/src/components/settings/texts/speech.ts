const en = {
  ttsTitle: 'Voice Synthesis (TTS)',
  ttsDesc: 'Choose and configure a voice provider for text-to-speech generation.',
  ttsDefaultVoice: 'Default Voice ID',
  ttsVoicePlaceholder: 'e.g. zh_female_cancan_mars_bigtts',
  ttsOutputPath: 'Audio Output Path',
  ttsOutputPlaceholder: 'Default: {vault}/.marigrove/tts/',
  ttsChooseFolder: 'Choose a folder',
};

const zh: typeof en = {
  ttsTitle: '语音合成 (TTS)',
  ttsDesc: '选择并配置语音供应商，在 AI 对话中使用语音合成功能。',
  ttsDefaultVoice: '默认音色 ID',
  ttsVoicePlaceholder: '例如 zh_female_cancan_mars_bigtts',
  ttsOutputPath: '音频保存路径',
  ttsOutputPlaceholder: '默认: {vault}/.marigrove/tts/',
  ttsChooseFolder: '选择文件夹',
};

export const SPEECH_TEXT = { en, zh };
