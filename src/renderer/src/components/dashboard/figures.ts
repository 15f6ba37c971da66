import { roundHalfUp } from '../../lib/round';

const WORDS_PER_BOOK = 80_000;

export function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const units = ['KB', 'MB', 'GB'];
  const power = Math.min(units.length, Math.floor(Math.log(bytes) / Math.log(1024)));
  return `${roundHalfUp(bytes / 1024 ** power, 1).toFixed(1)} ${units[power - 1]}`;
}

/** How many books so many words would fill; empty below a tenth of one. */
export function booksAnalogy(words: number): string {
  const books = words / WORDS_PER_BOOK;
  if (books < 0.1) return '';
  if (books < 1) return `~${roundHalfUp(books * 100)}% of a book`;
  return `~${roundHalfUp(books, 1).toFixed(1)} books`;
}
