/*
 * Shows a score from 0 to 100 as a ring that fills clockwise from the top, with the number in its
 * middle and a verdict beside it. Colours and verdict come from shared helpers given the same
 * score.
 */
import { useLanguage } from '../../../lib/language';
import { DASHBOARD_TEXT } from '../dashboard-texts';
import { scoreColor, scoreLabel, scoreStroke } from '../health-score';

/**
 * In units of the 100 by 100 view box. With half the stroke of 8 the ring reaches 44 from the
 * centre, inside the 50 available.
 */
const RADIUS = 40;
/**
 * About 251.3. A score of 75 draws a dash of 188.5, followed by a gap of a full turn, so that no
 * second dash begins.
 */
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;

export function HealthScoreCard({ score }: { score: number }) {
  const language = useLanguage();
  const text = DASHBOARD_TEXT[language];
  // Shared by the pale track and the coloured arc, which must lie exactly on each other. The arc
  // is left out at 0, where its round ends would still paint a dot.
  const circle = { cx: 50, cy: 50, r: RADIUS, fill: 'none', strokeWidth: 8 };
  return (
    <section className="ui-card flex h-full items-center gap-5 p-4">
      <div className="relative grid size-24 shrink-0 place-items-center">
        <svg viewBox="0 0 100 100" className="absolute inset-0 -rotate-90" aria-hidden>
          <circle {...circle} className="stroke-muted-foreground/20" />
          {score > 0 && (
            <circle
              {...circle}
              stroke={scoreStroke(score)}
              strokeLinecap="round"
              strokeDasharray={`${(CIRCUMFERENCE * score) / 100} ${CIRCUMFERENCE}`}
            />
          )}
        </svg>
        <span className="text-2xl font-bold tabular-nums" style={{ color: scoreColor(score) }}>
          {score}
        </span>
      </div>
      <div className="min-w-0">
        <h2 className="text-lg font-semibold">{text.healthScore}</h2>
        <p className="text-sm font-medium" style={{ color: scoreColor(score) }}>
          {scoreLabel(score, language)}
        </p>
        <p className="mt-1 text-xs text-balance text-muted-foreground">{text.basedOn}</p>
      </div>
    </section>
  );
}
