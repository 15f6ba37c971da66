/*
 * Draws one skill as a row of the library list, with its badges, description and source. The
 * source decides the actions: a vault skill can be edited and, unless it is a preset, deleted,
 * while any other shows just a hint that it can be viewed.
 */
import type { SkillListItem } from '../../../../shared/types/skills';
import { useLanguage } from '../../lib/language';
import { Badge } from '../ui/Badge';
import { Button } from '../ui/Button';
import { ListRow } from '../ui/ListRow';
import { isDeletable, isReadOnly, SOURCES } from './skill-labels';
import { PANEL_TEXT } from './skill-texts';
import { StageBadge } from './SkillBadges';

interface SkillListRowProps {
  skill: SkillListItem;
  isSelected: boolean;
  /**
   * Called by the name and by the edit button alike, so a read-only skill can still be opened
   * through its name.
   */
  onOpen: () => void;
  /**
   * Reachable only when `isDeletable` holds.
   */
  onDelete: () => void;
}

export function SkillListRow({ skill, isSelected, onOpen, onDelete }: SkillListRowProps) {
  const language = useLanguage();
  const text = PANEL_TEXT[language];
  const { name, description, source, stage, scenario } = skill;
  // React leaves out an attribute that is undefined but would write false as the text "false",
  // which a style for [data-selected] would match. The view hint ignores the pointer, so clicks go
  // to what lies beneath it.
  return (
    <ListRow className="skill-row" data-selected={isSelected || undefined}>
      <button type="button" className="skill-open max-w-72 flex-none" onClick={onOpen}>
        {name}
      </button>
      {stage && <StageBadge stage={stage} />}
      {scenario && <Badge className="border bg-transparent">{scenario}</Badge>}
      <span className="min-w-0 flex-1 truncate text-xs text-muted-foreground">{description}</span>
      <span className="text-xs text-faint">{SOURCES.find(({ id }) => id === source)?.label[language]}</span>
      <div className="skill-actions inset-y-0 right-2 my-auto h-fit">
        {isReadOnly(skill) ? (
          <span className="pointer-events-none px-2 text-xs text-muted-foreground">{text.view}</span>
        ) : (
          <>
            <Button variant="ghost" size="sm" onClick={onOpen}>
              {text.edit}
            </Button>
            {isDeletable(skill) && (
              <Button variant="ghost" size="sm" className="hover:text-destructive" onClick={onDelete}>
                {text.deleteShort}
              </Button>
            )}
          </>
        )}
      </div>
    </ListRow>
  );
}
