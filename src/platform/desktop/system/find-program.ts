import { accessSync, constants, statSync } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';

export function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** Finds the first of these programs in PATH. The order of the names counts, not that of the folders. */
export const findProgram = (...names: string[]): string | undefined => findPrograms(names)[0];

export function findPrograms(names: string[]): string[] {
  // Relative entries are ignored: a program in the current working directory could pose as "zenity".
  const folders = (process.env.PATH ?? '').split(delimiter).filter(isAbsolute);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).filter(isProgram);
}
