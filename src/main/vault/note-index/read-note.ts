import type { Stats } from 'node:fs';
import { posix } from 'node:path';

import { countWords, parseFrontmatter } from '../notes/frontmatter';
import {
  countExternalLinks,
  countTasks,
  creationTimeOf,
  extractTags,
  extractWikiTargets,
  toDateString,
} from '../notes/note-figures';
import { metadataOf } from '../notes/note-metadata';
import { readNoteTextSync } from '../notes/note-text';
import { withGaps } from './text-search';

/** All data of one note that the index stores. */
export interface IndexedNote {
  /** Values by column name of the table `notes`. */
  row: Record<string, string | number | null> & { path: string; created_at: string; file_id: string | null };
  tags: string[];
  linkTargets: string[];
  /** For the text index: what follows the frontmatter, and before it the title that stands only there. */
  text: string;
}

const wholeMilliseconds = ({ mtimeMs }: Stats): number => Math.floor(mtimeMs);

/**
 * Identity of a file, which stays the same when it is renamed or moved. A new file may get the inode of a deleted one, and is
 * told from it by its creation time. Null on disks without creation times, and on memory sticks: FAT and exFAT number all files
 * anew each time they are mounted. They count in tens of milliseconds, which `ctimeMs` shows: no program can set it.
 */
const fileIdOf = ({ ino, birthtimeMs, ctimeMs }: Stats): string | null =>
  birthtimeMs && ctimeMs % 10 ? `${ino}/${birthtimeMs}` : null;

/**
 * Tells whether a file has changed since it was indexed. The time alone is not enough: a copied, unpacked or restored
 * note brings its own, which may be that of the note whose place it takes.
 */
export const versionOf = (stats: Stats): string =>
  `${wholeMilliseconds(stats)}/${stats.size}/${fileIdOf(stats) ?? ''}`;
/** The same of an indexed note, in SQL. */
export const INDEXED_VERSION = "mtime_ms || '/' || file_size || '/' || coalesce(file_id, '')";

export function readNote(file: string, path: string, stats: Stats): IndexedNote {
  const parsed = parseFrontmatter(readNoteTextSync(file, stats.size));
  const { frontmatter, body } = parsed;
  const { title = '', coverRef = '', preview = '' } = metadataOf(parsed);
  const linkTargets = extractWikiTargets(body);
  const tasks = countTasks(body);
  const folder = path.slice(0, Math.max(0, path.lastIndexOf('/')));
  return {
    row: {
      path,
      name: posix.basename(path, '.md').normalize(), // macOS writes "ü" as two characters, links have one
      folder: folder.split('/', 1)[0] || 'root',
      folder_full: folder,
      word_count: countWords(body),
      file_size: stats.size,
      created_at: toDateString(creationTimeOf(stats)),
      modified_at: toDateString(stats.mtimeMs),
      mtime_ms: wholeMilliseconds(stats),
      outlink_count: linkTargets.length,
      external_link_count: countExternalLinks(body),
      task_count: tasks.total,
      task_done_count: tasks.done,
      note_type: [frontmatter.type ?? ''].flat().join(',').trim(),
      title,
      cover_ref: coverRef,
      preview,
      file_id: fileIdOf(stats),
    },
    tags: extractTags(frontmatter),
    linkTargets,
    text: withGaps(title && !body.includes(title) ? `${title}\n\n${body}` : body),
  };
}
