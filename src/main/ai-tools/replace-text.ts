import { diffArrays } from 'diff';

import { escapeForRegExp } from '../../shared/escape-for-reg-exp';
import { FAILURES, textOf } from '../../shared/failures';
import { createFinder, type Range, read, SIGN } from './alike-places';
import { findNearest, showPlaces } from './nearest-places';

export interface Edit {
  old_string: string;
  new_string: string;
  replace_all?: boolean;
}

type Replaced =
  | { text: string; replacements: number }
  | { error: string; hint: string; nearest?: string; places?: string[] };

const NOT_THERE = 'Make sure the exact text exists. Check whitespace and indentation.';
const MORE_CONTEXT = 'Provide more surrounding context to make it unique, or set replace_all to true';
const WHOLE_LINE = 'Send the whole line in both old_string and new_string.';
const ONLY_THESE = `Change only these places, which do not have it yet, each by itself and without replace_all. ${WHOLE_LINE} Then send this call again: it shows what is left.`;
const NONE_LEFT = `Each place has it already, or a part of it. Change only what does not read as it should, without replace_all. ${WHOLE_LINE}`;

/**
 * Replaces a text at its only place, or with `replace_all` exactly this text at each of its places. Models write quotes, dashes and
 * blanks in their own way, so a single place counts that reads alike, and two of these are two, even if one has the very letters.
 */
export function replaceText(text: string, edit: Edit): Replaced {
  const { old_string, new_string, replace_all } = edit;
  const find = createFinder(text);
  const found = replace_all ? findSame(text, old_string) : find(old_string);
  const lineEnd = text.includes('\r\n') ? '\r\n' : '\n';
  const places: Range[] = []; // without those that overlap
  for (const place of found) if (place.start >= (places.at(-1)?.end ?? 0)) places.push(place);
  if (places.length === 0) {
    // The last line of many notes has no line end.
    const atEnd = old_string.endsWith('\n') && !text.endsWith('\n') && replaceText(text + lineEnd, edit);
    if (atEnd && 'text' in atEnd) return atEnd;
    const [nearest] = showPlaces(text, findNearest(text, old_string), find);
    return { error: textOf(FAILURES.oldTextNotFound), hint: NOT_THERE, nearest };
  }
  if (found.length > 1 && !replace_all) {
    const error = textOf(FAILURES.oldTextNotUnique, { n: places.length });
    return { error, hint: MORE_CONTEXT, places: showPlaces(text, found, find) };
  }
  const left = places.filter((place) => !repeatsLine(text, place, edit));
  if (left.length < places.length) {
    const error = textOf(FAILURES.textStandsThere);
    const [hint, shown] = left.length > 0 ? [ONLY_THESE, left] : [NONE_LEFT, places];
    return { error, hint: replace_all ? hint : WHOLE_LINE, places: showPlaces(text, shown, find) };
  }
  const edited = places.map((place, index) => {
    const between = text.slice(places[index - 1]?.end ?? 0, place.start);
    if (replace_all) return between + new_string.replace(/\r?\n/g, lineEnd);
    return between + changeOnly(text.slice(place.start, place.end), old_string, new_string, lineEnd);
  });
  return { text: edited.join('') + text.slice(places.at(-1)?.end), replacements: places.length };
}

/** Only line ends may differ. */
function findSame(text: string, wanted: string): Range[] {
  const pattern = new RegExp(escapeForRegExp(wanted).replace(/\r?\n/g, '\\r?\\n'), 'g');
  const places = text.matchAll(pattern);
  return Array.from(places, ({ 0: { length }, index }) => ({ start: index, end: index + length }));
}

/** Whether the new text brings along what stands beside the old one on its line, and would then stand there twice. */
function repeatsLine(text: string, { start, end }: Range, { old_string, new_string }: Edit): boolean {
  // More than that cannot stand in the new text, also where blanks pad a table. A line may be a whole book.
  const reach = 2 * new_string.length + 200;
  const lineStart = text.slice(0, start).slice(-reach).split('\n').at(-1) ?? '';
  const [lineEnd = ''] = text.slice(end, end + reach).split('\n', 1);
  const [before, after] = [read(lineStart).plain.trimStart(), read(lineEnd).plain.trimEnd()];
  const [plainOld = '', plainNew = ''] = [old_string, new_string].map((one) => read(one).plain);
  const [old = '', added = ''] = [plainOld, plainNew].map((one) => one.replace(/^ | $/g, ''));
  const isRun = old.startsWith(before) || before.startsWith(old); // "# " may become "## " in "### A"
  return (
    (!isRun && added.startsWith(before)) ||
    (after !== '' && added.endsWith(after) && !old.endsWith(after)) ||
    findSame(plainNew, plainOld).some((place) => {
      // What the new text adds to the old one: " Berger" when "Mia" is to become "Mia Berger".
      const [first, last] = [plainNew.slice(0, place.start), plainNew.slice(place.end)];
      const isBefore = first !== '' && before.endsWith(first) && !old.startsWith(first);
      return isBefore || (last !== '' && after.startsWith(last));
    })
  );
}

/** Whole words, because comparing a long text letter by letter would take seconds. One apostrophe counts as a letter. */
const PIECE = new RegExp(`(?:(?!ʼ)[\\p{L}\\p{M}\\p{N}])+|${SIGN.source}`, 'gu');
const MAX_DIFFERENCES = 5000;

/** What stands at a place, with only that changed in which the old and the new text differ. */
function changeOnly(place: string, old: string, added: string, lineEnd: string): string {
  // All three begin with a line end, which tells how their first lines are indented.
  const texts = [lineEnd + place, `\n${old}`, `\n${added}`];
  const [kept = [], oldPieces = [], newPieces = []] = texts.map((text): string[] => text.match(PIECE) ?? []);
  // An added line gets the line end and the indentation that the file has where the model writes the same ones.
  const lineStarts = new Map(oldPieces.map((piece, index) => [piece, kept[index]?.replace(/^[ \t]+/, '')]));
  const write = (piece: string) =>
    piece.replace(/\r?\n(.*)/, (_, indent) => lineStarts.get(piece) ?? lineEnd + indent);
  const steps = diffArrays(oldPieces, newPieces, { maxEditLength: MAX_DIFFERENCES });
  let next = 0;
  const changed = steps?.flatMap(({ value, added, removed }) => {
    if (added) return value.map(write);
    const pieces = kept.slice(next, (next += value.length));
    return removed ? [] : pieces;
  });
  return (changed ?? newPieces.map(write)).join('').replace(/^[^\S\r\n]*\r?\n/, '');
}
