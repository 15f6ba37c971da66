import { FAILURES, textOf } from './failures';
import { isRecord, listOr, numberOr, textOr } from './values';

type Part = Record<string, unknown>;

const FUNCTION = /^\s*(?:async\s+)?(?:function\b[^(]*\(|\(?[\w$\s,]*\)?\s*=>)/;
/** A person's own words may look like a function. */
const WORDS = /^(?:data|source|name|text|subtext|value)$/;

/** Whether an entry of an option is the text of a function, which JSON cannot hold. */
export const isFunctionText = (key: string, value: unknown): boolean =>
  typeof value === 'string' && !WORDS.test(key) && FUNCTION.test(value.slice(0, 200));

/** The place of the first function in an option. */
export function findFunction(parent: object, path = ''): string | undefined {
  for (const [key, value] of Object.entries(parent) as [string, unknown][]) {
    const place = Array.isArray(parent) ? `${path}[${key}]` : `${path}${path && '.'}${key}`;
    if (isFunctionText(key, value)) return place;
    const found =
      typeof value === 'object' && value && !WORDS.test(key) ? findFunction(value, place) : undefined;
    if (found) return found;
  }
  return undefined;
}

/** A year alone, or a date as in ISO 8601, with or without a time. */
const DATE = /^\d{4}(?:[-/]\d{1,2}){0,2}(?:[T ][\d:.,]+(?:Z|[+-]\d\d:?\d\d)?)?$/;
const isNumber = (value: unknown): boolean =>
  value === null || value === '-' || (value !== '' && Number.isFinite(Number(value)));

/** What is wrong with each item of the data, or nothing: the chart library silently leaves out what it cannot read. */
export function checkValues(option: Part): (string | undefined)[] {
  const all = listOr(option.series).filter(isRecord);
  const table = isRecord(option.dataset) ? listOr(option.dataset.source) : [];
  // A table has names in its first row and column, and then numbers for each series, unless a series says otherwise.
  const isPlain =
    table.every(Array.isArray) && !all.some(({ encode, seriesLayoutBy }) => encode || seriesLayoutBy);
  const isInTable: Check = (value, column) =>
    column === 0 || column > all.length || isNumber(value) ? undefined : 'number';
  return [
    ...(isPlain ? checkItems(table, 'dataset.source', isInTable).slice(1) : []),
    ...all.flatMap((series, index) => {
      const check = checkerFor(series, option);
      return check ? checkItems(series.data, `series[${index}].data`, check) : [];
    }),
  ];
}

type Check = (value: unknown, column: number, columns: number) => 'number' | 'date' | undefined;

function checkItems(items: unknown, path: string, check: Check): (string | undefined)[] {
  return listOr(items).flatMap((item, index) => {
    const name = `${path}[${index}]`;
    const { value, children } = isRecord(item) ? item : { value: item };
    const problems = [value].flat().flatMap((one: unknown, column, row) => {
      const missing = one === undefined ? undefined : check(one, column, row.length);
      const at = `${name}${isRecord(item) ? '.value' : ''}${Array.isArray(value) ? `[${column}]` : ''}`;
      const place = { name: at, value: JSON.stringify(one) };
      return missing
        ? [textOf(missing === 'date' ? FAILURES.chartNoDate : FAILURES.chartNoNumber, place)]
        : [];
    });
    return [problems[0], ...checkItems(children, `${name}.children`, check)];
  });
}

/** On axes names and dates are allowed where the axis has them; candles and boxes may begin with a name. */
function checkerFor(series: Part, option: Part): Check | undefined {
  const type = textOr(series.type, '');
  if (series.coordinateSystem || series.encode) return undefined;
  if (/^(?:pie|funnel|gauge|radar|treemap|sunburst)$/.test(type))
    return (value) => (isNumber(value) ? undefined : 'number');
  if (/^(?:candlestick|boxplot)$/.test(type))
    return (value, column, columns) =>
      isNumber(value) || (column === 0 && columns > 4) ? undefined : 'number';
  if (!/^(?:line|bar|scatter|effectScatter|pictorialBar|heatmap)$/.test(type)) return undefined;
  const axes = ['xAxis', 'yAxis'].map((name) => {
    const axis = [option[name]].flat()[numberOr(series[`${name}Index`], 0)];
    return isRecord(axis) ? (axis.type ?? (axis.data ? 'category' : 'value')) : 'category';
  });
  if (type === 'heatmap') axes.push('value');
  return (value, column, columns) => {
    const axis = columns > 1 ? axes[column] : 'value';
    if (!axis || axis === 'category' || isNumber(value)) return undefined; // behind the axes points may have a name
    return axis === 'time' ? (DATE.test(String(value)) ? undefined : 'date') : 'number';
  };
}
