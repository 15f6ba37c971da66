import type { ComponentProps } from 'react';

import type { Language } from '../../../../shared/types/settings';
import type { SkillListItem, SkillSource, SkillStage } from '../../../../shared/types/skills';
import type { Badge } from '../ui/Badge';

type Tone = ComponentProps<typeof Badge>['tone'];

/** Where a skill comes from. All but the first are other agent tools, whose skills are read-only here. */
export const SOURCES: { id: SkillSource; label: Record<Language, string>; tone: Tone }[] = [
  { id: 'vault', label: { en: 'Vault', zh: '知识库' }, tone: 'indigo' },
  { id: 'claude', label: { en: 'Claude', zh: 'Claude' }, tone: 'warning' },
  { id: 'cursor', label: { en: 'Cursor', zh: 'Cursor' }, tone: 'info' },
  { id: 'antigravity', label: { en: 'Antigravity', zh: 'Antigravity' }, tone: 'success' },
];

export const STAGES: { id: SkillStage; label: Record<Language, string>; tone: Tone }[] = [
  { id: 'capture', label: { en: 'capture', zh: '捕获' }, tone: 'warning' },
  { id: 'organize', label: { en: 'organize', zh: '整理' }, tone: 'purple' },
  { id: 'distill', label: { en: 'distill', zh: '提炼' }, tone: 'cyan' },
  { id: 'express', label: { en: 'express', zh: '表达' }, tone: 'pink' },
];

interface Category {
  id: string;
  icon?: string;
  label: Record<Language, string>;
}

/** The categories that a person can choose. */
export const CATEGORIES: Category[] = [
  { id: 'search', icon: '🔍', label: { en: 'Search', zh: '搜索' } },
  { id: 'knowledge', icon: '🧠', label: { en: 'Knowledge', zh: '知识管理' } },
  { id: 'image', icon: '🎨', label: { en: 'Images', zh: '图片生成' } },
  { id: 'creation', icon: '📝', label: { en: 'Writing and creation', zh: '内容创作' } },
  { id: 'video', icon: '🎬', label: { en: 'Video', zh: '视频制作' } },
];

/** The categories that only the automatic classification sets. */
const AUTOMATIC_CATEGORIES: Category[] = [
  { id: 'automation', label: { en: 'automation', zh: '自动化' } },
  { id: 'writing', label: { en: 'writing', zh: '写作' } },
  { id: 'coding', label: { en: 'coding', zh: '编程' } },
  { id: 'analysis', label: { en: 'analysis', zh: '分析' } },
  { id: 'research', label: { en: 'research', zh: '研究' } },
  { id: 'creative', label: { en: 'creative', zh: '创意' } },
  { id: 'management', label: { en: 'management', zh: '管理' } },
  { id: 'communication', label: { en: 'communication', zh: '沟通' } },
];

const findCategory = (key: string) => [...CATEGORIES, ...AUTOMATIC_CATEGORIES].find(({ id }) => id === key);

export const getCategoryLabel = (key: string, language: Language): string =>
  findCategory(key)?.label[language] ?? key;

export const getCategoryHeading = (key: string, language: Language): string =>
  [findCategory(key)?.icon, getCategoryLabel(key, language)].filter(Boolean).join(' ');

/** Skills of other agent tools have ids like "claude:skill-name"; a colon in any other name means nothing. */
export function getExternalSource(skillId: string): SkillSource | undefined {
  const [key, rest] = skillId.split(':', 2);
  return rest === undefined ? undefined : SOURCES.slice(1).find(({ id }) => id === key)?.id;
}

/** Whether the library only offers to view a skill. */
export const isReadOnly = ({ source }: SkillListItem): boolean => source !== 'vault';

/** Skills that ship with the program come back, so they have no bin. They can be edited. */
export const isDeletable = (skill: SkillListItem): boolean => !isReadOnly(skill) && skill.isPreset !== true;
