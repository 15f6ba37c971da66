import { isRecord, numberOr, optionalText } from '../../../../../../shared/values';
import { estimateTextWidth } from './text-width';

type Part = Record<string, unknown>;

/** The height of every chart in a text. */
export const CHART_HEIGHT = 300;

const TITLE = { fontSize: 15, lineHeight: 20 };
const SUBTITLE = { fontSize: 12, lineHeight: 16 };
const LEGEND_FONT_SIZE = 12;
const LEGEND_ROW = 24;
const LEGEND_GAP = 10;
const LEGEND_MARK = 45; // a mark and the gaps around it
const LABEL_FONT_SIZE = 12;
const LABEL_LINE_HEIGHT = 14;
const TOOLBOX_WIDTH = 30;
const GAP = 8;

const PLACE = ['left', 'right', 'top', 'bottom', 'width', 'height', 'x', 'y', 'x2', 'y2', 'orient', 'align'];
const without = (part: Part, names: string[]): Part =>
  Object.fromEntries(Object.entries(part).filter(([name]) => !names.includes(name)));

const listOf = (parts: unknown): Part[] => [parts].flat().filter(isRecord);
const nameOf = (entry: unknown): string => optionalText(isRecord(entry) ? entry.name : entry) ?? '';

/**
 * Lays out a chart from top to bottom: its title, its legend, and the drawing in all the room that is left. Options often
 * place these on top of each other, because their author never sees the chart.
 */
export function arrangeChart(option: object, width: number): object {
  const chart = option as Part;
  const isSeveral = [chart.title, chart.legend, chart.grid].some((part) => listOf(part).length > 1);
  if (chart.baseOption || chart.timeline || isSeveral) return option;
  const series = listOf(chart.series);
  const headWidth = chart.toolbox ? width - 2 * TOOLBOX_WIDTH : width;
  const title = placeTitle(listOf(chart.title)[0], headWidth);
  const legend = placeLegend(chart, series, headWidth, title.end);
  const foot = placeFoot(chart);
  const room = { width, top: legend.end, bottom: foot.height };
  return {
    ...chart,
    ...foot.parts,
    title: title.part,
    ...(isRecord(chart.toolbox) && { toolbox: { ...without(chart.toolbox, PLACE), top: 0, right: 0 } }),
    legend: legend.part,
    ...placeSystems(chart, series, room),
    ...(Array.isArray(chart.graphic) && {
      graphic: chart.graphic.map((one: unknown) => placeGraphic(one, room)),
    }),
    series: placeSeries(series, room),
  };
}

interface Room {
  width: number;
  top: number;
  bottom: number;
}

/** Lines end at words, so they need more room than their letters. */
const countLines = (textWidth: number, width: number): number =>
  textWidth * 1.1 <= width ? 1 : Math.ceil((1.3 * textWidth) / width);

function placeTitle(title: Part | undefined, width: number) {
  const text = optionalText(title?.text) ?? '';
  const subtext = optionalText(title?.subtext) ?? '';
  if (!title || title.show === false || !(text || subtext)) return { part: title, end: 0 };
  const lineCount = (lines: string, fontSize: number) =>
    lines
      .split('\n')
      .reduce((count, line) => count + countLines(estimateTextWidth(line, fontSize), width), 0);
  const wrapped = { width, overflow: 'break' };
  const part = {
    ...without(title, [...PLACE, 'textAlign', 'textVerticalAlign']),
    left: 'center',
    top: 0,
    padding: 0,
    itemGap: 4,
    textStyle: { ...(title.textStyle as Part), ...TITLE, ...wrapped },
    subtextStyle: { ...(title.subtextStyle as Part), ...SUBTITLE, ...wrapped },
  };
  const textHeight = lineCount(text, TITLE.fontSize) * TITLE.lineHeight;
  const subtextHeight = lineCount(subtext, SUBTITLE.fontSize) * SUBTITLE.lineHeight;
  return { part, end: textHeight + (subtext ? 4 + subtextHeight : 0) + GAP };
}

function placeLegend({ legend: legends, dataset }: Part, series: Part[], width: number, top: number) {
  // Slices without room for their names need a legend.
  const isCrowded = series.some((one) => isLabelledPie(one) && isCrowdedPie(one, series, width));
  const legend = isCrowded ? {} : listOf(legends)[0];
  const named = series.flatMap(({ type, name, data }) =>
    type === 'pie' || type === 'funnel' || type === 'radar' ? listOf(data).map(nameOf) : [nameOf({ name })],
  );
  const names = new Set((Array.isArray(legend?.data) ? legend.data.map(nameOf) : named).filter(Boolean));
  const isNameless = names.size === 0 && !dataset;
  if (!legend || legend.show === false || isNameless || (!isCrowded && series.every(isLabelledPie))) {
    return { part: undefined, end: top };
  }
  let rows = 1;
  let used = 0;
  for (const name of names) {
    const entry = estimateTextWidth(name, LEGEND_FONT_SIZE) + LEGEND_MARK;
    if (used > 0 && used + entry > width) {
      rows += 1;
      used = 0;
    }
    used += entry;
  }
  const scrolls = rows > (isCrowded ? 5 : 3);
  const part = {
    ...without(legend, PLACE),
    type: scrolls ? 'scroll' : 'plain',
    left: 'center',
    top,
    padding: 0,
    itemGap: LEGEND_GAP,
    width,
  };
  return { part, end: top + (scrolls ? 1 : rows) * LEGEND_ROW - LEGEND_GAP + GAP };
}

/** Whether each slice has its name beside it, so that a legend would say it twice. */
function isLabelledPie({ type, label }: Part): boolean {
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
const isCrowdedPie = (pie: Part, series: Part[], width: number): boolean =>
  radiusBetweenNames(pie, width) < LEAST_PIE_RADIUS ||
  new Set(series.map(({ center }) => JSON.stringify(center))).size > 1;

/** What stands below the drawing: the scale of a heat map, and the slider of a long chart. */
function placeFoot({ visualMap, dataZoom }: Part): { parts: Part; height: number } {
  const parts: Part = {};
  let height = 0;
  const scales = listOf(visualMap);
  if (scales.length === 1 && scales[0]!.show !== false) {
    parts.visualMap = {
      ...without(scales[0]!, PLACE),
      orient: 'horizontal',
      left: 'center',
      bottom: 0,
      padding: 0,
      ...(scales[0]!.type === 'piecewise' || scales[0]!.pieces ? {} : { itemWidth: 12, itemHeight: 140 }),
    };
    height += 36;
  }
  const isSlider = ({ type, orient, show }: Part) =>
    type !== 'inside' && orient !== 'vertical' && show !== false;
  const zooms = listOf(dataZoom);
  if (zooms.some(isSlider)) {
    parts.dataZoom = zooms.map((zoom) =>
      isSlider(zoom) ? { ...without(zoom, PLACE), bottom: height + 4, height: 20 } : zoom,
    );
    height += 36;
  }
  return { parts, height };
}

/** Places the coordinate systems. */
function placeSystems(chart: Part, series: Part[], room: Room): Part {
  const { width, top, bottom } = room;
  const parts: Part = {};
  const xAxes = listOf(chart.xAxis);
  const yAxes = listOf(chart.yAxis);
  if (xAxes.length > 0 && yAxes.length > 0) {
    const isMarked = series.some(({ markLine }) => markLine);
    parts.grid = {
      ...without(listOf(chart.grid)[0] ?? {}, [...PLACE, 'containLabel']),
      left: 0,
      right: isMarked ? 56 : 16,
      top: top + (yAxes.some(({ name }) => name) ? 0 : 12),
      bottom,
      outerBoundsMode: 'same',
    };
    parts.xAxis = xAxes.map((axis) => placeAcross(axis, width - widestNumber(series)));
    parts.yAxis = yAxes.map((axis) => placeUpright(axis, room));
  }
  const [radar, ...otherRadars] = listOf(chart.radar);
  if (radar && otherRadars.length === 0) parts.radar = placeRadar(radar, room);
  const [polar, ...otherPolars] = listOf(chart.polar);
  if (polar && otherPolars.length === 0) parts.polar = { ...polar, ...circle(room, 0.85) };
  const [calendar, ...otherCalendars] = listOf(chart.calendar);
  if (calendar && otherCalendars.length === 0 && calendar.orient !== 'vertical') {
    const cellSize = ['auto', Math.min(20, (CHART_HEIGHT - top - bottom - 24) / 7)];
    parts.calendar = { ...without(calendar, PLACE), top: top + 24, left: 56, right: 8, cellSize };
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

const isCategory = ({ type, data }: Part): boolean => type === 'category' || (!type && Array.isArray(data));

const widestOf = (names: unknown): number =>
  listOrNone(names).reduce(
    (widest: number, name) => Math.max(widest, estimateTextWidth(nameOfCategory(name), LABEL_FONT_SIZE)),
    0,
  );

/** The room that the numbers beside a vertical axis take. */
function widestNumber(series: Part[]): number {
  const values = series.flatMap(({ data }) => listOrNone(data));
  const largest = values.reduce((max: number, item) => {
    const value = isRecord(item) ? item.value : item;
    return typeof value === 'number' ? Math.max(max, Math.abs(value)) : max;
  }, 0);
  return estimateTextWidth(Math.round(largest).toLocaleString('en'), LABEL_FONT_SIZE);
}

const listOrNone = (list: unknown): unknown[] => (Array.isArray(list) ? list : []);
const nameOfCategory = (name: unknown): string => String(isRecord(name) ? name.value : name);

/** A horizontal axis: all of a dozen months are named, if need be aslant. */
function placeAcross(axis: Part, width: number): Part {
  const count = listOrNone(axis.data).length;
  const label = { ...(axis.axisLabel as Part), hideOverlap: true };
  const named = axis.name ? { nameLocation: 'middle', nameGap: 10 } : {};
  if (!isCategory(axis) || count === 0) return { ...axis, ...named, axisLabel: label };
  const each = (width - 40) / count;
  const isFew = each > LABEL_FONT_SIZE;
  const aslant = each > 1.8 * LABEL_FONT_SIZE ? 35 : 90;
  const rotate = isFew && widestOf(axis.data) + 6 > each ? aslant : 0;
  const axisLabel = { ...label, rotate, interval: isFew ? 0 : 'auto', hideOverlap: !isFew };
  return { ...axis, ...named, axisLabel };
}

/** A vertical axis: long names are wrapped, and leave most of the width to the bars. */
function placeUpright(axis: Part, { width, top, bottom }: Room): Part {
  const count = listOrNone(axis.data).length;
  if (!isCategory(axis) || count === 0) return axis;
  const each = (CHART_HEIGHT - top - bottom - 30) / count;
  const interval = each > LABEL_FONT_SIZE ? 0 : 'auto';
  const axisLabel = { ...(axis.axisLabel as Part), rotate: 0, interval };
  const widest = widestOf(axis.data);
  const most = width * 0.38;
  if (widest <= most) return { ...axis, axisLabel };
  const overflow = countLines(widest, most) * LABEL_LINE_HEIGHT <= each ? 'break' : 'truncate';
  return { ...axis, axisLabel: { ...axisLabel, width: most, lineHeight: LABEL_LINE_HEIGHT, overflow } };
}

function circle({ width, top, bottom }: Room, share: number): Part {
  const height = CHART_HEIGHT - top - bottom;
  return { center: [width / 2, top + height / 2], radius: (Math.min(width, height) / 2) * share };
}

/** The names stand around a radar, those at its sides on one line. */
function placeRadar(radar: Part, { width, top, bottom }: Room): Part {
  const names = widestOf(listOf(radar.indicator).map(({ name, text }) => name ?? text));
  const height = CHART_HEIGHT - top - bottom;
  const radius = Math.max(40, Math.min(height / 2 - 28, width / 2 - names - 2 * GAP));
  return { ...radar, center: [width / 2, top + height / 2], radius };
}

function placeSeries(series: Part[], room: Room): Part[] {
  const isAlone = series.length === 1;
  return series.map((one) => {
    const data = listOf(one.data ?? one.nodes);
    const nameWidth = Math.min(widestOf(data.map(nameOf)) + GAP, Math.max(80, room.width * 0.3));
    const box = { top: room.top, bottom: room.bottom, left: 0, right: 0 };
    switch (one.type) {
      case 'pie':
        return { ...without(one, PLACE), ...box, ...placePie(one, series, room) };
      case 'funnel':
        // Beside the funnel, because its lower parts are narrower than their names.
        return isAlone
          ? {
              ...without(one, PLACE),
              ...box,
              right: nameWidth + 2 * GAP,
              label: { ...(one.label as Part), position: 'right' },
            }
          : one;
      case 'treemap':
        return {
          ...without(one, PLACE),
          ...box,
          bottom: box.bottom + 28,
          breadcrumb: { ...(one.breadcrumb as Part), bottom: room.bottom },
        };
      case 'sankey':
        return one.orient === 'vertical'
          ? one
          : {
              ...without(one, PLACE),
              ...box,
              right: nameWidth,
              label: { ...(one.label as Part), width: nameWidth, overflow: 'break' },
            };
      case 'tree':
        return { ...without(one, ['top', 'bottom', 'height']), top: box.top + GAP, bottom: box.bottom + GAP };
      case 'graph':
        return one.coordinateSystem ? one : { ...without(one, PLACE), ...box, left: 40, right: 40 };
      case 'sunburst':
        return isAlone ? { ...one, ...circle(room, 1) } : one;
      case 'gauge':
        return isAlone ? { ...one, ...placeGauge(room) } : one;
      default:
        return { labelLayout: { hideOverlap: true }, ...one };
    }
  });
}

/** Makes a pie as large as its names allow; a ring stays as thick as it was. */
function placePie(pie: Part, series: Part[], { width, top, bottom }: Room): Part {
  const { show, position } = isRecord(pie.label) ? pie.label : {};
  const isInside = show === false || position === 'center' || position === 'inside' || position === 'inner';
  const isCrowded = !isInside && isCrowdedPie(pie, series, width);
  const unnamed = isCrowded && { label: { ...(pie.label as Part), show: false }, labelLine: { show: false } };
  if (series.length > 1) return { ...unnamed };
  const most = Math.min(width, CHART_HEIGHT - top - bottom) / 2;
  const outer = isInside || isCrowded ? 0.94 * most : Math.min(0.76 * most, radiusBetweenNames(pie, width));
  const [innerBefore, outerBefore] = listOrNone(pie.radius).map((part) => Number.parseFloat(String(part)));
  const inner = innerBefore && outerBefore ? (innerBefore / outerBefore) * outer : 0;
  return { ...unnamed, center: ['50%', '50%'], radius: [inner, outer] };
}

/** A text in the middle, such as the total within a ring, moves along with the drawing. */
function placeGraphic(element: unknown, { top, bottom }: Room): unknown {
  if (!isRecord(element) || !/^(?:center|middle)$/.test(String(element.top))) return element;
  const { text, fontSize } = isRecord(element.style) ? element.style : {};
  const height = (optionalText(text) ?? '').split('\n').length * numberOr(fontSize, LABEL_FONT_SIZE);
  return { ...element, top: (top + CHART_HEIGHT - bottom - height) / 2 };
}

/** The arc of a gauge is open below, so its middle lies low. */
function placeGauge({ width, top, bottom }: Room): Part {
  const radius = Math.min((CHART_HEIGHT - top - bottom) / 1.75, width / 2);
  return { center: [width / 2, top + radius], radius };
}
