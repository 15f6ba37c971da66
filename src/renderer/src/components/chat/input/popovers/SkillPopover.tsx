import { Bot } from 'lucide-react';

import type { SkillListItem } from '../../../../../../shared/types/skills';
import { Badge } from '../../../ui/Badge';
import { useSkillList } from '../use-skill-and-tool-lists';
import { CaretPopover, NothingFound } from './CaretPopover';
import { filterSkills } from './filter-entries';
import type { PopoverPosition } from './popover-position';
import { useHighlight } from './useHighlight';

interface SkillPopoverProps {
  /** What was typed after the "/". */
  query: string;
  mayBeText: boolean;
  position: PopoverPosition;
  /** The skills that have a chip in the text. */
  selectedIds: string[];
  onSelect: (skill: SkillListItem) => void;
  onClose: () => void;
}

/** Suggestions for "/". Without any skills it renders nothing, but still handles the keys. */
export function SkillPopover({
  query,
  mayBeText,
  position,
  selectedIds,
  onSelect,
  onClose,
}: SkillPopoverProps) {
  const skills = useSkillList() ?? [];
  const found = filterSkills(skills, query, mayBeText);
  const choose = (index: number) => {
    const skill = found[index];
    if (skill) onSelect(skill);
  };
  const isHidden = mayBeText && found.length === 0;
  const { entryProps, activeId } = useHighlight(found.length, choose, { onClose, isHidden });

  if (skills.length === 0 || isHidden) return null;
  if (found.length === 0) {
    return (
      <CaretPopover position={position} label="选择技能" onClose={onClose}>
        <NothingFound>未找到匹配技能</NothingFound>
      </CaretPopover>
    );
  }
  return (
    <CaretPopover
      position={position}
      label="选择技能"
      activeId={activeId}
      width="20rem"
      height="15rem"
      onClose={onClose}
    >
      <div
        aria-hidden
        className="flex items-center justify-between px-2 pt-1 pb-1.5 text-xs font-medium text-muted-foreground"
      >
        选择技能 <Badge>/ 快捷指令</Badge>
      </div>
      {found.map((skill, index) => (
        <div key={skill.id} className="ui-menu-item data-highlighted:bg-indigo/12" {...entryProps(index)}>
          <Bot aria-hidden />
          <div className="min-w-0 flex-1">
            <div className="flex items-center gap-2">
              <span className="truncate">{skill.name}</span>
              {selectedIds.includes(skill.id) && <Badge tone="indigo">已激活</Badge>}
            </div>
            {skill.description && <div className="truncate text-xs text-faint">{skill.description}</div>}
          </div>
        </div>
      ))}
    </CaretPopover>
  );
}
