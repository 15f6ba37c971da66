import { isRecord, listOr, optionalText } from '../../../../../../shared/values';
import { estimateTextWidth } from './text-width';

export type Part = Record<string, unknown>;

/** The height of every chart in a text. */
export const CHART_HEIGHT = 300;
export const LABEL_FONT_SIZE = 12;
export const GAP = 8;

/** What is left for the drawing, between the legend and what stands below it. */
export interface Room {
  width: number;
  top: number;
  bottom: number;
  /** The width of a legend or a scale at the right. */
  beside?: number;
}

/** The settings that place a part of a chart. */
export const PLACE = [
  'left',
  'right',
  'top',
  'bottom',
  'width',
  'height',
  'x',
  'y',
  'x2',
  'y2',
  'orient',
  'align',
];
export const without = (part: Part, names: string[]): Part =>
  Object.fromEntries(Object.entries(part).filter(([name]) => !names.includes(name)));

export const listOf = (parts: unknown): Part[] => [parts].flat().filter(isRecord);
export const nameOfCategory = (name: unknown): string => String(isRecord(name) ? name.value : name);

export const nameOf = (entry: unknown): string => optionalText(isRecord(entry) ? entry.name : entry) ?? '';

export const widestOf = (names: unknown): number =>
  listOr(names).reduce(
    (widest: number, name) => Math.max(widest, estimateTextWidth(nameOfCategory(name), LABEL_FONT_SIZE)),
    0,
  );

/** A circle in the middle of the room. */
export function circle({ width, top, bottom }: Room, share: number): Part {
  const height = CHART_HEIGHT - top - bottom;
  return { center: [width / 2, top + height / 2], radius: (Math.min(width, height) / 2) * share };
}

/**
 * How far an arc reaches below its middle, as a share of its radius: half a ring may lie above it. In degrees, clockwise
 * from `start` to `end`, and 90 is at the top.
 */
export function depthOfArc(start: number, end: number): number {
  const turn = (angle: number) => ((angle % 360) + 360) % 360;
  const sink = (angle: number) => -Math.sin((angle * Math.PI) / 180);
  const holdsBottom = turn(start + 90) <= (turn(start - end) || 360);
  return holdsBottom ? 1 : Math.max(0, sink(start), sink(end));
}

/** As large as the height allows, and in its middle, with what reaches below the arc. */
export function placeArc(
  depth: number,
  height: number,
  mostRadius: number,
): { radius: number; middle: number } {
  const radius = Math.min(height / (1 + depth), mostRadius);
  return { radius, middle: (height + radius * (1 - depth)) / 2 };
}
