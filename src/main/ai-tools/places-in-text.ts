import { startOf } from '../../shared/cut-text';
import { lettersOf } from './letters-of';

export const MAX_PLACES = 10;
const MAX_LINES_AROUND = 30;
/** Of a line. */
const MAX_PIECE = 300;
const MAX_LENGTH = 2000;

export interface Range {
  start: number;
  end: number;
}

const DIGIT = /\p{Nd}/u;
/** An accent makes another letter of the one before it, while some emojis have a mark that only says how they look. */
const ACCENT = /(?![\ufe0e\ufe0f])\p{M}/u;

/** Whether a place begins and ends where numbers and letters do: "12" does not stand in "120". */
export function isWhole(text: string, { start, end }: Range): boolean {
  const isDigit = (at: number) => DIGIT.test(text.charAt(at));
  const splitsNumber = (isDigit(start - 1) && isDigit(start)) || (isDigit(end - 1) && isDigit(end));
  return !splitsNumber && !ACCENT.test(text.charAt(end));
}

const GROUPED_NUMBER = /(?<!\d[-.,]?)\d{1,3}(?:[.,'’\u00a0\u202f]\d{3})+(?!\d)/g;

/** Whether a place begins or ends within a number such as "1,200". In a table of a program, that may be two numbers. */
export const splitsGroups = (text: string, { start, end }: Range): boolean => {
  const from = Math.max(start - MAX_PIECE, 0);
  return Array.from(text.slice(from, end + MAX_PIECE).matchAll(GROUPED_NUMBER)).some(({ index, 0: number }) =>
    [start, end].some((at) => at > from + index && at < from + index + number.length),
  );
};

/**
 * Where a text stands, whatever the line ends of either are: `count` places that do not overlap, and one more where the first
 * overlaps another.
 */
export function exactPlaces(text: string, wanted: string, accepts = isWhole) {
  const plain = withPlainLineEnds(text);
  const plainWanted = withPlainLineEnds(wanted);
  const returns = plain === text ? [] : Array.from(text.matchAll(/\r\n/g), ({ index }, nth) => index - nth);
  const inText = (at: number) => at + firstFrom(returns, at);
  const next = (from: number): Range | undefined => {
    for (let at = plain.indexOf(plainWanted, from); at >= 0; at = plain.indexOf(plainWanted, at + 1)) {
      const place = { start: at, end: at + plainWanted.length };
      if (accepts(plain, place)) return place;
    }
    return undefined;
  };
  const places: Range[] = [];
  for (let place = next(0); place; place = next(place.end)) places.push(place);
  const count = places.length;
  const overlapping = places[0] && next(places[0].start + 1);
  if (count === 1 && overlapping) places.push(overlapping);
  return { count, places: places.map(({ start, end }) => ({ start: inText(start), end: inText(end) })) };
}

export const withPlainLineEnds = (text: string): string => text.replaceAll('\r\n', '\n');

/**
 * Shows places that hold the same letters, each with as many lines above it as tell it from the others, or below it at the
 * beginning of the file. Each can be sent as the text of an edit, also by a model that writes marks in its own way.
 */
export function showPlaces(text: string, places: readonly Range[]): string[] {
  const { letters, positions } = lettersOf(text);
  const isUnique = (start: number, end: number) => {
    const [first, last] = [start, end].map((at) => firstFrom(positions, at));
    const shown = letters.slice(first, last);
    return letters.indexOf(shown) === first && letters.lastIndexOf(shown) === first;
  };
  return places.slice(0, MAX_PLACES).map((place) => {
    const { start, end } = withContext(text, place, places, isUnique);
    return text.slice(start, end).replaceAll('\r\n', '\n').replace(/\r$/, '');
  });
}

/** The index of the first position that is not before `at`, in a sorted list. */
function firstFrom(positions: ArrayLike<number>, at: number): number {
  let [from, to] = [0, positions.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if ((positions[middle] ?? 0) < at) from = middle + 1;
    else to = middle;
  }
  return from;
}

function withContext(
  text: string,
  place: Range,
  places: readonly Range[],
  isUnique: (start: number, end: number) => boolean,
): Range {
  let start = lineStart(text, place.start);
  const endOfLine = lineEnd(text, place.end);
  const isAlone = places.every((one) => one === place || one.end <= start || one.start >= endOfLine);
  let end = isAlone ? endOfLine : place.end;
  for (let lines = 0; lines < MAX_LINES_AROUND && !isUnique(start, end); lines++) {
    if (start > 0) start = lineStart(text, start - 1);
    else end = lineEnd(text, end + 1);
  }
  return { start, end };
}

/** The beginning of a line, or of a piece of a very long one. */
const lineStart = (text: string, at: number): number =>
  Math.max(at > 0 ? text.lastIndexOf('\n', at - 1) + 1 : 0, at - MAX_PIECE);

function lineEnd(text: string, at: number): number {
  const end = text.indexOf('\n', at);
  return Math.min(end < 0 ? text.length : end, at + MAX_PIECE);
}

const LINES = /(?<=\n)/;
const SENTENCES = /(?<=\n|[.!?] |[。！？])/;
/** The part of a text that has to stand in the lines, in any order. */
const MIN_SHARED = 0.3;
/** Long lines hold a part of any text, so their length counts a little against them. */
const WEIGHT_OF_LENGTH = 0.02;

/** The lines that are most like a text, or the sentences of a very long line. Undefined when nothing is like it. */
export function nearestTo(wanted: string, text: string): string | undefined {
  const lines = nearestPieces(wanted, text, LINES);
  const nearest = lines && lines.length > MAX_LENGTH ? nearestPieces(wanted, lines, SENTENCES) : lines;
  return nearest && startOf(nearest, MAX_LENGTH);
}

/** Slides a window over the text that has as many pieces as the wanted one, not counting empty lines. */
function nearestPieces(wanted: string, text: string, separator: RegExp): string | undefined {
  const size = wanted.split(separator).filter((piece) => piece.trim()).length;
  const all = hashesOf(wanted);
  const missing = new Int32Array(HASHES); // how often the window lacks each; negative when it has more than wanted
  for (const hash of all) missing[hash]! += 1;
  const isWanted = missing.slice();
  const pieces = text.split(separator);
  const filled = pieces.flatMap((piece, index) =>
    piece.trim()
      ? [{ index, length: piece.length, hashes: hashesOf(piece).filter((hash) => isWanted[hash]) }]
      : [],
  );

  let [shared, length] = [0, 0];
  let best = { likeness: 0, first: 0, last: -1 };
  for (const [last, added] of filled.entries()) {
    for (const hash of added.hashes) if (missing[hash]!-- > 0) shared++;
    length += added.length;
    const removed = filled[last - size];
    for (const hash of removed?.hashes ?? []) if (++missing[hash]! > 0) shared--;
    length -= removed?.length ?? 0;
    const likeness = shared / (all.length + length * WEIGHT_OF_LENGTH);
    if (shared < all.length * MIN_SHARED || likeness <= best.likeness) continue;
    best = { likeness, first: filled[Math.max(last - size + 1, 0)]?.index ?? 0, last: added.index };
  }
  const nearest = pieces.slice(best.first, best.last + 1).join('');
  return nearest.replace(/\n$/, '') || undefined;
}

const HASHES = 2 ** 16;

/** A number for each three letters or digits. Marks and blanks say little about what a text is. */
function hashesOf(text: string): Uint16Array {
  const letters = lettersOf(text).letters.toLowerCase();
  const hashes = new Uint16Array(Math.max(letters.length - 2, 1));
  const codeAt = (at: number) => letters.charCodeAt(at) || 0; // a text may have fewer than three
  for (let at = 0; at < hashes.length; at++) {
    hashes[at] = (codeAt(at) * 31 + codeAt(at + 1)) * 31 + codeAt(at + 2);
  }
  return hashes;
}
