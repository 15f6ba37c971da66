import { isRecord, listOr, textOr } from '../../../../../../shared/values';
import { type ChartTheme, mixColors } from '../../../../lib/chart-theme';
import { listOf, type Part } from './chart-parts';
import { dimGround, kindOfScale, makeDarkPainter, turnStep } from './data-colors';

const TEXTS = new Set([
  'label',
  'endLabel',
  'edgeLabel',
  'upperLabel',
  'axisLabel',
  'textStyle',
  'title',
  'detail',
  'rich',
]);
const COLOR = /color0?$/i; // a candle has two
const WHITE = /^(?:#fff(?:fff)?|white)$/i;

/**
 * Gives a chart the colors of the window, because its author cannot know whether it is light or dark: texts, axes and
 * backgrounds lose their own colors. Those of the data say something, and are written for a white page: a light window
 * keeps them, and a dark one changes only how light some of them are.
 */
export function paintForWindow(option: object, theme: ChartTheme): object {
  const paint = theme.isDark
    ? makeDarkPainter(findColors(option, theme), theme, findDrawn(option as Part))
    : (color: unknown) => color;
  return paintParts(option, { ...theme, paint });
}

const ASIDE = /^(?:markLine|markPoint|border|shadow)/;

/** The colors of the data, without those of lines around and across them. */
function findColors(option: object, theme: ChartTheme): unknown[] {
  const colors: unknown[] = [];
  const leaveOut = (name: string, part: unknown) => (ASIDE.test(name) ? undefined : part);
  const data = JSON.parse(JSON.stringify(option, leaveOut)) as object;
  paintParts(data, { ...theme, isDark: false, paint: (color) => colors.push(color) });
  return colors;
}

/** What is called so looks so, such as the pieces of a game, or wine. */
const BLACK_OR_WHITE = /"name":"(?:(?:black|white)\b(?! friday)|[黑白])/i;

/** Whether a chart has lines other than the edges of areas on each other, or areas, or things in their own black and white. */
function findDrawn(option: Part): 'lines' | 'areas' | 'things' {
  const { color, series } = isRecord(option.baseOption) ? option.baseOption : option;
  const all = listOf(series);
  const isWhite = [color, ...all.map(colorOf)].flat().some((one) => WHITE.test(String(one)));
  if (isWhite || BLACK_OR_WHITE.test(JSON.stringify(option))) return 'things';
  return all.some(({ type, stack }) => type === 'radar' || (type === 'line' && !stack)) ? 'lines' : 'areas';
}

/** That of a line itself, where its dots have another. */
const colorOf = ({ color, lineStyle, itemStyle }: Part): unknown =>
  listOf([lineStyle, itemStyle, { color }]).find((style) => style.color)?.color;

/** The colors of the window, and those of the data in it. */
interface Look extends ChartTheme {
  paint: (color: unknown) => unknown;
}

function paintParts(option: object, look: Look): object {
  const parts = Object.entries(option).filter(([name]) => name !== 'backgroundColor');
  return Object.fromEntries(
    parts.map(([name, part]) => {
      if (name === 'color') return [name, [part].flat().map((color) => paintColor(color, look))];
      if (name === 'dataset') return [name, part];
      if (name === 'baseOption' && isRecord(part)) return [name, paintParts(part, look)];
      if (name === 'options' && Array.isArray(part))
        return [name, part.map((one) => (isRecord(one) ? paintParts(one, look) : one))];
      if (name === 'series')
        return [name, Array.isArray(part) ? part.map((one, index) => paintSeries(one, index, look)) : part];
      if (name === 'visualMap') return [name, [part].flat().map((one) => paintScale(one, look))];
      if (name === 'calendar') return [name, [part].flat().map(paintCalendar)];
      if (name === 'graphic') return [name, [part].flat().map((one) => paintGraphic(one, look))];
      if (name === 'toolbox') return [name, paintToolbox(part, look)];
      return [name, withoutColors(part)];
    }),
  );
}

const OUTSIDE = /^(?:top|right|bottom|left|outside|outer)$/;

function paintSeries(series: unknown, index: number, look: Look): unknown {
  const painted = paintData(series, look);
  if (!isRecord(painted)) return painted;
  const label = isRecord(painted.label) ? painted.label : {};
  const { markLine, markPoint } = painted;
  const onLines = { color: look.textColor, textBorderColor: look.cardBg, textBorderWidth: 3 };
  return {
    ...painted,
    ...colorsOf(painted, index, look),
    label: { ...outlineOf(painted.type, label.position, look), ...label },
    ...(isRecord(markLine) && {
      markLine: { ...markLine, label: { ...onLines, ...(markLine.label as Part) } },
    }),
    ...(isRecord(markPoint) && {
      markPoint: { ...markPoint, label: { ...onLines, ...(markPoint.label as Part) } },
    }),
  };
}

/** Where the library has colors of its own for a white or a black page. */
function colorsOf(series: Part, index: number, look: Look): Part {
  const { palette, borderColor, cardBg, textColor } = look;
  const color = palette[index % palette.length]!;
  const merge = (name: string, colors: Part): Part => ({ [name]: { ...colors, ...(series[name] as Part) } });
  switch (series.type) {
    case 'line':
      return dotsOf(series);
    case 'radar':
      return { data: listOr(series.data).map((one) => (isRecord(one) ? { ...one, ...dotsOf(one) } : one)) };
    case 'boxplot':
      return merge('itemStyle', { color: `${color}40`, borderColor: color });
    case 'treemap':
      return {
        ...merge('itemStyle', { borderColor: cardBg, gapWidth: 1 }),
        ...merge('upperLabel', { color: textColor, textBorderColor: 'transparent' }),
      };
    case 'sankey':
      return merge('lineStyle', { opacity: 0.35 });
    case 'graph':
      return { color: series.color ?? palette };
    case 'gauge': {
      const axisLine = series.axisLine as Part | undefined;
      const lineStyle = { color: [[1, borderColor]], ...(axisLine?.lineStyle as Part) };
      return { axisLine: { ...axisLine, lineStyle } };
    }
    default:
      return {};
  }
}

/** The dots of a line, its area and its mark in the legend have its color. */
function dotsOf({ color, lineStyle, itemStyle }: Part): Part {
  const own = isRecord(lineStyle) && !color ? lineStyle.color : undefined;
  return own ? { itemStyle: { color: own, ...(itemStyle as Part) } } : {};
}

/** Colors for a range of numbers, or for the parts of one. */
function paintScale(scale: unknown, look: Look): unknown {
  if (!isRecord(scale)) return scale;
  const painted = paintData(scale, look) as Part;
  const pieces = listOf(scale.pieces);
  if (pieces.some(({ color }) => color)) {
    const paint = painterOf(
      pieces.toSorted((a, b) => startOf(a) - startOf(b)).map(({ color }) => color),
      look,
    );
    return { ...painted, pieces: pieces.map((piece) => ({ ...piece, color: paint(piece.color) })) };
  }
  const own = isRecord(scale.inRange) ? scale.inRange : {};
  if (isRecord(own.color)) return painted; // by name
  const isPlain = Object.keys(own).every((name) => name === 'color');
  if (!own.color && !isPlain) return painted; // sizes
  const { cardBg, palette } = look;
  const colors = own.color ? [own.color].flat() : [];
  const color =
    colors.length > 0
      ? colors.map(painterOf(colors, look))
      : [mixColors(palette[0]!, cardBg, 0.15), palette[0]];
  return { ...painted, inRange: { ...own, color } };
}

const startOf = ({ value, min, gte, gt }: Part): number => Number(value ?? min ?? gte ?? gt ?? -Infinity);

/**
 * In a dark window the lowest numbers are dark, or the eye would take them for the highest. That goes for shades of one
 * color alone: gray for "no plan", green for "done" and red for "missed" get darker, too, and each says something else.
 */
function painterOf(colors: unknown[], look: Look): (color: unknown) => unknown {
  const kind = kindOfScale(colors);
  if (kind === 'single') return (color) => paintColor(color, look);
  return (color) => (kind === 'shades' && look.isDark ? turnStep(color, look) : color);
}

/** The library outlines labels for a white or a black page. */
function outlineOf(type: unknown, position: unknown, { textColor, cardBg }: ChartTheme): object {
  const place = textOr(position, type === 'pie' ? 'outside' : '');
  if (type === 'treemap') return { textBorderColor: 'rgba(0, 0, 0, 0.5)', textBorderWidth: 2 }; // white on any color
  if (type === 'tree') return { color: textColor, textBorderColor: cardBg, textBorderWidth: 3 }; // on the branches
  return (type === 'bar' || type === 'pie') && OUTSIDE.test(place) ? { textBorderColor: 'transparent' } : {};
}

/** Days without data look like the card. */
function paintCalendar(calendar: unknown): unknown {
  const painted = withoutColors(calendar);
  return isRecord(painted)
    ? { ...painted, itemStyle: { ...(painted.itemStyle as object), color: 'transparent' } }
    : painted;
}

const paintGraphic = (one: unknown, { textColor }: ChartTheme): unknown =>
  isRecord(one) && one.type === 'text' && isRecord(one.style)
    ? { ...one, style: { ...one.style, fill: textColor } }
    : one;

/** A saved picture is seen on other pages than the card. */
function paintToolbox(toolbox: unknown, { cardBg }: ChartTheme): unknown {
  const painted = withoutColors(toolbox);
  const feature = isRecord(painted) && isRecord(painted.feature) ? painted.feature : {};
  const saveAsImage = { ...(feature.saveAsImage as Part), backgroundColor: cardBg };
  return feature.saveAsImage ? { ...(painted as Part), feature: { ...feature, saveAsImage } } : painted;
}

function withoutColors(part: unknown): unknown {
  if (Array.isArray(part)) return part.map(withoutColors);
  if (!isRecord(part)) return part;
  const kept = Object.entries(part).filter(([name, value]) => !COLOR.test(name) || value === 'inherit');
  return Object.fromEntries(
    kept.map(([name, value]) => [name, name === 'data' ? value : withoutColors(value)]),
  );
}

/** What lies behind the data. */
const GROUNDS = new Set(['markArea', 'backgroundStyle']);

function paintData(part: unknown, look: Look): unknown {
  if (Array.isArray(part)) return part.map((entry) => paintData(entry, look));
  if (!isRecord(part)) return part;
  return Object.fromEntries(
    Object.entries(part).map(([name, value]) => {
      if (TEXTS.has(name)) return [name, withoutColors(value)];
      // A white line between two slices stands for the page.
      if (name === 'borderColor' && WHITE.test(String(value))) return [name, look.cardBg];
      if (name === 'shadowColor') return [name, value];
      if (COLOR.test(name)) return [name, paintColor(value, look)];
      const isOpaqueGround = look.isDark && GROUNDS.has(name) && !JSON.stringify(value).includes('"opacity"');
      return [name, paintData(value, isOpaqueGround ? { ...look, paint: dimGround } : look)];
    }),
  );
}

/** One color, or those of a gradient or a list. */
function paintColor(color: unknown, look: Look): unknown {
  if (Array.isArray(color)) return color.map((one) => paintColor(one, look));
  if (!isRecord(color)) return look.paint(color);
  return Object.fromEntries(Object.entries(color).map(([name, value]) => [name, paintColor(value, look)]));
}
