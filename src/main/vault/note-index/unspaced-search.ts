import { escapeForRegExp } from '../../../shared/escape-for-reg-exp';

/**
 * Full-text search in Chinese, Japanese, Thai and other languages that are written without blanks. The tokenizer of
 * SQLite's text index (FTS5) treats a whole sentence as one word, so that MATCH never finds a word inside it. A MATCH for
 * such a text is therefore rewritten to LIKE.
 */

const COLUMNS = ['path', 'name', 'content'];
const [PATH, NAME, CONTENT] = [0, 1, 2];
const COLUMN = /(?:^|\.)(?:path|name|content)$/i;
/** More than all words in a text can score together. */
const NAME_SCORE = 1000;
/** Beside words with a rank of their own, so that a common character in many names does not hide these. */
const NAME_SCORE_AMONG_OTHERS = 2;
/** A word that the text index knows has a rank of some -5, and one in Chinese counts 1. */
const RANK_SHARE = 0.2;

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
/** The rank of a row, but neither a new name for a column nor the window function of the same name. */
const RANK = new RegExp(
  String.raw`${STRING}|"[^"]*"|--[^\n]*|/\*[\s\S]*?\*/|(?<![\w.]|\bas\s+)((?:\w+\.)?rank\b(?!\s*\()|bm25\s*\([^()]*\))`,
  'gi',
);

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
  const ranked: string[] = [];
  let searched = '';
  const remainingParams = [...params];
  const keptParams: unknown[] = [];
  const changed = sql.replace(PIECES, (piece, operand?: string, words?: string) => {
    const isParam = (words ?? piece) === '?';
    const sent = isParam ? remainingParams.shift() : words && unquote(words);
    const value = operand && typeof sent === 'string' ? quoteWords(sent) : sent;
    if (operand && typeof value === 'string' && UNSPACED.test(value)) {
      const condition = toCondition(operand, value);
      terms.push(...condition.terms);
      ranked.push(...condition.ranked);
      searched = operand;
      return condition.sql;
    }
    if (isParam) keptParams.push(value);
    return isParam || value === sent ? piece : `${operand} MATCH ${quote(String(value))}`;
  });
  const kept = [...keptParams, ...remainingParams];
  if (terms.length === 0) return { sql: changed, params: kept };
  // SQLite's `snippet` and `rank` need a MATCH, which is gone now, so they are replaced.
  const originals = new Map<string, string>();
  const replaceBy = (replacement: string, original: string) => {
    originals.set(replacement, original);
    return replacement;
  };
  const words = quote(terms.join('\n'));
  const withReplacements = changed
    .replace(RANK, (piece, rank?: string) =>
      rank ? replaceBy(rankBy(searched, terms, ranked), rank.replace(/^\w+\./, '')) : piece,
    )
    .replace(SNIPPET, (snippet, table: string, column: string) =>
      replaceBy(`passage(${textOf(table, column === '-1' ? CONTENT : Number(column))}, ${words}, `, snippet),
    );
  const originalName = (column: string) =>
    [...originals].reduce(
      (name, [replacement, original]) => name.replace(replacement, () => original),
      column,
    );
  return {
    sql: withReplacements,
    params: kept,
    ...(originals.size > 0 && { originalName }),
  };
}

/** The query syntax of FTS5, and words that it knows as such. */
const SYNTAX = [
  '"[^"]*"',
  String.raw`\bNEAR\s*\([^()]*\)`,
  String.raw`(?:-\s*)?\b(?:path|name|content)\s*:`,
  String.raw`[-+:](?=[\s"{]|$)`,
  String.raw`[\w\u0080-\uffff]+(?=[\s"()*{}]|$)`,
].join('|');
/** Not "-milk", "%milk%" and "|", which would mean something else: an error tells so. */
const WORDS = new RegExp(String.raw`(${SYNTAX})|[^-%|\s"()*{}^][^\s"()*{}^]*`, 'gi');

/** Anything else, such as "wi-fi", "mother's", "C++", "#tag", "1,250.50" or "who?", would be a syntax error without quotation marks. */
const quoteWords = (search: string): string =>
  search.replace(WORDS, (piece, syntax?: string) => (syntax ? piece : `"${piece}"`));

/**
 * Replaces SQLite's `rank`, of which the lowest is the best: the notes with a word in their name come first, then those
 * with most of the words, then the shortest. `ranked` are the words that the text index knows, which keep their rank.
 */
function rankBy(operand: string, terms: string[], ranked: string[]): string {
  const isMixed = ranked.length > 0;
  const nameScore = isMixed ? NAME_SCORE_AMONG_OTHERS : NAME_SCORE;
  const scores = terms
    .filter((term) => !isMixed || UNSPACED.test(term))
    .map((term) => `${contains(operand, term, NAME)} * ${nameScore} + ${contains(operand, term, CONTENT)}`);
  const text = COLUMN.test(operand) ? operand : textOf(operand, CONTENT);
  const own = `-(${scores.join(' + ')} + 1.0 / (octet_length(${text}) + 2))`;
  if (!isMixed) return own;
  // The limit keeps SQLite from searching anew for each row.
  const ranks = `SELECT path, rank FROM notes_fts WHERE notes_fts MATCH ${quote(ranked.join(' OR '))} LIMIT -1`;
  const rank = `SELECT rank FROM (${ranks}) WHERE path = ${textOf(operand, PATH)}`;
  return `(ifnull((${rank}), 0) * ${RANK_SHARE} ${own})`;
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
function toCondition(operand: string, search: string): { sql: string; terms: string[]; ranked: string[] } {
  const terms: string[] = [];
  const ranked: string[] = [];
  const parts = search.match(/"(?:[^"]|"")*"\*?|[()]|[^\s()"]+/g) ?? [];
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
    // Other words are found by the text index, which knows where they begin: "tea" is not in "steam".
    if (term && !UNSPACED.test(term) && !COLUMN.test(operand)) {
      ranked.push(part);
      return `${joint}${textOf(operand, PATH)} IN (SELECT path FROM notes_fts WHERE notes_fts MATCH ${quote(part)})`;
    }
    return joint + contains(operand, term, COLUMNS.indexOf(column.toLowerCase()));
  });
  return { sql: `(${sql.join(' ')})`, terms, ranked };
}

/** `column` is the column filter in the search text, or -1. */
function contains(operand: string, term: string, column: number): string {
  // macOS writes "が" in a file name as two characters.
  const spellings = [...new Set([term, term.normalize('NFD')])].map((spelling) =>
    quote(`%${spelling.replace(/[\\%_]/g, '\\$&')}%`),
  );
  const isColumn = COLUMN.test(operand);
  const columns = column === -1 ? [PATH, CONTENT] : [column];
  const texts = isColumn ? [operand] : columns.map((one) => textOf(operand, one));
  const conditions = texts.flatMap((text) =>
    spellings.map((pattern) => `${text} LIKE ${pattern} ESCAPE '\\'`),
  );
  return `(${conditions.join(' OR ')})`;
}

/**
 * A column of the text index for its table, which may have another name in a join. There "path" and "name" would be
 * ambiguous, so they are addressed by their number, which takes eight times as long for the content.
 */
const textOf = (table: string, column: number) =>
  column === CONTENT ? table.replace(/\w+$/, 'content') : `highlight(${table}, ${column}, '', '')`;

const quote = (text: string) => `'${text.replaceAll("'", "''")}'`;
const unquote = (literal: string) => literal.slice(1, -1).replaceAll("''", "'");
