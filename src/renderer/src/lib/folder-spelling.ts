import { foldCase } from '../../../shared/fold-case';

/**
 * A folder path in the spelling of the folders that exist: where "Projects" exists, "projects\new" would otherwise make
 * a second folder beside it.
 */
export function spellAsExisting(path: string, folders: string[]): string {
  const plain = path.trim().replaceAll('\\', '/').replace(/\/+$/, '');
  const exact = new Set(folders);
  const byKey = new Map(folders.map((folder) => [foldCase(folder), folder]));
  for (let end = plain.length; end > 0; end = plain.lastIndexOf('/', end - 1)) {
    const parent = plain.slice(0, end);
    const existing = exact.has(parent) ? parent : byKey.get(foldCase(parent));
    if (existing !== undefined) return existing + plain.slice(end);
  }
  return plain;
}

/** Notes in a hidden folder appear in no list of the program. */
export const isHiddenFolder = (path: string): boolean =>
  path.split(/[/\\]/).some((part) => part.trimStart().startsWith('.'));
