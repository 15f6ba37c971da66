import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { readPlainText, writeFileAtomic } from '../../platform/files';
import { noteStemFor } from '../../shared/note-name';
import type { CanvasMeta, CanvasRecord } from '../../shared/types/canvas';
import { parseRecord, textOr } from '../../shared/values';
import { getVaultPath, pathInVault } from '../vault/current-vault';
import { resolveVaultPath, safeJoinVault } from '../vault/files/vault-path';
import { findMovedNote } from '../vault/notes/find-moved-note';
import { parseFrontmatter } from '../vault/notes/frontmatter';
import { catchUpWithChanges } from '../vault/open-index';
import { getCanvasDir, readCanvasFiles } from './canvas-file';
import { getVersionsDir } from './canvas-versions';

/** The note that a canvas is saved as: from then on the text of the canvas is what stands there. */
export interface CanvasNote {
  /** Its absolute path. */
  path: string;
  /** The folder that was asked for last; a person may have filed the note elsewhere since. */
  folder: string;
}

const recordOf = async (id: string) => join(await getVersionsDir(id), 'note.json');

/** To be called before the canvas itself is stored as changed at this time: an older record does not count. */
export async function rememberNote(id: string, { path, folder }: CanvasNote, savedAt: string): Promise<void> {
  const record = { path: pathInVault(path), folder, savedAt };
  await writeFileAtomic(await recordOf(id), JSON.stringify(record, null, 2));
}

/**
 * Undefined for a draft. A canvas whose note was deleted is one again, and once the agent has changed it after that, it stays one:
 * the note may come back.
 *
 * A note at the old path that has the creation time of the canvas is its note, even as another file: who makes a copy may move the
 * first one aside, as a sync service does with a conflict. A note with the creation time of another canvas is never its note.
 */
export async function findNote({ id, meta }: CanvasRecord): Promise<CanvasNote | undefined> {
  const record = parseRecord(await readPlainText(await recordOf(id)).catch(() => ''));
  const [place, folder, savedAt] = [record?.path, record?.folder, record?.savedAt].map((text) =>
    textOr(text, ''),
  );
  const before = place && safeJoinVault(getVaultPath(), place);
  if (!before || !savedAt || savedAt < meta.updatedAt) return undefined;
  const isThere = existsSync(before);
  if (isThere && (await createdIn(before)) === meta.createdAt) return { path: before, folder: folder ?? '' };
  if (!isThere) await catchUpWithChanges(); // right after a start the index cannot tell yet where it is now
  const path = (await findMovedNote(before, Date.parse(savedAt))) ?? before; // another note may have its name by now
  return existsSync(path) && !(await isOfOther(path, meta)) ? { path, folder: folder ?? '' } : undefined;
}

/** By its creation time. One that no canvas has may come from a program that has written the properties anew. */
async function isOfOther(note: string, { createdAt }: CanvasMeta): Promise<boolean> {
  const created = await createdIn(note);
  if (!created || created === createdAt) return false;
  const canvases = await readCanvasFiles(await getCanvasDir());
  return canvases.some(({ meta }) => meta.createdAt === created);
}

const createdIn = async (note: string): Promise<string> =>
  textOr(parseFrontmatter(await readPlainText(note).catch(() => '')).frontmatter.created, '');

/** The target folder may be relative to the vault, with or without a leading slash, or absolute. */
export function notePathFor(title: string, targetFolder = ''): string {
  const vault = getVaultPath();
  const folder = safeJoinVault(vault, targetFolder) ?? join(vault, targetFolder);
  resolveVaultPath(vault, join(folder, `${title}.md`)); // path traversal in a title is refused, not sanitized
  return resolveVaultPath(vault, join(folder, `${noteStemFor(title)}.md`));
}
