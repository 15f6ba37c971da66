/*
 * Writes a whole file for the model, in the vault or elsewhere on disk, and keeps a copy of what
 * it replaces where there is a vault to hold it. A call resolves the path and hands replaceFile to
 * changeFile; replaceFile checks, backs up and writes, and the path of the backup travels back
 * into the answer. The state of the file, taken before the checks, guards the write: if it no
 * longer holds, the whole sequence starts over.
 */
import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { Type } from 'typebox';

import { FileChangedError, fileState, writeFileAtomic } from '../../platform/files';
import { FAILURES } from '../../shared/failures';
import { takeInWritten } from '../memory/memories';
import { getVaultPath, pathInVault } from '../vault/current-vault';
import { backUp } from '../vault/files/back-up';
import { changeFile } from '../vault/files/change-file';
import { resolveToolPath } from '../vault/files/path-validator';
import { rememberWritten } from '../vault/files/seen-files';
import { makeFolderAnywhere } from '../vault/files/vault-folder';
import { expandHome } from '../vault/files/vault-path';
import { allowPreview, indexNow } from '../vault/notes/note-files';
import { defineTool } from './define-tool';
import { requireThere } from './missing-note';
import { requireSeen } from './require-seen';
import { steersNothing } from './steers-nothing';

const ABSOLUTE_EXAMPLE =
  process.platform === 'win32' ? 'C:/Users/me/Desktop/report.md' : '~/Desktop/report.md';

const DESCRIPTION = `Create or overwrite a file in the vault (relative path) or anywhere on disk (absolute path).
Relative paths resolve against the vault root (e.g. folder/note.md).
Absolute paths (e.g. ${ABSOLUTE_EXAMPLE}) write outside the vault; use this to export deliverables to a user-chosen location.
If the file already exists, it will be backed up to .marigrove/backups/ before overwriting, under a name that begins with the time in UTC.
Read an existing file first: what you have not seen is not replaced.
Automatically creates intermediate directories.
On success the file is automatically shown as a deliverable and opened in the preview panel.
Use this for creating new notes, scripts, config files, or exporting to the desktop.`;

export const writeFileTool = defineTool({
  name: 'write_file',
  label: 'Write File',
  description: DESCRIPTION,
  parameters: Type.Object({
    path: Type.String({
      description: `Vault-relative path (e.g. folder/note.md) or absolute path (e.g. ${ABSOLUTE_EXAMPLE})`,
    }),
    content: Type.String({ description: 'Full file content to write' }),
  }),
  // Decided from the path alone; the content plays no part.
  isHarmless: ({ path }) => steersNothing(path),
  failure: FAILURES.writeFailed,
  async run({ path, content }, signal) {
    const { fullPath, error } = await resolveToolPath(path);
    // A path that cannot be resolved ends the call before changeFile, as a result that the model
    // can read.
    if (error) return { error };
    const backup = await changeFile(fullPath, () => replaceFile(fullPath, content, signal), signal);
    await takeInWritten(fullPath);
    allowPreview(fullPath);
    // Counts UTF-8 bytes and not characters ("é" is two), the unit of the size that
    // warningAfterLoss compares it with.
    const bytesWritten = Buffer.byteLength(content);
    return {
      path: expandHome(path.trim()),
      bytesWritten,
      backedUp: backup !== undefined,
      backup,
      warning: backup && (await warningAfterLoss(backup, bytesWritten)),
    };
  },
});

/** A model may write back only the part that it was shown, or "… (the rest stays)". */
async function warningAfterLoss(backup: string, bytesWritten: number): Promise<string | undefined> {
  const { size } = await stat(join(getVaultPath(), backup)); // a byte copy of the former file
  // Exactly half is still quiet: after a file of 1000 bytes, 500 give no warning and 499 do. A
  // former file of 0 bytes never leads to one.
  if (bytesWritten >= size / 2) return undefined;
  return `The file had ${size} bytes before. If this was not asked for, what is missing is in ${backup}`;
}

/**
 * Begins again when another program has saved the file meanwhile: that text would be neither seen nor in the backup. Returns the
 * path of the backup, if there was something to keep.
 */
async function replaceFile(path: string, content: string, signal: AbortSignal): Promise<string | undefined> {
  // Must come before the checks and the backup. Taken later, it would already include a save made
  // during them, and the write would replace text that nobody has looked at.
  const ifStill = fileState(path) ?? '';
  await requireSeen(path);
  await requireThere(path);
  const backup = await backUpReplaced(path);
  if (backup) await indexNow(path);
  // The steps before may have taken a while, so the signal is asked again before the folder is
  // made and before the write. Stopping here leaves the file as it was.
  signal.throwIfAborted();
  await makeFolderAnywhere(dirname(path));
  signal.throwIfAborted();
  try {
    await writeFileAtomic(path, content, { ifStill });
  } catch (error) {
    // Other errors go to the caller. A changed file gets a whole new round, with a new state, new
    // checks and a new backup, because those of this round belong to the former text.
    if (!(error instanceof FileChangedError)) throw error;
    return replaceFile(path, content, signal);
  }
  // Reached only after a successful write, so a failed one is not remembered as written.
  await rememberWritten(path, content);
  return backup;
}

/** Returns undefined when there is nothing to keep, or no vault that could keep it. Throws when the backup fails. */
async function backUpReplaced(path: string): Promise<string | undefined> {
  // A failing stat, as for a new path, counts as no file, and so does a folder: both go on without
  // a backup.
  const isFile = (await stat(path).catch(() => undefined))?.isFile() ?? false;
  return isFile && getVaultPath() ? pathInVault(await backUp(path)) : undefined;
}
