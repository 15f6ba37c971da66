import { isRecord, optionalText } from '../../../../../../shared/values';
import { CHART_HEIGHT, listOrNone, nameOf, type Part, type Room, widestOf } from './chart-parts';

/** Whether each slice has its name beside it, so that a legend would say it twice. */
export function isLabelledPie({ type, label }: Part): boolean {
  if (type !== 'pie') return false;
  const { show, position, formatter } = isRecord(label) ? label : {};
  return show !== false && position !== 'center' && (optionalText(formatter)?.includes('{b}') ?? true);
}

const LABEL_LINE = 45;
const LEAST_PIE_RADIUS = 60;

/** How large a pie can be between the names of its slices. */
function radiusBetweenNames({ data, label }: Part, width: number): number {
  const around = isRecord(label) ? (optionalText(label.formatter) ?? '').replace('{b}', '') : '';
  const names = listOrNone(data).map((slice) => nameOf(slice) + around);
  return width / 2 - widestOf(names) - LABEL_LINE;
}

/** Whether the names have no room beside the pie, because the chart is narrow or another pie is there. */
export const isCrowdedPie = (pie: Part, series: Part[], width: number): boolean =>
  radiusBetweenNames(pie, width) < LEAST_PIE_RADIUS ||
  new Set(series.map(({ center }) => JSON.stringify(center))).size > 1;

/** Makes a pie as large as its names allow; a ring stays as thick as it was. */
export function placePie(pie: Part, series: Part[], { width, top, bottom }: Room): Part {
  const { show, position } = isRecord(pie.label) ? pie.label : {};
  const isInside = show === false || position === 'center' || position === 'inside' || position === 'inner';
  const isCrowded = !isInside && isCrowdedPie(pie, series, width);
  const isNamed = show !== false && !isCrowded;
  const names = {
    label: { ...(pie.label as Part), show: isNamed },
    labelLine: { ...(pie.labelLine as Part), show: isNamed && !isInside },
  };
  if (series.length > 1) return names;
  const most = Math.min(width, CHART_HEIGHT - top - bottom) / 2;
  const outer = isInside || isCrowded ? 0.94 * most : Math.min(0.76 * most, radiusBetweenNames(pie, width));
  const [innerBefore, outerBefore] = listOrNone(pie.radius).map((part) => Number.parseFloat(String(part)));
  const inner = innerBefore && outerBefore ? (innerBefore / outerBefore) * outer : 0;
  return { ...names, center: ['50%', '50%'], radius: [inner, outer] };
}
