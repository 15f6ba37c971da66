import type { SkillListItem } from '../../../../shared/types/skills';
import { Badge } from '../ui/Badge';
import { Button } from '../ui/Button';
import { ListRow } from '../ui/ListRow';
import { isReadOnly, STAGES } from './skill-labels';

interface SkillListRowProps {
  skill: SkillListItem;
  isSelected: boolean;
  onOpen: () => void;
  onDelete: () => void;
}

export function SkillListRow({ skill, isSelected, onOpen, onDelete }: SkillListRowProps) {
  const { name, description, source, stage, scenario } = skill;
  return (
    <ListRow className="skill-row" data-selected={isSelected || undefined}>
      <button type="button" className="skill-open max-w-72 flex-none" onClick={onOpen}>
        {name}
      </button>
      {stage && <Badge tone={STAGES.find(({ id }) => id === stage)?.tone}>{stage}</Badge>}
      {scenario && <Badge className="border bg-transparent">{scenario}</Badge>}
      <span className="min-w-0 flex-1 truncate text-xs text-muted-foreground">{description}</span>
      <span className="text-xs text-faint">{source.charAt(0).toUpperCase() + source.slice(1)}</span>
      <div className="skill-actions inset-y-0 right-2 my-auto h-fit">
        {isReadOnly(skill) ? (
          <span className="pointer-events-none px-2 text-xs text-muted-foreground">View</span>
        ) : (
          <>
            <Button variant="ghost" size="sm" onClick={onOpen}>
              Edit
            </Button>
            <Button variant="ghost" size="sm" className="hover:text-destructive" onClick={onDelete}>
              Del
            </Button>
          </>
        )}
      </div>
    </ListRow>
  );
}
