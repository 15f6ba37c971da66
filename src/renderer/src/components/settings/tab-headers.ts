/*
 * Holds the heading and the description that stand above each settings panel, in English and
 * Chinese. A panel's tab id is the key, and one lookup gives all four strings, from which the
 * reader takes the pair for its language. The lookup table is plain constant data with no state
 * and no fallback, so its completeness rests on the compiler: the record type demands an entry for
 * each id in SettingsTabId and refuses a key that is not one. An id added to that union therefore
 * stops this file from compiling until its header is written.
 */
import type { SettingsTabId } from './settings-tabs';

/**
 * Both languages sit side by side in one entry, unlike the files under texts, which keep one
 * object per language. All four fields are required, so a header cannot be added in one language
 * only.
 */
interface TabHeader {
  /**
   * The language is part of the field name: a reader has to choose titleEn with descEn, or titleZh
   * with descZh, since nothing here picks for it.
   */
  titleEn: string;
  titleZh: string;
  /**
   * The descriptions are free prose and the compiler compares only their type. A change of meaning
   * in descEn has to be carried over to descZh by hand.
   */
  descEn: string;
  descZh: string;
}

/** The title and the description above each panel. */
export const TAB_HEADERS: Record<SettingsTabId, TabHeader> = {
  general: {
    titleEn: 'General Settings',
    titleZh: '通用设置',
    descEn:
      'Customize your workspace configurations, languages, security modes, and automated archive preferences.',
    descZh: '自定义工作区配置、应用语言、命令执行安全模式以及定时自动归档偏好。',
  },
  appearance: {
    titleEn: 'Appearance Settings',
    titleZh: '外观设置',
    descEn:
      'Personalize your application themes, display modes, layout densities, and conversation list preview configurations.',
    descZh: '配置应用色彩主题、黑夜模式、布局间距密度以及左侧会话列表的预览展示方式。',
  },
  providers: {
    titleEn: 'AI Providers',
    titleZh: '供应商配置',
    descEn: 'Configure API endpoints, credentials, and connectivity for artificial intelligence providers.',
    descZh: '配置人工智能服务商的 API 接口地址、鉴权密钥及连接状态。',
  },
  models: {
    titleEn: 'Model Settings',
    titleZh: '模型设置',
    descEn: 'Manage, enable, and prioritize specific AI models for chat and automation tasks.',
    descZh: '管理、启用对话或自动化任务所使用的 AI 模型，并配置主/副模型角色。',
  },
  database: {
    titleEn: 'Database Diagnostics',
    titleZh: '数据库诊断',
    descEn: 'Inspect database index health, storage path allocations, and system troubleshooting metrics.',
    descZh: '检查本地索引数据库健康状况、存储分配情况及系统调试指标。',
  },
  skills: {
    titleEn: 'Skills & Tools',
    titleZh: '技能与工具',
    descEn: 'Configure custom agent behaviors, command configurations, and coding prompts.',
    descZh: '配置自定义 Agent 指令行为、扩展工具链提示词及执行机制。',
  },
  tts: {
    titleEn: 'Voice & Speech',
    titleZh: '语音与音效',
    descEn: 'Configure Speech-to-Text and Text-to-Speech credentials and voice profiles.',
    descZh: '配置语音转文字（STT）和文字转语音（TTS）的底层模型与音色偏好。',
  },
  image: {
    titleEn: 'Image Generation',
    titleZh: '图片生成',
    descEn: 'Manage image generation engines, API keys, and set your default painting engine.',
    descZh: '配置用于智能生图的 API 凭证、模型地址，并设置默认的绘图服务引擎。',
  },
  search: {
    titleEn: 'Web Search Engine',
    titleZh: '网络搜索',
    descEn: 'Enable and configure web-search capabilities for grounding knowledge answers.',
    descZh: '启用并设置网络检索服务提供商，辅助 AI 在对话中获取即时网络知识。',
  },
  schedule: {
    titleEn: 'Task Scheduler',
    titleZh: '定时任务',
    descEn: 'Create background automated schedules, indexing tasks, and recurring AI reminders.',
    descZh: '创建并在后台执行自动定时任务、知识库周期索引与日常 AI 助理提醒。',
  },
  companion: {
    titleEn: 'Desktop Companion',
    titleZh: '桌面伴侣',
    descEn: 'Customize your interactive virtual assistant pet and its integrated models.',
    descZh: '配置桌面悬浮虚拟萌宠伴侣的表现行为与后台支持模型。',
  },
  goal: {
    titleEn: 'Goal Mode',
    titleZh: '目标模式',
    descEn:
      'Goal-oriented dialogue: set a goal and the AI auto-continues until achieved, judged by an independent model.',
    descZh: '目标导向对话：设定目标后 AI 自动续跑直到达成，由独立判断器判定完成。',
  },
  'vector-memory': {
    titleEn: 'Vector Memory',
    titleZh: '向量记忆',
    descEn:
      'Hybrid vector + BM25 retrieval with Auto-Dream. Embeds memories for semantic recall during chat.',
    descZh: '向量 + BM25 混合检索 + Auto-Dream。把记忆向量化，对话时语义召回并注入。',
  },
};
