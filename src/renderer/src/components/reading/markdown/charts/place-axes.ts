import { isRecord, listOr, textOr } from '../../../../../../shared/values';
import {
  CHART_HEIGHT,
  circle,
  GAP,
  LABEL_FONT_SIZE,
  listOf,
  nameOfCategory,
  type Part,
  PLACE,
  type Room,
  widestOf,
  without,
} from './chart-parts';
import { countLines, estimateTextWidth, wrapText } from './text-width';

const LABEL_LINE_HEIGHT = 14;

/** Places the coordinate systems. */
export function placeSystems(chart: Part, series: Part[], room: Room): Part {
  const { width, top, bottom, beside = 0 } = room;
  const parts: Part = {};
  const xAxes = listOf(chart.xAxis);
  const yAxes = listOf(chart.yAxis);
  if (xAxes.length > 0 && yAxes.length > 0) {
    const hasSliderBeside = listOf(chart.dataZoom).some(
      ({ type, orient, show }) => type !== 'inside' && orient === 'vertical' && show !== false,
    );
    parts.grid = {
      ...without(listOf(chart.grid)[0] ?? {}, [...PLACE, 'containLabel']),
      left: GAP, // the library makes a little too little room for long names
      right: beside + (hasSliderBeside ? 48 : roomAtEnd(series, xAxes, width)),
      top: top + (yAxes.some(({ name }) => name) ? 0 : 12),
      bottom,
      outerBoundsMode: 'same',
    };
    const namesOf = (axis: Part) => listOr(axis.data ?? namesInDataset(chart.dataset, series));
    parts.xAxis = xAxes.map((axis) =>
      placeAcross(axis, namesOf(axis), width - beside - widestNumber(series)),
    );
    parts.yAxis = yAxes.map((axis) => placeUpright(axis, namesOf(axis), room));
  }
  const [radar, ...otherRadars] = listOf(chart.radar);
  if (radar && otherRadars.length === 0) parts.radar = placeRadar(radar, room);
  const [polar, ...otherPolars] = listOf(chart.polar);
  if (polar && otherPolars.length === 0) parts.polar = { ...polar, ...circle(room, 0.85) };
  const [calendar, ...otherCalendars] = listOf(chart.calendar);
  if (calendar && otherCalendars.length === 0 && calendar.orient !== 'vertical') {
    parts.calendar = placeCalendar(calendar, room);
  }
  if (isRecord(chart.singleAxis)) {
    parts.singleAxis = { ...without(chart.singleAxis, PLACE), top, bottom: bottom + 24, left: 16, right: 24 };
  }
  if (chart.parallelAxis) {
    const parallel = without(listOf(chart.parallel)[0] ?? {}, PLACE);
    parts.parallel = { ...parallel, top: top + 24, bottom: bottom + 24, left: 40, right: 64 };
  }
  return parts;
}

const MONTH_NAME = 34;

/** Twelve months of a year have room for their names, or at least for the first letters. */
function placeCalendar(calendar: Part, { width, top, bottom, beside = 0 }: Room): Part {
  const isNamed = isRecord(calendar.yearLabel) && calendar.yearLabel.show === false;
  const left = isNamed ? 32 : 56;
  const rows = CHART_HEIGHT - top - bottom - 24;
  const cell = Math.min(20, rows / 7);
  const isTight = /^\d{4}$/.test(String(calendar.range)) && (width - left - beside) / 12 < MONTH_NAME;
  const shorten = ({ nameMap, M }: { nameMap: string; M: string }) => (/^\d/.test(nameMap) ? M : nameMap[0]!);
  return {
    ...without(calendar, PLACE),
    top: top + 24 + (rows - 7 * cell) / 2,
    left,
    right: 8 + beside,
    cellSize: ['auto', cell],
    monthLabel: { formatter: isTight ? shorten : undefined, ...(calendar.monthLabel as Part) },
  };
}

/** The first column of a table that several series share; the names of an axis are there when it has none itself. */
function namesInDataset(dataset: unknown, series: Part[]): unknown[] {
  const rows = isRecord(dataset) ? listOr(dataset.source) : [];
  if (series.some(({ encode, seriesLayoutBy }) => encode || seriesLayoutBy)) return [];
  const names = rows.map((row) => (isRecord(row) ? Object.values(row)[0] : listOr(row)[0]));
  return Array.isArray(rows[0]) ? names.slice(1) : names;
}

const LABEL_AT_END = 52;

/** Numbers to the right of horizontal bars need room behind the longest, and names at the ends of lines behind these. */
function roomAtEnd(series: Part[], xAxes: Part[], width: number): number {
  const hasNumbers =
    !xAxes.some(isCategory) &&
    series.some(({ label }) => isRecord(label) && label.show && label.position === 'right');
  const names = series.flatMap((one) =>
    isRecord(one.endLabel) && one.endLabel.show ? [textAtEnd(one, one.endLabel)] : [],
  );
  return Math.max(hasNumbers ? LABEL_AT_END : 16, Math.min(widestOf(names) + 2 * GAP, width / 3));
}

function textAtEnd({ name, data }: Part, { formatter }: Part): string {
  const last = listOr(data).at(-1);
  const value = [isRecord(last) ? last.value : last].flat().at(-1);
  return textOr(formatter, '{c}').replace('{a}', textOr(name, '')).replace('{c}', String(value));
}

const isCategory = ({ type, data }: Part): boolean => type === 'category' || (!type && Array.isArray(data));

/** The room that the numbers beside a vertical axis take. */
function widestNumber(series: Part[]): number {
  const values = series.flatMap(({ data }) => listOr(data));
  const largest = values.reduce((max: number, item) => {
    const value = isRecord(item) ? item.value : item;
    return typeof value === 'number' ? Math.max(max, Math.abs(value)) : max;
  }, 0);
  const longest = Math.min(Math.round(largest), 999_999); // larger ones are shortened, as in "1.4B"
  return estimateTextWidth(longest.toLocaleString('en'), LABEL_FONT_SIZE);
}

/** Of the days of a month some tell the others. */
const isLongSequence = (names: unknown): boolean =>
  listOr(names).length > 12 && listOr(names).every((name) => /\d/.test(nameOfCategory(name)));

const DATE_WIDTH = 110;

/** Only where it is needed, because a label takes its whole width. */
const fitLabel = (width: number, overflow: 'break' | 'truncate', names: unknown[]): Part =>
  widestOf(names) > width ? { width, overflow } : { width: undefined, overflow: 'none' };

const MOST_LINES = 3;
const LONGEST_ASLANT = 160;

/** Whether names fit below their bars in a few lines, without a break within a word. */
const fitInLines = (names: unknown[], width: number): boolean =>
  names.map(nameOfCategory).every((name) => {
    const lines = wrapText(name, LABEL_FONT_SIZE, width).split('\n');
    return lines.length <= MOST_LINES && widestOf(lines) <= width;
  });

/** A horizontal axis: all of a dozen months are named. Long names are wrapped, or stand aslant. */
function placeAcross(axis: Part, names: unknown[], width: number): Part {
  const label = { ...(axis.axisLabel as Part), hideOverlap: true };
  const named = axis.name ? { nameLocation: 'middle', nameGap: 10 } : {};
  if (!isCategory(axis) || names.length === 0) {
    // With more dates than have room, the library would leave out the years and name the months.
    const splitNumber = Math.max(2, Math.round(width / DATE_WIDTH));
    return {
      splitNumber: axis.type === 'time' ? splitNumber : Math.min(splitNumber, 5),
      ...axis,
      ...named,
      axisLabel: label,
    };
  }
  const each = (width - 40) / names.length;
  const isTight = widestOf(names) + 6 > each;
  const isFew = each > LABEL_FONT_SIZE && !(isTight && isLongSequence(names));
  const isWrapped = isFew && isTight && fitInLines(names, each - 6);
  const aslant = each > 1.8 * LABEL_FONT_SIZE ? 35 : 90;
  const axisLabel = {
    ...label,
    rotate: isFew && isTight && !isWrapped ? aslant : 0,
    interval: isFew ? 0 : 'auto',
    hideOverlap: !isFew,
    lineHeight: LABEL_LINE_HEIGHT,
    ...fitLabel(isWrapped ? each - 2 : LONGEST_ASLANT, isWrapped ? 'break' : 'truncate', names),
  };
  return { ...axis, ...named, axisLabel };
}

/** A vertical axis: long names are wrapped, and leave most of the width to the bars. */
function placeUpright(axis: Part, categories: unknown[], { width, top, bottom }: Room): Part {
  if (!isCategory(axis) || categories.length === 0) return axis;
  const each = (CHART_HEIGHT - top - bottom - 30) / categories.length;
  const interval = each > LABEL_FONT_SIZE ? 0 : 'auto';
  const axisLabel = {
    ...(axis.axisLabel as Part),
    rotate: 0,
    interval,
    lineHeight: LABEL_LINE_HEIGHT,
  };
  const widest = widestOf(categories);
  const shares = [0.38, 0.5].map((share) => width * share);
  if (widest <= shares[0]!)
    return { ...axis, axisLabel: { ...axisLabel, width: undefined, overflow: 'none' } };
  const names = categories.map(nameOfCategory);
  const enough = shares.find((most) =>
    names.every((name) => countLines(name, LABEL_FONT_SIZE, most) * LABEL_LINE_HEIGHT <= each),
  );
  const overflow = enough ? 'break' : 'truncate';
  return { ...axis, axisLabel: { ...axisLabel, width: enough ?? shares[1], overflow } };
}

/** The names stand around a radar. Those at its sides are wrapped; above and below it there is room for one line. */
function placeRadar(radar: Part, { width, top, bottom }: Room): Part {
  const most = Math.max(60, width * 0.22);
  const texts = listOf(radar.indicator).map(({ name, text }) => textOr(name ?? text, ''));
  const isBeside = (name: string) => name !== texts[0] && name !== texts[texts.length / 2];
  const wrap = (name: string) => (isBeside(name) ? wrapText(name, LABEL_FONT_SIZE, most) : name);
  const names = widestOf(texts.filter(isBeside).flatMap((text) => wrap(text).split('\n')));
  const height = CHART_HEIGHT - top - bottom;
  const radius = Math.max(40, Math.min(height / 2 - 28, width / 2 - names - 2 * GAP));
  const axisName = { formatter: wrap, ...((radar.axisName ?? radar.name) as Part) };
  return { ...radar, axisName, center: [width / 2, top + height / 2], radius };
}
