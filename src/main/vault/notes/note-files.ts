import { lstatSync, renameSync, rmdirSync } from 'node:fs';
import { type FileHandle, readdir, rm, stat, utimes } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';

import {
  fileState,
  readPlainFile,
  readPlainFileSync,
  rememberOwnChange,
  withPlainFile,
  writeFileAtomic,
} from '../../../platform/files';
import { FAILURES, errorOf, textOf } from '../../../shared/failures';
import type { FileContent, InboxFile } from '../../../shared/types/notes';
import { codeOf, messageOf, tryTo } from '../../../shared/values';
import { getVaultPath, resolve } from '../current-vault';
import { asOnDisk } from '../files/as-on-disk';
import { changeFile } from '../files/change-file';
import { truePath } from '../files/true-path';
import { makeFolder, requireVaultFolder } from '../files/vault-folder';
import { withSlashes } from '../files/vault-path';
import { readEach } from '../files/vault-walk';
import { getIndexer } from '../open-index';
import { readNoteText } from './note-text';

/** The notes directly in the inbox, without those that cannot be read or have just been moved away. */
export async function loadInboxFiles(inboxPath: string): Promise<InboxFile[]> {
  const folder = resolve(inboxPath);
  requireVaultFolder(getVaultPath()); // an empty list would drop what was proposed for the notes
  const entries = await readdir(folder, { withFileTypes: true }).catch((error) => {
    if (codeOf(error) === 'ENOENT') return []; // the first note creates the folder
    throw error;
  });
  const notes = entries.filter((entry) => entry.isFile() && entry.name.endsWith('.md'));
  const files = await readEach(notes, async ({ name }) => ({
    path: withSlashes(join(inboxPath, name)),
    name,
    content: await readNoteText(join(folder, name)),
  }));
  return files.filter((file) => file !== undefined);
}

/** Folders that were made for a moved note, by its new place. */
const madeFolders = new Map<string, { from: string; topmost: string }>();

/** "Undo" of a move: an empty folder that stayed would count as a project. */
function removeMadeFolders(leftPlace: string, place: string): void {
  const made = madeFolders.get(leftPlace);
  madeFolders.delete(leftPlace);
  if (made?.from !== place) return;
  let folder = dirname(leftPlace);
  while (folder.startsWith(made.topmost) && tryTo(() => [rmdirSync(folder)])) folder = dirname(folder);
}

/**
 * Never overwrites an existing file: throws an error that begins with "DUPLICATE_FILE:", which the window looks for.
 */
export async function moveFile(sourcePath: string, targetPath: string): Promise<void> {
  const source = resolve(sourcePath);
  const wanted = resolve(targetPath);
  await changeFile([source, wanted], async () => {
    const target = await asOnDisk(wanted);
    await indexNow(source);
    const topmost = makeFolder(dirname(target));
    // Synchronous, to keep the race condition with other programs between the check and the rename as short as
    // possible.
    if (lstatSync(target, { throwIfNoEntry: false }))
      throw errorOf(FAILURES.duplicateFile, { path: targetPath });
    const before = fileState(source);
    // A command may delete the new folder in the same moment.
    const text = target.endsWith('.md') ? tryTo(() => readPlainFileSync(source)) : undefined;
    try {
      renameSync(source, target);
    } catch (error) {
      if (codeOf(error) !== 'EXDEV') throw error;
      await moveToOtherDisk(source, target);
    }
    rememberOwnChange(target, { text });
    rememberOwnChange(source, { before });
    removeMadeFolders(source, target);
    if (topmost !== undefined) madeFolders.set(target, { from: source, topmost });
  });
}

/**
 * Updates a note in the index without waiting for the file watcher. Call this before a note is moved or replaced by a changed
 * file: the index then keeps its creation date, and recognises it under its new path.
 */
export async function indexNow(file: string): Promise<void> {
  const indexer = getIndexer();
  if (!indexer || !file.endsWith('.md')) return;
  const path = relative(indexer.vaultPath, file);
  const [vault, target] = await Promise.all([truePath(indexer.vaultPath), truePath(file)]);
  const isIndexed = !/(?:^|[\\/])\./.test(path) && relative(vault, target) === path; // not hidden, nor behind a link
  if (isIndexed) await indexer.upsertNote(path).catch(() => {});
}

/** A folder of the vault may be another disk, which a rename cannot reach. */
async function moveToOtherDisk(source: string, target: string): Promise<void> {
  const copied = fileState(source);
  const { atime, mtime } = await stat(source);
  await writeFileAtomic(target, await readPlainFile(source));
  await utimes(target, atime, mtime);
  if (fileState(source) === copied) return rm(source);
  await rm(target);
  throw errorOf(FAILURES.isChanging);
}

export async function writeVaultFile(path: string, content: string): Promise<void> {
  const file = resolve(path);
  await changeFile(file, async () => {
    const target = await asOnDisk(file);
    makeFolder(dirname(target));
    await writeFileAtomic(target, content);
  });
}

/** What the agent has written since the program started, also outside the vault: the window shows a preview of it. */
const writtenByAgent = new Set<string>();
export const allowPreview = (path: string): void => void writtenByAgent.add(withSlashes(path));

/** A larger text would hold up the window for many seconds. */
const MAX_SHOWN_SIZE = 50_000_000;

/** Returns an error instead of throwing it, so that a preview can show it. */
export async function readFileContent(path: string): Promise<FileContent> {
  const file = await asOnDisk(writtenByAgent.has(path) ? path : resolve(path));
  try {
    return { content: await withPlainFile(file, readShownText) };
  } catch (error) {
    const code = codeOf(error);
    const mayNot = code === 'EACCES' || code === 'EPERM';
    return { content: '', error: mayNot ? textOf(FAILURES.mayNotRead, { code }) : messageOf(error) };
  }
}

async function readShownText(file: FileHandle): Promise<string> {
  if ((await file.stat()).size > MAX_SHOWN_SIZE) throw errorOf(FAILURES.fileTooLarge);
  return file.readFile('utf8');
}
