import { posix } from 'node:path';

import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import type { NoteSearchResult } from '../../../shared/types/notes';
import { handle } from '../../ipc/handle';
import { getIndexer } from '../open-index';

const NEG_INF = Number.NEGATIVE_INFINITY;
/** Only this many recently changed notes are searched. */
export const CANDIDATES = 200;
const PATH_WEIGHT = 0.7;

export function registerQuickOpenHandlers(): void {
  handle(IPC_CHANNELS.SEARCH_BUILD_INDEX, () => getIndexer() !== undefined);
  handle(IPC_CHANNELS.SEARCH_QUERY, (query, count = 20) =>
    findNotes(query ?? '', getIndexer()?.recentNotes(CANDIDATES) ?? [], count),
  );
}

/**
 * Fuzzy search for notes, best match first. Expects the notes sorted by date, newest first, and keeps that order for
 * equal scores.
 */
export function findNotes(query: string, notes: { path: string }[], count: number): NoteSearchResult[] {
  const needle = query.trim();
  if (!needle) return notes.slice(0, count).map(toResult);
  return notes
    .map((note) => {
      const result = toResult(note);
      const byPath = PATH_WEIGHT * fuzzyScore(needle, note.path);
      return { result, score: Math.max(fuzzyScore(needle, result.name), byPath) };
    })
    .filter(({ score }) => score > NEG_INF)
    .sort((a, b) => b.score - a.score) // a stable sort: equal scores stay newest first
    .slice(0, count)
    .map(({ result }) => result);
}

const toResult = ({ path }: { path: string }): NoteSearchResult => ({
  path,
  name: posix.basename(path, '.md'),
  snippet: '',
});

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
