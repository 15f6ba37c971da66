import { basename, isAbsolute } from 'node:path';

import { listFolder } from '../../platform/files';
import { EXCLUDED_DIR_NAMES } from '../vault/files/excluded-folders';
import { kindOf, OWN_FOLDER } from './rules';

/**
 * Which files the snapshot holds, and how. Paths are relative to the vault, with "/"; those of the skills in the home folder
 * are absolute.
 */
export const fullPathOf = (vault: string, path: string): string =>
  isAbsolute(path) ? path : `${vault}/${path}`;

/** What counts in a folder: everything, what is not hidden, or only notes. */
type Area = 'all' | 'visible' | 'notes';

/** In `.marigrove`. Databases are rebuilt, and what tools have found is in the conversations, too. */
const NOT_GUARDED = /^(?:tool-results|background-tasks|.*\.db(?:-\w+)?|.*\.db\.damaged-.*)$/;
/** Locks, and files and folders that are being written. */
const PASSING = /\.lock(?:-[\da-f-]{36})?$|\.[\da-f-]{36}\.(?:tmp|new|old)$/;

function areaBelow(name: string, area: Area, parent: string): Area | undefined {
  if (area === 'all') return isLeftOut(name, parent) ? undefined : area;
  if (name === OWN_FOLDER) return 'all'; // also that of a vault in this one
  if (name.startsWith('.')) return undefined;
  return EXCLUDED_DIR_NAMES.has(name) ? 'notes' : area; // the folder of a tool or a build
}

function isFileGuarded(name: string, area: Area, parent: string): boolean {
  // A file in the place of the folder for backups would block all of them, and must not come back.
  if (area === 'all') return !isLeftOut(name, parent) && !(parent === OWN_FOLDER && name === 'backups');
  if (name.startsWith('.')) return false;
  return name.endsWith('.md') || (area === 'visible' && !PASSING.test(name));
}

const isLeftOut = (name: string, parent: string): boolean =>
  PASSING.test(name) || (parent === OWN_FOLDER && NOT_GUARDED.test(name));

export function isGuarded(path: string): boolean {
  const names = path.split('/');
  const file = names.pop() ?? '';
  let area: Area | undefined = isAbsolute(path) ? 'all' : 'visible';
  let parent = '';
  for (const name of names) {
    area = area && areaBelow(name, area, parent);
    parent = name;
  }
  return area !== undefined && isFileGuarded(file, area, parent);
}

/** All guarded files of a vault, and of the folder with the skills that follow a person from vault to vault. */
export function listGuarded(vault: string, skills: string): string[] {
  return [...listBelow(`${vault}/`, '', 'visible'), ...listBelow('', `${skills}/`, 'all')];
}

/** Those in `.marigrove` alone. */
export const listOwn = (vault: string): string[] => listBelow(`${vault}/`, `${OWN_FOLDER}/`, 'all');

function listBelow(root: string, top: string, topArea: Area): string[] {
  const found: string[] = [];
  const visit = (folder: string, parent: string, area: Area) => {
    for (const entry of listFolder(root + folder)) {
      const { name } = entry;
      if (entry.isDirectory()) {
        const inner = areaBelow(name, area, parent);
        if (inner) visit(`${folder}${name}/`, name, inner);
      } else if (entry.isFile() && isFileGuarded(name, area, parent)) {
        found.push(folder + name);
      }
    }
  };
  visit(top, basename(top), topArea);
  return found;
}

/** Thousands of icons are stored faster together. */
const LARGEST_ICON = 32_000;
/** A vault may hold gigabytes of data sets and exports. */
const LARGEST_TEXT = 256_000;
const LARGEST_OWN_TEXT = 4_000_000;
const LARGEST_FILE = 50_000_000;
/** SQLite cannot store a longer one. */
const LONGEST_TEXT = 500_000_000;
const MEDIA =
  /\.(?:png|jpe?g|gif|webp|avif|heic|tiff?|bmp|psd|pdf|epub|docx?|xlsx?|pptx?|od[tsp]|pages|numbers|key|zip|gz|mp3|m4a|aac|wav|ogg|opus|flac|mp4|m4v|mov|webm|mkv|avi)$/i;

/**
 * How a file is kept: notes and other texts by their content in the snapshot; pictures and other large files beside it, by a
 * clone, a copy or a hard link. Of films and the like only a sample tells whether they are lost.
 */
export function keptAs(path: string, size: number): 'text' | 'link' | 'sample' {
  const isText = path.endsWith('.md') || kindOf(path) === 'conversation';
  if (size > (isText ? LONGEST_TEXT : LARGEST_FILE)) return 'sample';
  if (isText) return 'text';
  const largestText = kindOf(path) === 'record' ? LARGEST_OWN_TEXT : LARGEST_TEXT;
  return size > (MEDIA.test(path) ? LARGEST_ICON : largestText) ? 'link' : 'text';
}
