/*
 * Lays out an icon, a value, a label and an optional third line as one card, the building block of
 * the dashboard's rows of figures.
 */
import type { ReactNode } from 'react';

export interface FigureCardProps {
  icon: ReactNode;
  label: string;
  /**
   * Already formatted for display. A value too long for the card is cut off, with the full text in
   * its tooltip.
   */
  value: string;
  /** A smaller third line. */
  sub?: string;
  /** Orange instead of the primary colour. */
  highlighted?: boolean;
}

/** A card with one number. */
export function FigureCard({ icon, label, value, sub, highlighted = false }: FigureCardProps) {
  // False becomes undefined so that the attribute disappears: the styles test for its presence,
  // and a value of "false" would colour the card too.
  return (
    <div
      data-highlighted={highlighted || undefined}
      className="ui-card group min-w-0 p-4 data-highlighted:border-warning/60"
    >
      <span className="grid size-7 place-items-center rounded-sm bg-primary/10 text-primary group-data-highlighted:bg-warning/10 group-data-highlighted:text-warning">
        {icon}
      </span>
      <div className="mt-3 truncate text-xl font-bold tabular-nums" title={value}>
        {value}
      </div>
      <div className="text-xs text-balance text-muted-foreground">{label}</div>
      {sub && <div className="mt-0.5 truncate text-2xs text-faint">{sub}</div>}
    </div>
  );
}
