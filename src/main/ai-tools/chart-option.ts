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
    return { valid: false, errors: [`JSON 解析失败: ${message}`] };
  }
  if (!isRecord(option)) return { valid: false, errors: ['option 必须是 JSON 对象'] };
  const errors = findErrors(option);
  return errors.length > 0 ? { valid: false, errors } : { valid: true, option };
}

function findErrors({ series, dataset }: Record<string, unknown>): string[] {
  if (!series) return ['缺少 series 字段 — 至少需要一个 series 配置'];
  if (!Array.isArray(series) || series.length === 0) return ['series 必须是非空数组'];
  return series.flatMap((one: unknown, index) => findSeriesErrors(one, `series[${index}]`, Boolean(dataset)));
}

function findSeriesErrors(series: unknown, name: string, hasDataset: boolean): string[] {
  if (!isRecord(series)) return [`${name} 不是有效对象`];
  const errors: string[] = [];
  const type = typeof series.type === 'string' ? series.type : JSON.stringify(series.type);
  if (!series.type) {
    errors.push(`${name} 缺少 type 字段（如 "line", "bar", "pie" 等）`);
  } else if (!VALID_CHART_TYPES.includes(type)) {
    errors.push(`${name}.type "${type}" 不是已知的图表类型，可能无法渲染`);
  }
  // All series may share one dataset, and a graph or sankey series may call its data "nodes".
  if (!series.data && !series.dataset && !series.nodes && !hasDataset) {
    errors.push(`${name} 缺少 data 或 dataset 字段`);
  }
  return errors;
}
