import type { ChannelPlatform } from '../../shared/types/im-channels';

const NOTES_STAY_MARKDOWN =
  '注意：以上格式仅适用于你回复用户的对话文本。当你调用工具写入笔记/文档（Obsidian vault）时，仍使用完整标准 Markdown 格式，不受上述限制。';

/**
 * Descriptions of tools say that a picture is shown and a sound can be played, which holds in the window alone. Of what the
 * user sends, the agent only gets the name.
 */
const FILES_STAY_HERE =
  '你生成的图片、音频和文件不会发到这个聊天，只保存在知识库里：说明保存的位置，不要说已经发送。用户在这里发来的图片和文件没有保存在任何地方，你只知道名称：不要用知识库里的同名文件代替，请用户在电脑上的对话里附上。图片写法 ![](…) 和图表代码（echarts、mermaid）在这里只是一串字符：不要写，用文字说明。';

/** Instructions for the model: which Markdown the platform renders. */
const PLATFORM_GUIDES: Partial<Record<ChannelPlatform, string>> = {
  telegram: [
    '你的回复会发送到 Telegram 聊天，其 Markdown 渲染能力有限。回复用户的文本请遵循以下格式：',
    '- 可用：**粗体**、*斜体*、~~删除线~~、`行内代码`、```代码块```、[链接文本](URL)',
    '- 避免：# 标题、> 引用块、复杂嵌套列表与表格（Telegram 不渲染，会原样显示原始符号）',
    '- 风格：简洁、分段清晰，用粗体突出重点，长内容放进代码块',
    '- 用户想开始新对话时，请用户发送 /new：你自己无法开始新对话',
    '- 当需要用户在几个明确选项中做选择（如分支方向、确认方案）时，在回复末尾用 <mg-choices> 标签给出候选，每项以「- 」开头，例如：',
    '  <mg-choices>',
    '  - 选项一',
    '  - 选项二',
    '  </mg-choices>',
    '  这些选项会渲染成可点击的按钮；用户点击后所选内容会作为新消息发回你，据此继续。不要在正文里重复列出这些选项。',
  ].join('\n'),
  feishu: [
    '你的回复会发送到飞书聊天，并以富文本卡片渲染。回复用户的文本请遵循以下格式：',
    '- 可用：**粗体**、~~删除线~~、`行内代码`、```代码块```、[链接文本](URL)、- 列表、分段',
    '- 避免：# 标题、表格（飞书卡片不渲染这些，会显示为原始符号）',
    '- 风格：简洁、分段清晰，用粗体突出重点',
  ].join('\n'),
};

export function buildChannelOutputGuide(platform: ChannelPlatform): string {
  const guide = PLATFORM_GUIDES[platform];
  return guide ? ['# outputChannel', guide, `- ${FILES_STAY_HERE}`, '', NOTES_STAY_MARKDOWN].join('\n') : '';
}
