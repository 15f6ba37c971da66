import { isRecord, optionalText } from '../../../../../../shared/values';

const TITLE =
  /^[^\S\n]*(?:(?:pie|gantt|journey|timeline|xychart-beta)\b.*?\s)?(?:acc)?title:?[^\S\n]+(.+)$/im;

/** What a chart is called for screen readers: by its title, or else by what it shows. */
export function nameChart(option: object, isChinese: boolean): string {
  const { title, series } = option as { title?: unknown; series?: unknown };
  const titles = textsOf(title, 'text');
  const shown = titles.length > 0 ? titles : textsOf(series, 'name');
  return [isChinese ? '图表' : 'Chart', ...shown.slice(0, 5)].join(' · ');
}

export const nameDiagram = (code: string, isChinese: boolean): string =>
  [isChinese ? '图示' : 'Diagram', ...(TITLE.exec(code)?.slice(1) ?? [])].join(' · ');

const textsOf = (records: unknown, field: string): string[] =>
  [records].flat().flatMap((record) => (isRecord(record) && optionalText(record[field])) || []);
