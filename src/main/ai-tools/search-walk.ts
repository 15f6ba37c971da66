import { statSync } from 'node:fs';
import { join } from 'node:path';

import { listFolder } from '../../platform/files';

/** Folders that searches skip: they belong to tools and builds, and hold no notes. */
export const EXCLUDED_DIR_NAMES: ReadonlySet<string> = new Set([
  '.marigrove',
  '.obsidian',
  '.git',
  '.svn',
  '.hg',
  'node_modules',
  '.next',
  '.turbo',
  'dist',
  'build',
]);

export const isExcludedDir = (name: string): boolean =>
  EXCLUDED_DIR_NAMES.has(name) || (name.startsWith('.') && name !== '.');

/** All files below a folder, in the order of the file system; paths use "/" on Windows too. Skips symbolic links. */
export function* walkVaultFiles(root: string, folder = ''): Generator<string> {
  for (const entry of listFolder(join(root, folder))) {
    const path = folder + entry.name;
    if (entry.isFile()) yield path;
    else if (entry.isDirectory() && !isExcludedDir(entry.name)) yield* walkVaultFiles(root, `${path}/`);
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
): VaultFile[] {
  const files: VaultFile[] = [];
  for (const relativePath of walkVaultFiles(root)) {
    if (!isWanted(relativePath)) continue;
    const absPath = join(root, relativePath);
    const status = statSync(absPath, { throwIfNoEntry: false });
    if (status) files.push({ relativePath, absPath, mtimeMs: status.mtimeMs });
  }
  return files;
}

/** The prefix that makes the paths found in a folder relative to the vault root. */
export function shownPrefix(folder: string): string {
  const inner = folder.replace(/^\.\/+/, '').replace(/\/+$/, '');
  return inner === '' || inner === '.' ? '' : `${inner}/`;
}

const GLOB_TOKENS = /\*\*\/|\*\*|\*|\?|\{(?<options>[^}]*)\}|\[[^\]]*\]|[^]/g;

/** Converts a glob to a regular expression that matches whole paths. Throws when the glob is invalid. */
export function globToRegex(pattern: string): RegExp {
  const source = pattern.replaceAll('\\', '/').replace(GLOB_TOKENS, (token, options?: string) => {
    if (options !== undefined) return `(?:${options.split(',').map(escapeRegex).join('|')})`;
    if (token === '**/') return '(?:.*/)?';
    if (token === '**') return '.*';
    if (token === '*') return '[^/]*';
    if (token === '?') return '[^/]';
    if (token === '[') return '\\[';
    return token.startsWith('[') ? token : escapeRegex(token);
  });
  return new RegExp(`^${source}$`, 's');
}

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
