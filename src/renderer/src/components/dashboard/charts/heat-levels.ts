import type { DayCount } from '../../../services/analytics/overview';

export interface HeatLevel {
  from: number;
  to: number;
  /** For the legend; the middle level has none. */
  text: string;
}

/** Levels by the busiest day. On the upper ones `from` may lie above `to`: then no day reaches them. */
export function heatLevels(days: DayCount[]): { low: HeatLevel; middle: HeatLevel; high: HeatLevel } {
  const most = days.reduce((largest, [, count]) => Math.max(largest, count), 1);
  const quarter = Math.ceil(most * 0.25);
  const half = Math.ceil(most * 0.5);
  return {
    low: { from: 1, to: quarter, text: quarter > 1 ? `1-${quarter}` : '1' },
    middle: { from: quarter + 1, to: half, text: '' },
    high: { from: half + 1, to: most, text: `${most}+` },
  };
}
