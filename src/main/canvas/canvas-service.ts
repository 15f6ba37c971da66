import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join, parse, relative } from 'node:path';

import { isFileStem, numberedPath, readPlainText, writeFileAtomic } from '../../platform/files';
import { escapeForRegExp } from '../../shared/escape-for-reg-exp';
import { noteStemFor } from '../../shared/note-name';
import { createTaskQueue } from '../../shared/task-queue';
import type { CanvasCreateParams, CanvasRecord, CanvasVersionEntry } from '../../shared/types/canvas';
import { getVaultPath } from '../vault/current-vault';
import { backUp } from '../vault/files/back-up';
import { changeFile } from '../vault/files/change-file';
import { type Reader, requireSeen } from '../vault/files/require-seen';
import { makeFolder } from '../vault/files/vault-folder';
import { resolveVaultPath, safeJoinVault, withSlashes } from '../vault/files/vault-path';
import { findProperty } from '../vault/notes/frontmatter';
import { newNote } from '../vault/notes/note-properties';
import { canvasPath, getCanvasDir, readCanvasFile, writeCanvasFile } from './canvas-file';
import { getCanvasVersions, getVersionContent, saveVersionSnapshot } from './canvas-versions';

/** Queue: changes one canvas at a time. `changeFile` also locks the file, because other tools may edit it. */
const enqueue = createTaskQueue();

/** Tells the canvases of one agent from those that others have made for the same conversation. */
type IsOwn = (id: string) => boolean;
const isAnybodys: IsOwn = () => true;

/**
 * A canvas of the same conversation that has this identifier already is replaced; its versions stay. One of another
 * conversation or agent is left alone: the new one becomes "plan-2".
 */
export const createCanvas = (
  params: Partial<CanvasCreateParams>,
  isOwn: IsOwn = isAnybodys,
): Promise<CanvasRecord> =>
  enqueue(async () => {
    const folder = await getCanvasDir();
    const { content = '', conversationId } = params;
    const title = (params.title ?? '').replace(/[\r\n]+/g, ' ').trim();
    const wanted = params.identifier || freeIdentifier(folder);
    if (!title) throw new Error('A canvas needs a title');
    if (!isFileStem(wanted)) throw new Error(`"${wanted}" cannot be the identifier of a canvas`);
    const owner = conversationId || 'unknown';
    const { id, replaced } = await placeFor(folder, wanted, owner, isOwn);
    const now = new Date().toISOString();
    const times = { createdAt: replaced?.meta.createdAt || now, updatedAt: now };
    const canvas: CanvasRecord = {
      id,
      meta: { title, status: 'draft', conversationId: owner, identifier: id, ...times },
      content,
      relativePath: `${id}.md`,
    };
    await changeFile(canvasPath(folder, id), () => store(folder, canvas, 'ai'));
    return canvas;
  });

/** A model may still say "plan" when its canvas was called "plan-2", because somebody else has a "plan". */
export async function ownIdentifier(
  identifier: string,
  conversationId?: string,
  isOwn: IsOwn = isAnybodys,
): Promise<string> {
  if (!conversationId || !isFileStem(identifier)) return identifier;
  const folder = await getCanvasDir();
  for (const mayBe of [isOwn, isAnybodys]) {
    const { id, replaced } = await placeFor(folder, identifier, conversationId, mayBe);
    if (replaced) return id;
  }
  return identifier;
}

export async function readCanvas(identifier: string, conversationId?: string): Promise<CanvasRecord | null> {
  const canvas = await readCanvasFile(await getCanvasDir(), identifier);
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
    return changeFile(canvasPath(folder, identifier), async () => {
      const canvas = await readCanvasFile(folder, identifier);
      if (!canvas) return null;
      const changed = { ...canvas, meta: { ...canvas.meta, updatedAt: new Date().toISOString() }, content };
      await store(folder, changed, source);
      return changed;
    });
  });

/**
 * Saves the canvas as a note. The note that it was saved as before is backed up and replaced; any other note of that name
 * stays, and the next free name is taken.
 */
export const publishCanvas = (
  identifier: string,
  targetFolder = '',
  seen?: Reader,
): Promise<{ publishedPath: string } | null> =>
  enqueue(async () => {
    const folder = await getCanvasDir();
    const vault = getVaultPath();
    const published = await readCanvasFile(folder, identifier);
    if (!published) return null;
    const { title, createdAt } = published.meta;
    const note = await ownNotePath(notePathFor(title, vault, targetFolder), createdAt);
    return changeFile([canvasPath(folder, identifier), note], async () => {
      const canvas = await readCanvasFile(folder, identifier); // again: it may have been edited while this waited
      if (!canvas) return null;
      await requireSeen(note, seen);
      const now = new Date().toISOString();
      makeFolder(dirname(note), vault);
      if (existsSync(note)) await backUp(note, vault);
      const properties = { title, created: canvas.meta.createdAt, modified: now, tags: ['ai-output'] };
      const text = newNote(properties, canvas.content);
      await writeFileAtomic(note, text);
      await seen?.remember(note, text);

      const meta = { ...canvas.meta, status: 'published' as const, updatedAt: now };
      await writeCanvasFile(folder, { ...canvas, meta });
      return { publishedPath: withSlashes(relative(vault, note)) };
    });
  });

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
): Promise<void> {
  await keepOutsideChanges(folder, canvas.id);
  await writeCanvasFile(folder, canvas);
  await saveVersionSnapshot(canvas.id, canvas.content, source);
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

/** The canvas of this conversation that has the identifier, or else the first free identifier of "plan", "plan-2" and so on. */
async function placeFor(folder: string, identifier: string, conversationId: string, isOwn: IsOwn) {
  for (let number = 1; ; number++) {
    const id = number === 1 ? identifier : `${identifier}-${number}`;
    const replaced = await readCanvasFile(folder, id);
    const isFree = !existsSync(canvasPath(folder, id));
    if (isFree || (replaced?.meta.conversationId === conversationId && isOwn(id))) return { id, replaced };
  }
}

/** The note of this name that the canvas was saved as, known by the date on which the canvas was created; or a free name. */
async function ownNotePath(wanted: string, createdAt: string): Promise<string> {
  const { dir, name: stem } = parse(wanted);
  const ownNames = new RegExp(`^${escapeForRegExp(stem)}(?: \\d+)?\\.md$`);
  const names = await readdir(dir).catch(() => []);
  for (const name of [basename(wanted), ...names]) {
    if (!createdAt || !ownNames.test(name)) continue;
    const text = await readPlainText(join(dir, name)).catch(() => '');
    if (findProperty(text, 'created')?.text.includes(createdAt)) return join(dir, name);
  }
  for (let number = 1; ; number++) {
    const path = numberedPath(wanted, number, ' ');
    if (!existsSync(path)) return path;
  }
}

/** The target folder may be relative to the vault, with or without a leading slash, or absolute. */
function notePathFor(title: string, vault: string, targetFolder: string): string {
  const folder = safeJoinVault(vault, targetFolder) ?? join(vault, targetFolder);
  resolveVaultPath(vault, join(folder, `${title}.md`)); // path traversal in a title is refused, not sanitized
  return resolveVaultPath(vault, join(folder, `${noteStemFor(title)}.md`));
}
