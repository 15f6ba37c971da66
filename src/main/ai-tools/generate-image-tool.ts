/*
 * Gives the agent a tool that makes an image from a text and returns a Markdown link to it. The
 * options go unchanged to generateImage, whose outcome then decides among three answers: the
 * result with the link added, a fixed notice about settings, or the failure as it came.
 */
import { Type } from 'typebox';

import { generateImage } from '../image-gen/image-gen-service';
import { defineTool } from './define-tool';

const DESCRIPTION = `根据文字描述生成一张图片，并保存到 vault 的 .marigrove/images 目录。
如果返回错误 NOT_CONFIGURED，说明图片生成功能尚未配置：请引导用户到设置页的“图片”标签页选择供应商并填写 API Key。
已支持的适配器：OpenAI 兼容接口、OpenAI Image 2、Seedream（火山方舟）、Nano Banana Pro（Gemini）。
宽高默认 1024x1024；quality 可选 low/medium/high/standard/hd/auto；style 可选 vivid/natural（供应商支持时有效）。`;

export const generateImageTool = defineTool({
  name: 'generate_image',
  label: '生成图片',
  description: DESCRIPTION,
  parameters: Type.Object({
    prompt: Type.String({ description: '图片描述（越详细越好）' }),
    width: Type.Optional(Type.Number({ description: '宽度，默认 1024' })),
    height: Type.Optional(Type.Number({ description: '高度，默认 1024' })),
    model: Type.Optional(Type.String({ description: '可选模型名，不填使用默认模型' })),
    quality: Type.Optional(
      Type.String({
        description: '质量，如 low/medium/high/standard/hd/auto；每个模型只接受其中几种，见供应商的技能',
      }),
    ),
    style: Type.Optional(Type.String({ description: '风格，如 vivid/natural（供应商支持时有效）' })),
  }),
  parallel: true,
  async run(options, signal) {
    const result = await generateImage(options, signal);
    if (result.success) return { ...result, markdown: `![](${result.fileName})` };
    // Other failures keep their own details. This one is swapped for a message that tells the
    // model what to ask of the user, and DESCRIPTION names the same code.
    return result.error === 'NOT_CONFIGURED' ? NOT_CONFIGURED : result;
  },
});

const NOT_CONFIGURED = {
  success: false,
  error: 'NOT_CONFIGURED',
  message: '图片生成功能未配置。请引导用户到设置页的“图片”标签页选择供应商并配置 API Key。',
};
