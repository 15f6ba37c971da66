/*
 * Builds short spoken names from a chart's option or a diagram's source. Both start with a word in
 * the reader's language and join what they find with a dot.
 */
import type { Language } from '../../../../../../shared/types/settings';
import { isRecord, optionalText } from '../../../../../../shared/values';

const CHART = { en: 'Chart', zh: '图表' };
const DIAGRAM = { en: 'Diagram', zh: '图示' };

/**
 * Finds the first title line, also after a keyword such as "pie showData". The blank required
 * after "title" keeps a node such as "title-->b" from matching.
 */
const TITLE = /^[ \t]*(?:(?:pie|gantt|journey|timeline|xychart-beta)\b.*?\s)?(?:acc)?title:?[ \t]+(.+)$/im;

/** What a chart is called for screen readers: by its title, or else by what it shows. */
export function nameChart(option: object, language: Language): string {
  const { title, series } = option as { title?: unknown; series?: unknown };
  const titles = textsOf(title, 'text');
  const shown = titles.length > 0 ? titles : textsOf(series, 'name');
  return [CHART[language], ...shown.slice(0, 5)].join(' · ');
}

export const nameDiagram = (code: string, language: Language): string =>
  [DIAGRAM[language], ...(TITLE.exec(code)?.slice(1) ?? [])].join(' · ');

/**
 * Takes one record or a list; records without a usable text add nothing.
 */
const textsOf = (records: unknown, field: string): string[] =>
  [records].flat().flatMap((record) => (isRecord(record) && optionalText(record[field])) || []);
