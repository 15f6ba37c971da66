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
import { getOwnTexts, getTextAt, readSavedNote } from './canvas-versions';
import { mergeTexts } from './merge-texts';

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
  /** Both changes in one text, when they are in different places. */
  mergedText?: string;
}

interface Place {
  vault: string;
  /** Where a new note would be, by the title and the target folder. */
  wanted: string;
  /** Whether the caller has named a folder. */
  isFolderGiven: boolean;
}

/** Compares notes with all texts that a canvas ever had. */
interface Comparison {
  /** The note has one of them. */
  isSame: (path: string) => Promise<boolean>;
  /** The same for a note in which somebody has written since. */
  isSimilar: (path: string) => Promise<boolean>;
  findByText: (mayTake: (path: string) => Promise<boolean>) => Promise<string | undefined>;
}

export async function findCanvasNote(
  canvas: CanvasRecord,
  { vault, wanted, isFolderGiven }: Place,
): Promise<CanvasNote> {
  const saved = await readSavedNote(canvas);
  const folder = isFolderGiven || !saved ? withSlashes(relative(vault, dirname(wanted))) : saved.folder;
  const notes = compareWith(await getOwnTexts(canvas));
  const before = saved && safeJoinVault(vault, saved.path);
  if (!before) {
    const path = await findUnrecorded(canvas, wanted, notes);
    return { path, folder, isEdited: existsSync(path) && !(await notes.isSame(path)), hasNewText: true };
  }
  const path = await findRecorded(canvas, before, saved.savedAt, notes);
  if (!path) return { path: await findFree(wanted), folder, isEdited: false, hasNewText: true };
  const isEdited = !(await notes.isSame(path));
  const hasNewText = canvas.meta.updatedAt > saved.savedAt;
  const mergedText =
    isEdited && hasNewText ? await mergeWithNote({ canvas, note: path, savedAt: saved.savedAt }) : undefined;
  const isElsewhere = folder !== saved.folder && dirname(wanted) !== dirname(path);
  return {
    path: isElsewhere ? await moveTo(wanted, path) : path,
    folder,
    isEdited,
    hasNewText,
    mergedText,
  };
}

/** The agent's newer text with what a person has changed in the note since it was saved. */
async function mergeWithNote({
  canvas,
  note,
  savedAt,
}: {
  canvas: CanvasRecord;
  note: string;
  savedAt: string;
}) {
  const saved = await getTextAt(canvas, savedAt);
  if (saved === null) return undefined;
  return mergeTexts(normalized(saved), normalized(canvas.content), await readBodyOf(note));
}

const normalized = (text: string): string => text.replaceAll('\r\n', '\n').trim();
const readBodyOf = async (path: string): Promise<string> =>
  normalized(readBody(await readPlainText(path).catch(() => '')));

function compareWith(texts: string[]): Comparison {
  const hasBody = async (path: string, isWanted: (body: string) => boolean) =>
    existsSync(path) && isWanted(await readBodyOf(path));
  return {
    isSame: (path) => hasBody(path, (body) => texts.includes(body)),
    isSimilar: (path) =>
      hasBody(path, (body) => texts.some((text) => text !== '' && !isOtherText(text, body))),
    async findByText(mayTake) {
      for (const path of await findNotesLike(texts)) if (await mayTake(path)) return path;
      return undefined;
    },
  };
}

/**
 * The note of a canvas of which no record tells where it was saved: it is new, or earlier versions of the program have saved it.
 * Otherwise a path that is free.
 */
async function findUnrecorded(canvas: CanvasRecord, wanted: string, notes: Comparison): Promise<string> {
  const { createdAt, status } = canvas.meta;
  const isPublished = status === 'published';
  const mayBeIts = async (path: string) =>
    (isPublished || ((await createdOf(path)) ?? createdAt) === createdAt) && notes.isSame(path);
  const free = await findFree(wanted, isPublished ? notes.isSimilar : mayBeIts);
  const isNew = Date.parse(createdAt) > performance.timeOrigin; // made by this version, so there is nothing to search for
  return isNew || existsSync(free) ? free : ((await notes.findByText(mayBeIts)) ?? free);
}

/** The note that was saved at `before`. Undefined when it was deleted, or another note has its name. */
async function findRecorded(
  canvas: CanvasRecord,
  before: string,
  savedAt: string,
  notes: Comparison,
): Promise<string | undefined> {
  const moved = (await notes.isSame(before)) ? undefined : await findMovedNote(before, Date.parse(savedAt));
  const known = moved ?? before;
  // Where a person has written another text into it, a note with the old one is a copy.
  const isThere = (await notes.isSimilar(known)) || (await createdOf(known)) === canvas.meta.createdAt;
  // Elsewhere when two notes have exchanged their names, or when it was moved before the index was lost.
  const path = isThere ? known : await notes.findByText(notes.isSame);
  return path && (await notes.isSimilar(path)) ? path : undefined;
}

/** The date in a note's properties, which for the note of a canvas is that of the canvas. Earlier versions did not always write it. */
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
