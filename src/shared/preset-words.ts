import type { Language } from './types/settings';

/** Names and notes of the providers and voices that ship with the program, as the records hold them, in English. */
const ENGLISH: Readonly<Record<string, string>> = {
  'Marigrove 托管服务': 'Marigrove managed service',

  // Web search
  '博查 AI': 'Bocha AI',
  秘塔搜索: 'Metaso Search',

  // Images
  '字节 Seedream 4.5': 'ByteDance Seedream 4.5',
  '硅基流动 Flux': 'SiliconFlow Flux',
  '质量最高，指令遵循最强，价格较高': 'The best quality, and follows instructions most closely. Costs more.',
  '中文 prompt 友好，性价比高': 'Understands Chinese prompts well. Good value.',
  '开源模型（Flux、SD3），价格低': 'Open models (Flux, SD3). Low prices.',
  代理转发多家模型: 'Gives access to the models of many providers.',
  'Gemini 原生生图，支持图片编辑': "Gemini's own image model. Can also edit images.",

  // Speech
  '火山引擎 / 豆包语音': 'Volcano Engine / Doubao Voice',
  'MiniMax 语音': 'MiniMax Voice',
  '火山引擎 API Key': 'Volcano Engine API Key',
  '字节系中文 TTS，当前默认预设。': 'Chinese voices by ByteDance. This is the default.',
  '国内常用中文 TTS，适合多音色和角色语音。':
    'Widely used Chinese voices, good for several speakers and characters.',
  '高质量语音与音色克隆，返回二进制音频流。': 'Fine speech and cloned voices.',
  '适合支持 /audio/speech 的兼容网关。': 'For any compatible service that offers /audio/speech.',
  灿灿: 'Cancan (female)',
  淳厚男声: 'Warm male voice',
  婉笑: 'Wanxiao (female)',
  青涩男声: 'Young male voice',
  少女音: "Girl's voice",
  御姐音: 'Confident female voice',
  默认音色: 'Default voice',
};

const CHINESE: Readonly<Record<string, string>> = { 'OpenAI Compatible': 'OpenAI 兼容', Model: '模型' };

/** The text in the window's language. A text that is not in the table, such as a name of the person's own, stays as it is. */
export const sayPreset = (text: string, language: Language): string =>
  (language === 'zh' ? CHINESE : ENGLISH)[text] ?? text;

/** The descriptions of the preset skills are in both languages: the Chinese sentences, then the English ones. */
const BOTH_LANGUAGES = /^(.*。)([a-z][^\p{Script=Han}]*)$/isu;

/** The half that is in this language; a description in one language stays as it is. */
export function sayDescription(description: string, language: Language): string {
  const [, zh, en] = BOTH_LANGUAGES.exec(description) ?? [];
  return { en, zh }[language] ?? description;
}
