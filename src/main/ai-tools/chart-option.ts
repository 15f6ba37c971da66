/*
 * Checks a chart option that arrives as JSON text and reports what would keep it from being drawn.
 * The checks go from the outside in: the text must parse, the value must be a record, and the
 * series must be a list with entries. A failure there ends the check with a single error, because
 * what follows relies on it. Problems inside the series are collected instead, so that one answer
 * can name several of them.
 */
import { FAILURES, textOf } from '../../shared/failures';
import { isRecord, messageOf } from '../../shared/values';

export type ChartValidationResult =
  | { valid: true; option: Record<string, unknown> }
  | { valid: false; errors: string[] };

const VALID_CHART_TYPES = [
  'line',
  'bar',
  'pie',
  'heatmap',
  'scatter',
  'radar',
  'graph',
  'sankey',
  'treemap',
  'sunburst',
  'boxplot',
  'candlestick',
  'effectScatter',
  'lines',
  'themeRiver',
  'map',
  'funnel',
  'gauge',
];

/** Validates an ECharts option, so that the model can correct it before an empty chart is shown. */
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

function findErrors({ series, dataset }: Record<string, unknown>): string[] {
  if (!series) return [FAILURES.chartNoSeries.text];
  if (!Array.isArray(series) || series.length === 0) return [FAILURES.chartEmptySeries.text];
  // The index becomes part of the name, so a problem in the second series is reported for
  // series[1].
  return series.flatMap((one: unknown, index) => findSeriesErrors(one, `series[${index}]`, Boolean(dataset)));
}

function findSeriesErrors(series: unknown, name: string, hasDataset: boolean): string[] {
  if (!isRecord(series)) return [textOf(FAILURES.chartSeriesNoObject, { name })];
  const errors: string[] = [];
  // A type that is no string is turned into JSON for the message, e.g. ["bar"]; for a missing type
  // this gives undefined, which the first branch below catches before it is used.
  const type = typeof series.type === 'string' ? series.type : JSON.stringify(series.type);
  if (!series.type) {
    errors.push(textOf(FAILURES.chartNoType, { name }));
  } else if (!VALID_CHART_TYPES.includes(type)) {
    errors.push(textOf(FAILURES.chartStrangeType, { name, type }));
  }
  // All series may share one dataset, and a graph or sankey series may call its data "nodes".
  if (!series.data && !series.dataset && !series.nodes && !hasDataset) {
    errors.push(textOf(FAILURES.chartNoData, { name }));
  }
  return errors;
}
