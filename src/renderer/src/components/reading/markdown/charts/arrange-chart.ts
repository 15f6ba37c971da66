import { isRecord, listOr, textOr } from '../../../../../../shared/values';

type Part = Record<string, unknown>;

/** The height of every chart in a text, below its title. */
export const CHART_HEIGHT = 300;
const GAP = 8;

const PLACE = ['left', 'right', 'top', 'bottom', 'width', 'height', 'x', 'y', 'x2', 'y2'];
const COMPONENTS = ['legend', 'visualMap', 'grid', 'radar', 'polar', 'calendar'];
/** Series that stand in a place of their own, and not on axes. Several pies share theirs. */
const CIRCLE = /^(?:sunburst|gauge)$/;
const BOX = /^(?:funnel|treemap|sankey|tree|graph)$/;

const listOf = (parts: unknown): Part[] => [parts].flat().filter(isRecord);
const typeOf = ({ type }: Part): string => textOr(type, '');
const withoutPlace = (part: Part): Part =>
  Object.fromEntries(Object.entries(part).filter(([name]) => !PLACE.includes(name)));

export interface ArrangedChart {
  /** They stand above the drawing. */
  title: string;
  subtitle: string;
  option: object;
}

/**
 * Arranges a chart, whose author never sees it: its title above, legend, scale and slider below, the drawing between.
 * Places that the author has guessed are left out, unless the chart has several of a kind or parts drawn by hand.
 */
export function arrangeChart(option: object): ArrangedChart {
  const { title, backgroundColor: _, ...chart } = option as Part; // it is the card's
  const [{ text, subtext } = {}, ...others] = listOf(title);
  if (chart.baseOption || others.length > 0) return { title: '', subtitle: '', option };
  const isPlacedByHand =
    chart.graphic ||
    COMPONENTS.some((name) => listOf(chart[name]).length > 1) ||
    listOf(chart.series).filter((one) => CIRCLE.test(typeOf(one)) || BOX.test(typeOf(one))).length > 1;
  return {
    title: textOr(text, ''),
    subtitle: textOr(subtext, ''),
    option: isPlacedByHand ? chart : placeParts(chart),
  };
}

function placeParts(chart: Part): Part {
  let bottom = 0;
  const placeBelow = (name: string, height: number, more: Part): Part => {
    const placed = listOf(chart[name]).map((part) => {
      const isAside =
        part.show === false || part.type === 'inside' || (name === 'dataZoom' && part.orient === 'vertical');
      if (isAside) return part;
      const below = {
        ...withoutPlace(part),
        orient: 'horizontal',
        left: 'center',
        bottom: bottom + 4,
        ...more,
      };
      bottom += height;
      return below;
    });
    return chart[name] ? { [name]: placed } : {};
  };
  const below = {
    ...placeBelow('legend', 32, { type: 'scroll', padding: 0 }),
    ...placeBelow('visualMap', 48, { padding: 0 }),
    ...placeBelow('dataZoom', 40, { left: 40, right: 40, height: 24 }),
  };
  const height = CHART_HEIGHT - bottom;
  const circle = { center: ['50%', height / 2] };
  const place = (name: string, parts: Part): Part =>
    chart[name] ? { [name]: { ...withoutPlace(listOf(chart[name])[0] ?? {}), ...parts } } : {};
  const series = listOf(chart.series);
  const roomAtEnd = Math.max(2 * GAP, ...series.map(widthAtEnd));
  const day = Math.min(24, (height - 40) / 7);
  return {
    ...chart,
    ...below,
    ...(chart.xAxis
      ? { grid: { top: 20, left: GAP, right: roomAtEnd, bottom, outerBoundsMode: 'same' } }
      : {}),
    ...(chart.xAxis
      ? { xAxis: listOf(chart.xAxis).map(nameBelow), yAxis: listOf(chart.yAxis).map(nameBeside) }
      : {}),
    ...place('radar', { ...circle, radius: height / 2 - 28 }),
    ...place('polar', { ...circle, radius: height / 2 - 28 }),
    ...place('calendar', {
      top: (height - 7 * day) / 2 + GAP,
      left: 48,
      right: GAP,
      cellSize: ['auto', day],
    }),
    ...place('singleAxis', { top: GAP, left: 2 * GAP, right: 3 * GAP, bottom: bottom + 24 }),
    series: series.map((one) => {
      if (CIRCLE.test(typeOf(one))) return { ...one, ...circle, radius: (height / 2) * 0.95 };
      if (one.type === 'pie') return { ...withoutPlace(one), ...placePie(one, series), bottom };
      return BOX.test(typeOf(one)) ? { ...withoutPlace(one), ...placeBox(one, bottom) } : placeLine(one);
    }),
  };
}

const WIDE = /[\u2e80-\uffdc]/g;
const countLetters = (text: string): number => text.replace(WIDE, 'mm').length;
const namesOf = ({ data }: Part): string[] =>
  listOr(data).map((name) => String(isRecord(name) ? name.value : name));
const withLabel = (axis: Part, label: Part): Part => ({
  ...axis,
  axisLabel: { ...(axis.axisLabel as Part), ...label },
});

/** As many letters have room below a chart, and beside it in one line. */
const MOST_BELOW = 80;
const MOST_BESIDE = 30;

/** The library leaves out names without room, which is right for days and years. Others are all shown, or stand aslant. */
function nameBelow(axis: Part): Part {
  const names = namesOf(axis);
  if (names.every((name) => /\d/.test(name))) return axis;
  const isLong = countLetters(names.join('  ')) > MOST_BELOW;
  return withLabel(axis, { interval: 0, rotate: isLong ? 30 : 0, hideOverlap: !isLong });
}

const nameBeside = (axis: Part): Part =>
  namesOf(axis).some((name) => countLetters(name) > MOST_BESIDE)
    ? withLabel(axis, { width: 180, overflow: 'break' })
    : axis;

/** Names behind lines, and numbers behind horizontal bars. */
function widthAtEnd({ endLabel, label }: Part): number {
  if (isRecord(endLabel) && endLabel.show) return 100;
  return isRecord(label) && label.show && label.position === 'right' ? 48 : 0;
}

/** Areas hide each other unless they are stacked, and so do the names at the ends of lines. */
const placeLine = (one: Part): Part => ({
  ...one,
  ...(isRecord(one.areaStyle) && !one.stack && { areaStyle: { opacity: 0.25, ...one.areaStyle } }),
  ...(one.endLabel ? { labelLayout: { moveOverlap: 'shiftY' } } : {}),
});

function placeBox(one: Part, bottom: number): Part {
  const box = { top: GAP, bottom: bottom + GAP, left: GAP, right: GAP };
  switch (one.type) {
    case 'treemap':
      // A click leads into a group, and back below the chart, where not all groups are open.
      return one.leafDepth
        ? { ...box, bottom: bottom + 32, breadcrumb: { bottom } }
        : { ...box, nodeClick: false, breadcrumb: { show: false } };
    case 'sankey':
      return { ...box, right: 130 };
    case 'tree':
      return one.layout === 'radial' || /^(?:TB|BT|vertical)$/.test(String(one.orient))
        ? { ...box, top: 24, bottom: bottom + 24 }
        : { ...box, left: 100, right: 140 };
    case 'graph':
      return {
        top: 24,
        bottom: bottom + 24,
        left: 60,
        right: 60,
        ...(one.layout === 'force' && forcesFor(one)),
      };
    default:
      return box;
  }
}

/** As large as the chart; the forces of an option are made for another size, or missing. */
function forcesFor({ data, nodes }: Part): Part {
  const count = listOf(data ?? nodes).length;
  return {
    force: { repulsion: Math.min(400, 2500 / count), edgeLength: 220 / Math.sqrt(count), gravity: 0.2 },
  };
}

const INSIDE = /^(?:center|inside|inner)$/;

/** A pie fills the chart, with room for names beside it, and a ring stays as thick as it was. Several keep their sizes. */
function placePie({ radius, label, endAngle }: Part, series: Part[]): Part {
  if (series.length > 1 || endAngle !== undefined) return {};
  const { show, position } = isRecord(label) ? label : {};
  const outer = show === false || INSIDE.test(String(position)) ? 95 : 68;
  const [inner = 0, whole = 1] = listOr(radius).map((part) => Number.parseFloat(String(part)));
  return { center: ['50%', '50%'], radius: [`${(inner / whole) * outer}%`, `${outer}%`] };
}
