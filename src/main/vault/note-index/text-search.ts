/**
 * Full-text search. SQLite's text index takes a sentence without blanks, as in Chinese, Japanese and Thai, for one word.
 * So each letter of these languages is a word by itself there: it goes in between two gaps, and so does what is searched.
 * Korean has blanks, but its nouns take endings: "토마토를" has to be found by "토마토".
 */
const LETTERS =
  /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff\u3005-\u9fff\uac00-\ud7af\uff66-\uff9f\u{20000}-\u{3ffff}]+/gu;
/** Nobody sees this character. The text index takes it for a blank, and its queries may hold it without quotation marks. */
export const GAP = '\x1a';
const GAP_IN_JSON = String.raw`\u001a`;

/** The stored form, in which each letter has its own two gaps. With others, a new note would not equal an old one of the same text. */
export const withGaps = (text: string): string =>
  text.normalize().replace(LETTERS, (letters) => GAP + Array.from(letters).join(GAP + GAP) + GAP);

/** For the results of a query, in which a gap may have become a part of JSON. */
export const withoutGaps = (text: string): string => text.replaceAll(GAP, '').replaceAll(GAP_IN_JSON, '');

/** Vowels and tones of Thai and its neighbours, which the text index would leave out: "กิน" and "กัน" are two words. */
export const VOWEL_SIGNS = Array.from({ length: 0x2000 }, (_, code) => String.fromCharCode(code))
  .filter((letter) => letter.search(LETTERS) === 0 && /\p{M}/u.test(letter))
  .join('');

const MATCH = /\b(\w+)\s+match\s+('(?:[^']|'')*'|\?)/gi;

/** Prepares what a statement searches for. The columns "path" and "name" have no gaps, because joins need them as they are. */
export const withSearchedTexts = (sql: string): string =>
  sql.replace(MATCH, (_, column: string, text: string) => {
    const words = `with_quotes(${text})`;
    return `${column} MATCH ${/^(?:path|name)$/i.test(column) ? words : `with_gaps(${words})`}`;
  });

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
export const withQuotes = (search: string): string =>
  search.replace(WORDS, (piece, syntax?: string) => (syntax ? piece : `"${piece}"`));
