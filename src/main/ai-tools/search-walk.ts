import { statSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename, dirname, join, relative } from 'node:path';

import { listFolder } from '../../platform/files';
import { patternOfMark } from '../../shared/alike-marks';
import { escapeForRegExp } from '../../shared/escape-for-reg-exp';
import { EXCLUDED_DIR_NAMES } from '../vault/files/excluded-folders';
import { withSlashes } from '../vault/files/vault-path';
import type { SearchPlace } from './search-worker';

export const isExcludedDir = (name: string): boolean =>
  EXCLUDED_DIR_NAMES.has(name) || (name.startsWith('.') && name !== '.');

/**
 * All files below a folder, in the order of the file system; paths use "/" on Windows too. Skips symbolic links, and the
 * folders that hold no notes, except those in `included`.
 */
export function* walkVaultFiles(
  root: string,
  included: readonly string[] = [],
  folder = '',
): Generator<string> {
  for (const entry of listFolder(join(root, folder))) {
    const path = folder + entry.name;
    if (entry.isFile()) yield path;
    else if (entry.isDirectory() && (!isExcludedDir(entry.name) || included.includes(entry.name)))
      yield* walkVaultFiles(root, included, `${path}/`);
  }
}

export interface VaultFile {
  relativePath: string;
  absPath: string;
  mtimeMs: number;
}

export function collectVaultFiles(
  root: string,
  isWanted: (path: string) => boolean = () => true,
  { fileName, included }: Pick<SearchPlace, 'fileName' | 'included'> = {},
): VaultFile[] {
  const files: VaultFile[] = [];
  for (const relativePath of fileName ? [fileName] : walkVaultFiles(root, included)) {
    if (!isWanted(relativePath)) continue;
    const absPath = join(root, relativePath);
    const status = statSync(absPath, { throwIfNoEntry: false });
    if (status) files.push({ relativePath, absPath, mtimeMs: status.mtimeMs });
  }
  return files;
}

/**
 * Where to search for a path from the model, which may be a folder or a single file. Throws when it does not exist:
 * "nothing found" would be wrong. The glob may name a folder that is skipped otherwise, such as that of the backups.
 */
export async function searchPlaceOf(vaultPath: string, fullPath: string, glob = ''): Promise<SearchPlace> {
  const stats = await stat(fullPath); // throws when there is nothing
  const isFile = stats.isFile();
  const root = isFile ? dirname(fullPath) : fullPath;
  const inVault = withSlashes(relative(vaultPath, root));
  return {
    root,
    prefix: inVault && `${inVault}/`,
    ...(isFile && { fileName: basename(fullPath) }),
    included: glob.split(/[/\\]/).filter(isExcludedDir),
  };
}

const GLOB_TOKENS = /\*\*\/|\*\*|\*|\?|\{(?<options>[^}]*)\}|\[[^\]]*\]|[^]/g;

/**
 * Converts a glob to a regular expression that matches whole paths, in the usual spelling (`normalize`). Throws when the
 * glob is invalid.
 */
export function globToRegex(pattern: string): RegExp {
  const simple = pattern
    .normalize()
    .replaceAll('\\', '/')
    .replace(/\*{3,}/g, '**') // several in a row mean the same as one, but would take very long
    .replace(/(?:\*\*\/){2,}/g, '**/');
  return new RegExp(`^${sourceOf(simple)}$`, 's');
}

const sourceOf = (pattern: string): string =>
  pattern.replace(GLOB_TOKENS, (token, options?: string) => {
    if (options !== undefined) return `(?:${options.split(',').map(sourceOf).join('|')})`;
    if (token === '**/') return '(?:.*/)?';
    if (token === '**') return '.*';
    if (token === '*') return '[^/]*';
    if (token === '?') return '[^/]';
    if (token === '[') return '\\[';
    if (/^['"\-‐-‟]$/.test(token)) return patternOfMark(token); // phones write "Anna’s" in names, too
    // "[draft] Soup.md" is also the name of a file.
    return token.startsWith('[') ? `(?:${token}|${escapeForRegExp(token)})` : escapeRegex(token);
  });

/** Like `globToRegex`, for paths relative to the vault root, which the glob may begin with as a full path or as "/". */
export function vaultGlobToRegex(pattern: string, vaultPath: string): RegExp {
  const beginning = ['./', `${vaultPath}/`, '/'].find((one) => pattern.startsWith(one)) ?? '';
  return globToRegex(pattern.slice(beginning.length));
}

/** Added to an answer, because models write "*.md" for all notes and would report that there are none in the folders. */
export const hintForGlob = (pattern: string): string | undefined =>
  /\/|\*\*/.test(pattern.replaceAll('\\', '/'))
    ? undefined
    : `"${pattern}" finds files in the top folder of the vault only. For all folders use "**/${pattern}".`;

/** Escapes all special characters except * ? [ ]. */
export const escapeRegex = (text: string): string => text.replace(/[.+^${}()|\\]/g, '\\$&');

/** Returns the syntax error of a pattern instead of throwing it, because the model writes the patterns. */
export function tryExpression(make: () => RegExp): RegExp | Error {
  try {
    return make();
  } catch (error) {
    return error instanceof Error ? error : new Error(String(error));
  }
}
