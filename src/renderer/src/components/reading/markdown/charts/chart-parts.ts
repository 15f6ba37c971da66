import { isRecord } from '../../../../../../shared/values';

export type Part = Record<string, unknown>;

/** The height of every chart in a text, below its title. */
export const CHART_HEIGHT = 300;
export const GAP = 8;

const PLACE = ['left', 'right', 'top', 'bottom', 'width', 'height', 'x', 'y', 'x2', 'y2'];

/** One part of an option, or a list of them. */
export const listOf = (parts: unknown): Part[] => [parts].flat().filter(isRecord);
export const withoutPlace = (part: Part): Part =>
  Object.fromEntries(Object.entries(part).filter(([name]) => !PLACE.includes(name)));
