import { isRecord, textOr } from '../../../../../../shared/values';
import { channelsOf, type ChartTheme, mixColors } from '../../../../lib/chart-theme';
import type { Part } from './chart-parts';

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
const COLOR = /color$/i;
const WHITE = /^(?:#fff(?:fff)?|white)$/i;

/**
 * Gives a chart the colors of the window, because its author cannot know whether it is light or dark: texts, axes and
 * backgrounds lose their own colors, and those of the data change where they could not be told from the card.
 */
export function paintForWindow(option: object, theme: ChartTheme): object {
  const parts = Object.entries(option).filter(([name]) => name !== 'backgroundColor');
  return Object.fromEntries(
    parts.map(([name, part]) => {
      if (name === 'color') return [name, [part].flat().map((color, index) => visible(color, index, theme))];
      if (name === 'dataset') return [name, part];
      if (name === 'baseOption' && isRecord(part)) return [name, paintForWindow(part, theme)];
      if (name === 'options' && Array.isArray(part))
        return [name, part.map((one) => (isRecord(one) ? paintForWindow(one, theme) : one))];
      if (name === 'series')
        return [name, Array.isArray(part) ? part.map((one, index) => paintSeries(one, index, theme)) : part];
      if (name === 'visualMap') return [name, [part].flat().map((one) => paintScale(one, theme))];
      if (name === 'calendar') return [name, [part].flat().map(paintCalendar)];
      if (name === 'graphic') return [name, [part].flat().map((one) => paintGraphic(one, theme))];
      return [name, withoutColors(part)];
    }),
  );
}

const OUTSIDE = /^(?:top|right|bottom|left|outside|outer)$/;

function paintSeries(series: unknown, index: number, theme: ChartTheme): unknown {
  const painted = paintData(series, index, theme);
  if (!isRecord(painted)) return painted;
  const label = isRecord(painted.label) ? painted.label : {};
  const { markLine, markPoint } = painted;
  const onLines = { color: theme.textColor, textBorderColor: theme.cardBg, textBorderWidth: 3 };
  return {
    ...painted,
    ...colorsOf(painted, index, theme),
    label: { ...outlineOf(painted.type, label.position, theme), ...label },
    ...(isRecord(markLine) && {
      markLine: { ...markLine, label: { ...onLines, ...(markLine.label as Part) } },
    }),
    ...(isRecord(markPoint) && {
      markPoint: { ...markPoint, label: { ...onLines, ...(markPoint.label as Part) } },
    }),
  };
}

/** Where the library has colors of its own for a white or a black page. */
function colorsOf(series: Part, index: number, theme: ChartTheme): Part {
  const { palette, borderColor, cardBg, textColor } = theme;
  const color = palette[index % palette.length]!;
  const merge = (name: string, colors: Part): Part => ({ [name]: { ...colors, ...(series[name] as Part) } });
  switch (series.type) {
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

/** Colors for a range of numbers. In a dark window the lowest are dark, or the eye would take them for the highest. */
function paintScale(scale: unknown, theme: ChartTheme): unknown {
  if (!isRecord(scale)) return scale;
  const painted = paintData(scale, 0, theme) as Part;
  const { inRange, pieces } = painted;
  if (Array.isArray(pieces) && pieces.some((piece) => isRecord(piece) && piece.color)) {
    const colors = scaleFor(
      pieces.map((piece: Part) => piece.color),
      theme,
    );
    return { ...painted, pieces: pieces.map((piece: Part, at) => ({ ...piece, color: colors[at] })) };
  }
  const own = isRecord(inRange) ? inRange : {};
  const isPlain = Object.keys(own).every((name) => name === 'color');
  if (!own.color && !isPlain) return painted; // sizes
  return { ...painted, inRange: { ...own, color: scaleFor([own.color ?? []].flat(), theme) } };
}

const isPale = (color: unknown): boolean =>
  WHITE.test(String(color)) ||
  (HEX.test(String(color)) && Math.min(...channelsOf(longHex(String(color)))) > 200);

function scaleFor(colors: unknown[], theme: ChartTheme): unknown[] {
  const { isDark, cardBg, palette } = theme;
  const lowest = mixColors(palette[0]!, cardBg, 0.15);
  if (colors.length === 0) return [lowest, palette[0]];
  if (!isDark || !isPale(colors[0])) return colors;
  return [
    lowest,
    ...colors
      .slice(1)
      .reverse()
      .map((color) => visible(color, 0, theme)),
  ];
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

function withoutColors(part: unknown): unknown {
  if (Array.isArray(part)) return part.map(withoutColors);
  if (!isRecord(part)) return part;
  const kept = Object.entries(part).filter(([name, value]) => !COLOR.test(name) || value === 'inherit');
  return Object.fromEntries(
    kept.map(([name, value]) => [name, name === 'data' ? value : withoutColors(value)]),
  );
}

function paintData(part: unknown, index: number, theme: ChartTheme): unknown {
  if (Array.isArray(part)) return part.map((entry, at) => paintData(entry, index + at, theme));
  if (!isRecord(part)) return part;
  return Object.fromEntries(
    Object.entries(part).map(([name, value]) => {
      if (TEXTS.has(name)) return [name, withoutColors(value)];
      // A white line between two slices stands for the page.
      if (name === 'borderColor' && WHITE.test(String(value))) return [name, theme.cardBg];
      return [name, COLOR.test(name) ? visible(value, index, theme) : paintData(value, index, theme)];
    }),
  );
}

const HEX = /^#(?:[\da-f]{3}|[\da-f]{6})$/i;
const longHex = (color: string): string => (color.length === 4 ? color.replace(/[\da-f]/gi, '$&$&') : color);
const LEAST_DIFFERENCE = 46;

/** A color that can be told from the card, or else one of the theme. */
function visible(color: unknown, index: number, { cardBg, palette }: ChartTheme): unknown {
  if (typeof color !== 'string' || !HEX.test(color)) return color;
  const channels = channelsOf(longHex(color));
  const card = channelsOf(cardBg);
  // The eye tells shades of green apart best, and shades of blue worst.
  const difference = Math.hypot(
    ...[0.55, 0.77, 0.33].map((weight, at) => weight * (channels[at]! - card[at]!)),
  );
  return difference < LEAST_DIFFERENCE ? palette[index % palette.length] : color;
}
