import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../../../../shared/default-settings';
import { findNode } from '../../../../shared/note-tree';
import type { NoteTreeNode } from '../../../../shared/types/notes';
import type { Language } from '../../../../shared/types/settings';
import { collectNotesRecursive } from '../../lib/note-covers';
import { plainText } from '../../lib/plain-text';

export const SORT_MODES = ['mtime-desc', 'mtime-asc', 'title'] as const;
export type SortMode = (typeof SORT_MODES)[number];

const MEMORIES = `${DEFAULT_MEMORY_SYSTEM_CONFIG.memoryDirName}/`;

/** The name without the extension, and that of a memory without the number that its file ends in. */
export function displayedName({ name, path }: NoteTreeNode): string {
  const stem = name.replace(/\.md$/i, '');
  return path.startsWith(MEMORIES) ? stem.replace(/(?<=.)-[\da-f]{16}$/, '') : stem;
}

export const displayedTitle = (note: NoteTreeNode): string => note.title || displayedName(note);

/** The preview without the signs of a table, and without a heading that only repeats the title above it. */
export function displayedPreview(note: NoteTreeNode): string {
  const title = displayedTitle(note);
  const { preview: stored = '' } = note;
  const preview = /^\||\|\s*:?--/.test(stored) ? plainText(stored) : stored;
  return preview === title || preview.startsWith(`${title} `)
    ? preview.slice(title.length).trimStart()
    : preview;
}

/** The notes of a folder in the order of the tree; without a folder all notes of the vault. */
export function notesOf(tree: NoteTreeNode[], folderPath: string | null, recursive: boolean): NoteTreeNode[] {
  if (folderPath === null) return collectNotesRecursive({ children: tree });
  const folder = findNode(tree, folderPath);
  if (folder && recursive) return collectNotesRecursive(folder);
  return (folder?.children ?? []).filter(({ type }) => type === 'note');
}

/** The last changed notes first. */
export const sortByTime = (notes: NoteTreeNode[]): NoteTreeNode[] =>
  notes.toSorted((a, b) => (b.mtime ?? 0) - (a.mtime ?? 0));

/**
 * Sorts by title, and remembers the order: when one note of thousands has changed, the next call starts from a list that
 * is almost sorted, which takes a tenth of the time.
 */
export function createTitleSorter(language: Language) {
  const { compare } = new Intl.Collator(language === 'zh' ? 'zh-Hans' : 'en', {
    numeric: true,
    sensitivity: 'base',
  });
  let places = new Map<string, number>();
  return (notes: NoteTreeNode[]): NoteTreeNode[] => {
    const placeOf = (note: NoteTreeNode) => places.get(note.path) ?? places.size;
    const sorted = notes
      .map((note) => ({ note, title: displayedTitle(note), place: placeOf(note) }))
      .sort((a, b) => a.place - b.place)
      .sort((a, b) => compare(a.title, b.title))
      .map(({ note }) => note);
    places = new Map(sorted.map(({ path }, place) => [path, place]));
    return sorted;
  };
}
