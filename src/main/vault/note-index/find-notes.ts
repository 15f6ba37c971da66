import { beginWords, queryWords, spellingsOf, withoutAccents } from '../../../shared/match-words';
import type { NoteSearchResult } from '../../../shared/types/notes';
import type { NoteDatabase } from './database';

const NEG_INF = Number.NEGATIVE_INFINITY;
const PATH_WEIGHT = 0.7;
/**
 * More than any fuzzy score. A name typed in full comes first, then those notes of which each typed word begins a word of
 * the name, then one of the path; among these the order by date stays.
 */
const WHOLE_NAME = 3000;
const WORDS_OF_NAME = 2000;
const WORDS_OF_PATH = 1000;

// Character codes: comparing single letters as texts takes twice as long, and this runs for every note at every key.
const [UPPER_A = 0, UPPER_Z = 0, LOWER_A = 0, LOWER_Z = 0] = Buffer.from('AZaz');
const BONUS_AFTER = new Float64Array(128);
for (const code of Buffer.from('/\\')) BONUS_AFTER[code] = 0.5;
for (const code of Buffer.from('-_. ')) BONUS_AFTER[code] = 0.3;

export interface Candidate {
  path: string;
  /** The path for comparisons, without accents. */
  text: string;
  lowerCase: string;
  /** Bit mask (Bloom filter) of the letters that occur. */
  letterSet: number;
  nameStart: number;
  /** The same note with "ue" for "ü", if it has such letters. */
  inPairs: Candidate | undefined;
}

export function toCandidate(path: string): Candidate {
  const [text, inPairs] = spellingsOf(path);
  return candidateOf(path, text, inPairs === undefined ? undefined : candidateOf(path, inPairs));
}

function candidateOf(path: string, text: string, inPairs?: Candidate): Candidate {
  const lowerCase = lower(text);
  const nameStart = text.lastIndexOf('/') + 1;
  return { path, text, lowerCase, letterSet: letterSetOf(lowerCase), nameStart, inPairs };
}

function letterSetOf(text: string): number {
  let set = 0;
  for (let at = 0; at < text.length; at++) set |= 1 << (text.charCodeAt(at) & 31);
  return set;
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
 * Search for notes by the words of their paths, else by single letters (fuzzy), best match first. Expects the notes sorted by
 * date, newest first, and keeps that order for equal scores. Notes in `lastFolder` come after all others.
 */
export function findNotes(
  query: string,
  notes: Candidate[],
  count: number,
  lastFolder?: string,
): NoteSearchResult[] {
  const needle = withoutAccents(query.trim());
  const letters = lower(needle);
  const words = queryWords(query);
  const mayHavePairs = /[aou]e/.test(letters);
  const wanted = letterSetOf(words.join(''));
  const best: { note: Candidate; score: number }[] = [];
  let lowest = NEG_INF; // until the list is full
  for (const entry of notes) {
    let note = (mayHavePairs && entry.inPairs) || entry;
    if ((note.letterSet & wanted) !== wanted) continue; // most paths lack a letter, and this tells it soonest
    if (note !== entry && scoreByWords(words, letters, entry) > 0) note = entry;
    // The list is full, and only a whole name could still enter it.
    if (lowest >= WORDS_OF_NAME && note.nameStart + letters.length !== note.text.length - '.md'.length)
      continue;
    if (words.length < 2 && !hasLetters(letters, note)) continue; // without its letters the word is missing, too
    let score = scoreByWords(words, letters, note);
    if (score === 0) {
      if (lowest >= WORDS_OF_PATH || (words.length > 1 && !hasLetters(letters, note))) continue;
      score = scoreByLetters(needle, letters, note);
    }
    if (lastFolder !== undefined && note.path.startsWith(`${lastFolder}/`)) score -= 2 * WHOLE_NAME;
    // Sorting all matches would take longer than finding them.
    let place = best.length;
    while (place > 0 && score > (best[place - 1]?.score ?? 0)) place--;
    if (place >= count) continue;
    best.splice(place, 0, { note, score });
    if (best.length > count) best.pop();
    if (best.length === count) lowest = best[count - 1]?.score ?? 0;
  }
  return best.map(({ note }) => ({
    path: note.path,
    name: note.path.slice(note.path.lastIndexOf('/') + 1).replace(/\.md$/, ''),
    snippet: '',
  }));
}

const hasLetters = (letters: string, { lowerCase }: Candidate): boolean =>
  findLetters(letters, lowerCase, 0, lowerCase.length);

/** 0 when a word is missing. */
function scoreByWords(words: string[], letters: string, { text, lowerCase, nameStart }: Candidate): number {
  const end = text.length - '.md'.length;
  if (!beginWords(words, text, lowerCase, 0, end)) return 0;
  if (nameStart + letters.length === end && lowerCase.startsWith(letters, nameStart)) return WHOLE_NAME;
  return beginWords(words, text, lowerCase, nameStart, end) ? WORDS_OF_NAME : WORDS_OF_PATH;
}

/** Expects `places` to hold where the letters stand in the path. */
function scoreByLetters(needle: string, letters: string, { text, lowerCase, nameStart }: Candidate): number {
  const byPath = PATH_WEIGHT * scorePlaces(needle, text, 0, text.length);
  const nameEnd = text.length - '.md'.length;
  if (!findLetters(letters, lowerCase, nameStart, nameEnd)) return byPath;
  return Math.max(byPath, scorePlaces(needle, text, nameStart, nameEnd));
}

/**
 * Score of a fuzzy match: the letters of the needle have to occur in this order. Matches at the start of words and
 * adjacent letters score higher. Negative infinity when there is no match.
 */
export const fuzzyScore = (needle: string, haystack: string): number =>
  findLetters(lower(needle), lower(haystack), 0, haystack.length)
    ? scorePlaces(needle, haystack, 0, haystack.length)
    : NEG_INF;

/** The score in a part of a text, for the letters at `places`. */
function scorePlaces(needle: string, text: string, start: number, end: number): number {
  if (needle === '') return 0;
  const [first = 0] = places;
  let score = 0;
  let before = -1;
  for (let found = 0; found < needle.length; found++) {
    const at = places[found] ?? 0;
    if (found > 0 && at === before + 1) score += 0.5;
    score += 1 + (at === start ? 0.6 : startBonus(text, at));
    if (text.charCodeAt(at) === needle.charCodeAt(found)) score += 0.05;
    before = at;
  }
  return score - 0.01 * (before - first + 1) + 0.005 * (end - first);
}

/** Where the letters of the needle were found. One array for all calls saves a hundred thousand new ones for each key. */
const places: number[] = [];

/** Fills `places`. `indexOf` takes half the time of a loop. */
function findLetters(letters: string, lowerCase: string, start: number, end: number): boolean {
  let last = start - 1;
  for (let found = 0; found < letters.length; found++) {
    last = lowerCase.indexOf(letters[found] ?? '', last + 1);
    if (last === -1 || last >= end) return false;
    places[found] = last;
  }
  return true;
}

/** A letter after a separator, or a capital after a small letter, begins a word. */
function startBonus(text: string, at: number): number {
  const before = text.charCodeAt(at - 1);
  if (before >= LOWER_A && before <= LOWER_Z) {
    const own = text.charCodeAt(at);
    return own >= UPPER_A && own <= UPPER_Z ? 0.3 : 0;
  }
  return BONUS_AFTER[before] ?? 0;
}

/** Lower case with the same positions: a few letters, such as "İ", become two. */
function lower(text: string): string {
  const lowerCase = text.toLowerCase();
  return lowerCase.length === text.length
    ? lowerCase
    : text.replace(/./gs, (letter) => letter.toLowerCase()[0] ?? '');
}
