/*
 * Takes a chart option and returns a copy whose axes, labels and candlesticks follow the reader's
 * language. The x axes are checked for years first and then, like the y axes, given a formatter
 * for dates or large numbers; series get theirs last. Whatever is added goes in before the chart's
 * own settings are spread, so those win. The option passed in is not changed.
 */
import type { Language } from '../../../../../../shared/types/settings';
import { isRecord, listOr, numberOr, textOr } from '../../../../../../shared/values';
import { localeOf } from '../../../../lib/language';
import { listOf, type Part } from './chart-parts';

/** Days of a time axis with their months; alone, "5, 17, 2" could be any. */
const DAYS = { en: '{MMM} {d}', zh: '{M}月{d}日' };
const RISING = '#2FA36B';
const FALLING = '#E5534B';

const MILLION = 1e6;

/** Writes 1438069596 as "1.438B", and 34000 as "34,000". */
function writeNumber(value: unknown, language: Language): string {
  if (typeof value !== 'number') return textOr(value, '');
  // The sign is ignored and the limit included: 999999 gives "999,999" in English, 1000000 gives
  // "1M".
  const isLong = Math.abs(value) >= MILLION;
  // Without the 20 digits, toLocaleString would round to three decimals, and 0.12345 would read
  // "0.123".
  const style = isLong
    ? ({ notation: 'compact', maximumSignificantDigits: 4 } as const)
    : { maximumFractionDigits: 20 };
  return value.toLocaleString(localeOf(language), style);
}

const valueOf = (item: unknown): unknown => (isRecord(item) ? item.value : item);

const isYear = (place: number): boolean => Number.isInteger(place) && place >= 1500 && place < 2200;

/** An axis of numbers would write 2026 as "2,026", name 2025.5 between two years, and begin with 0. */
function writeYears(axis: Part, index: number, { series, dataset }: Part): Part {
  const onAxis = listOf(series).filter(({ xAxisIndex }) => numberOr(xAxisIndex, 0) === index);
  // A series without data of its own takes the rows of the dataset. The first entry of a row is
  // its place on the axis: [2026, 41] gives 2026.
  const places = onAxis
    .flatMap(({ data }) => listOr(data ?? (isRecord(dataset) && dataset.source)))
    .map((item) => listOr(valueOf(item))[0])
    .filter((place) => typeof place === 'number');
  const isNumeric = !axis.data && (axis.type ?? 'value') === 'value';
  // The check for length is needed because every() is true for an empty list. One place outside
  // 1500 to 2199, or a fraction, leaves the axis as it was.
  if (!isNumeric || places.length === 0 || !places.every(isYear)) return axis;
  const scale = onAxis.every(({ type }) => type !== 'bar'); // horizontal bars have their beginning at 0
  const inTooltip = { formatter: ({ value }: { value: unknown }) => String(value) };
  const axisLabel = { formatter: String, ...(axis.axisLabel as Part) };
  // axisLabel comes after the axis, whose own axisLabel is merged into it already and would
  // otherwise replace it and drop the formatter.
  return { scale, minInterval: 1, axisPointer: { label: inTooltip }, ...axis, axisLabel };
}

/** Writes dates and numbers as the reader does, and colors prices: what rises is green in the West and red in China. */
export function writeForReader(option: object, language: Language): object {
  const chart = option as Part;
  const [rising, falling] = language === 'zh' ? [FALLING, RISING] : [RISING, FALLING];
  const itemStyle = { color: rising, borderColor: rising, color0: falling, borderColor0: falling };
  const series = listOf(chart.series);
  // One value of a million anywhere is enough to change the number axes of the whole chart.
  const isLarge = series.some(({ data }) =>
    listOr(data).some((item) => Math.abs(numberOr(valueOf(item), 0)) >= MILLION),
  );
  const write = (value: unknown) => writeNumber(value, language);
  const formatterOf = ({ type, data }: Part) => {
    if (type === 'time') return { day: DAYS[language] };
    return isLarge && !data && type !== 'category' ? write : undefined;
  };
  const writeAxis = (axis: Part): Part => {
    const formatter = formatterOf(axis);
    // The axis's own formatter wins, also the one from writeYears, so years stay "2026" beside
    // values in millions.
    return formatter ? { ...axis, axisLabel: { formatter, ...(axis.axisLabel as Part) } } : axis;
  };
  const writeSeries = (one: Part): Part => {
    if (one.type === 'candlestick')
      return { ...one, itemStyle: { ...itemStyle, ...(one.itemStyle as Part) } };
    const hasNumbers = (one.type === 'bar' || one.type === 'line') && isRecord(one.label) && one.label.show;
    if (!hasNumbers || !Array.isArray(one.data)) return one;
    // Items that are lists would reach the formatter as a list and not as one number, so a single
    // one leaves the series alone.
    if (one.data.some((item) => Array.isArray(valueOf(item)))) return one;
    const formatter = ({ value }: { value: unknown }) => write(value);
    return { ...one, label: { formatter, ...(one.label as Part) } };
  };
  return {
    ...chart,
    ...(chart.xAxis
      ? { xAxis: listOf(chart.xAxis).map((axis, index) => writeAxis(writeYears(axis, index, chart))) }
      : {}),
    ...(chart.yAxis ? { yAxis: listOf(chart.yAxis).map(writeAxis) } : {}),
    ...(Array.isArray(chart.series) && { series: series.map(writeSeries) }),
  };
}
