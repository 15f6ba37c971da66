/*
 * Draws one skill as a card with a switch, its name, badges, tags and action buttons. It holds no
 * state: `skill` and `isSelected` come from the parent, and clicks go back through the callbacks.
 * `isReadOnly` and `isDeletable` decide which actions are offered, while labels follow the current
 * language.
 */
import { Eye, Lock, Pencil, Trash2 } from 'lucide-react';

import type { SkillListItem } from '../../../../shared/types/skills';
import { useLanguage } from '../../lib/language';
import { Badge } from '../ui/Badge';
import { IconButton } from '../ui/Button';
import { ListRow } from '../ui/ListRow';
import { Toggle } from '../ui/Toggle';
import { getCategoryLabel, isDeletable, isReadOnly } from './skill-labels';
import { PANEL_TEXT } from './skill-texts';
import { SourceBadge, StageBadge } from './SkillBadges';

/**
 * Limits the tags on a card; the rest are counted. Five tags show as the first three followed by '
 * +2', and exactly three show no count.
 */
const SHOWN_TAGS = 3;

interface SkillCardProps {
  skill: SkillListItem;
  isSelected: boolean;
  /**
   * Called by the name as well as by the view or edit button, so the receiver has to tell reading
   * from editing by the skill itself.
   */
  onOpen: () => void;
  /**
   * Reachable only for a skill that is not read-only and that `isDeletable` accepts.
   */
  onDelete: () => void;
  /**
   * Gets no new value, so the parent has to work it out from the skill. The switch is there for
   * read-only skills too.
   */
  onToggle: () => void;
}

/** A click anywhere on the card opens the skill, except on its switch and its buttons. */
export function SkillCard({ skill, isSelected, onOpen, onDelete, onToggle }: SkillCardProps) {
  const language = useLanguage();
  const text = PANEL_TEXT[language];
  // The default covers missing tags, so `tags.length` below can be read without a check.
  const { name, description, source, category, stage, scenario, tags = [], enabled } = skill;
  // Only an explicit `false` turns the skill off; one without the field counts as on.
  const isOn = enabled !== false;
  // React leaves out an attribute that is `undefined` but writes `false` on a data attribute as
  // the text "false", which a selector such as `[data-off]` would still match. Hence the `||
  // undefined`.
  return (
    <ListRow className="skill-card" data-off={!isOn || undefined} data-selected={isSelected || undefined}>
      <div className="flex items-center gap-2">
        <Toggle
          on={isOn}
          onClick={onToggle}
          aria-label={name}
          data-tip={text.switchTip(isOn)}
          className="relative"
        />
        <button type="button" className="skill-open" onClick={onOpen}>
          {name}
        </button>
        <SourceBadge source={source} />
        {isReadOnly(skill) && <Lock className="size-3.5 shrink-0 text-faint" aria-hidden />}
      </div>
      {description && <p className="mt-2 line-clamp-2 text-sm text-muted-foreground">{description}</p>}
      <div className="mt-auto flex flex-col gap-1.5 pt-2.5">
        {(category || stage || scenario) && (
          <div className="flex flex-wrap gap-1">
            {category && <Badge>{getCategoryLabel(category, language)}</Badge>}
            {stage && <StageBadge stage={stage} />}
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
          <IconButton label={text.view} className="size-7" onClick={onOpen}>
            <Eye />
          </IconButton>
        ) : (
          <>
            <IconButton label={text.edit} className="size-7" onClick={onOpen}>
              <Pencil />
            </IconButton>
            {isDeletable(skill) && (
              <IconButton label={text.delete} className="size-7 hover:text-destructive" onClick={onDelete}>
                <Trash2 />
              </IconButton>
            )}
          </>
        )}
      </div>
    </ListRow>
  );
}
