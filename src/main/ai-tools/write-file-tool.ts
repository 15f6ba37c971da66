import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';

import { Type } from 'typebox';

import { FileChangedError, fileState, writeFileAtomic } from '../../platform/files';
import { FAILURES } from '../../shared/failures';
import { getVaultPath } from '../vault/current-vault';
import { backUp } from '../vault/files/back-up';
import { changeFile } from '../vault/files/change-file';
import { resolveToolPath } from '../vault/files/path-validator';
import { makeFolderAnywhere } from '../vault/files/vault-folder';
import { expandHome } from '../vault/files/vault-path';
import { allowPreview, keepCreationDate } from '../vault/notes/note-files';
import { defineTool } from './define-tool';

const ABSOLUTE_EXAMPLE =
  process.platform === 'win32' ? 'C:/Users/me/Desktop/report.md' : '~/Desktop/report.md';

const DESCRIPTION = `Create or overwrite a file in the vault (relative path) or anywhere on disk (absolute path).
Relative paths resolve against the vault root (e.g. folder/note.md).
Absolute paths (e.g. ${ABSOLUTE_EXAMPLE}) write outside the vault; use this to export deliverables to a user-chosen location.
If the file already exists, it will be backed up to .marigrove/backups/ before overwriting.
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
  failure: FAILURES.writeFailed,
  async run({ path, content }, signal) {
    const { fullPath, error } = await resolveToolPath(path);
    if (error) return { error };
    const write = async () => {
      const backedUp = await backUpAndWrite(fullPath, content, signal);
      allowPreview(fullPath);
      return { path: expandHome(path.trim()), bytesWritten: Buffer.byteLength(content), backedUp };
    };
    return changeFile(fullPath, write, signal);
  },
});

/** Begins again when another program has saved the file since its backup: that text would be in neither of the two. */
async function backUpAndWrite(path: string, content: string, signal: AbortSignal): Promise<boolean> {
  const ifStill = fileState(path);
  const backedUp = await backUpReplaced(path);
  if (backedUp) await keepCreationDate(path);
  signal.throwIfAborted();
  await makeFolderAnywhere(dirname(path));
  signal.throwIfAborted();
  try {
    await writeFileAtomic(path, content, { ifStill });
    return backedUp;
  } catch (error) {
    if (!(error instanceof FileChangedError)) throw error;
    return backUpAndWrite(path, content, signal);
  }
}

/** Returns false when there is nothing to keep, or no vault that could keep it. Throws when the backup fails. */
async function backUpReplaced(path: string): Promise<boolean> {
  const isFile = (await stat(path).catch(() => undefined))?.isFile() ?? false;
  if (!isFile || !getVaultPath()) return false;
  await backUp(path);
  return true;
}
