/*
 * Lists the skills that fit the text typed after "/" and hands the chosen one to onSelect. The
 * skills go through filterSkills into one array, found, which is both drawn and counted by
 * useHighlight, so an index from the keyboard or the mouse leads back to the right skill. The
 * component keeps no state of its own: query, position and closing belong to the parent.
 */
import { Bot } from 'lucide-react';

import type { SkillListItem } from '../../../../../../shared/types/skills';
import { useText } from '../../../../lib/language';
import { Badge } from '../../../ui/Badge';
import { useSkillList } from '../use-skill-and-tool-lists';
import { CaretPopover, NothingFound } from './CaretPopover';
import { filterSkills } from './filter-entries';
import type { PopoverPosition } from './popover-position';
import { useHighlight } from './useHighlight';

const TEXT = {
  en: { title: 'Choose a skill', hint: '/ shortcut', nothingFound: 'No matching skill', active: 'Active' },
  zh: { title: '选择技能', hint: '/ 快捷指令', nothingFound: '未找到匹配技能', active: '已激活' },
};

/**
 * Words after "/" that are not skills; while one of them is being typed, "No matching skill" would
 * be misleading.
 */
const COMMANDS = ['compact', 'goal'];
/**
 * True for a beginning, not for more than the word, and case-sensitive: "go" fits goal, "goals"
 * and "Go" fit nothing.
 */
const isCommand = (query: string): boolean => COMMANDS.some((name) => name.startsWith(query));

interface SkillPopoverProps {
  /** What was typed after the "/". */
  query: string;
  position: PopoverPosition;
  /** The skills that have a chip in the text. */
  selectedIds: string[];
  onSelect: (skill: SkillListItem) => void;
  onClose: () => void;
}

/** Suggestions for "/". Without any skills it renders nothing. */
export function SkillPopover({ query, position, selectedIds, onSelect, onClose }: SkillPopoverProps) {
  const text = useText(TEXT);
  const skills = useSkillList() ?? [];
  const found = filterSkills(skills, query);
  const choose = (index: number) => {
    const skill = found[index];
    if (skill) onSelect(skill);
  };
  // Stays above the early returns, because hooks must run in the same order on each render. With
  // no entries, Enter and the arrows are left to the editor.
  const { entryProps, activeId } = useHighlight(found.length, choose, { query, onClose });

  if (found.length === 0) {
    // An empty query gets here only without skills, since a blank query matches each of them.
    if (skills.length === 0 || isCommand(query)) return null;
    return (
      <CaretPopover position={position} label={text.title} onClose={onClose}>
        <NothingFound>{text.nothingFound}</NothingFound>
      </CaretPopover>
    );
  }
  return (
    <CaretPopover
      position={position}
      label={text.title}
      activeId={activeId}
      width="20rem"
      height="15rem"
      onClose={onClose}
    >
      <div
        aria-hidden
        className="flex items-center justify-between px-2 pt-1 pb-1.5 text-xs font-medium text-muted-foreground"
      >
        {text.title} <Badge>{text.hint}</Badge>
      </div>
      {found.map((skill, index) => (
        <div key={skill.id} className="ui-menu-item data-highlighted:bg-indigo/12" {...entryProps(index)}>
          <Bot aria-hidden />
          <div className="min-w-0 flex-1">
            <div className="flex items-center gap-2">
              <span className="truncate">{skill.name}</span>
              {selectedIds.includes(skill.id) && <Badge tone="indigo">{text.active}</Badge>}
            </div>
            {skill.description && <div className="truncate text-xs text-faint">{skill.description}</div>}
          </div>
        </div>
      ))}
    </CaretPopover>
  );
}
