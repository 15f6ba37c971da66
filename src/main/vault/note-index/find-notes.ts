import type { NoteSearchResult } from '../../../shared/types/notes';
import type { NoteDatabase } from './database';

const NEG_INF = Number.NEGATIVE_INFINITY;
const PATH_WEIGHT = 0.7;
/** More than any other score: among hundreds of longer names, a name typed in full has to come first. */
const WHOLE_NAME = 1000;

export interface Candidate {
  path: string;
  /** The path for comparisons: macOS writes "ü" as two characters, people type one. */
  text: string;
  /** The text in lower case. */
  letters: string;
}

export function toCandidate(path: string): Candidate {
  const text = path.normalize();
  return { path, text, letters: text.toLowerCase() };
}

/** Quick open over all notes of an index. The list of names is read again only after the index has changed. */
export function createNoteFinder(db: NoteDatabase) {
  const countChanges = db.prepare<[], number>('SELECT total_changes()').pluck();
  const newestFirst = db.prepare<[], string>('SELECT path FROM notes ORDER BY mtime_ms DESC').pluck();
  let changes: number | undefined;
  let candidates: Candidate[] = [];
  return (query: string, count: number, lastFolder?: string): NoteSearchResult[] => {
    const current = countChanges.get();
    if (current !== changes) candidates = newestFirst.all().map(toCandidate);
    changes = current;
    return findNotes(query, candidates, count, lastFolder);
  };
}

/**
 * Fuzzy search for notes, best match first. Expects the notes sorted by date, newest first, and keeps that order for
 * equal scores. Notes in `lastFolder` come after all others.
 */
export function findNotes(
  query: string,
  notes: Candidate[],
  count: number,
  lastFolder?: string,
): NoteSearchResult[] {
  const needle = query.trim().normalize();
  const letters = needle.toLowerCase();
  const found = notes
    .filter((note) => holdsInOrder(note.letters, letters))
    .map((note) => ({ note, score: needle ? scoreOf(needle, note) : 0 }));
  const isLast = ({ note }: (typeof found)[number]) =>
    lastFolder !== undefined && note.path.startsWith(`${lastFolder}/`);
  const [first, last] = [found.filter((one) => !isLast(one)), found.filter(isLast)];
  return [first, last]
    .flatMap((part) => part.sort((a, b) => b.score - a.score)) // a stable sort: equal scores stay newest first
    .slice(0, count)
    .map(({ note }) => ({ path: note.path, name: nameIn(note.path), snippet: '' }));
}

const nameIn = (path: string): string => path.slice(path.lastIndexOf('/') + 1).replace(/\.md$/, '');

/** Whether the letters occur in this order. Fast, because it sees every note at every key. */
function holdsInOrder(text: string, letters: string): boolean {
  let at = -1;
  for (let i = 0; i < letters.length; i++) {
    at = text.indexOf(letters.charAt(i), at + 1);
    if (at === -1) return false;
  }
  return true;
}

function scoreOf(needle: string, { text }: Candidate): number {
  const name = nameIn(text);
  const isWholeName = name.toLowerCase() === needle.toLowerCase();
  const score = Math.max(fuzzyScore(needle, name), PATH_WEIGHT * fuzzyScore(needle, text));
  return isWholeName ? WHOLE_NAME + score : score;
}

/**
 * Score of a fuzzy match: the letters of the needle have to occur in this order. Matches at the start of words and
 * adjacent letters score higher. Negative infinity when there is no match.
 */
export function fuzzyScore(needle: string, haystack: string): number {
  if (needle === '') return 0;
  const letters = needle.toLowerCase();
  const text = haystack.toLowerCase();
  let score = 0;
  let first = -1;
  let last = -1;
  for (let i = 0; i < letters.length; i++) {
    const at = text.indexOf(letters.charAt(i), last + 1);
    if (at === -1) return NEG_INF;
    if (i === 0) first = at;
    else if (at === last + 1) score += 0.5;
    score += 1 + startBonus(haystack, at) + (haystack[at] === needle[i] ? 0.05 : 0);
    last = at;
  }
  return score - 0.01 * (last - first + 1) + 0.005 * (haystack.length - first);
}

function startBonus(text: string, at: number): number {
  if (at === 0) return 0.6;
  const before = text.charAt(at - 1);
  if (before === '/' || before === '\\') return 0.5;
  if ('-_. '.includes(before)) return 0.3;
  return isLower(before) && isUpper(text.charAt(at)) ? 0.3 : 0;
}

const isUpper = (letter: string) => letter >= 'A' && letter <= 'Z';
const isLower = (letter: string) => letter >= 'a' && letter <= 'z';
