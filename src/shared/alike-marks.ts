import { escapeForRegExp } from './escape-for-reg-exp';

/** Written differently by programs and languages, and hardly told apart by eye. */
const SAME_MARKS = [`'‘’‚‛ʼ´`, `"“”„‟`, '-‐‑‒–—−', '.。'];
const FULL_WIDTH_OFFSET = 0xfee0;

/** The regular expression for a blank. */
const BLANK = '[ \u00a0\u2000-\u200a\u202f\u3000]';

/** The first is an apostrophe that counts as a letter. */
const LETTER = /(?!ʼ)[\p{L}\p{N}]/u;

/** The expression for a letter, mark or blank however it is written: phones write "’", and macOS "é" as two characters. */
export function patternOfSign(sign: string): string {
  if (/\s/.test(sign)) return sign === ' ' ? BLANK : sign;
  if (!LETTER.test(sign)) return patternOfMark(sign);
  const [one, other] = [sign.normalize('NFC'), sign.normalize('NFD')];
  return one === other ? sign : `(?:${one}|${other})`;
}

export function patternOfMark(mark: string): string {
  if (mark === '...' || mark === '…') return '(?:\\.{3}|…)';
  if (mark.length > 1) return escapeForRegExp(mark);
  return `[${alikeMarks(mark).replace(/[\\\]^-]/g, '\\$&')}]`;
}

/** Marks as they are compared when it matters whether two texts differ in more than these. */
export const plainMark = (mark: string): string => {
  const [plain = mark] = alikeMarks(mark);
  return plain;
};

const MARKS_BEYOND_ASCII = new RegExp(
  `[${SAME_MARKS.join('').replace(/[\0-\x7f]/g, '')}！-／：-＠［-｀｛-～]`,
  'g',
);

/** "Anna’s" becomes "Anna's". */
export const withPlainMarks = (text: string): string => text.replace(MARKS_BEYOND_ASCII, plainMark);

function alikeMarks(mark: string): string {
  const narrow = /[！-～]/.test(mark) ? String.fromCharCode(mark.charCodeAt(0) - FULL_WIDTH_OFFSET) : mark;
  const marks = SAME_MARKS.find((same) => same.includes(narrow)) ?? narrow;
  const [ascii = mark] = marks;
  return /[!-~]/.test(ascii) ? marks + String.fromCharCode(ascii.charCodeAt(0) + FULL_WIDTH_OFFSET) : marks;
}
