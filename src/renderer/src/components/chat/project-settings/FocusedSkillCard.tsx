/*
 * Shows the focused skill with its description and evolutions, or a hint if there is none.
 * `loading` affects the badge alone: a skill that is passed meanwhile stays visible below it. The
 * card has no state of its own and follows its props.
 */
import { Egg, Sparkle } from 'lucide-react';

import type { SkillListItem } from '../../../../../shared/types/skills';
import { useText } from '../../../lib/language';
import { Badge } from '../../ui/Badge';
import { TEXT } from './sheet-texts';

interface FocusedSkillCardProps {
  skill: SkillListItem | undefined;
  loading: boolean;
  evolutionCount: number;
}

/**
 * The loading badge takes precedence over the other two. The badge's sparkle turns five times in 4
 * s each, so it rests after 20 s. A count of 1 puts “1” in place of `{n}` in the text; at 0 the
 * line is left out, as it is without a skill.
 */
export function FocusedSkillCard({ skill, loading, evolutionCount }: FocusedSkillCardProps) {
  const text = useText(TEXT);
  return (
    <section className="flex min-h-0 flex-1 flex-col items-start gap-2 rounded-lg border bg-panel p-3">
      {loading ? (
        <Badge>{text.loading}</Badge>
      ) : skill ? (
        <Badge tone="primary">
          <Sparkle
            className="animate-spin [animation-duration:4s] [animation-iteration-count:5]"
            aria-hidden
          />
          {text.incubating}
        </Badge>
      ) : (
        <Badge>{text.standby}</Badge>
      )}
      {skill ? (
        <>
          <h3 className="flex max-w-full items-center gap-1.5 text-sm font-semibold">
            <Egg className="shrink-0 text-primary" aria-hidden />
            <span className="truncate">{skill.name}</span>
          </h3>
          <p className="min-h-0 w-full flex-1 overflow-y-auto text-xs text-muted-foreground">
            {skill.description || <em className="text-faint">{text.noDescription}</em>}
          </p>
          {evolutionCount > 0 && (
            <p className="flex items-center gap-1.5 text-xs text-primary">
              <Sparkle className="size-3.5" aria-hidden />
              {text.evolved.replace('{n}', String(evolutionCount))}
            </p>
          )}
          <EnergyMeter />
        </>
      ) : (
        <p className="grid w-full flex-1 place-items-center rounded-md border border-dashed p-3 text-center text-xs text-faint">
          {text.hint}
        </p>
      )}
    </section>
  );
}

/** Decorative animation, not a measurement: shows that the skill is incubating. */
function EnergyMeter() {
  // Each bar starts 0.08 s after its neighbour, from 0 s for the first to 1.04 s for the
  // fourteenth, so the movement runs along the row.
  return (
    <div className="hatchery-meter flex gap-1" aria-hidden>
      {Array.from({ length: 14 }, (_, bar) => (
        <i key={bar} style={{ animationDelay: `${0.08 * bar}s` }} />
      ))}
    </div>
  );
}
