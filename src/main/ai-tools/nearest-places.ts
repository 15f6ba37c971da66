import { startOf } from '../../shared/cut-text';
import { type Finder, type Range, read } from './alike-places';

const MAX_PLACES = 10;
const MAX_LINES_AROUND = 30;
const MAX_LENGTH = 2000;

/** The lines of a text, and the sentences of very long ones. */
function linesOf(text: string): (Range & { text: string })[] {
  let end = 0;
  return text
    .split(/(?<=\n)/)
    .flatMap((line) => (line.length > MAX_LENGTH ? line.split(/(?<=[.!?] |[。！？])/) : [line]))
    .map((line) => ({ text: line, start: end, end: (end += line.length) }));
}

/** The lines of each place, with as many around them as tell it from the others, so that each can be sent for an edit. */
export function showPlaces(text: string, places: Range[], find: Finder): string[] {
  const lines = linesOf(text);
  const shown = places.slice(0, MAX_PLACES).map(({ start, end }) => {
    let first = lines.findLastIndex((line) => line.start <= start);
    let last = lines.findIndex((line) => line.end >= end);
    const show = () => {
      const part = text.slice(lines[first]?.start, lines[last]?.end);
      return part.replaceAll('\r\n', '\n').replace(/\n$/, '');
    };
    for (let around = 0; around < MAX_LINES_AROUND && find(show(), 2).length > 1; around++) {
      if (first > 0) first--;
      else last++;
    }
    return startOf(show(), MAX_LENGTH);
  });
  return [...new Set(shown)];
}

/** The part of a text that has to stand in the lines. */
const MIN_SHARED = 0.3;
/** Long lines hold a part of any text, so their length counts a little against them. */
const WEIGHT_OF_LENGTH = 0.05;

/** The lines that are most like a text: as many as it has, not counting empty ones. None when nothing is like it. */
export function findNearest(text: string, wanted: string): Range[] {
  const parts = new Set(partsOf(wanted));
  const [lines = [], { length: count } = []] = [text, wanted].map((one) =>
    linesOf(one).filter((line) => line.text.trim()),
  );
  const sharedWith = lines.map((line) => new Set(partsOf(line.text).filter((part) => parts.has(part))).size);
  let shared = 0;
  let best = { likeness: 0, places: [] as Range[] };
  for (const [last, { end }] of lines.entries()) {
    shared += (sharedWith[last] ?? 0) - (sharedWith[last - count] ?? 0);
    const start = lines[Math.max(last - count + 1, 0)]?.start ?? 0;
    const common = Math.min(shared, parts.size);
    const likeness = common / (parts.size + (end - start) * WEIGHT_OF_LENGTH);
    if (common < parts.size * MIN_SHARED || likeness <= best.likeness) continue;
    best = { likeness, places: [{ start, end }] };
  }
  return best.places;
}

/** Each three letters or digits in a row. Marks and blanks say little about what a text is. */
function partsOf(text: string): string[] {
  const letters = read(text)
    .plain.normalize('NFD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');
  return Array.from({ length: Math.max(letters.length - 2, 1) }, (_, at) => letters.slice(at, at + 3));
}
