/*
 * Has a text spoken by synthesizeSpeech and returns its result together with a sentence that tells
 * the model what to say to the user. The sentence comes from messageFor, which chooses it by
 * success, error code and whether the speed was ignored.
 */
import { Type } from 'typebox';

import { synthesizeSpeech } from '../tts/synthesize-speech';
import { defineTool } from './define-tool';

/**
 * Double braces such as {{text}} reach the model as they stand, since a template literal fills in
 * only what follows a dollar sign.
 */
const DESCRIPTION = `将文本转换为语音，生成 MP3 文件。

调用前先检查 .marigrove/tts-providers/_active.json 是否存在。
如果返回的错误包含 NOT_CONFIGURED，说明语音功能尚未配置：
1. 询问用户使用哪个供应商：MiniMax（推荐）、火山引擎/豆包（旧配置会自动迁移）、Fish Audio、百度（免费额度大）或其他
2. 请用户到「设置 → 语音」选择供应商并填写 API Key，不要让用户把密钥发到对话里。
3. 如果那里没有这个供应商，先在 .marigrove/tts-providers/ 写入 JSON 模板 <id>.json（auth_values 留空），并写入 _active.json：{"provider":"<id>"}
模板示例：{"id":"fish-audio","name":"Fish Audio","request":{"url":"https://api.fish.audio/v1/tts","method":"POST","headers":{"Content-Type":"application/json","Authorization":"Bearer {{api_key}}"},"body":{"text":"{{text}}","reference_id":"{{voice}}","format":"mp3"}},"response":{"type":"binary_stream"},"voices":[{"id":"default","name":"默认音色"}],"auth_vars":{"api_key":{"label":"API Key","required":true}},"auth_values":{}}
response.type 可为 binary_stream、base64_json（用 audio_path 指明音频所在路径）或 sse_json；可用变量：text、voice、speed、volume 以及 auth_values 中的各项。

已配置时：voice_type 为音色 ID，不填使用供应商默认音色；speed_ratio 为语速倍率。
每次调用的文本不宜超过约 1000 字，更长的文本请分段合成。`;

export const textToSpeechTool = defineTool({
  name: 'text_to_speech',
  label: '语音合成',
  description: DESCRIPTION,
  parameters: Type.Object({
    text: Type.String({ description: '要转换为语音的文本内容' }),
    voice_type: Type.Optional(Type.String({ description: '音色 ID，不填使用供应商默认音色' })),
    speed_ratio: Type.Optional(
      Type.Number({ minimum: 0.5, maximum: 2, default: 1, description: '语速倍率 0.5-2.0，默认 1.0' }),
    ),
  }),
  parallel: true,
  async run({ text, voice_type: voiceType, speed_ratio: speedRatio }, signal) {
    const result = await synthesizeSpeech({ text, voiceType, speedRatio }, signal);
    // The message comes last, so it would replace one of the same name in the result.
    return { ...result, message: messageFor(result) };
  },
});

function messageFor({
  success,
  error,
  textLength,
  voiceType,
  fileName,
  ignoresSpeed,
}: Awaited<ReturnType<typeof synthesizeSpeech>>): string {
  if (success) {
    // Without this the model might call again with the same speed and get the same sound.
    const speed = ignoresSpeed
      ? '这个服务不能调整语速，速度和原来一样：如实告诉用户，不要为此再次合成。'
      : '';
    return `语音合成成功：${textLength} 字，音色 ${voiceType}，文件 ${fileName}。${speed}请告诉用户合成完成，可以点击播放。`;
  }
  // The code must be spelled as in DESCRIPTION, which explains the setup for it. Other errors are
  // quoted in the sentence.
  return error === 'NOT_CONFIGURED'
    ? '语音功能未配置。请用户到「设置 → 语音」选择供应商并填写 API Key，不要把密钥发到对话里。'
    : `语音合成失败：${error}。请告知用户失败原因。`;
}
