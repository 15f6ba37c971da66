import { startOf } from '../../shared/cut-text';
import { lettersOf } from './letters-of';

const MAX_PLACES = 10;
const MAX_LINES_AROUND = 30;
/** Of a line. */
const MAX_PIECE = 300;
const MAX_LENGTH = 2000;

/**
 * The places of a text that stands in a file several times, each with as many lines above it as tell it from the others, or
 * below it at the beginning of the file. Each can be sent as the text of an edit.
 */
export function placesOf(text: string, wanted: string): string[] {
  const places: string[] = [];
  for (let at = text.indexOf(wanted); at >= 0; at = text.indexOf(wanted, at + 1)) {
    if (places.length === MAX_PLACES) break;
    places.push(withContext(text, at, at + wanted.length));
  }
  return places;
}

function withContext(text: string, from: number, to: number): string {
  let start = lineStart(text, from);
  const restOfLine = text.slice(to, lineEnd(text, to));
  const isAlone = !`${text.slice(start, from)}\n${restOfLine}`.includes(text.slice(from, to));
  let end = isAlone ? to + restOfLine.length : to;
  const isUnique = () => {
    const shown = text.slice(start, end);
    return text.indexOf(shown) === text.lastIndexOf(shown);
  };
  for (let lines = 0; lines < MAX_LINES_AROUND && !isUnique(); lines++) {
    if (start > 0) start = lineStart(text, start - 1);
    else end = lineEnd(text, end + 1);
  }
  return text.slice(start, end);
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
