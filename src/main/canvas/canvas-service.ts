import { existsSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

import { isFileStem, numberedPath, readPlainText } from '../../platform/files';
import { errorOf, FAILURES } from '../../shared/failures';
import { createTaskQueue } from '../../shared/task-queue';
import type { CanvasCreateParams, CanvasRecord, CanvasVersionEntry } from '../../shared/types/canvas';
import { bringBack } from '../guard/guard';
import { getVaultPath, pathInVault } from '../vault/current-vault';
import { backUp } from '../vault/files/back-up';
import { changeText } from '../vault/files/change-text';
import { digestOf, forgetSeen, hasSeen, rememberRead, rememberWritten } from '../vault/files/seen-files';
import { makeFolder } from '../vault/files/vault-folder';
import { addEntries, findProperty, readBody, replaceBody, splitNewText } from '../vault/notes/frontmatter';
import { indexNow, moveFile } from '../vault/notes/note-files';
import { editProperties, newNote } from '../vault/notes/note-properties';
import { readTags } from '../vault/notes/note-tags';
import { writeNewNote } from '../vault/notes/write-new-note';
import { catchUpWithChanges } from '../vault/open-index';
import { canvasPath, getCanvasDir, readCanvasFile, readCanvasFiles, writeCanvasFile } from './canvas-file';
import { type CanvasNote, findNote, notePathFor, rememberNote } from './canvas-note';
import { getCanvasVersions, getVersionContent, saveVersionSnapshot } from './canvas-versions';

const enqueue = createTaskQueue();
/** Changes one canvas at a time, in the folder of all canvases. */
const change = <Result>(run: (folder: string) => Promise<Result>): Promise<Result> =>
  enqueue(async () => run(await getCanvasDir()));

/** Tells the canvases of one agent from those of others. */
type IsOwn = (canvas: CanvasRecord) => boolean;
const isOf =
  (conversationId: string): IsOwn =>
  ({ meta }) =>
    meta.conversationId === conversationId;

/**
 * Replaces nothing. Where the same conversation has a canvas with this identifier and this title, this is refused: that may be meant,
 * or another text. Beside any other canvas the new one becomes "plan-2".
 */
export const createCanvas = (params: Partial<CanvasCreateParams>, isOwn?: IsOwn): Promise<CanvasRecord> =>
  change(async (folder) => {
    const { content = '', conversationId } = params;
    const title = (params.title ?? '').replace(/[\r\n]+/g, ' ').trim();
    const wanted = params.identifier || freeIdentifier(folder);
    if (!title) throw new Error('A canvas needs a title');
    if (!isFileStem(wanted)) throw new Error(`"${wanted}" cannot be the identifier of a canvas`);
    const owner = conversationId || 'unknown';
    const isSame: IsOwn = (canvas) => canvas.meta.title === title && (isOwn ?? isOf(owner))(canvas);
    const { id, isThere } = await placeFor(folder, wanted, isSame);
    if (isThere) throw errorOf(FAILURES.canvasIsThere, { id });
    const now = new Date().toISOString();
    const canvas: CanvasRecord = {
      id,
      meta: { title, status: 'draft', conversationId: owner, identifier: id, createdAt: now, updatedAt: now },
      content,
      relativePath: `${id}.md`,
    };
    await store(folder, canvas, 'ai');
    // The agent may go on calling the new one by the identifier that it has asked for.
    if (id !== wanted) forgetSeen(canvasPath(folder, wanted));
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
    const { id, isThere } = mayBe ? await placeFor(folder, identifier, mayBe) : {};
    if (id !== undefined && isThere) return id;
  }
  return identifier;
}

interface OpenCanvas {
  canvas: CanvasRecord;
  note?: CanvasNote;
}

/** Also one that a running command has taken. */
async function openCanvas(folder: string, identifier: string): Promise<OpenCanvas | undefined> {
  const canvas =
    (await readCanvasFile(folder, identifier)) ??
    ((await bringBack()) ? await readCanvasFile(folder, identifier) : null);
  return canvas ? withPresentText(canvas) : undefined;
}

/** The text of a saved canvas is that of its note. */
async function withPresentText(canvas: CanvasRecord): Promise<OpenCanvas> {
  const note = await findNote(canvas);
  const content = note ? readBody(await readPlainText(note.path)).trim() : canvas.content;
  const status = note ? 'published' : 'draft';
  return { canvas: { ...canvas, meta: { ...canvas.meta, status }, content }, note };
}

export async function readCanvas(identifier: string, conversationId?: string): Promise<CanvasRecord | null> {
  const { canvas } = (await openCanvas(await getCanvasDir(), identifier)) ?? {};
  const isOfOther = conversationId && canvas?.meta.conversationId !== conversationId;
  return !canvas || isOfOther ? null : canvas;
}

/** What counts as seen: properties at the beginning of a canvas become those of its note. */
const withoutProperties = (content: string): string => splitNewText(content.trim()).body.trim();

/** To be called once an agent has got the text of a canvas to read. */
export const rememberCanvasRead = async ({ id, content }: CanvasRecord): Promise<void> =>
  rememberRead(canvasPath(await getCanvasDir(), id), digestOf(withoutProperties(content)));

/**
 * Throws before an agent replaces a text that its canvas tools have neither written nor read last. The digest is that of the text,
 * not of a file: a click on the card writes it into a note without the agent.
 */
async function requireSeen(folder: string, id: string, text: string): Promise<void> {
  if (await hasSeen(canvasPath(folder, id), digestOf(withoutProperties(text)))) return;
  throw errorOf(FAILURES.notSeen, { how: ` with read_canvas: ${id}` });
}

/** The new text goes into the note of a saved canvas. The hint is for the agent that has written it. */
export const updateCanvas = (
  identifier: string,
  content: string,
  source: CanvasVersionEntry['source'] = 'ai',
): Promise<(CanvasRecord & { hint?: string }) | null> =>
  change(async (folder) => {
    const { canvas, note } = (await openCanvas(folder, identifier)) ?? {};
    if (!canvas) return null;
    const now = new Date().toISOString();
    const mayReplace = (text: string) => requireSeen(folder, canvas.id, text);
    let hint: string | undefined;
    if (note) {
      hint = await changeNote(note.path, { content: content.trimStart(), now, mayReplace });
      await rememberNote(canvas.id, note, now);
    } else await mayReplace(canvas.content);
    const changed = { ...canvas, meta: { ...canvas.meta, updatedAt: now }, content };
    await store(folder, changed, source);
    return { ...changed, hint };
  });

interface NewText {
  content: string;
  now: string;
  mayReplace: (text: string) => Promise<void>;
}

/** The properties belong to the note and stay. Answers a hint when the new text begins with one that does not stand there just so. */
async function changeNote(path: string, { content, now, mayReplace }: NewText): Promise<string | undefined> {
  let isOther = false;
  let known: string | undefined;
  await changeText(path, async (text) => {
    await mayReplace(readBody(text));
    await backUp(path);
    await indexNow(path);
    // Notes of an earlier version have the properties of their canvas in the text, where they stay.
    const isInText = splitNewText(readBody(text).trim()).entries.length > 0;
    const { entries, body } = isInText ? { entries: [], body: content } : splitNewText(content);
    isOther = entries.some(({ key, text: lines }) => key && findProperty(text, key)?.text !== lines);
    const replaced = replaceBody(text, body);
    const changed = findProperty(text, 'modified') ? editProperties(replaced, { modified: now }) : replaced;
    known = (await hasSeen(path)) ? changed : undefined;
    return changed;
  });
  await rememberWritten(path, known);
  const hint = `The properties of its note stay. Change them there with edit_file: ${pathInVault(path)}`;
  return isOther ? hint : undefined;
}

/**
 * Saves a draft as a new note, for the agent and for a click on its card. One that is saved stays the note that it is, and only goes
 * to another folder when the agent asks for that.
 */
export const publishCanvas = (
  identifier: string,
  targetFolder = '',
): Promise<{ publishedPath: string } | null> =>
  change(async (folder) => {
    const { canvas, note } = (await openCanvas(folder, identifier)) ?? {};
    if (!canvas) return null;
    await requireSeen(folder, canvas.id, canvas.content); // the agent may mean another one
    const wanted = notePathFor(canvas.meta.title, targetFolder);
    const asked = pathInVault(dirname(wanted));
    if (!note) await catchUpWithChanges(); // or the move of a note that has just left this path would count as its own
    const now = new Date().toISOString();
    if (!note) {
      const path = await saveAsNote(wanted, canvas, now);
      await rememberNote(canvas.id, { path, folder: asked }, now);
      const meta = { ...canvas.meta, status: 'published' as const, updatedAt: now };
      await writeCanvasFile(folder, { ...canvas, meta });
      return { publishedPath: pathInVault(path) };
    }
    const isThere = !targetFolder || asked === note.folder || dirname(wanted) === dirname(note.path);
    if (isThere) return { publishedPath: pathInVault(note.path) };
    const path = await moveTo(dirname(wanted), note.path);
    await rememberNote(canvas.id, { path, folder: asked }, now);
    return { publishedPath: pathInVault(path) };
  });

async function saveAsNote(wanted: string, { meta, content }: CanvasRecord, now: string): Promise<string> {
  const { title, createdAt } = meta;
  const { entries, body } = splitNewText(content);
  const tags = [...new Set(['ai-output', ...(entries.length > 0 ? readTags(content) : [])])];
  const own = { title, created: createdAt, modified: now, tags };
  const text = addEntries(newNote(own, body), entries);
  makeFolder(dirname(wanted));
  const path = await writeNewNote(wanted, text);
  await rememberWritten(path, text);
  return path;
}

/** Keeps the name that the note has by now, if it is free there. */
async function moveTo(folder: string, note: string): Promise<string> {
  let path = join(folder, basename(note));
  for (let number = 2; existsSync(path); number++)
    path = numberedPath(join(folder, basename(note)), number, ' ');
  await moveFile(pathInVault(note), pathInVault(path));
  return path;
}

/** The newest canvas last. */
export async function listCanvases(conversationId: string): Promise<CanvasRecord[]> {
  const own = (await readCanvasFiles(await getCanvasDir())).filter(isOf(conversationId));
  const opened = await Promise.all(own.map(withPresentText));
  return opened
    .map(({ canvas }) => canvas)
    .toSorted((a, b) => a.meta.createdAt.localeCompare(b.meta.createdAt));
}

async function store(
  folder: string,
  canvas: CanvasRecord,
  source: CanvasVersionEntry['source'],
): Promise<void> {
  await keepOutsideChanges(folder, canvas.id);
  await writeCanvasFile(folder, canvas);
  await saveVersionSnapshot(canvas.id, canvas.content, source);
  await rememberWritten(canvasPath(folder, canvas.id), withoutProperties(canvas.content));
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
    const canvas = await readCanvasFile(folder, id);
    if (canvas && isOwn(canvas)) return { id, isThere: true };
    if (!existsSync(canvasPath(folder, id))) return { id, isThere: false };
  }
}
