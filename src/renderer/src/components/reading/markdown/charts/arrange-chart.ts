import { isRecord, listOr, numberOr, optionalText, textOr } from '../../../../../../shared/values';
import {
  CHART_HEIGHT,
  GAP,
  LABEL_FONT_SIZE,
  listOf,
  nameOf,
  nameOfCategory,
  type Part,
  PLACE,
  type Room,
  widestOf,
  without,
} from './chart-parts';
import { placeSystems } from './place-axes';
import { captionsOf, hasNames, isCrowdedPie, isLabelledPie, isRing } from './place-pie';
import { placeSeries } from './place-series';
import { countLines, estimateTextWidth } from './text-width';

const TITLE = { fontSize: 15, lineHeight: 20 };
const SUBTITLE = { fontSize: 12, lineHeight: 16 };
const LEGEND_FONT_SIZE = 12;
const LEGEND_ROW = 24;
const LEGEND_GAP = 10;
const LIST_ROW = 20;
const LEGEND_MARK = 45; // a mark and the gaps around it
const TOOLBOX_WIDTH = 30;
const LEAST_PIE_WIDTH = 110;
const LEAST_LIST_WIDTH = 130;
const LEAST_NAME = 6; // letters

/**
 * Lays out a chart from top to bottom: its title, its legend, and the drawing in all the room that is left. Options often
 * place these on top of each other, because their author never sees the chart. A setting that depends on the width is
 * always written, because the arrangement for a new width is merged into that for the old one.
 */
export function arrangeChart(option: object, width: number): object {
  const chart = option as Part;
  const isSeveral = [chart.title, chart.legend, chart.grid].some((part) => listOf(part).length > 1);
  if (chart.baseOption || chart.timeline || isSeveral) return option;
  const series = listOf(chart.series);
  const headWidth = chart.toolbox ? width - 2 * TOOLBOX_WIDTH : width;
  const [ownTitle] = listOf(chart.title);
  const isInRing = series.length === 1 && series.every(isRing) && isInMiddle(ownTitle);
  const title = isInRing ? { part: ownTitle, end: 0 } : placeTitle(ownTitle, headWidth);
  const legend = placeLegend(chart, series, headWidth, title.end);
  const foot = placeFoot(chart, width);
  const room = { width, top: legend.end, bottom: foot.height, beside: legend.beside ?? foot.beside };
  return {
    ...chart,
    ...foot.parts,
    title: isInRing ? placeInRing(ownTitle!, room) : title.part,
    ...(isRecord(chart.toolbox) && { toolbox: { ...without(chart.toolbox, PLACE), top: 0, right: 0 } }),
    legend: legend.part,
    ...placeSystems(chart, series, room),
    ...(Array.isArray(chart.graphic) && {
      graphic: chart.graphic.map((one: unknown) => placeGraphic(one, room)),
    }),
    series: placeSeries(series, room),
  };
}

function placeTitle(title: Part | undefined, width: number) {
  const text = optionalText(title?.text) ?? '';
  const subtext = optionalText(title?.subtext) ?? '';
  if (!title || title.show === false || !(text || subtext)) return { part: title, end: 0 };
  const lineCount = (lines: string, fontSize: number) =>
    lines.split('\n').reduce((count, line) => count + countLines(line, fontSize, width), 0);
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

const isInMiddle = ({ top, y }: Part = {}): boolean =>
  /^(?:center|middle|[3-6]\d(?:\.\d+)?%)$/.test(String(top ?? y));

/** A title within a ring, such as a total, stays there. */
function placeInRing(title: Part, { top, bottom }: Room): Part {
  const { text, subtext, textStyle } = title;
  const style = isRecord(textStyle) ? textStyle : {};
  const fontSize = Math.min(numberOr(style.fontSize, 18), 28);
  const countRows = (lines: unknown) => (lines ? textOr(lines, '').split('\n').length : 0);
  const lineHeight = fontSize * 1.3;
  const height = countRows(text) * lineHeight + countRows(subtext) * SUBTITLE.lineHeight;
  return {
    ...without(title, [...PLACE, 'textAlign', 'textVerticalAlign']),
    left: 'center',
    top: (top + CHART_HEIGHT - bottom - height) / 2,
    padding: 0,
    itemGap: 0,
    textStyle: { ...style, fontSize, lineHeight },
    subtextStyle: { ...(title.subtextStyle as Part), ...SUBTITLE },
  };
}

interface Legend {
  part: Part;
  /** Where it ends, or its width beside the chart. */
  end: number;
  beside?: number;
}

function placeLegend({ legend: legends, dataset }: Part, series: Part[], width: number, top: number): Legend {
  // Slices without room for their names need a legend, which replaces that of the option.
  const isCrowded = series.some((one) => isLabelledPie(one) && isCrowdedPie(one, series, width));
  const legend = isCrowded ? {} : listOf(legends)[0];
  const named = series.flatMap(namesInLegend);
  const entries = Array.isArray(legend?.data) ? legend.data.map(nameOf) : named;
  const names = [...new Set(entries.filter(Boolean))];
  const isNameless = names.length === 0 && !dataset;
  if (!legend || legend.show === false || isNameless || (!isCrowded && series.every(hasNames))) {
    return { part: { show: false }, end: top };
  }
  if (!isCrowded) return legendAbove(legend, names, 3, width, top);

  const captions = captionsOf(series);
  const formatter = (name: string) => captions.get(name) ?? name;
  const texts = names.map(formatter);
  const isLong = series.length === 1 && countRows(texts, width) > 2;
  return (isLong && legendBeside(captions, width, top)) || legendAbove({ formatter }, texts, 5, width, top);
}

function namesInLegend({ type, name, data, categories }: Part): string[] {
  if (type === 'pie' || type === 'funnel' || type === 'radar') return listOf(data).map(nameOf);
  if (type === 'graph') return listOf(categories).map(nameOf);
  if (type === 'themeRiver') return listOr(data).map((row) => nameOf(listOr(row)[2]));
  return [nameOf({ name })];
}

function countRows(texts: string[], width: number): number {
  let rows = 1;
  let used = 0;
  for (const text of texts) {
    const entry = estimateTextWidth(text, LEGEND_FONT_SIZE) + LEGEND_MARK;
    if (used > 0 && used + entry > width) {
      rows += 1;
      used = 0;
    }
    used += entry;
  }
  return rows;
}

/** A legend between title and drawing. One with more than `mostRows` has a single row that scrolls. */
function legendAbove(legend: Part, texts: string[], mostRows: number, width: number, top: number): Legend {
  const rows = countRows(texts, width);
  const scrolls = rows > mostRows;
  const part = {
    ...without(legend, PLACE),
    show: true,
    type: scrolls ? 'scroll' : 'plain',
    left: 'center',
    right: null,
    orient: 'horizontal',
    top,
    padding: 0,
    itemGap: LEGEND_GAP,
    width,
    formatter: legend.formatter,
  };
  return { part, end: top + (scrolls ? 1 : rows) * LEGEND_ROW - LEGEND_GAP + GAP };
}

/** Cuts the name at the beginning of a text, and never the numbers behind it. */
function shortenName(name: string, text: string, width: number): string {
  const numbers = text.slice(name.length);
  const textWidth = (start: string) => estimateTextWidth(start + numbers, LEGEND_FONT_SIZE);
  if (textWidth(name) <= width) return text;
  let kept = name;
  while (kept.length > LEAST_NAME && textWidth(`${kept}…`) > width) kept = kept.slice(0, -1);
  return `${kept.trimEnd()}…${numbers}`;
}

/** A list of all slices beside a pie, unless that leaves no room for the pie. */
function legendBeside(captions: Map<string, string>, width: number, top: number): Legend | undefined {
  const most = Math.max(LEAST_LIST_WIDTH, width / 2 - LEGEND_MARK);
  const shortened = new Map([...captions].map(([name, text]) => [name, shortenName(name, text, most)]));
  const texts = [...shortened.values()];
  const formatter = (name: string) => shortened.get(name) ?? name;
  const beside = Math.max(...texts.map((text) => estimateTextWidth(text, LEGEND_FONT_SIZE))) + LEGEND_MARK;
  const above = CHART_HEIGHT - top - texts.length * LIST_ROW;
  if (above < 0 || width - beside < LEAST_PIE_WIDTH) return undefined;
  const place = { orient: 'vertical', top: top + above / 2, right: 0, left: null, width: null };
  return {
    part: { show: true, type: 'plain', ...place, padding: 0, itemGap: 6, formatter },
    end: top,
    beside,
  };
}

const BELOW = { orient: 'horizontal', left: 'center', right: null, top: null, bottom: 0 };
const BESIDE = { orient: 'vertical', left: null, right: 0, top: 'middle', bottom: null };

const textOfPiece = ({ label, value, min, gte, gt, max, lte, lt }: Part): string =>
  [label ?? value ?? [min ?? gte ?? gt, max ?? lte ?? lt]]
    .flat()
    .map((part) => nameOfCategory(part ?? ''))
    .join(' - ');

/** What stands below the drawing: the scale of a heat map, unless it is too wide, and the slider of a long chart. */
function placeFoot({ visualMap, dataZoom }: Part, width: number) {
  const parts: Part = {};
  let [height, beside] = [0, 0];
  const scales = listOf(visualMap);
  if (scales.length === 1 && scales[0]!.show !== false) {
    const pieces = listOf(scales[0]!.pieces).map(textOfPiece);
    const isWide = countRows(pieces, width) > 1;
    if (isWide) beside = widestOf(pieces) + LEGEND_MARK;
    else height = 36;
    parts.visualMap = {
      ...without(scales[0]!, PLACE),
      ...(isWide ? BESIDE : BELOW),
      padding: 0,
      ...(scales[0]!.type === 'piecewise' || scales[0]!.pieces ? {} : { itemWidth: 12, itemHeight: 140 }),
    };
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
  return { parts, height, beside };
}

/** A text in the middle, such as the total within a ring, moves along with the drawing. */
function placeGraphic(element: unknown, { top, bottom }: Room): unknown {
  if (!isRecord(element) || !/^(?:center|middle)$/.test(String(element.top))) return element;
  const { text, fontSize } = isRecord(element.style) ? element.style : {};
  const height = (optionalText(text) ?? '').split('\n').length * numberOr(fontSize, LABEL_FONT_SIZE);
  return { ...element, top: (top + CHART_HEIGHT - bottom - height) / 2 };
}
