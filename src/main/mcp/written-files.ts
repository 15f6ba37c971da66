import { stat } from 'node:fs/promises';
import { isAbsolute, resolve } from 'node:path';

/**
 * Words with an ending such as ".png", and what stands in quotes or brackets, where a name may hold blanks. Searched from the
 * beginning of each word alone: encoded data is a single word of any length.
 */
const FILE_NAMES =
  /(?<=["'`(])[^"'`()\n]+\.\w{1,8}(?=["'`)])|(?<![^\s"'`()<>[\]|*])[^\s"'`()<>[\]|*]+\.\w{1,8}/g;
/** The answer of a browser server may hold a whole page. */
const MAX_NAMES = 300;
const MAX_FILES = 10;
/** Some file systems store times in steps of two seconds. */
const TIME_STEP_MS = 2000;

/**
 * The full paths of files that an answer names by a relative path, and that were written since the given time. The server
 * knows its working folder, the agent does not.
 */
export async function findWrittenFiles(answer: string, folder: string, since: number): Promise<string[]> {
  const names = answer.match(FILE_NAMES)?.filter((name) => !isAbsolute(name)) ?? [];
  const paths = [...new Set(names.slice(0, MAX_NAMES).map((name) => resolve(folder, name)))];
  const isNew = (path: string) =>
    stat(path).then(
      (file) => file.isFile() && file.mtimeMs >= since - TIME_STEP_MS,
      () => false,
    );
  const found = await Promise.all(paths.map(isNew));
  return paths.filter((_, index) => found[index]).slice(0, MAX_FILES);
}
