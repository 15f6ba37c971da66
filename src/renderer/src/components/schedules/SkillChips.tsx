import type { SkillListItem } from '../../../../shared/types/skills';

interface SkillChipsProps {
  skills: SkillListItem[];
  /** The ids in the order of their selection. */
  selected: string[];
  /** Shown when there is no skill at all. */
  none: string;
  onChange: (selected: string[]) => void;
}

export function SkillChips({ skills, selected, none, onChange }: SkillChipsProps) {
  const offered = skills.filter(({ enabled }) => enabled !== false);
  // A skill that was deleted or switched off is shown while it is selected: a job with no other one runs without any.
  const missing = selected.filter((id) => !offered.some((skill) => skill.id === id));
  const chips = [...offered, ...missing.map((id) => ({ id, name: id }))];
  if (skills.length + missing.length === 0) return <p className="text-sm text-faint">{none}</p>;
  const toggle = (id: string) =>
    onChange(selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id]);
  return (
    <div className="flex flex-wrap gap-1.5">
      {chips.map(({ id, name }) => (
        <button
          key={id}
          type="button"
          aria-pressed={selected.includes(id)}
          onClick={() => toggle(id)}
          className="max-w-full truncate rounded-full border px-3 py-1 text-xs text-muted-foreground transition-colors select-none hover:bg-accent hover:text-accent-foreground aria-pressed:border-primary/40 aria-pressed:bg-primary/10 aria-pressed:font-medium aria-pressed:text-primary"
        >
          {name}
        </button>
      ))}
    </div>
  );
}
