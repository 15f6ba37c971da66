import { FAILURES, textOf } from './failures';
import { isRecord, listOr, numberOr, textOr } from './values';

type Part = Record<string, unknown>;
/** What the chart library can read in a place; anything in the places of names. */
type Kind = 'number' | 'date' | 'any';

/**
 * What the chart library would silently leave out of a chart: functions, which are no part of JSON, and the first value
 * that is no number or date. The chart would be empty, or full of program text.
 */
export function findUnreadable(option: Part): string[] {
  const name = findFunction(option, '');
  const example = '"{value} €", "{b}: {c}"';
  return [
    ...(name ? [textOf(FAILURES.chartHasFunction, { name, example })] : []),
    ...describe(checkData(option).find(Boolean)),
  ];
}

/** The same for the window, which draws what it can: where nothing can be read, there would only be an empty card. */
export function findEmpty(option: Part): string[] {
  const checked = checkData(option);
  return checked.every((one) => one && !one.isDate) ? describe(checked[0]) : []; // the library reads more dates
}

const describe = (value?: Unreadable): string[] =>
  value ? [textOf(value.isDate ? FAILURES.chartNoDate : FAILURES.chartNoNumber, value)] : [];

const FUNCTION = /^\s*(?:async\s+)?(?:function\b[^(]*\(|\(?[\w$\s,]*\)?\s*=>)/;

/** A person's own words may look like a function. */
const WORDS = /^(?:data|source|name|text|subtext|value)$/;

/** Whether an entry of an option is the text of a function. */
export const isFunctionText = (key: string, value: unknown): boolean =>
  typeof value === 'string' && !WORDS.test(key) && FUNCTION.test(value.slice(0, 200));

function findFunction(parent: object, path: string): string | undefined {
  return firstOf(Object.entries(parent), ([key, value]: [string, unknown]) => {
    const place = Array.isArray(parent) ? `${path}[${key}]` : `${path}${path && '.'}${key}`;
    if (typeof value !== 'object' || value === null) return isFunctionText(key, value) ? place : undefined;
    return WORDS.test(key) ? undefined : findFunction(value, place);
  });
}

interface Unreadable {
  name: string;
  value: string;
  isDate: boolean;
}

/** A year alone, or a date as in ISO 8601, with or without a time. */
const DATE =
  /^\d{4}(?:[-/]\d{1,2}(?:[-/]\d{1,2}(?:[T ]\d{1,2}(?::\d{1,2}(?::\d{1,2}(?:[.,]\d+)?)?)?(?:Z|[+-]\d\d:?\d\d)?)?)?)?$/;
const isGap = (value: unknown): boolean =>
  value === null || value === undefined || value === '-' || value === '';

function isReadable(value: unknown, kind: Kind): boolean {
  if (kind === 'any' || isGap(value) || typeof value === 'number') return true;
  if (typeof value !== 'string') return false;
  return kind === 'date' ? DATE.test(value) : value.trim() !== '' && Number.isFinite(Number(value));
}

function check(value: unknown, kind: Kind, name: string): Unreadable | undefined {
  return isReadable(value, kind)
    ? undefined
    : { name, value: JSON.stringify(value), isDate: kind === 'date' };
}

const checkRow = (row: unknown[], kinds: Kind[], name: string): Unreadable | undefined =>
  firstOf(row, (value, column) => check(value, kinds[column] ?? 'any', `${name}[${column}]`));

function firstOf<Entry, Found>(
  list: Entry[],
  find: (entry: Entry, index: number) => Found | undefined,
): Found | undefined {
  for (const [index, entry] of list.entries()) {
    const found = find(entry, index);
    if (found !== undefined) return found;
  }
  return undefined;
}

/** What cannot be read in each item of the data, or nothing. */
const checkData = (option: Part): (Unreadable | undefined)[] => [
  ...checkDataset(option),
  ...listOr(option.series).flatMap((one, index) => {
    if (!isRecord(one)) return [];
    const name = `series[${index}]`;
    if (/^(?:treemap|sunburst|sankey)$/.test(textOr(one.type, ''))) {
      const links = one.links ? 'links' : 'edges';
      return [...checkTree(one.data, `${name}.data`), ...checkTree(one[links], `${name}.${links}`)];
    }
    const kinds = kindsOf(one, option);
    return listOr(one.data).map((item, at) => {
      const value = isRecord(item) ? item.value : item;
      const place = `${name}.data[${at}]`;
      return Array.isArray(value) ? checkRow(value, kinds.list, place) : check(value, kinds.single, place);
    });
  }),
];

const checkTree = (items: unknown, name: string): (Unreadable | undefined)[] =>
  listOr(items).flatMap((item, index) => {
    if (!isRecord(item) || Array.isArray(item.value)) return [];
    const place = `${name}[${index}]`;
    return [check(item.value, 'number', `${place}.value`), ...checkTree(item.children, `${place}.children`)];
  });

const HAS_NAMED_ROWS = /^(?:line|bar|pictorialBar|pie|funnel)$/;

/** A table has names or dates in its first column, and then a column of numbers for each series. */
function checkDataset(option: Part): (Unreadable | undefined)[] {
  const { dataset } = option;
  const series = listOr(option.series).filter(isRecord);
  const isPlain = series.every(
    (one) => HAS_NAMED_ROWS.test(textOr(one.type, '')) && !one.data && !one.encode && !one.seriesLayoutBy,
  );
  if (!isRecord(dataset) || dataset.dimensions || !isPlain || !series[0]) return [];
  const [x = 'any', y = 'any'] = option.xAxis ? kindsOf(series[0], option).list : [];
  const kinds: Kind[] = [y === 'any' ? 'any' : x, ...series.map((): Kind => 'number')];
  return listOr(dataset.source).flatMap((row, index) => {
    const name = `dataset.source[${index}]`;
    if (isRecord(row)) return [checkRow(Object.values(row), kinds, name)];
    return index > 0 ? [checkRow(listOr(row), kinds, name)] : []; // the first has the names of the columns
  });
}

const NUMBERS: Kind[] = Array.from({ length: 100 }, () => 'number');

/** What the items of a series hold: a value alone, or a list with one for each axis. */
function kindsOf(series: Part, option: Part): { single: Kind; list: Kind[] } {
  const kindOf = (component: string): Kind => {
    const axis = [option[component]].flat()[numberOr(series[`${component}Index`], 0)];
    if (!isRecord(axis)) return 'any';
    if (axis.type === 'time') return 'date';
    return axis.type === 'category' || (!axis.type && axis.data) ? 'any' : 'number';
  };
  const type = textOr(series.type, '');
  if (series.coordinateSystem === 'calendar') return { single: 'any', list: ['date', 'number'] };
  if (series.coordinateSystem || series.encode) return { single: 'any', list: [] };
  const [x, y] = [kindOf('xAxis'), kindOf('yAxis')];
  switch (type) {
    case 'line':
    case 'bar':
    case 'scatter':
    case 'effectScatter':
    case 'pictorialBar':
      return { single: y === 'any' ? x : y, list: [x, y] };
    case 'heatmap':
      return { single: 'any', list: ['any', 'any', 'number'] };
    case 'candlestick': {
      const [first] = listOr(series.data);
      const hasName = listOr(isRecord(first) ? first.value : first).length > 4; // before open, close, low and high
      return { single: 'any', list: hasName ? ['any', ...NUMBERS] : NUMBERS };
    }
    case 'radar':
    case 'boxplot':
      return { single: 'any', list: NUMBERS };
    case 'pie':
    case 'funnel':
    case 'gauge':
      return { single: 'number', list: NUMBERS };
    default:
      return { single: 'any', list: [] };
  }
}

const AMOUNT = /^(\p{Sc}?)\s*([+-]?(?:[1-9]\d{0,2}(?:,\d{3})+(?:\.\d+)?|\d+(?:\.\d+)?))\s*([\p{Sc}%]?)$/u;

/** "1,200" and "900 €". A number is never guessed: "1.200 €" may be one euro or a thousand. */
function readAmount(text: string): { number: number; unit: string } | undefined {
  const plain = text
    .trim()
    .replace('−', '-')
    .replace(/^([+-])(\p{Sc})/u, '$2$1'); // "-$300"
  const [, sign = '', number = '', unit = ''] = AMOUNT.exec(plain) ?? [];
  const isClear = number && !/^[+-]?\d{1,3}\.\d{3}$/.test(number);
  return isClear ? { number: Number(number.replaceAll(',', '')), unit: sign + unit } : undefined;
}

/** Reads the texts of each series as numbers if they can mean nothing else, and all have the same unit. */
export const readNumbers = (option: Part): Part => ({
  ...option,
  ...(Array.isArray(option.series) && {
    series: option.series.map((one: unknown) =>
      isRecord(one) ? readSeries(one, kindsOf(one, option)) : one,
    ),
  }),
});

function readSeries(series: Part, { single, list }: ReturnType<typeof kindsOf>): Part {
  const mapTexts = (read: (text: string) => unknown) => {
    const readValue = (value: unknown, kind?: Kind) =>
      kind === 'number' && typeof value === 'string' && !isReadable(value, kind) ? read(value) : value;
    const readEntry = (entry: unknown): unknown =>
      Array.isArray(entry)
        ? entry.map((value, column) => readValue(value, list[column]))
        : readValue(entry, single);
    return listOr(series.data).map((item) =>
      isRecord(item) ? { ...item, value: readEntry(item.value) } : readEntry(item),
    );
  };
  const amounts: ReturnType<typeof readAmount>[] = [];
  mapTexts((text) => /\d/.test(text) && amounts.push(readAmount(text))); // others, such as "n/a", are gaps
  const units = new Set(amounts.map((amount) => amount?.unit).filter((unit) => unit !== ''));
  return amounts.length === 0 || units.has(undefined) || units.size > 1
    ? series
    : { ...series, data: mapTexts((text) => readAmount(text)?.number) };
}
