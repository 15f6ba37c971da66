import { FAILURES, textOf } from '../../../../../../shared/failures';
import { isRecord } from '../../../../../../shared/values';

type Check = { option: object } | { error: string };

/** Validates what would leave a chart empty. The chart library reports all other errors when it renders. */
export function quickValidateEcharts(raw: string): Check {
  let option: unknown;
  try {
    option = JSON.parse(raw);
  } catch (error) {
    return { error: textOf(FAILURES.chartNoJson, { reason: (error as Error).message }) };
  }
  if (typeof option !== 'object' || option === null) return { error: 'ECharts option 必须是 JSON 对象' };
  const series: unknown = 'series' in option && option.series;
  if (!Array.isArray(series) || series.length === 0) return { error: '缺少有效的 series 数组' };
  for (const [index, entry] of series.entries()) {
    if (!isRecord(entry)) continue;
    if (!entry.type) return { error: `series[${index}] 缺少 type 字段` };
    if (!entry.data && !entry.dataset) return { error: `series[${index}] 缺少 data 或 dataset` };
  }
  return { option };
}
