/*
 * Holds the built-in provider templates that the settings offer as a starting point. Each one
 * describes a request with "{{name}}" placeholders, which resolveTemplate fills, and the response
 * type by which parseResponse finds the audio. The preset function builds them all in one shape,
 * and the volcengine one also serves the migration of the old settings.
 */
import type { TTSProviderConfig, TTSProviderPreset } from '../../shared/types/speech';

/**
 * Ten characters long, a number that the speech tests rely on.
 */
export const DEFAULT_TEST_TEXT = '你好，语音配置测试。';

/**
 * Shared by the presets; those that need more values spread it and add their own.
 */
const apiKey = { api_key: { label: 'API Key', required: true } };
const json = { 'Content-Type': 'application/json' };
const bearer = { ...json, Authorization: 'Bearer {{api_key}}' };

/**
 * Leaves out what preset fills in itself: id and name come as arguments, outputPath starts empty,
 * and test is derived from the default voice.
 */
type Template = Omit<TTSProviderConfig, 'id' | 'name' | 'outputPath' | 'test'>;

/**
 * Writes id and name twice, for the entry in the list and for the provider inside it, so that the
 * two cannot differ.
 */
const preset = (
  id: string,
  name: string,
  description: string,
  region: TTSProviderPreset['region'],
  { active, defaultVoice = '', request, response, voices, auth_vars }: Template,
): TTSProviderPreset => ({
  id,
  name,
  description,
  region,
  provider: {
    id,
    name,
    active,
    defaultVoice,
    outputPath: '',
    request,
    response,
    voices,
    auth_vars,
    test: { text: DEFAULT_TEST_TEXT, voice: defaultVoice },
  },
});

/**
 * The additions field is a JSON text inside the JSON body, not a nested object, so resolveTemplate
 * sees it as one string. It holds no placeholder and passes through unchanged.
 */
const volcengine = preset('volcengine', '火山引擎 / 豆包语音', '字节系中文 TTS，当前默认预设。', 'cn', {
  active: true,
  defaultVoice: 'zh_female_cancan_mars_bigtts',
  request: {
    url: 'https://openspeech.bytedance.com/api/v3/tts/unidirectional',
    method: 'POST',
    headers: { ...json, 'x-api-key': '{{api_key}}', 'X-Api-Resource-Id': 'volc.service_type.10029' },
    body: {
      req_params: {
        text: '{{text}}',
        speaker: '{{voice}}',
        additions: JSON.stringify({
          disable_markdown_filter: true,
          enable_language_detector: true,
          disable_default_bit_rate: true,
          max_length_to_filter_parenthesis: 0,
          cache_config: { text_type: 1, use_cache: true },
        }),
        audio_params: { format: 'mp3', sample_rate: 24000 },
      },
    },
  },
  response: { type: 'sse_json' },
  voices: [
    { id: 'zh_female_cancan_mars_bigtts', name: '灿灿', gender: 'female' },
    { id: 'zh_male_chunhou_mars_bigtts', name: '淳厚男声', gender: 'male' },
    { id: 'zh_female_wanxiao_mars_bigtts', name: '婉笑', gender: 'female' },
  ],
  auth_vars: apiKey,
});

/** The provider of the old settings, from when there was only one. */
export const VOLCENGINE = volcengine.provider;

/**
 * The tests fix this order. An audio_path is needed where the audio lies deeper than the default
 * "data": with "data.audio" the parser steps into data and then takes audio. The compatible
 * gateway has base_url and model among its auth_vars, because its template uses them as
 * placeholders; a base URL that ends in /v1 gives a request to /v1/audio/speech.
 */
export const TTS_PROVIDER_PRESETS: TTSProviderPreset[] = [
  volcengine,
  preset('minimax', 'MiniMax 语音', '国内常用中文 TTS，适合多音色和角色语音。', 'cn', {
    active: false,
    defaultVoice: 'male-qn-qingse',
    request: {
      url: 'https://api.minimaxi.com/v1/t2a_v2?GroupId={{group_id}}',
      method: 'POST',
      headers: bearer,
      body: {
        model: 'speech-02-hd',
        text: '{{text}}',
        stream: false,
        voice_setting: { voice_id: '{{voice}}', speed: '{{speed}}', vol: '{{volume}}', pitch: 0 },
        audio_setting: { sample_rate: 32000, bitrate: 128000, format: 'mp3', channel: 1 },
      },
    },
    response: { type: 'base64_json', audio_path: 'data.audio' },
    voices: [
      { id: 'male-qn-qingse', name: '青涩男声', gender: 'male' },
      { id: 'female-shaonv', name: '少女音', gender: 'female' },
      { id: 'female-yujie', name: '御姐音', gender: 'female' },
    ],
    auth_vars: { ...apiKey, group_id: { label: 'Group ID', required: true } },
  }),
  preset('fish-audio', 'Fish Audio', '高质量语音与音色克隆，返回二进制音频流。', 'cn', {
    active: false,
    defaultVoice: 'default',
    request: {
      url: 'https://api.fish.audio/v1/tts',
      method: 'POST',
      headers: bearer,
      body: { text: '{{text}}', reference_id: '{{voice}}', format: 'mp3' },
    },
    response: { type: 'binary_stream' },
    voices: [{ id: 'default', name: '默认音色' }],
    auth_vars: apiKey,
  }),
  preset('openai-compatible', 'OpenAI Compatible', '适合支持 /audio/speech 的兼容网关。', 'global', {
    active: false,
    defaultVoice: 'alloy',
    request: {
      url: '{{base_url}}/audio/speech',
      method: 'POST',
      headers: bearer,
      body: { model: '{{model}}', voice: '{{voice}}', input: '{{text}}' },
    },
    response: { type: 'binary_stream' },
    voices: [
      { id: 'alloy', name: 'Alloy', gender: 'neutral' },
      { id: 'verse', name: 'Verse', gender: 'neutral' },
      { id: 'shimmer', name: 'Shimmer', gender: 'female' },
    ],
    auth_vars: {
      ...apiKey,
      base_url: { label: 'Base URL', required: true, default: 'https://api.openai.com/v1' },
      model: { label: 'Model', required: true, default: 'tts-1' },
    },
  }),
];
