import { checkValues, findFunction } from './chart-values';
import { FAILURES, textOf } from './failures';
import { isRecord, messageOf, numberOr, textOr } from './values';

export type ChartValidationResult =
  | { valid: true; option: Record<string, unknown> }
  | { valid: false; errors: string[] };

/**
 * The chart types, by the coordinate system that they have unless a series names another one, and the components that the
 * system consists of. The chart library stops where one of them is missing.
 */
const COORDINATE_SYSTEMS: Record<string, { types: string[]; components: string[] }> = {
  cartesian2d: {
    types: ['line', 'bar', 'heatmap', 'scatter', 'boxplot', 'candlestick', 'effectScatter', 'pictorialBar'],
    components: ['xAxis', 'yAxis'],
  },
  polar: { types: [], components: ['polar', 'angleAxis', 'radiusAxis'] },
  calendar: { types: [], components: ['calendar'] },
  radar: { types: ['radar'], components: ['radar'] },
  parallel: { types: ['parallel'], components: ['parallelAxis'] },
  singleAxis: { types: ['themeRiver'], components: ['singleAxis'] },
  geo: { types: ['map', 'lines'], components: [] },
  none: {
    types: ['pie', 'graph', 'sankey', 'tree', 'treemap', 'sunburst', 'funnel', 'gauge'],
    components: [],
  },
};

/**
 * Validates a chart, for the model that can still correct it, and for the window that draws it: one says what the other does.
 * For the model it is strict about the values, too; the window draws what it can of an old chart.
 */
export function validateChartOption(json: string, { isStrict = false } = {}): ChartValidationResult {
  let option: unknown;
  try {
    option = JSON.parse(json);
  } catch (error) {
    const message = messageOf(error);
    return { valid: false, errors: [textOf(FAILURES.chartNoJson, { reason: message })] };
  }
  if (!isRecord(option)) return { valid: false, errors: [FAILURES.chartNoObject.text] };
  const errors = findErrors(option);
  if (errors.length === 0) errors.push(...findUnreadable(option, isStrict));
  return errors.length > 0 ? { valid: false, errors } : { valid: true, option };
}

function findUnreadable(option: Record<string, unknown>, isStrict: boolean): string[] {
  const values = checkValues(option);
  const [value] = isStrict || !values.includes(undefined) ? values.filter((one) => one !== undefined) : [];
  const name = isStrict && findFunction(option);
  const example = '"{value} €", "{b}: {c}"';
  return [...(name ? [textOf(FAILURES.chartHasFunction, { name, example })] : []), ...(value ? [value] : [])];
}

function findErrors(option: Record<string, unknown>): string[] {
  const common = isRecord(option.baseOption) ? option.baseOption : option;
  const { series } = common;
  if (!series) return [FAILURES.chartNoSeries.text];
  if (!Array.isArray(series) || series.length === 0) return [FAILURES.chartEmptySeries.text];
  // All series may share one dataset, and a chart with a timeline has its data in the options for each time.
  const hasData = Boolean(common.dataset) || Array.isArray(option.options);
  return series.flatMap((one: unknown, index) => findSeriesErrors(one, `series[${index}]`, common, hasData));
}

function findSeriesErrors(
  series: unknown,
  name: string,
  option: Record<string, unknown>,
  hasData: boolean,
): string[] {
  if (!isRecord(series)) return [textOf(FAILURES.chartSeriesNoObject, { name })];
  const errors: string[] = [];
  const type = typeof series.type === 'string' ? series.type : JSON.stringify(series.type);
  const ownSystem = Object.keys(COORDINATE_SYSTEMS).find((system) =>
    COORDINATE_SYSTEMS[system]?.types.includes(type),
  );
  if (!series.type) {
    errors.push(textOf(FAILURES.chartNoType, { name }));
  } else if (ownSystem === undefined) {
    errors.push(textOf(FAILURES.chartStrangeType, { name, type }));
  }
  // A graph or sankey series may call its data "nodes".
  if (!series.data && !series.dataset && !series.nodes && !hasData) {
    errors.push(textOf(FAILURES.chartNoData, { name }));
  }
  if (errors.length > 0) return errors;
  const system = textOr(series.coordinateSystem, ownSystem ?? '');
  if (type === 'map' || system === 'geo') return [textOf(FAILURES.chartIsMap, { name })];
  const missing = (COORDINATE_SYSTEMS[system]?.components ?? []).flatMap((component) => {
    const index = numberOr(series[`${component}Index`], 0); // "yAxisIndex" of a second axis
    return isRecord([option[component]].flat()[index])
      ? []
      : [index > 0 ? `${component}[${index}]` : component];
  });
  if (missing.length > 0) return [textOf(FAILURES.chartIncomplete, { name, missing: missing.join(', ') })];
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
