import { Eye, Lock, Pencil, Trash2 } from 'lucide-react';

import type { SkillListItem } from '../../../../shared/types/skills';
import { Badge } from '../ui/Badge';
import { IconButton } from '../ui/Button';
import { ListRow } from '../ui/ListRow';
import { Toggle } from '../ui/Toggle';
import { getCategoryLabel, isReadOnly, SOURCES, STAGES } from './skill-labels';
import { getSwitchTip } from './skill-texts';

const SHOWN_TAGS = 3;

interface SkillCardProps {
  skill: SkillListItem;
  isSelected: boolean;
  onOpen: () => void;
  onDelete: () => void;
  onToggle: () => void;
}

/** A click anywhere on the card opens the skill, except on its switch and its buttons. */
export function SkillCard({ skill, isSelected, onOpen, onDelete, onToggle }: SkillCardProps) {
  const { name, description, source, category, stage, scenario, tags = [], enabled } = skill;
  const isOn = enabled !== false;
  const origin = SOURCES.find(({ id }) => id === source);
  return (
    <ListRow className="skill-card" data-off={!isOn || undefined} data-selected={isSelected || undefined}>
      <div className="flex items-center gap-2">
        <Toggle
          on={isOn}
          onClick={onToggle}
          aria-label={name}
          data-tip={getSwitchTip(isOn)}
          className="relative"
        />
        <button type="button" className="skill-open" onClick={onOpen}>
          {name}
        </button>
        <Badge tone={origin?.tone}>{origin?.label}</Badge>
        {isReadOnly(skill) && <Lock className="size-3.5 shrink-0 text-faint" aria-hidden />}
      </div>
      {description && <p className="mt-2 line-clamp-2 text-sm text-muted-foreground">{description}</p>}
      <div className="mt-auto flex flex-col gap-1.5 pt-2.5">
        {(category || stage || scenario) && (
          <div className="flex flex-wrap gap-1">
            {category && <Badge>{getCategoryLabel(category)}</Badge>}
            {stage && <Badge tone={STAGES.find(({ id }) => id === stage)?.tone}>{stage}</Badge>}
            {scenario && (
              <Badge className="max-w-full border bg-transparent">
                <span className="truncate">{scenario}</span>
              </Badge>
            )}
          </div>
        )}
        {tags.length > 0 && (
          <p className="truncate text-xs text-muted-foreground">
            {tags
              .slice(0, SHOWN_TAGS)
              .map((tag) => `#${tag}`)
              .join(' ')}
            {tags.length > SHOWN_TAGS && ` +${tags.length - SHOWN_TAGS}`}
          </p>
        )}
      </div>
      <div className="skill-actions right-2 bottom-2">
        {isReadOnly(skill) ? (
          <IconButton label="View" className="size-7" onClick={onOpen}>
            <Eye />
          </IconButton>
        ) : (
          <>
            <IconButton label="Edit" className="size-7" onClick={onOpen}>
              <Pencil />
            </IconButton>
            <IconButton label="Delete" className="size-7 hover:text-destructive" onClick={onDelete}>
              <Trash2 />
            </IconButton>
          </>
        )}
      </div>
    </ListRow>
  );
}
