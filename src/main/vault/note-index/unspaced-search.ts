import { escapeForRegExp } from '../../../shared/escape-for-reg-exp';

/**
 * Full-text search in Chinese, Japanese, Thai and other languages that are written without blanks. The tokenizer of
 * SQLite's text index (FTS5) treats a whole sentence as one word, so that MATCH never finds a word inside it. A MATCH for
 * such a text is therefore rewritten to LIKE.
 */

const COLUMNS = ['path', 'name', 'content'];
const PATH = 0;
const CONTENT = 2;

/** Korean has blanks, but its nouns take endings: "토마토를" has to be found by "토마토". */
const UNSPACED =
  /[\p{Script=Hangul}\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;

const STRING = String.raw`'(?:[^']|'')*'`;
// Matches MATCH conditions, parameters, and everything that may contain the same characters and has to be skipped:
// strings, quoted names, comments.
const PIECES = new RegExp(
  String.raw`([\w.]+)\s+MATCH\s+(${STRING}|\?)|${STRING}|"[^"]*"|--[^\n]*|/\*[\s\S]*?\*/|\?`,
  'gi',
);
const SNIPPET = /\bsnippet\s*\(\s*([\w.]+)\s*,\s*(-?\d+)\s*,/gi;

interface Search {
  sql: string;
  params: unknown[];
  /**
   * Restores the column names that the statement asked for: SQLite names columns without an alias after their SQL,
   * which has been rewritten.
   */
  originalName?: (column: string) => string;
}

export function rewriteUnspacedSearch(sql: string, params: unknown[]): Search {
  const terms: string[] = [];
  const remainingParams = [...params];
  const keptParams: unknown[] = [];
  const changed = sql.replace(PIECES, (piece, operand?: string, words?: string) => {
    const isParam = (words ?? piece) === '?';
    const value = isParam ? remainingParams.shift() : words && unquote(words);
    if (operand && typeof value === 'string' && UNSPACED.test(value)) {
      const condition = toCondition(operand, value);
      terms.push(...condition.terms);
      return condition.sql;
    }
    if (isParam) keptParams.push(value);
    return piece;
  });
  if (terms.length === 0) return { sql, params };
  // SQLite's `snippet` needs a MATCH, which is gone now, so it is replaced by our own function.
  const passages = new Map<string, string>();
  const withPassages = changed.replace(SNIPPET, (snippet, table: string, column: string) => {
    const text = textOf(table, column === '-1' ? CONTENT : Number(column));
    const passage = `passage(${text}, ${quote(terms.join('\n'))}, `;
    passages.set(passage, snippet);
    return passage;
  });
  const originalName = (column: string) =>
    [...passages].reduce((name, [passage, snippet]) => name.replace(passage, () => snippet), column);
  return {
    sql: withPassages,
    params: [...keptParams, ...remainingParams],
    ...(passages.size > 0 && { originalName }),
  };
}

/** Replaces SQLite's `snippet`: returns the text around the first match. `terms` are separated by line breaks. */
export function passage(
  text: string,
  terms: string,
  open: string,
  close: string,
  gap: string,
  words: number,
) {
  const wanted = new RegExp(terms.split('\n').map(escapeForRegExp).join('|'), 'gi');
  const first = Math.max(0, text.search(wanted)); // the beginning of a note that was found by its path
  const start = Math.max(0, first - words);
  const end = Math.min(text.length, first + words * 2);
  const marked = text.slice(start, end).replace(wanted, (term) => open + term + close);
  return (start > 0 ? gap : '') + marked + (end < text.length ? gap : '');
}

/**
 * Translates the FTS5 query syntax to SQL: adjacent words are combined with AND; AND, OR, NOT and brackets keep their
 * meaning.
 */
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

/** `column` is the column filter in the search text, or -1. */
function contains(operand: string, term: string, column: number): string {
  // macOS writes "が" in a file name as two characters.
  const spellings = [...new Set([term, term.normalize('NFD')])].map((spelling) =>
    quote(`%${spelling.replace(/[\\%_]/g, '\\$&')}%`),
  );
  const isColumn = /(?:^|\.)(?:path|name|content)$/i.test(operand);
  const columns = column === -1 ? [PATH, CONTENT] : [column];
  const texts = isColumn ? [operand] : columns.map((one) => textOf(operand, one));
  const conditions = texts.flatMap((text) =>
    spellings.map((pattern) => `${text} LIKE ${pattern} ESCAPE '\\'`),
  );
  return `(${conditions.join(' OR ')})`;
}

/** Addresses a column of the text index by its number, because its name could be ambiguous in a join. */
const textOf = (table: string, column: number) => `highlight(${table}, ${column}, '', '')`;

const quote = (text: string) => `'${text.replaceAll("'", "''")}'`;
const unquote = (literal: string) => literal.slice(1, -1).replaceAll("''", "'");
