import { listFolder } from '../../platform/files';
import { EXCLUDED_DIR_NAMES } from '../vault/files/excluded-folders';

/**
 * Which files the snapshot guards, and how. Paths are relative to the vault, with "/"; those of the skills in the home folder
 * are absolute.
 *
 * - person: notes and everything else that a person keeps in the vault. A command may change and delete it; what no file holds
 *   any more goes to the backups.
 * - conversation, backup, own: files of the program in `.marigrove`. A command that does not name them did not mean them, and
 *   they are put back.
 * - skill: edited by people and by the agent. A changed one stays, and its former text becomes one of its versions.
 */
type Kind = 'person' | 'conversation' | 'backup' | 'skill' | 'own';

export const OWN_FOLDER = '.marigrove';

export function kindOf(path: string): Kind {
  if (isOutside(path)) return 'skill';
  if (!path.startsWith(`${OWN_FOLDER}/`)) return 'person';
  const [, folder] = path.split('/');
  if (folder === 'skills') return 'skill';
  if (folder === 'backups') return 'backup';
  return folder === 'sessions' && path.endsWith('.jsonl') ? 'conversation' : 'own';
}

/** Whether it lies outside the vault, in the home folder. */
export const isOutside = (path: string): boolean => /^(?:\/|[a-z]:)/i.test(path);

export const fullPathOf = (vault: string, path: string): string =>
  isOutside(path) ? path : `${vault}/${path}`;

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
  let area: Area | undefined = isOutside(path) ? 'all' : 'visible';
  let parent = '';
  for (const name of names) {
    area = area && areaBelow(name, area, parent);
    parent = name;
  }
  return area !== undefined && isFileGuarded(file, area, parent);
}

/** All guarded files of a vault, and of the folder with the skills that follow a person from vault to vault. */
export function listGuarded(vault: string, skills: string): string[] {
  const found: string[] = [];
  const visit = (root: string, folder: string, parent: string, area: Area) => {
    for (const entry of listFolder(root + folder)) {
      const { name } = entry;
      if (entry.isDirectory()) {
        const inner = areaBelow(name, area, parent);
        if (inner) visit(root, `${folder}${name}/`, name, inner);
      } else if (entry.isFile() && isFileGuarded(name, area, parent)) {
        found.push(folder + name);
      }
    }
  };
  visit(`${vault}/`, '', '', 'visible');
  visit('', `${skills}/`, '', 'all');
  return found;
}

/** Thousands of icons are stored faster together. */
const LARGEST_ICON = 32_000;
/** A vault may hold gigabytes of data sets and exports. */
const LARGEST_TEXT = 256_000;
const LARGEST_OWN_TEXT = 4_000_000;
const LARGEST_FILE = 50_000_000;
const MEDIA =
  /\.(?:png|jpe?g|gif|webp|avif|heic|tiff?|bmp|psd|pdf|epub|docx?|xlsx?|pptx?|od[tsp]|pages|numbers|key|zip|gz|mp3|m4a|aac|wav|ogg|opus|flac|mp4|m4v|mov|webm|mkv|avi)$/i;

/**
 * How a file is kept: notes and other texts by their content in the snapshot; pictures and other large files beside it, by a
 * clone, a copy or a hard link.
 */
export function keptAs(path: string, size: number): 'text' | 'link' | undefined {
  if (path.endsWith('.md') || kindOf(path) === 'conversation') return 'text';
  if (size > LARGEST_FILE) return undefined;
  const largestText = kindOf(path) === 'own' ? LARGEST_OWN_TEXT : LARGEST_TEXT;
  return size > (MEDIA.test(path) ? LARGEST_ICON : largestText) ? 'link' : 'text';
}
