import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

import {
  FileChangedError,
  fileState,
  isFileStem,
  readPlainText,
  writeFileAtomic,
} from '../../platform/files';
import { errorOf, FAILURES } from '../../shared/failures';
import { CANVAS_CHANGED } from '../../shared/internal-channels';
import { noteStemFor } from '../../shared/note-name';
import { createTaskQueue } from '../../shared/task-queue';
import type { CanvasCreateParams, CanvasRecord, CanvasVersionEntry } from '../../shared/types/canvas';
import { bringBack } from '../guard/guard';
import { sendToMainWindow } from '../ipc/main-window';
import { getVaultPath, pathInVault } from '../vault/current-vault';
import { backUp } from '../vault/files/back-up';
import { changeFile } from '../vault/files/change-file';
import { hasSeen, isCalledByAgent, rememberRead, rememberWritten } from '../vault/files/seen-files';
import { makeFolder } from '../vault/files/vault-folder';
import { resolveVaultPath, safeJoinVault } from '../vault/files/vault-path';
import { readBody, replaceBody } from '../vault/notes/frontmatter';
import { editProperties, newNote } from '../vault/notes/note-properties';
import { canvasPath, getCanvasDir, readCanvasFile, writeCanvasFile } from './canvas-file';
import { findCanvasNote, findFree } from './canvas-note';
import {
  getCanvasVersions,
  getVersionContent,
  readSavedNote,
  saveVersionSnapshot,
  writeSavedNote,
} from './canvas-versions';

/** Queue: changes one canvas at a time. `changeFile` also locks the file, because other tools may edit it. */
const enqueue = createTaskQueue();

/** Tells the canvases of one agent from those of others. */
type IsOwn = (canvas: CanvasRecord) => boolean;
const isOf =
  (conversationId: string): IsOwn =>
  ({ meta }) =>
    meta.conversationId === conversationId;

/**
 * A canvas of the same conversation that has this identifier already is replaced; its versions stay. One of another
 * conversation or agent is left alone: the new one becomes "plan-2".
 */
export const createCanvas = (params: Partial<CanvasCreateParams>, isOwn?: IsOwn): Promise<CanvasRecord> =>
  enqueue(async () => {
    const folder = await getCanvasDir();
    const { content = '', conversationId } = params;
    const title = (params.title ?? '').replace(/[\r\n]+/g, ' ').trim();
    const wanted = params.identifier || freeIdentifier(folder);
    if (!title) throw new Error('A canvas needs a title');
    if (!isFileStem(wanted)) throw new Error(`"${wanted}" cannot be the identifier of a canvas`);
    const owner = conversationId || 'unknown';
    const { id, replaced } = await placeFor(folder, wanted, isOwn ?? isOf(owner));
    const now = new Date().toISOString();
    const times = { createdAt: replaced?.meta.createdAt || now, updatedAt: now };
    const canvas: CanvasRecord = {
      id,
      meta: { title, status: 'draft', conversationId: owner, identifier: id, ...times },
      content,
      relativePath: `${id}.md`,
    };
    const noteText = await readEditedNote(replaced);
    await changeFile(canvasPath(folder, id), () => store(folder, canvas, 'ai', noteText));
    return canvas;
  });

/** A model may still say "plan" when its canvas was called "plan-2", because somebody else has a "plan". */
export async function ownIdentifier(
  identifier: string,
  conversationId?: string,
  isOwn?: IsOwn,
): Promise<string> {
  if (!conversationId || !isFileStem(identifier)) return identifier;
  const folder = await getCanvasDir();
  for (const mayBe of [isOwn, isOf(conversationId)]) {
    const { id, replaced } = mayBe ? await placeFor(folder, identifier, mayBe) : {};
    if (id !== undefined && replaced) return id;
  }
  return identifier;
}

/** Also one that a running command has taken. */
const findCanvas = async (folder: string, identifier: string): Promise<CanvasRecord | null> =>
  (await readCanvasFile(folder, identifier)) ??
  ((await bringBack('canvas/')) ? readCanvasFile(folder, identifier) : null);

export async function readCanvas(identifier: string, conversationId?: string): Promise<CanvasRecord | null> {
  const canvas = await findCanvas(await getCanvasDir(), identifier);
  const isOfOther = conversationId && canvas?.meta.conversationId !== conversationId;
  return isOfOther ? null : canvas;
}

export const updateCanvas = (
  identifier: string,
  content: string,
  source: CanvasVersionEntry['source'] = 'ai',
): Promise<CanvasRecord | null> =>
  enqueue(async () => {
    const folder = await getCanvasDir();
    const noteText = await readEditedNote(await findCanvas(folder, identifier));
    return changeFile(canvasPath(folder, identifier), async () => {
      const canvas = await readCanvasFile(folder, identifier);
      if (!canvas) return null;
      const changed = { ...canvas, meta: { ...canvas.meta, updatedAt: new Date().toISOString() }, content };
      await store(folder, changed, source, noteText);
      return changed;
    });
  });

/**
 * Saves the canvas as a note, for the agent and for a click on its card. The note that it was saved as before gets the new
 * text, wherever it is now; any other note of its name stays, and the next free name is taken.
 */
export const publishCanvas = (
  identifier: string,
  targetFolder = '',
): Promise<{ publishedPath: string } | null> => enqueue(() => saveAsNote(identifier, { targetFolder }));

/**
 * Writes what is new in a canvas into its note when that is among the shown files, and tells whether it did. What a person has
 * written there stays: where both have changed the same lines nothing happens, because only a click makes a second note.
 */
export const updateShownNote = (identifier: string, shown: string[]): Promise<boolean> =>
  enqueue(async () => {
    const canvas = await readCanvasFile(await getCanvasDir(), identifier);
    const isSaved = canvas && (await readSavedNote(canvas));
    return Boolean(isSaved && (await saveAsNote(identifier, { shown })));
  });

interface Saving {
  targetFolder?: string;
  /** The only files that may be written. */
  shown?: string[];
}

async function saveAsNote(
  identifier: string,
  { targetFolder = '', shown }: Saving,
): Promise<{ publishedPath: string } | null> {
  const folder = await getCanvasDir();
  const vault = getVaultPath();
  const found = await readCanvasFile(folder, identifier);
  if (!found) return null;
  const wanted = notePathFor(found.meta.title, vault, targetFolder);
  const note = await findCanvasNote(found, { vault, wanted, isFolderGiven: targetFolder !== '' });
  const isByAgent = isCalledByAgent();
  if (note.isEdited && isByAgent) await requireSeenNote(note.path);
  if (note.isEdited && !note.hasNewText) return { publishedPath: pathInVault(note.path) }; // the note has the newer text
  // Without an agent that has read it, what a person has changed stays.
  const mergedText = isByAgent ? undefined : note.mergedText;
  const mayReplace = !note.isEdited || isByAgent || mergedText !== undefined;
  const path = mayReplace ? note.path : await findFree(note.path);
  const ifStill = fileState(path);
  if (shown && !(ifStill && shown.some((file) => safeJoinVault(vault, file) === path))) return null;
  try {
    return await changeFile([canvasPath(folder, identifier), path], async () => {
      const canvas = await readCanvasFile(folder, identifier); // again: it may have been edited while this waited
      if (!canvas) return null;
      if (mergedText !== undefined && canvas.content !== found.content) throw new FileChangedError();
      const savedAt = new Date().toISOString();
      const before = ifStill && (await readPlainText(path));
      const isSame = !note.hasNewText && before && readBody(before).trim() === canvas.content.trim();
      const text = isSame
        ? before
        : withText(before, { ...canvas, content: mergedText ?? canvas.content }, savedAt);
      if (text !== before) {
        makeFolder(dirname(path), vault);
        if (before) await backUp(path, vault);
        await writeFileAtomic(path, text, { ifStill });
      }
      await writeSavedNote(canvas, { path: pathInVault(path), folder: note.folder, savedAt });
      await rememberWritten(path, text);
      const meta = { ...canvas.meta, status: 'published' as const, updatedAt: savedAt };
      await writeCanvasFile(folder, { ...canvas, meta });
      return { publishedPath: pathInVault(path) };
    });
  } catch (error) {
    if (!(error instanceof FileChangedError)) throw error;
    return saveAsNote(identifier, { targetFolder, shown }); // somebody has saved the note since it was read
  }
}

/** Of which text an agent was told when it changed the canvas. Saving the note asks once more: both may be called at once. */
const announced = new Map<string, string>();

/**
 * What a person has written into the note of a canvas, once the agent has seen it: the agent's next text takes that up, and may
 * replace it.
 */
async function readEditedNote(canvas: CanvasRecord | null): Promise<string | undefined> {
  if (!canvas || !isCalledByAgent() || !(await readSavedNote(canvas))) return undefined;
  const vault = getVaultPath();
  const wanted = notePathFor(canvas.meta.title, vault, '');
  const { path, isEdited } = await findCanvasNote(canvas, { vault, wanted, isFolderGiven: false });
  if (!isEdited) return undefined;
  const text = readBody(await readPlainText(path));
  if (announced.get(canvas.id) === text || (await hasSeen(path))) return text;
  announced.set(canvas.id, text);
  throw errorOf(FAILURES.canvasNoteChanged, { path: pathInVault(path) });
}

/** Throws once when an agent would replace what a person has written into the note of its canvas. */
async function requireSeenNote(note: string): Promise<void> {
  if (await hasSeen(note)) return;
  await rememberRead(note);
  throw errorOf(FAILURES.canvasNoteChanged, { path: pathInVault(note) });
}

/** The text of the note with that of the canvas. Its other properties stay, such as the tags with which it was filed. */
function withText(before: string | undefined, { meta, content }: CanvasRecord, now: string): string {
  const { title, createdAt } = meta;
  const hasProperties = before && readBody(before) !== before;
  return hasProperties
    ? editProperties(replaceBody(before, content), { title, modified: now })
    : newNote({ title, created: createdAt, modified: now, tags: ['ai-output'] }, content);
}

/** The newest canvas last. */
export async function listCanvases(conversationId: string): Promise<CanvasRecord[]> {
  const folder = await getCanvasDir();
  const names = (await readdir(folder)).filter((name) => name.endsWith('.md'));
  const canvases = await Promise.all(names.map((name) => readCanvasFile(folder, basename(name, '.md'))));
  return canvases
    .filter((canvas) => canvas !== null)
    .filter(({ meta }) => meta.conversationId === conversationId)
    .toSorted((a, b) => a.meta.createdAt.localeCompare(b.meta.createdAt));
}

async function store(
  folder: string,
  canvas: CanvasRecord,
  source: CanvasVersionEntry['source'],
  noteText?: string,
): Promise<void> {
  await keepOutsideChanges(folder, canvas.id);
  if (noteText !== undefined) await saveVersionSnapshot(canvas.id, noteText, 'user');
  await writeCanvasFile(folder, canvas);
  await saveVersionSnapshot(canvas.id, canvas.content, source);
  sendToMainWindow(CANVAS_CHANGED, canvas.id);
}

/** Backs up a canvas file that was edited in another program, because no saved version holds that text. */
async function keepOutsideChanges(folder: string, id: string): Promise<void> {
  const path = canvasPath(folder, id);
  if (!existsSync(path)) return;
  const versions = await getCanvasVersions(id);
  const newest = await getVersionContent(id, versions.length - 1);
  const canvas = await readCanvasFile(folder, id);
  if (!canvas || canvas.content !== newest?.trim()) await backUp(path, getVaultPath());
}

function freeIdentifier(folder: string): string {
  let time = Date.now();
  while (existsSync(join(folder, `canvas-${time}.md`))) time++;
  return `canvas-${time}`;
}

/** The own canvas that has the identifier, or else the first free identifier of "plan", "plan-2" and so on. */
async function placeFor(folder: string, identifier: string, isOwn: IsOwn) {
  for (let number = 1; ; number++) {
    const id = number === 1 ? identifier : `${identifier}-${number}`;
    const replaced = await readCanvasFile(folder, id);
    const isFree = !existsSync(canvasPath(folder, id));
    if (isFree || (replaced && isOwn(replaced))) return { id, replaced };
  }
}

/** The target folder may be relative to the vault, with or without a leading slash, or absolute. */
export function notePathFor(title: string, vault: string, targetFolder: string): string {
  const folder = safeJoinVault(vault, targetFolder) ?? join(vault, targetFolder);
  resolveVaultPath(vault, join(folder, `${title}.md`)); // path traversal in a title is refused, not sanitized
  return resolveVaultPath(vault, join(folder, `${noteStemFor(title)}.md`));
}
