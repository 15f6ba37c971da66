import type { DayCount } from '../../../services/analytics/overview';

export interface HeatLevel {
  from: number;
  to: number;
  /** For the legend. */
  text: string;
}

/** Levels by the busiest day. On the upper ones `from` may lie above `to`: then no day reaches them. */
export function heatLevels(days: DayCount[]): { low: HeatLevel; middle: HeatLevel; high: HeatLevel } {
  const most = days.reduce((largest, [, count]) => Math.max(largest, count), 1);
  const quarter = Math.ceil(most * 0.25);
  const half = Math.ceil(most * 0.5);
  return {
    low: { from: 1, to: quarter, text: rangeText(1, quarter) },
    middle: { from: quarter + 1, to: half, text: rangeText(quarter + 1, half) },
    high: { from: half + 1, to: most, text: `${half + 1}+` },
  };
}

const rangeText = (from: number, to: number): string => (from < to ? `${from}-${to}` : String(from));
