/*
 * Holds the conversation starters and builds their prompts. writePrompt composes the prompt of
 * each entry while the module loads, and promptFor adds a request for English answers where the
 * reader's language is English. isScenarioPrompt recognises both forms, because the addition goes
 * to the end and the common beginning stays untouched.
 */
import type { Language } from '../../../../../shared/types/settings';

/** A conversation starter: one click sends its prompt, and the agent says what it can do and asks for what it needs. */
export interface Scenario {
  /**
   * Must be unique: the buttons use it as their React key. It also selects the icon in
   * SCENARIO_ICONS, so renaming an id there or here alone leads to the fallback icon.
   */
  id: string;
  /**
   * An emoji, which ScenarioBar does not show: it picks its icon by the id.
   */
  icon: string;
  /**
   * The keys are the language codes, since the label is looked up with the current language.
   */
  label: { en: string; zh: string };
  /** Sent as a user message that is not shown. */
  prompt: string;
}

/** The same in every version of the program: stored prompts are told by it. */
const BEGINNING = '我是一名内容创作者/博主，选择了「';

/**
 * Shared by the scenarios that need a voice. It makes the agent look for the settings file first
 * and say so when no speech service is set up, before it offers audio.
 */
const NO_SPEECH =
  '先用 list_files 看 .marigrove/tts-providers：没有 _active.json，说明还没有配置语音服务。先说明这一点，请我到「设置 → 语音（Voice）」选择一个会说我的语言的服务，中文如豆包，英文如 Fish Audio。';

/**
 * The order here is the order of the buttons. The prompts are built as soon as this array is
 * evaluated: writePrompt may stand below because function declarations are hoisted, but BEGINNING
 * and NO_SPEECH are constants and must stay above.
 */
export const SCENARIOS: Scenario[] = [
  {
    id: 'image-generation',
    icon: '🎨',
    label: { en: 'Generate Images', zh: '生图' },
    prompt: writePrompt(
      'AI 生图',
      [
        '先用 load_skill 加载「gpt-image-2」，按其中的方法写提示词并生成图片。',
        '没有 generate_image 工具，说明还没有配置图片供应商：先请我到「设置 → 图片」填写 API Key，不要答应能画图。',
        '可以制作文章封面、插画、海报、头像和社交媒体配图，也可以按参考图延续同一种风格。',
        '可以选择画幅比例、风格和张数；图片保存在知识库里，能直接插入笔记。',
      ],
      '简单介绍你能做什么（3-4 点），然后问我：想画什么主题或风格，图片用在哪里。',
    ),
  },
  {
    id: 'audio-generation',
    icon: '🎵',
    label: { en: 'Generate Audio', zh: '生音频' },
    prompt: writePrompt(
      '生成音频',
      [
        '先用 load_skill 加载「doubao-open-tts」，按其中的说明合成语音。',
        NO_SPEECH,
        '可以把笔记、文章或口播稿变成自然的人声，也可以先替我润色成适合朗读的稿子。',
        '可以选择音色和语速；音频文件会保存下来，并能在对话里直接播放。',
      ],
      '简单介绍你能做什么（3-4 点），然后问我：音频的内容是什么，用在哪里，给谁听。',
    ),
  },
  {
    id: 'podcast-generation',
    icon: '🎙️',
    label: { en: 'Generate Podcast', zh: '生成播客' },
    prompt: writePrompt(
      '生成播客',
      [
        '用 load_skill 加载「nano-banana-2」或「nano-banana-pro」，制作节目封面和配图。',
        '用 load_skill 加载「doubao-open-tts」，为每位主持人配上声音。',
        NO_SPEECH,
        '可以写单人讲述、双人对谈或访谈的脚本，素材可以来自我的笔记、网页或文档。',
        '脚本存为笔记，音频和封面存为文件，方便随时修改和发布。',
      ],
      '用 3-4 步简单介绍制作流程，然后问我：播客的主题是什么，有没有参考资料，喜欢什么风格。',
    ),
  },
  {
    id: 'video-generation',
    icon: '🎬',
    label: { en: 'Generate Video', zh: '生成视频' },
    prompt: writePrompt(
      '生成视频',
      [
        '用 load_skill 加载「remotion-video」和「remotion-best-practices」，用代码制作并渲染视频。',
        '需要画面素材时，用 load_skill 加载「gpt-image-2」生成图片。',
        '可以制作知识讲解、数据动画、产品介绍和片头片尾，横屏竖屏都可以。',
        '工程和成片都保存在本地，之后可以继续修改。',
      ],
      '简单介绍你能做什么（3-4 点），然后问我：想做哪一类视频，主题是什么，发布在哪个平台。',
    ),
  },
  {
    id: 'markdown-docs',
    icon: '📝',
    label: { en: 'Write Document', zh: '写文档' },
    prompt: writePrompt(
      '写文档',
      [
        '用 load_skill 加载「obsidian-markdown」，写出带双链、标注和属性的规范笔记。',
        '思路还不清楚时，用 load_skill 加载「brainstorming」，先和我一起理清结构。',
        '可以写文章、方案、教程、会议纪要和读书笔记，并引用知识库里已有的内容。',
        '文档直接保存到知识库，可以逐段修改。',
      ],
      '简单介绍你能做什么（3-4 点），然后问我：想写哪一类文档，主题是什么，有没有参考资料。',
    ),
  },
  {
    id: 'html-report',
    icon: '📊',
    label: { en: 'HTML Report / Slides', zh: 'HTML 报告' },
    prompt: writePrompt(
      'HTML 报告/演示',
      [
        '用 load_skill 加载「fireworks-tech-graph」绘制技术图，数据图表用 ECharts 绘制。',
        '可以制作数据报告、可视化长文和能在浏览器里翻页的演示。',
        '成品是单个 HTML 文件，保存在本地，打开就能看，也方便分享。',
      ],
      '简单介绍你能做什么（3-4 点），然后问我：主题是什么，给谁看，需要包含哪些数据或内容。',
    ),
  },
  {
    id: 'pptx',
    icon: '📽️',
    label: { en: 'Create PPTX', zh: '写 PPTX' },
    prompt: writePrompt(
      '制作 PPT',
      [
        '用 load_skill 加载「pptx」，生成可以继续编辑的 PPTX 文件。',
        '需要架构图或流程图时，用 load_skill 加载「fireworks-tech-graph」绘制。',
        '可以从一个主题、一篇笔记或一份大纲开始，配上讲稿备注，文件保存在本地。',
      ],
      '简单介绍你能做什么（3-4 点），然后问我：主题是什么，给谁讲，大约多少页，喜欢什么风格。',
    ),
  },
  {
    id: 'deep-research',
    icon: '🔍',
    label: { en: 'Deep Research', zh: '深度调研' },
    prompt: writePrompt(
      '深度外部调研',
      [
        '用 load_skill 加载「brain-research」，按步骤拆解问题、收集证据、交叉验证。',
        '用 load_skill 加载「web-search」，搜索并阅读网上的一手资料。',
        '没有 web_search 工具，说明还没有配置搜索服务：先说明这一点，请我到「设置 → 搜索」添加一个擅长我的语言的服务，中文如博查，英文如 Brave。',
        '可以做行业分析、竞品对比、技术选型和事实核查，每个结论都注明来源。',
        '调研报告保存为笔记，并与知识库里的相关内容相连。',
      ],
      '简单介绍你能做什么（3-4 点），然后问我：调研的主题是什么，要多深、多广，最关心哪些问题。',
    ),
  },
  {
    id: 'brainstorm',
    icon: '💡',
    label: { en: 'Brainstorm', zh: '脑暴创新' },
    prompt: writePrompt(
      '脑暴创新',
      [
        '用 load_skill 加载「brainstorming」，用不同的思考方法发散，再收敛到可行的方案。',
        '用 load_skill 加载「web-search」，从外部案例里找灵感。',
        '可以想选题、起名字、设计活动或解决一个难题，并把想法整理成笔记。',
      ],
      '简单介绍你能做什么（3-4 点），然后问我：主题或要解决的问题是什么，有哪些限制或偏好的方向。',
    ),
  },
];

/** The prompts are in Chinese; whoever reads English is answered in English. */
export const promptFor = ({ prompt }: Scenario, language: Language): string =>
  language === 'en' ? `${prompt}\n\n请全程用英语回答。` : prompt;

/**
 * Compares only the start, so the name of the scenario and the abilities can change without losing
 * older prompts. The match is exact: a blank in front of the text makes it false, and so does a
 * scenario prompt that was not built by writePrompt, such as "Begin".
 */
export const isScenarioPrompt = (text: string): boolean => text.startsWith(BEGINNING);

/**
 * Wraps the three parts in fixed sentences. BEGINNING ends with an opening bracket that is closed
 * after the name: "AI 生图" gives "…选择了「AI 生图」场景。". The request is put after "请", so it has to start
 * with a verb and without a "请" of its own.
 */
function writePrompt(scenario: string, abilities: string[], request: string): string {
  // Each ability becomes one line of a Markdown list, so an ability should not contain a line
  // break.
  const list = abilities.map((ability) => `- ${ability}`).join('\n');
  return `${BEGINNING}${scenario}」场景。\n\n你的能力：\n${list}\n\n请${request}`;
}
