/*
 * Feeds the skills into ChipSelector as two groups, enabled above disabled. The query filters
 * both, and a skill that is off stays visible but cannot be chosen.
 */
import { Bot } from 'lucide-react';

import type { SkillListItem } from '../../../../../../shared/types/skills';
import { useText } from '../../../../lib/language';
import { filterSkills } from '../popovers/filter-entries';
import { useSkillList } from '../use-skill-and-tool-lists';
import { ChipSelector } from './ChipSelector';

const TEXT = {
  en: {
    list: { label: 'Skills', placeholder: 'Search skills...', nothingFound: 'No matching skill' },
    enabled: 'Enabled',
    disabled: 'Disabled',
  },
  zh: {
    list: { label: '技能', placeholder: '搜索技能...', nothingFound: '未找到匹配的技能' },
    enabled: '已启用',
    disabled: '已关闭',
  },
};

/**
 * Only an explicit false counts as off; a skill without the field can be chosen.
 */
const isOff = ({ enabled }: SkillListItem): boolean => enabled === false;

interface SkillSelectorProps {
  isGenerating?: boolean;
  onSelect: (skill: SkillListItem) => void;
}

/** Hidden when there are no skills. It has its place before that is known, so that the toolbar does not jump. */
export function SkillSelector({ isGenerating, onSelect }: SkillSelectorProps) {
  const text = useText(TEXT);
  const skills = useSkillList(isGenerating);
  // Undefined means not known yet and passes this test, so the button stays.
  if (skills?.length === 0) return null;

  const find = (query: string) => {
    // Sorted before it is split: each group keeps the order, and Enter takes the best match among
    // the enabled skills.
    const found = filterSkills(skills ?? [], query);
    return [
      { label: text.enabled, items: found.filter((skill) => !isOff(skill)) },
      { label: text.disabled, items: found.filter(isOff) },
    ];
  };
  return (
    <ChipSelector
      icon={<Bot />}
      {...text.list}
      find={find}
      toChoice={(skill) => ({ name: skill.name, description: skill.description, isOff: isOff(skill) })}
      onChoose={onSelect}
    />
  );
}
