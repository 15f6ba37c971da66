import { isAbsolute } from 'node:path';

import { isTemporaryFile, listFolder } from '../../platform/files';
import { EXCLUDED_DIR_NAMES } from '../vault/files/excluded-folders';
import { OWN_FOLDER } from './rules';

/**
 * Which files the snapshot holds. Paths are relative to the vault, with "/"; those of the skills that follow a person from vault
 * to vault are absolute.
 */
export const fullPathOf = (vault: string, path: string): string =>
  isAbsolute(path) ? path : `${vault}/${path}`;

/**
 * Below `.marigrove`. Databases are rebuilt, and what tools have found is in the conversations, too. A file in the place of the
 * folder for backups would block all of them.
 */
const NOT_GUARDED = /^(?:(?:tool-results|background-tasks)\/|backups$|[^/]*\.db(?:-\w+|\.damaged-[^/]*)?$)/;

export function isGuarded(path: string): boolean {
  if (isTemporaryFile(path)) return false;
  const [outside = '', ...own] = `/${path}`.split(`/${OWN_FOLDER}/`); // also that of a vault in this one
  if (own.length > 0) return !NOT_GUARDED.test(own.join(`/${OWN_FOLDER}/`));
  if (outside.includes('/.')) return false;
  const folders = outside.split('/').slice(0, -1);
  return path.endsWith('.md') || !folders.some((name) => EXCLUDED_DIR_NAMES.has(name)); // of tools and builds
}

export const listGuarded = (vault: string, skills: string): string[] => [
  ...listBelow(`${vault}/`, ''),
  ...listBelow('', `${skills}/`),
];

function listBelow(root: string, folder: string): string[] {
  return listFolder(root + folder).flatMap((entry) => {
    const path = folder + entry.name;
    if (entry.isDirectory()) return isGuarded(`${path}/any.md`) ? listBelow(root, `${path}/`) : [];
    return entry.isFile() && isGuarded(path) ? [path] : [];
  });
}
