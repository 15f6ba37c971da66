import { extname } from 'node:path';

/** "a.md", "a-2.md", "a-3.md" and so on, for whoever looks for a name that is still free. */
export function numberedPath(path: string, number: number, separator = '-'): string {
  const extension = extname(path);
  const stem = path.slice(0, path.length - extension.length);
  return number === 1 ? path : `${stem}${separator}${number}${extension}`;
}
