import { isRecord, listOr } from '../../../../../../shared/values';
import type { Part } from './chart-parts';

const WIDE = /[\u2e80-\uffdc]/g;
const countLetters = (text: string): number => text.replace(WIDE, 'mm').length;
const namesOf = ({ data }: Part): string[] =>
  listOr(data).map((name) => String(isRecord(name) ? name.value : name));
const withLabel = (axis: Part, label: Part): Part => ({
  ...axis,
  axisLabel: { ...(axis.axisLabel as Part), ...label },
});

/** The library leaves out names that have no room, which is right for days and years; of a few others each is shown. */
const isSequence = (names: string[]): boolean => names.length > 30 || names.every((name) => /\d/.test(name));

/** As many letters have room below a chart, and beside it in one line. */
const MOST_BELOW = 80;
const MOST_BESIDE = 30;
/** More names beside a chart are written smaller. */
const MOST_LINES = 14;

/** Where an axis does not begin with 0, its first point would lie on the numbers. */
const spread = (axis: Part): Part => (axis.scale ? { boundaryGap: ['5%', '5%'], ...axis } : axis);

export function nameBelow(axis: Part): Part {
  const names = namesOf(axis);
  if (isSequence(names)) return spread(axis);
  const isLong = countLetters(names.join('  ')) > MOST_BELOW;
  return withLabel(axis, { interval: 0, rotate: isLong ? 30 : 0, hideOverlap: !isLong });
}

export function nameBeside(axis: Part): Part {
  const names = namesOf(axis);
  if (isSequence(names)) return spread(axis);
  return withLabel(axis, {
    ...(names.length > MOST_LINES && { interval: 0, fontSize: 10 }),
    ...(names.some((name) => countLetters(name) > MOST_BESIDE) && { width: 180, overflow: 'break' }),
  });
}
