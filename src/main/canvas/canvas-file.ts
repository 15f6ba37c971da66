/*
 * Stores each canvas as a Markdown file, with its metadata as frontmatter and its content as the
 * body. The id is the file name without ".md" and is not repeated inside. Callers pass the folder
 * to the functions that read and write, and `getCanvasDir` gives the configured one. Reading one
 * file and reading a whole folder both end in `parseCanvasFile`, which decides what counts as a
 * canvas.
 */
import { readdir } from 'node:fs/promises';
import { basename, isAbsolute, join } from 'node:path';

import { isFileStem, readPlainText, writeFileAtomic } from '../../platform/files';
import { shareRuns } from '../../shared/task-queue';
import type { CanvasMeta, CanvasRecord } from '../../shared/types/canvas';
import { textOr } from '../../shared/values';
import { getConfig } from '../settings/config-store';
import { requireVaultPath } from '../vault/current-vault';
import { makeFolder } from '../vault/files/vault-folder';
import { findProperty, readBody, serializeFrontmatter } from '../vault/notes/frontmatter';

/** The folder of all canvases, created on first use. */
export async function getCanvasDir(): Promise<string> {
  const vault = requireVaultPath();
  // An empty setting falls back to the folder in `.marigrove`. A relative one such as "Boards"
  // lies in the vault, an absolute one is taken as it is.
  const chosen = textOr(getConfig('canvasDir'), '') || join('.marigrove', 'canvas');
  const folder = isAbsolute(chosen) ? chosen : join(vault, chosen);
  makeFolder(folder, vault);
  return folder;
}

export const canvasPath = (folder: string, id: string): string => join(folder, `${id}.md`);

export async function writeCanvasFile(folder: string, { id, meta, content }: CanvasRecord): Promise<void> {
  const { title, status, conversationId, identifier, createdAt, updatedAt } = meta;
  // Names the fields one by one, so a new one in `CanvasMeta` reaches the file only when it is
  // added here and in `parseCanvasFile`.
  const values = { title, status, conversationId, identifier, createdAt, updatedAt };
  await writeFileAtomic(canvasPath(folder, id), serializeFrontmatter(values, content));
}

/** Returns null when the file is missing or is not a canvas. */
export async function readCanvasFile(folder: string, id: string): Promise<CanvasRecord | null> {
  // The id becomes part of a path, so it is checked before anything is read.
  if (!isFileStem(id)) return null;
  // A failed read counts as a missing file, so that it cannot make `readCanvasFiles` fail for all
  // the others.
  const raw = await readPlainText(canvasPath(folder, id)).catch(() => null);
  return raw === null ? null : parseCanvasFile(`${id}.md`, raw);
}

/** All canvases of a folder. */
export const readCanvasFiles = shareRuns(async (folder): Promise<CanvasRecord[]> => {
  const names = (await readdir(folder)).filter((name) => name.endsWith('.md'));
  const canvases = await Promise.all(names.map((name) => readCanvasFile(folder, basename(name, '.md'))));
  return canvases.filter((canvas) => canvas !== null);
});

export function parseCanvasFile(fileName: string, raw: string): CanvasRecord | null {
  // As they are written: a title such as "[Q3]" or "C # 1" has no quotes here, and would be read as something else.
  const text = (key: string) => (findProperty(raw, key)?.text ?? '').slice(key.length + 1).trim();
  // The title is what marks a canvas: other Markdown files in the folder may have none, and are
  // skipped.
  if (!text('title')) return null;
  const meta: CanvasMeta = {
    title: text('title'),
    status: text('status') === 'published' ? 'published' : 'draft',
    conversationId: text('conversationId'),
    identifier: text('identifier'),
    createdAt: text('createdAt'),
    updatedAt: text('updatedAt'),
  };
  return { id: basename(fileName, '.md'), meta, content: readBody(raw).trim(), relativePath: fileName };
}
