/*
 * Turns raw figures into short texts for the dashboard, rounding to the precision that each text
 * shows.
 */
import type { Language } from '../../../../shared/types/settings';
import { roundHalfUp } from '../../lib/round';
import { DASHBOARD_TEXT } from './dashboard-texts';

const WORDS_PER_BOOK = 80_000;

export function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const units = ['KB', 'MB', 'GB'];
  // Smaller sizes have returned already, so the power is at least 1 and units[power - 1] exists.
  // 1536 gives power 1 and "1.5 KB".
  const power = Math.min(units.length, Math.floor(Math.log(bytes) / Math.log(1024)));
  return `${roundHalfUp(bytes / 1024 ** power, 1).toFixed(1)} ${units[power - 1]}`;
}

/** How many books so many words would fill; empty below a tenth of one. */
export function booksAnalogy(words: number, language: Language): string {
  const text = DASHBOARD_TEXT[language];
  const books = words / WORDS_PER_BOOK;
  if (books < 0.1) return '';
  if (books < 1) return text.partOfBook(roundHalfUp(books * 100));
  return text.books(roundHalfUp(books, 1).toFixed(1));
}
