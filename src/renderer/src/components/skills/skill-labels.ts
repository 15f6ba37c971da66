import type { ComponentProps } from 'react';

import type { SkillListItem, SkillSource, SkillStage } from '../../../../shared/types/skills';
import type { Badge } from '../ui/Badge';

type Tone = ComponentProps<typeof Badge>['tone'];

/** Where a skill comes from. All but the first are other agent tools, whose skills are read-only here. */
export const SOURCES: { id: SkillSource; label: string; tone: Tone }[] = [
  { id: 'vault', label: 'Vault', tone: 'indigo' },
  { id: 'claude', label: 'Claude', tone: 'warning' },
  { id: 'cursor', label: 'Cursor', tone: 'info' },
  { id: 'antigravity', label: 'Antigravity', tone: 'success' },
];

export const STAGES: { id: SkillStage; tone: Tone }[] = [
  { id: 'capture', tone: 'warning' },
  { id: 'organize', tone: 'purple' },
  { id: 'distill', tone: 'cyan' },
  { id: 'express', tone: 'pink' },
];

/** The categories that a person can choose. The automatic classification has others, which are shown by their keys. */
export const CATEGORIES = [
  { id: 'search', icon: '🔍', label: '搜索' },
  { id: 'knowledge', icon: '🧠', label: '知识管理' },
  { id: 'image', icon: '🎨', label: '图片生成' },
  { id: 'creation', icon: '📝', label: '内容创作' },
  { id: 'video', icon: '🎬', label: '视频制作' },
];

const findCategory = (key: string) => CATEGORIES.find(({ id }) => id === key);

export const getCategoryLabel = (key: string): string => findCategory(key)?.label ?? key;

export function getCategoryHeading(key: string): string {
  const category = findCategory(key);
  return category ? `${category.icon} ${category.label}` : key;
}

/** Skills of other agent tools have ids like "claude:skill-name"; a colon in any other name means nothing. */
export function getExternalSource(skillId: string): SkillSource | undefined {
  const [key, rest] = skillId.split(':', 2);
  return rest === undefined ? undefined : SOURCES.slice(1).find(({ id }) => id === key)?.id;
}

/** Whether the library only offers to view a skill. */
export const isReadOnly = ({ source, isPreset }: SkillListItem): boolean =>
  source !== 'vault' || isPreset === true;
