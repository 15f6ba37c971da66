/*
 * Parses the text of a chart and returns either the option or a message with the first problem
 * found. Each check relies on the ones before it, so their order matters.
 */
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
  if (typeof option !== 'object' || option === null) return { error: textOf(FAILURES.chartNoObjectInText) };
  // Without the key this is false, which fails the array test below just as a single series object
  // does.
  const series: unknown = 'series' in option && option.series;
  if (!Array.isArray(series) || series.length === 0) return { error: textOf(FAILURES.chartNoSeriesInText) };
  for (const [index, entry] of series.entries()) {
    if (!isRecord(entry)) continue;
    const name = `series[${index}]`;
    if (!entry.type) return { error: textOf(FAILURES.chartNoTypeInText, { name }) };
    // An empty array is truthy and passes here.
    if (!entry.data && !entry.dataset) return { error: textOf(FAILURES.chartNoDataInText, { name }) };
  }
  return { option };
}
