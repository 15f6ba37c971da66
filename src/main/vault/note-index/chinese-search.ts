/**
 * The text index takes a whole run of Chinese letters as one word, so its MATCH never finds a word inside a sentence.
 * Where a statement looks for Chinese, MATCH is turned into a comparison with the text itself.
 */

const COLUMNS = ['path', 'name', 'content'];
const PATH = 0;
const CONTENT = 2;

const HAN = /\p{Script=Han}/u;

const STRING = String.raw`'(?:[^']|'')*'`;
// Besides MATCH, everything that has to be stepped over, since it may hold the same letters, and the parameters.
const PIECES = new RegExp(
  String.raw`([\w.]+)\s+MATCH\s+(${STRING}|\?)|${STRING}|"[^"]*"|--[^\n]*|/\*[\s\S]*?\*/|\?`,
  'gi',
);
const SNIPPET = /\bsnippet\s*\(\s*([\w.]+)\s*,\s*(-?\d+)\s*,/gi;

interface Search {
  sql: string;
  params: unknown[];
  /** Columns without a name of their own are called by their SQL, which is no longer what was asked. */
  shownAs?: (column: string) => string;
}

export function searchInsideSentences(sql: string, params: unknown[]): Search {
  const terms: string[] = [];
  const waiting = [...params];
  const kept: unknown[] = [];
  const changed = sql.replace(PIECES, (piece, operand?: string, words?: string) => {
    const isParam = (words ?? piece) === '?';
    const value = isParam ? waiting.shift() : words && unquote(words);
    if (operand && typeof value === 'string' && HAN.test(value)) {
      const condition = toCondition(operand, value);
      terms.push(...condition.terms);
      return condition.sql;
    }
    if (isParam) kept.push(value);
    return piece;
  });
  if (terms.length === 0) return { sql, params };
  // SQLite's own snippets show what its MATCH has found, and there is none now.
  const passages = new Map<string, string>();
  const withPassages = changed.replace(SNIPPET, (snippet, table: string, column: string) => {
    const text = textOf(table, column === '-1' ? CONTENT : Number(column));
    const passage = `passage(${text}, ${quote(terms.join('\n'))}, `;
    passages.set(passage, snippet);
    return passage;
  });
  const shownAs = (column: string) =>
    [...passages].reduce((name, [passage, snippet]) => name.replace(passage, () => snippet), column);
  return { sql: withPassages, params: [...kept, ...waiting], ...(passages.size > 0 && { shownAs }) };
}

/** Stands in for SQLite's `snippet`: the surroundings of the first of the terms, which come one to a line. */
export function passage(
  text: string,
  terms: string,
  open: string,
  close: string,
  gap: string,
  words: number,
) {
  const wanted = terms.split('\n');
  const first = Math.max(0, Math.min(...wanted.map((term) => text.indexOf(term)).filter((at) => at >= 0)));
  const start = Math.max(0, first - words);
  const end = Math.min(text.length, first + words * 2);
  const marked = wanted.reduce(
    (part, term) => part.replaceAll(term, () => open + term + close),
    text.slice(start, end),
  );
  return (start > 0 ? gap : '') + marked + (end < text.length ? gap : '');
}

/** The search grammar in SQL: words side by side must all be there, and AND, OR, NOT and brackets say what they say. */
function toCondition(operand: string, search: string): { sql: string; terms: string[] } {
  const terms: string[] = [];
  const parts = search.match(/"(?:[^"]|"")*"|[()]|[^\s()"]+/g) ?? [];
  const sql = parts.map((part, index) => {
    if (part === 'NOT') return 'AND NOT';
    if (part === 'AND' || part === 'OR' || part === ')') return part;
    const previous = parts[index - 1];
    const isFurther = previous !== undefined && !['AND', 'OR', 'NOT', '('].includes(previous);
    const joint = isFurther ? 'AND ' : '';
    if (part === '(') return joint + part;
    const [, column = '', words = ''] = /^(?:(path|name|content):)?([^]*)$/i.exec(part) ?? [];
    const term = words.replace(/^"|"?\*?$/g, '').replaceAll('""', '"');
    if (term) terms.push(term);
    return joint + contains(operand, term, COLUMNS.indexOf(column.toLowerCase()));
  });
  return { sql: `(${sql.join(' ')})`, terms };
}

/** `column` is the one that the search itself names, or -1. */
function contains(operand: string, term: string, column: number): string {
  const pattern = quote(`%${term.replace(/[\\%_]/g, '\\$&')}%`);
  const isColumn = /(?:^|\.)(?:path|name|content)$/i.test(operand);
  const columns = column === -1 ? [PATH, CONTENT] : [column];
  const texts = isColumn ? [operand] : columns.map((one) => textOf(operand, one));
  return `(${texts.map((text) => `${text} LIKE ${pattern} ESCAPE '\\'`).join(' OR ')})`;
}

/** A column of the text table by its number: its name alone may be one of another table as well. */
const textOf = (table: string, column: number) => `highlight(${table}, ${column}, '', '')`;

const quote = (text: string) => `'${text.replaceAll("'", "''")}'`;
const unquote = (literal: string) => literal.slice(1, -1).replaceAll("''", "'");
