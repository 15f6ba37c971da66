import { realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

/**
 * Symbolic links resolved, also those on the way to a file that does not exist yet. Asynchronous, because a link may lead
 * to a lost network drive that never answers.
 */
export async function truePath(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch {
    const folder = dirname(path);
    return folder === path ? path : join(await truePath(folder), basename(path));
  }
}
