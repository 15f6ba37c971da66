import { FAILURES, textOf } from './failures';
import { isRecord, messageOf } from './values';

export type ChartValidationResult =
  | { valid: true; option: Record<string, unknown> }
  | { valid: false; errors: string[] };

/** These need axes, unless the series names another coordinate system. */
const TYPES_ON_AXES = [
  'line',
  'bar',
  'heatmap',
  'scatter',
  'boxplot',
  'candlestick',
  'effectScatter',
  'pictorialBar',
  'lines',
];
const VALID_CHART_TYPES = [
  ...TYPES_ON_AXES,
  'pie',
  'radar',
  'graph',
  'sankey',
  'tree',
  'treemap',
  'sunburst',
  'parallel',
  'themeRiver',
  'map',
  'funnel',
  'gauge',
];

/** Validates a chart, for the model that can still correct it, and for the window that draws it: one says what the other does. */
export function validateChartOption(json: string): ChartValidationResult {
  let option: unknown;
  try {
    option = JSON.parse(json);
  } catch (error) {
    const message = messageOf(error);
    return { valid: false, errors: [textOf(FAILURES.chartNoJson, { reason: message })] };
  }
  if (!isRecord(option)) return { valid: false, errors: [FAILURES.chartNoObject.text] };
  const errors = findErrors(option);
  return errors.length > 0 ? { valid: false, errors } : { valid: true, option };
}

function findErrors(option: Record<string, unknown>): string[] {
  const { series, dataset, xAxis, yAxis } = isRecord(option.baseOption) ? option.baseOption : option;
  if (!series) return [FAILURES.chartNoSeries.text];
  if (!Array.isArray(series) || series.length === 0) return [FAILURES.chartEmptySeries.text];
  const has = {
    dataset: Boolean(dataset),
    axes: [xAxis, yAxis].every((axis) => [axis].flat().some(isRecord)),
  };
  return series.flatMap((one: unknown, index) => findSeriesErrors(one, `series[${index}]`, has));
}

function findSeriesErrors(series: unknown, name: string, has: { dataset: boolean; axes: boolean }): string[] {
  if (!isRecord(series)) return [textOf(FAILURES.chartSeriesNoObject, { name })];
  const errors: string[] = [];
  const type = typeof series.type === 'string' ? series.type : JSON.stringify(series.type);
  if (!series.type) {
    errors.push(textOf(FAILURES.chartNoType, { name }));
  } else if (!VALID_CHART_TYPES.includes(type)) {
    errors.push(textOf(FAILURES.chartStrangeType, { name, type }));
  }
  // All series may share one dataset, and a graph or sankey series may call its data "nodes".
  if (!series.data && !series.dataset && !series.nodes && !has.dataset) {
    errors.push(textOf(FAILURES.chartNoData, { name }));
  }
  if (errors.length > 0) return errors;
  const { coordinateSystem: system = type === 'lines' ? 'geo' : 'cartesian2d' } = series;
  if (type === 'map' || system === 'geo') return [textOf(FAILURES.chartIsMap, { name })];
  if (TYPES_ON_AXES.includes(type) && system === 'cartesian2d' && !has.axes) {
    return [textOf(FAILURES.chartNoAxes, { name })];
  }
  if (
    type === 'graph' &&
    !series.coordinateSystem &&
    !series.layout &&
    !hasPlaces(series.data ?? series.nodes)
  ) {
    return [textOf(FAILURES.chartNoLayout, { name })];
  }
  return errors;
}

/** Whether the nodes of a graph say where they stand. */
const hasPlaces = (nodes: unknown): boolean =>
  !Array.isArray(nodes) || nodes.some((node) => isRecord(node) && node.x !== undefined);
