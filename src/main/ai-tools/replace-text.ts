import { FAILURES, textOf } from '../../shared/failures';
import {
  exactPlaces,
  MAX_PLACES,
  nearestTo,
  type Range,
  showPlaces,
  splitsGroups,
  withPlainLineEnds,
} from './places-in-text';
import { findAlike, replaceAlike } from './replace-alike';

export interface Edit {
  old_string: string;
  new_string: string;
  replace_all?: boolean;
}

type Replaced =
  | { text: string; replacements: number; hint?: string; places?: string[] }
  | { error: string; hint: string; nearest?: string; places?: string[] };

/** In a longer text only the exact words are looked for: everything else would take too long. */
const MAX_LENGTH_TO_COMPARE = 1_000_000;

const MORE_CONTEXT = 'Provide more surrounding context to make it unique, or set replace_all to true';
const MORE_CONTEXT_ONLY =
  'Provide more surrounding context to make it unique. replace_all would also change parts of longer numbers.';
/** Here `replace_all` would change only some of them. */
const OTHER_MARKS =
  'The places differ only in marks, such as quotes, dashes and blanks. Send the one that you mean as "places" shows it.';

const NOT_THERE = 'Make sure the exact text exists. Check whitespace and indentation.';
const ONLY_A_PART =
  'It is there only as a part of a longer number, or of a letter with an accent. Send the whole number or word.';

const LEFT = 'The places below differ in marks, such as quotes, dashes and blanks, and were not changed.';

/**
 * Replaces a text at its only place. Models write quotes and other marks in their own way, so the exact text may stand where
 * they do not mean it: a place that differs in these alone counts as well.
 */
export function replaceText(text: string, edit: Edit): Replaced {
  const replacement = withLineEndsOf(text, edit);
  if (edit.replace_all) return replaceAll(text, edit, replacement);

  const isComparable = text.length <= MAX_LENGTH_TO_COMPARE;
  const { places: exact, count } = exactPlaces(text, edit.old_string);
  const alike = isComparable && count <= MAX_PLACES ? findAlike(text, edit.old_string) : [];
  const others = alike.filter((one) => exact.every(({ start, end }) => one.end <= start || one.start >= end));
  if (exact.length + others.length > 1) {
    const isInNumber =
      exact.some((place) => splitsGroups(text, place)) ||
      exactPlaces(text, edit.old_string, () => true).count > count;
    const moreContext = isInNumber ? MORE_CONTEXT_ONLY : MORE_CONTEXT;
    return {
      error: textOf(FAILURES.oldTextNotUnique, { n: count + others.length }),
      hint: others.length > 0 ? OTHER_MARKS : moreContext,
      places: isComparable ? showPlaces(text, [...exact, ...others]) : undefined,
    };
  }
  const [place] = exact;
  const [other] = others;
  if ([place, other].some((there) => there && splitsGroups(text, there))) return notFound(text, edit);
  const fit = (there: Range) => withoutRestOfLine(text, there, edit.old_string, replacement);
  if (place) {
    return { text: text.slice(0, place.start) + fit(place) + text.slice(place.end), replacements: 1 };
  }
  if (!other) return replaceOtherwise(text, edit);
  const edited = replaceAlike(text, other, fit(other));
  return edited === undefined ? notFound(text, edit) : { text: edited, replacements: 1 };
}

function replaceAll(text: string, edit: Edit, replacement: string): Replaced {
  const { places, count } = exactPlaces(text, edit.old_string, () => true);
  if (count === 0) return replaceOtherwise(text, edit);
  const between = Array.from({ length: count + 1 }, (_, index) =>
    text.slice(places[index - 1]?.end ?? 0, index < count ? places[index]?.start : undefined),
  );
  const edited = between.join(replacement);
  const canBeLeft =
    edited.length <= MAX_LENGTH_TO_COMPARE && findAlike(replacement, edit.old_string).length === 0;
  const left = canBeLeft ? findAlike(edited, edit.old_string) : [];
  return {
    text: edited,
    replacements: count,
    ...(left.length > 0 && { hint: LEFT, places: showPlaces(edited, left) }),
  };
}

function replaceOtherwise(text: string, edit: Edit): Replaced {
  if (edit.old_string.endsWith('\n') && !text.endsWith('\n')) {
    // The last line of many notes has no line end.
    const atEnd = replaceText(text + (text.includes('\r\n') ? '\r\n' : '\n'), edit);
    if (!('error' in atEnd)) return atEnd;
  }
  const unescaped = withoutEscapes(edit);
  return unescaped ? replaceText(text, unescaped) : notFound(text, edit);
}

const notFound = (text: string, { old_string }: Edit): Replaced => ({
  error: textOf(FAILURES.oldTextNotFound),
  hint: exactPlaces(text, old_string, () => true).count > 0 ? ONLY_A_PART : NOT_THERE,
  nearest: text.length <= MAX_LENGTH_TO_COMPARE ? nearestTo(old_string, withPlainLineEnds(text)) : undefined,
});

/** In these, "\n" may be no line end: "\nu" in a formula, "C:\notes", or "\n" at the end of a text in a program. */
const OTHER_ESCAPES = /\\[^n]|\$|\b[a-z]:\\n|\\n["'`]/i;

/** Some models escape line ends twice, in both texts. */
function withoutEscapes({ old_string, new_string, ...edit }: Edit): Edit | undefined {
  const isClear = [old_string, new_string].every((text) => !text.includes('\n') && !OTHER_ESCAPES.test(text));
  if (!isClear || !old_string.includes('\\n')) return undefined;
  const unescape = (text: string) => text.replaceAll('\\n', '\n');
  return { ...edit, old_string: unescape(old_string), new_string: unescape(new_string) };
}

/** List marks, with which a line begins only once. */
const LIST_MARKS = /^\s*(?:[-*+]|\d+[.)])\s+(?:\[.\]\s+)?$/;
/** Marks with which a line ends only once, unlike "!", brackets, quotes and the borders of cells. */
const END_MARKS = ['.', '。'];
/**
 * Three words of a sentence or more, which nobody says twice in a row. Anything else may be meant to stand there twice: the
 * cells of a table, the columns of a CSV file, numbers, "knock knock".
 */
const PHRASE =
  /^ ?(?:(?:[\p{L}\p{M}'’]+ ){2}[\p{L}\p{M}\p{N}'’: ]+|[\p{Script=Han}\p{Script=Hiragana}]{6,})[.!?。！？]? ?$/u;

/** The new text without what it repeats of the line around its place, where that stands already. */
function withoutRestOfLine(text: string, { start, end }: Range, wanted: string, replacement: string): string {
  const before = text.slice(text.lastIndexOf('\n', start - 1) + 1, start);
  const [after = ''] = /^[^\r\n]*/.exec(text.slice(end, end + replacement.length + 1)) ?? [];
  const endOfBefore = (part: string) =>
    LIST_MARKS.test(before) && part.startsWith(before)
      ? before.length
      : findRepeated(part, before).find((place) => place.start === 0)?.end;
  const startOfAfter = (part: string) => {
    const text = part.trimEnd();
    return END_MARKS.includes(after.trim()) && text.endsWith(after.trim())
      ? text.slice(0, -1).trimEnd().length
      : findRepeated(part, after).find((place) => place.end === part.length)?.start;
  };
  const from = endOfBefore(wanted) === undefined ? endOfBefore(replacement) : undefined;
  const to = startOfAfter(wanted) === undefined ? startOfAfter(replacement) : undefined;
  const added = replacement.slice(from, to);
  return added.trim() ? added : replacement;
}

const findRepeated = (text: string, part: string): Range[] =>
  part.length <= text.length && PHRASE.test(part) ? findAlike(text, part) : [];

/**
 * The new text with the line ends of the file: models write "\n" whatever it has, and it must not end up with both kinds. In
 * a file that has both, the text stays as it is where the old one was sent exactly.
 */
function withLineEndsOf(text: string, { old_string, new_string }: Edit): string {
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  const isMixed = lineEnd === '\r\n' && /(?<!\r)\n/.test(text);
  const isAsSent = text.includes(old_string) && (isMixed || lineEnd === '\n');
  return isAsSent ? new_string : new_string.replace(/\r?\n/g, lineEnd);
}
