import { textOr } from '../../../../../../shared/values';
import { CHART_HEIGHT, GAP, listOf, type Part, withoutPlace } from './chart-parts';
import { nameBelow, nameBeside } from './name-axes';
import { hasOwnPlace, placeSeries, roomAtEnd } from './place-series';

const COMPONENTS = ['legend', 'visualMap', 'grid', 'radar', 'polar', 'calendar'];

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
    listOf(chart.series).filter(hasOwnPlace).length > 1;
  return {
    title: textOr(text, ''),
    subtitle: textOr(subtext, ''),
    option: isPlacedByHand ? chart : placeParts(chart),
  };
}

function placeParts(chart: Part): Part {
  const { bottom, ...below } = placeBelow(chart);
  const height = CHART_HEIGHT - bottom;
  const series = listOf(chart.series);
  const place = (name: string, place: Part): Part =>
    chart[name] ? { [name]: { ...withoutPlace(listOf(chart[name])[0] ?? {}), ...place } } : {};
  const circle = { center: ['50%', height / 2], radius: height / 2 - 28 }; // with names around it
  const day = Math.min(24, (height - 40) / 7);
  const days = { top: (height - 7 * day) / 2 + GAP, left: 48, right: GAP, cellSize: ['auto', day] };
  return {
    ...chart,
    ...below,
    ...(chart.xAxis ? placeAxes(chart, series, bottom) : {}),
    ...place('radar', circle),
    ...place('polar', circle),
    ...place('calendar', days),
    ...place('singleAxis', { top: GAP, left: 56, right: 3 * GAP, bottom: bottom + 24 }),
    series: series.map((one) => placeSeries(one, series.length === 1, bottom)),
  };
}

/** An axis with `data` and no type has names. */
const hasNamesOrDates = ({ data, type = data && 'category' }: Part): boolean =>
  type === 'category' || type === 'time';

const placeAxes = (chart: Part, series: Part[], bottom: number): Part => ({
  grid: {
    top: chart.toolbox ? 36 : 20,
    left: GAP,
    right: Math.max(...series.map(roomAtEnd)),
    bottom,
    outerBoundsMode: 'same', // the names of the axes lie within, too
  },
  // Amounts, and rarely years, stand beside names and dates: they begin with 0. Otherwise years would be one upright line.
  xAxis: listOf(chart.xAxis).map((axis) => ({
    scale: !listOf(chart.yAxis).some(hasNamesOrDates),
    ...nameBelow(axis),
  })),
  yAxis: listOf(chart.yAxis).map(nameBeside),
});

/** Stacks legend, scale and slider from the bottom, and answers how much room they take. */
function placeBelow(chart: Part): Part & { bottom: number } {
  let bottom = 0;
  const place = (name: string, height: number, more: Part = {}): Part => {
    const parts = listOf(chart[name]).map((part) => {
      const isElsewhere = part.type === 'inside' || (part.type === 'slider' && part.orient === 'vertical');
      if (part.show === false || isElsewhere) return part;
      const placed = { orient: 'horizontal', left: 'center', bottom: bottom + 4, padding: 0, ...more };
      bottom += height;
      return { ...withoutPlace(part), ...placed };
    });
    return chart[name] ? { [name]: parts } : {};
  };
  const parts = {
    ...place('legend', 32, { type: 'scroll' }),
    ...place('visualMap', 56),
    ...place('dataZoom', 40, { left: 40, right: 40, height: 24 }),
  };
  return { ...parts, bottom };
}
