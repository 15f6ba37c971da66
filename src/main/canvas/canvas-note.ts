import { existsSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';

import { numberedPath, readPlainText } from '../../platform/files';
import { isOtherText } from '../../shared/is-other-text';
import type { CanvasRecord } from '../../shared/types/canvas';
import { pathInVault } from '../vault/current-vault';
import { safeJoinVault, withSlashes } from '../vault/files/vault-path';
import { findMovedNote, findNotesLike } from '../vault/notes/find-moved-note';
import { parseFrontmatter, readBody } from '../vault/notes/frontmatter';
import { moveFile } from '../vault/notes/note-files';
import { getOwnTexts, readSavedNote } from './canvas-versions';

/** The note that a canvas is saved as: it stays one note, wherever it goes. */
export interface CanvasNote {
  /** The note's absolute path. Nothing may be there yet. */
  path: string;
  /** The folder that was asked for last. */
  folder: string;
  /** Somebody has changed the text that was saved. */
  isEdited: boolean;
  /** The canvas has another text than when it was saved. */
  hasNewText: boolean;
}

interface Place {
  vault: string;
  /** Where a new note would be, by the title and the target folder. */
  wanted: string;
  /** Whether the caller has named a folder. */
  isFolderGiven: boolean;
}

export async function findCanvasNote(
  canvas: CanvasRecord,
  { vault, wanted, isFolderGiven }: Place,
): Promise<CanvasNote> {
  const { createdAt } = canvas.meta;
  const saved = await readSavedNote(canvas);
  const texts = await getOwnTexts(canvas);
  const folder = isFolderGiven || !saved ? withSlashes(relative(vault, dirname(wanted))) : saved.folder;
  const bodyOf = async (path: string) =>
    readBody(await readPlainText(path).catch(() => ''))
      .replaceAll('\r\n', '\n')
      .trim();
  const isSaved = async (path: string) => existsSync(path) && texts.includes(await bodyOf(path));

  const isOurs = async (path: string) => {
    const body = await bodyOf(path);
    return existsSync(path) && texts.some((text) => text !== '' && !isOtherText(text, body));
  };

  const findByText = async (mayTake: (path: string) => Promise<boolean>) => {
    for (const path of await findNotesLike(texts)) if (await mayTake(path)) return path;
    return undefined;
  };

  const anew = { folder, isEdited: false, hasNewText: true };
  const before = saved && safeJoinVault(vault, saved.path);
  if (!before) {
    // Earlier versions of the program did not store which note it is, nor where it was moved.
    const isPublished = canvas.meta.status === 'published';
    const mayBeIts = async (path: string) =>
      (isPublished || ((await createdOf(path)) ?? createdAt) === createdAt) && isSaved(path);
    const free = await findFree(wanted, isPublished ? isOurs : mayBeIts);
    const isNew = Date.parse(createdAt) > performance.timeOrigin; // made by this version, so there is nothing to search for
    const path = isNew || existsSync(free) ? free : ((await findByText(mayBeIts)) ?? free);
    return { ...anew, path, isEdited: existsSync(path) && !(await isSaved(path)) };
  }
  const known = (await isSaved(before))
    ? before
    : ((await findMovedNote(before, Date.parse(saved.savedAt))) ?? before);
  // Elsewhere when two notes have exchanged their names, or when it was moved before the index was lost. Where a person has
  // written another text into it, a note with the old one is a copy.
  const isThere = (await isOurs(known)) || (await createdOf(known)) === createdAt;
  const path = isThere ? known : await findByText(isSaved);
  // It was deleted, or another one has its name.
  if (!path || !(await isOurs(path))) return { ...anew, path: await findFree(wanted) };
  const isEdited = !(await isSaved(path));
  const isElsewhere = folder !== saved.folder && dirname(wanted) !== dirname(path);
  return {
    path: isElsewhere ? await moveTo(wanted, path) : path,
    folder,
    isEdited,
    hasNewText: canvas.meta.updatedAt > saved.savedAt,
  };
}

/** The date in a note's properties. Earlier versions wrote none when a canvas was opened, but not saved. */
const createdOf = async (path: string) =>
  parseFrontmatter(await readPlainText(path).catch(() => '')).frontmatter.created;

/** Keeps the name that the note has by now, if it is free there. */
async function moveTo(wanted: string, note: string): Promise<string> {
  const path = await findFree(join(dirname(wanted), relative(dirname(note), note)));
  await moveFile(pathInVault(note), pathInVault(path));
  return path;
}

/** The first name of "Plan.md", "Plan 2.md" and so on that is free, or whose file may be taken. */
export async function findFree(
  wanted: string,
  mayTake: (path: string) => Promise<boolean> = async () => false,
): Promise<string> {
  for (let number = 1; ; number++) {
    const path = numberedPath(wanted, number, ' ');
    if (!existsSync(path) || (await mayTake(path))) return path;
  }
}
