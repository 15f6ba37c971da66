import { extname } from 'node:path';

import { isRecord } from '../../shared/values';

/** "a.md", "a-2.md", "a-3.md" and so on, to find a unique file name. */
export function numberedPath(path: string, number: number, separator = '-'): string {
  const extension = extname(path);
  const stem = path.slice(0, path.length - extension.length);
  return number === 1 ? path : `${stem}${separator}${number}${extension}`;
}

/** Creates a file without overwriting one: if the name is taken, the next free number is added. Returns its path. */
export async function createNumbered(
  path: string,
  /** Must fail with "EEXIST" when the file is there already. */
  create: (freePath: string) => Promise<void>,
  separator?: string,
): Promise<string> {
  for (let number = 1; ; number++) {
    const freePath = numberedPath(path, number, separator);
    try {
      await create(freePath);
      return freePath;
    } catch (error) {
      if (!isRecord(error) || error.code !== 'EEXIST') throw error;
    }
  }
}
