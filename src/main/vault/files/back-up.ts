import { constants } from 'node:fs';
import { copyFile, cp, mkdir, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

import { createNumbered, flushFile, flushFolder, flushTree } from '../../../platform/files';
import { endOf } from '../../../shared/cut-text';
import { FAILURES, errorOf } from '../../../shared/failures';
import { fileTimeToSecond } from '../../../shared/file-time';
import { messageOf } from '../../../shared/values';
import { getVaultPath } from '../current-vault';
import { makeFolder } from './vault-folder';

/** Path for a backup of a file or folder. An earlier backup may already exist there. */
export function getBackupPath(originalPath: string, vault = getVaultPath()): string {
  if (!vault) throw errorOf(FAILURES.noVault);
  const name = endOf(basename(originalPath), 75); // or the name could exceed the limit of file names
  return join(vault, '.marigrove', 'backups', `${fileTimeToSecond()}_${name}`);
}

/**
 * Backs up a file before it is changed, or a folder before it is deleted. Never overwrites an earlier backup. Once this
 * has ended, the backup outlasts a power cut: it may soon be all that is left of the text. Returns its path.
 */
export async function backUp(path: string, vault = getVaultPath()): Promise<string> {
  const wanted = getBackupPath(path, vault);
  const stats = await stat(path);
  const isFolder = stats.isDirectory();
  if (!isFolder && !stats.isFile()) throw errorOf(FAILURES.notRegular, { path }); // copying a pipe may never end
  try {
    makeFolder(dirname(wanted), vault);
    const copy = await createNumbered(wanted, (free) =>
      isFolder ? mkdir(free) : copyFile(path, free, constants.COPYFILE_EXCL),
    );
    await (isFolder ? fillFolder(copy, path) : flushFile(copy));
    for (const folder of [dirname(copy), dirname(dirname(copy)), vault]) await flushFolder(folder);
    return copy;
  } catch (error) {
    throw errorOf(
      FAILURES.noBackup,
      { reason: messageOf(error) },
      {
        cause: error,
      },
    );
  }
}

async function fillFolder(copy: string, source: string): Promise<void> {
  try {
    await cp(source, copy, { recursive: true, verbatimSymlinks: true });
    await flushTree(copy);
  } catch (error) {
    await rm(copy, { recursive: true, force: true });
    throw error;
  }
}
