import { isRecord, listOr, numberOr, optionalText } from '../../../../../../shared/values';
import {
  CHART_HEIGHT,
  depthOfArc,
  listOf,
  nameOf,
  type Part,
  placeArc,
  type Room,
  widestOf,
} from './chart-parts';

/** Whether each slice has its name beside it, so that a legend would say it twice. */
export const isLabelledPie = (series: Part): boolean => series.type === 'pie' && hasNames(series);

/** The same of the parts of a pie or a funnel. */
export function hasNames({ type, label }: Part): boolean {
  if (type !== 'pie' && type !== 'funnel') return false;
  const { show, position, formatter } = isRecord(label) ? label : {};
  return show !== false && position !== 'center' && (optionalText(formatter)?.includes('{b}') ?? true);
}

export const isRing = ({ type, radius }: Part): boolean =>
  type === 'pie' && Number.parseFloat(String(listOr(radius)[0])) > 0;

const LABEL_LINE = 64;
const LEAST_PIE_RADIUS = 60;

const RICH_TEXT = /\{\w+\|((?:\{\w\}|[^{}])*)\}/g;

/** The text beside a slice, with "{b}" for its name; styles within it are left out. */
const templateOf = ({ label }: Part): string =>
  ((isRecord(label) && optionalText(label.formatter)) || '{b}').replace(RICH_TEXT, '$1');

/** The text of each slice, or only the numbers in it. */
function textsOf(pie: Part, template = templateOf(pie)): { name: string; text: string }[] {
  const slices = listOf(pie.data);
  const sum = slices.reduce((total, { value }) => total + numberOr(value, 0), 0);
  return slices.map((slice) => {
    const name = nameOf(slice);
    const value = numberOr(slice.value, 0);
    const values = {
      a: nameOf(pie),
      b: name,
      c: String(value),
      d: String(+((100 * value) / sum).toFixed(2)),
    };
    const text = template.replace(/\{([abcd])\}/g, (_, key: keyof typeof values) => values[key]);
    return { name, text };
  });
}

/** How large a pie can be between the texts of its slices. */
const radiusBetweenTexts = (pie: Part, width: number): number =>
  width / 2 - widestOf(textsOf(pie).flatMap(({ text }) => text.split('\n'))) - LABEL_LINE;

const DEFAULT_RADIUS = '75%';

/** Several pies keep the size that they have. */
function leastRadius({ radius }: Part, isAlone: boolean): number {
  if (isAlone) return LEAST_PIE_RADIUS;
  const outer: unknown = [radius ?? DEFAULT_RADIUS].flat().at(-1);
  return typeof outer === 'string' ? (Number.parseFloat(outer) / 200) * CHART_HEIGHT : numberOr(outer, 0);
}

/** Whether the names have no room beside the pie, because the chart is narrow or other pies are there. */
export function isCrowdedPie(pie: Part, series: Part[], width: number): boolean {
  const places = new Set(series.map(({ center }) => JSON.stringify(center))).size;
  const columns = new Set(series.map(({ center }) => String(listOr(center)[0]))).size;
  return places > columns || radiusBetweenTexts(pie, width / columns) < leastRadius(pie, places === 1);
}

/** The names of slices for a legend, with the numbers that have no room beside the pies. */
export function captionsOf(pies: Part[]): Map<string, string> {
  const captions = new Map<string, string>();
  for (const pie of pies) {
    for (const { name, text } of textsOf(pie, templateOf(pie).replace(/\{b\}[\s:：,，]*/, ''))) {
      const before = captions.get(name);
      const numbers = text.replace(/\s+/g, ' ').trim();
      captions.set(name, [before ?? name, numbers].filter(Boolean).join(before ? ' · ' : ' '));
    }
  }
  return captions;
}

/** Makes a pie as large as its names allow; a ring stays as thick as it was. */
export function placePie(pie: Part, series: Part[], { width, top, bottom, beside = 0 }: Room): Part {
  const { show, position } = isRecord(pie.label) ? pie.label : {};
  const isInside = show === false || position === 'center' || position === 'inside' || position === 'inner';
  const isCrowded = isLabelledPie(pie) && !isInside && isCrowdedPie(pie, series, width);
  const isNamed = show !== false && !isCrowded;
  const names = {
    label: { ...(pie.label as Part), show: isNamed },
    labelLine: { ...(pie.labelLine as Part), show: isNamed && !isInside },
  };
  if (series.length > 1) return names;
  const height = CHART_HEIGHT - top - bottom;
  const depth = depthOfPie(pie);
  const most = placeArc(depth, height, (width - beside) / 2).radius;
  const outer = isInside || isCrowded ? 0.94 * most : Math.min(0.76 * most, radiusBetweenTexts(pie, width));
  const [innerBefore, outerBefore] = listOr(pie.radius).map((part) => Number.parseFloat(String(part)));
  const inner = innerBefore && outerBefore ? (innerBefore / outerBefore) * outer : 0;
  const { middle } = placeArc(depth, height, outer);
  return { ...names, right: beside, center: ['50%', middle], radius: [inner, outer] };
}

/** Half a pie ends early, or its last slice cannot be seen. */
function depthOfPie({ startAngle, endAngle, data }: Part): number {
  const start = numberOr(startAngle, 90);
  const slices = listOf(data);
  const valueOf = (slice?: Part) => numberOr(slice?.value, 0);
  const last = slices.at(-1);
  const { color, opacity } = isRecord(last?.itemStyle) ? last.itemStyle : {};
  const hidden = color === 'none' || color === 'transparent' || opacity === 0 ? valueOf(last) : 0;
  const sum = slices.reduce((total, slice) => total + valueOf(slice), 0);
  return depthOfArc(start, numberOr(endAngle, start - 360 * (1 - hidden / (sum || 1))));
}
