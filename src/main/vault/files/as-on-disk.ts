import { access, readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

/**
 * A path in the spelling of the files that exist (Unicode normalization): macOS writes "ü" in a name as two characters,
 * people and models write one. Where "Bücher" came from a Mac, a second folder of that name would otherwise appear.
 */
export async function asOnDisk(path: string): Promise<string> {
  const hasOneSpelling = path.normalize('NFC') === path.normalize('NFD');
  if (hasOneSpelling || (await exists(path))) return path;
  const folder = await asOnDisk(dirname(path));
  const name = basename(path).normalize();
  const names = await readdir(folder).catch(() => []);
  return join(folder, names.find((other) => other.normalize() === name) ?? basename(path));
}

const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );
