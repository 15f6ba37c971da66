/*
 * Ties each settings tab to its icon, its texts by language and the component that fills it. A
 * panel is kept as a component and not as an element, so this table renders none of them: whoever
 * shows a tab has to create the panel and pass it the props. All panels share one props type,
 * which makes them interchangeable in the table, and those that take no props, such as
 * SkillsCompatSettings and TTSSettingsPanel, fit it as well. The position in the array is the only
 * thing that carries the order.
 */
import {
  Bot,
  Brain,
  Clock,
  Cloud,
  Database,
  Globe,
  Heart,
  Image,
  Palette,
  Settings,
  Sparkles,
  Target,
  Volume2,
} from 'lucide-react';
import type { ComponentType, ReactNode } from 'react';

import type {
  ColorTheme,
  Language,
  MessageDensity,
  ModelConfig,
  ProviderConfig,
  Theme,
} from '../../../../shared/types/settings';
import { AppearanceSettingsPanel } from './appearance/AppearanceSettingsPanel';
import { CompanionSettingsPanel } from './companion/CompanionSettingsPanel';
import { DbDebugPanel } from './database/DbDebugPanel';
import { GeneralSettingsPanel } from './general/GeneralSettingsPanel';
import { GoalSettingsPanel } from './goal/GoalSettingsPanel';
import { ImageGenSettingsPanel } from './images/ImageGenSettingsPanel';
import { VectorMemoryPanel } from './memory/VectorMemoryPanel';
import { ModelSettingsPanel } from './models/ModelSettingsPanel';
import { ProviderSettingsPanel } from './providers/ProviderSettingsPanel';
import { ScheduleSettingsPanel } from './schedule/ScheduleSettingsPanel';
import { SearchSettingsPanel } from './search/SearchSettingsPanel';
import { SkillsCompatSettings } from './skill-sources/SkillsCompatSettings';
import { TTSSettingsPanel } from './speech/TTSSettingsPanel';

/** What the shell hands over; each panel takes what it needs. */
export interface SettingsPanelProps {
  vaultPath: string;
  /**
   * The result is unknown on purpose of the type: a panel can await the end of the change but
   * can't read a value from it without a check.
   */
  onChangeVault: () => Promise<unknown>;
  inboxPath: string;
  onInboxPathChange: (path: string) => void;
  /**
   * Takes no path, so the text to save has to be held by whoever supplies these props. A panel
   * reports an edit through onInboxPathChange and then calls this, which can be awaited.
   */
  onSaveInboxPath: () => Promise<void>;
  vaultFolders: string[];
  themeSetting: Theme;
  onThemeChange: (theme: Theme) => void;
  /**
   * Independent of themeSetting: each of the two has its own type and its own callback, and a
   * change of one says nothing about the other.
   */
  colorTheme: ColorTheme;
  onColorThemeChange: (theme: ColorTheme) => void;
  messageDensity: MessageDensity;
  onDensityChange: (density: MessageDensity) => void;
  /**
   * A plain number, so the type excludes neither zero nor fractions; limits have to come from the
   * control or from the receiver.
   */
  conversationPreviewLines: number;
  onPreviewLinesChange: (lines: number) => void;
  /**
   * There is no matching prop with the current language. A panel that needs it reads it elsewhere,
   * as SkillsCompatSettings does with useLanguage.
   */
  onLanguageChange: (language: Language) => void;
  models: ModelConfig[];
  providers: ProviderConfig[];
  /**
   * An id and not a model, so it has to be looked up in models. The types don't promise a match,
   * and a lookup has to cope with finding none.
   */
  defaultModelId: string;
  /**
   * Editing and duplicating hand over the whole model, while deleting, choosing the default and
   * changing the role need only its id.
   */
  onEditModel: (model: ModelConfig) => void;
  onDeleteModel: (id: string) => void;
  onSetDefault: (id: string) => void;
  onDuplicateModel: (model: ModelConfig) => void;
  /**
   * The role type is taken from ModelConfig by index, so a role added there is accepted here
   * without a second change.
   */
  onRoleChange: (id: string, role: ModelConfig['role']) => void;
  onAddProvider: () => void;
  onEditProvider: (provider: ProviderConfig) => void;
  onDeleteProvider: (id: string) => void;
  /**
   * Carries no provider, unlike onEditProvider: the receiver can't learn from this call which
   * provider the models should come from.
   */
  onAddModelsFromProvider: () => void;
  /**
   * The only optional entry, so a panel has to check that it is there before it calls it or offers
   * a control for it.
   */
  onStartOnboarding?: () => void;
}

export interface SettingsTab {
  /**
   * Differs for each tab in the table below. The type is a plain string, so the compiler doesn't
   * notice a duplicate.
   */
  id: string;
  /**
   * A finished element, created once when the module loads, in contrast to panel. The table sets
   * no size or class on it.
   */
  icon: ReactNode;
  /** In the column of tabs. */
  name: Record<Language, string>;
  /** Above the panel, with the description. */
  title: Record<Language, string>;
  /**
   * Record demands an entry for every Language, here as in name and title: a language added to
   * that type stops the build until each tab has its texts.
   */
  description: Record<Language, string>;
  /**
   * With strict function types, a panel that requires a prop outside SettingsPanelProps is
   * rejected in the table; a new need is met by adding a field to that interface.
   */
  panel: ComponentType<SettingsPanelProps>;
}

/** The tabs of the settings, in their order. */
export const SETTINGS_TABS: readonly SettingsTab[] = [
  {
    id: 'general',
    icon: <Settings />,
    name: { en: 'General', zh: '通用' },
    title: { en: 'General Settings', zh: '通用设置' },
    description: {
      en: 'Customize your workspace configurations, languages, security modes, and automated archive preferences.',
      zh: '自定义工作区配置、应用语言、命令执行安全模式以及定时自动归档偏好。',
    },
    panel: GeneralSettingsPanel,
  },
  {
    id: 'appearance',
    icon: <Palette />,
    name: { en: 'Appearance', zh: '外观' },
    title: { en: 'Appearance Settings', zh: '外观设置' },
    description: {
      en: 'Personalize your application themes, display modes, layout densities, and conversation list preview configurations.',
      zh: '配置应用色彩主题、黑夜模式、布局间距密度以及左侧会话列表的预览展示方式。',
    },
    panel: AppearanceSettingsPanel,
  },
  {
    id: 'providers',
    icon: <Cloud />,
    name: { en: 'Providers', zh: '供应商' },
    title: { en: 'AI Providers', zh: '供应商配置' },
    description: {
      en: 'Configure API endpoints, credentials, and connectivity for artificial intelligence providers.',
      zh: '配置人工智能服务商的 API 接口地址、鉴权密钥及连接状态。',
    },
    panel: ProviderSettingsPanel,
  },
  {
    id: 'models',
    icon: <Bot />,
    name: { en: 'Models', zh: '模型' },
    title: { en: 'Model Settings', zh: '模型设置' },
    description: {
      en: 'Manage, enable, and prioritize specific AI models for chat and automation tasks.',
      zh: '管理、启用对话或自动化任务所使用的 AI 模型，并配置主/副模型角色。',
    },
    panel: ModelSettingsPanel,
  },
  {
    id: 'database',
    icon: <Database />,
    name: { en: 'Database', zh: '数据库' },
    title: { en: 'Database Diagnostics', zh: '数据库诊断' },
    description: {
      en: 'Inspect database index health, storage path allocations, and system troubleshooting metrics.',
      zh: '检查本地索引数据库健康状况、存储分配情况及系统调试指标。',
    },
    panel: DbDebugPanel,
  },
  {
    id: 'skills',
    icon: <Sparkles />,
    name: { en: 'Skills', zh: '技能' },
    title: { en: 'Skills & Tools', zh: '技能与工具' },
    description: {
      en: 'Skills of other agent tools.',
      zh: '其他 Agent 工具的技能。',
    },
    panel: SkillsCompatSettings,
  },
  {
    id: 'tts',
    icon: <Volume2 />,
    name: { en: 'Voice', zh: '语音' },
    title: { en: 'Voice & Speech', zh: '语音与音效' },
    description: {
      en: 'Choose who reads texts aloud, and with which voice.',
      zh: '选择朗读文本的供应商和音色。',
    },
    panel: TTSSettingsPanel,
  },
  {
    id: 'image',
    icon: <Image />,
    name: { en: 'Images', zh: '图片' },
    title: { en: 'Image Generation', zh: '图片生成' },
    description: {
      en: 'Manage image generation engines, API keys, and set your default painting engine.',
      zh: '配置用于智能生图的 API 凭证、模型地址，并设置默认的绘图服务引擎。',
    },
    panel: ImageGenSettingsPanel,
  },
  {
    id: 'search',
    icon: <Globe />,
    name: { en: 'Search', zh: '搜索' },
    title: { en: 'Web Search Engine', zh: '网络搜索' },
    description: {
      en: 'Enable and configure web-search capabilities for grounding knowledge answers.',
      zh: '启用并设置网络检索服务提供商，辅助 AI 在对话中获取即时网络知识。',
    },
    panel: SearchSettingsPanel,
  },
  {
    id: 'schedule',
    icon: <Clock />,
    name: { en: 'Schedule', zh: '定时' },
    title: { en: 'Task Scheduler', zh: '定时任务' },
    description: {
      en: 'Let the agent work at set times.',
      zh: '让 AI 在设定的时间执行任务。',
    },
    panel: ScheduleSettingsPanel,
  },
  {
    id: 'companion',
    icon: <Heart />,
    name: { en: 'Companion', zh: '伴侣' },
    title: { en: 'Desktop Companion', zh: '桌面伴侣' },
    description: {
      en: 'Customize your interactive virtual assistant pet and its integrated models.',
      zh: '配置桌面悬浮虚拟萌宠伴侣的表现行为与后台支持模型。',
    },
    panel: CompanionSettingsPanel,
  },
  {
    id: 'goal',
    icon: <Target />,
    name: { en: 'Goal', zh: '目标' },
    title: { en: 'Goal Mode', zh: '目标模式' },
    description: {
      en: 'Goal-oriented dialogue: set a goal and the AI auto-continues until achieved, judged independently.',
      zh: '目标导向对话：设定目标后 AI 自动续跑直到达成，由独立判断器判定完成。',
    },
    panel: GoalSettingsPanel,
  },
  {
    id: 'vector-memory',
    icon: <Brain />,
    name: { en: 'Memory', zh: '记忆' },
    title: { en: 'Vector Memory', zh: '向量记忆' },
    description: {
      en: 'Hybrid vector + BM25 retrieval with Auto-Dream. Embeds memories for semantic recall during chat.',
      zh: '向量 + BM25 混合检索 + Auto-Dream。把记忆向量化，对话时语义召回并注入。',
    },
    panel: VectorMemoryPanel,
  },
];
