import { constants, existsSync, readdirSync } from 'node:fs';
import { copyFile, cp, link, mkdir, open, readdir, rm, stat } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';

import {
  createNumbered,
  flushFile,
  flushFolder,
  flushTree,
  numberedPath,
  readPlainFileSync,
  rememberOwnChange,
  writeFileAtomicSync,
} from '../../../platform/files';
import { endOf } from '../../../shared/cut-text';
import { FAILURES, errorOf } from '../../../shared/failures';
import { fileTimeToSecond } from '../../../shared/file-time';
import { createLimitedQueue } from '../../../shared/task-queue';
import { messageOf, tryTo } from '../../../shared/values';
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
    return await (isFolder
      ? makeBackup(wanted, vault, mkdir, (copy) => copyFolder(path, copy))
      : makeBackup(wanted, vault, (free) => copyFile(path, free, constants.COPYFILE_EXCL), flushFile));
  } catch (error) {
    throw errorOf(FAILURES.noBackup, { reason: messageOf(error) }, { cause: error });
  }
}

/**
 * Backs up the text of a file that is about to go, for callers that cannot wait. Once is enough: git may bring the file back
 * with each look at an older commit.
 */
export function backUpTextSync(path: string, text: string, vault: string): void {
  const folder = makeBackupFolder(vault);
  const wanted = getBackupPath(path, vault);
  const timeLength = fileTimeToSecond().length;
  const start = basename(wanted, extname(wanted)).slice(timeLength);
  const earlier = readdirSync(folder).filter((name) => name.startsWith(start, timeLength));
  if (earlier.some((name) => tryTo(() => readPlainFileSync(join(folder, name)).toString()) === text)) return;
  let number = 1;
  while (existsSync(numberedPath(wanted, number))) number++;
  writeFileAtomicSync(numberedPath(wanted, number), text);
}

async function copyFolder(source: string, copy: string): Promise<void> {
  await cp(source, copy, { recursive: true, verbatimSymlinks: true });
  await flushTree(copy);
  for (const name of await readdir(copy, { recursive: true })) rememberOwnChange(join(copy, name));
}

/** What a file held, and no file holds any more. */
export interface LostText {
  /** Of the file, relative to the vault. */
  path: string;
  /** The permissions that the file had. */
  mode: number;
  /** The content, or the path of a file that holds it. */
  read: () => Uint8Array | string;
}

const MAX_CONCURRENT_WRITES = 32;

/**
 * Backs up texts whose files are gone or changed already. One gets a file like any other backup; several get a folder in
 * which each lies where its file was, so that a single `cp -r` brings all of them back. Returns the path.
 */
export async function backUpTexts(lost: readonly LostText[], vault: string): Promise<string> {
  const [first, ...others] = lost;
  if (first && others.length === 0) {
    return makeBackup(getBackupPath(first.path, vault), vault, (free) => writeText(free, first));
  }
  return makeBackup(getBackupPath('notes', vault), vault, mkdir, (copy) => writeTexts(copy, lost));
}

async function writeTexts(copy: string, lost: readonly LostText[]): Promise<void> {
  const folders = new Set(lost.map(({ path }) => dirname(join(copy, path))));
  for (const folder of folders) await mkdir(folder, { recursive: true });
  const enqueue = createLimitedQueue(MAX_CONCURRENT_WRITES);
  const writing = lost.map((text) => enqueue(() => writeText(join(copy, text.path), text)));
  await Promise.allSettled(writing); // after a failure the folder is deleted, in which nothing may appear any more
  await Promise.all(writing);
  for (const folder of folders) await flushFolder(folder);
}

async function writeText(path: string, { mode, read }: LostText): Promise<void> {
  const content = read();
  if (typeof content === 'string') {
    const copy = () => copyFile(content, path, constants.COPYFILE_EXCL); // on another disk
    return link(content, path).catch(copy);
  }
  const file = await open(path, 'wx', mode);
  try {
    await file.writeFile(content);
    await file.sync();
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  } finally {
    await file.close();
  }
}

/** Git never takes backups: what a person keeps out of the commits would get there by them. */
export function makeBackupFolder(vault: string): string {
  const folder = join(vault, '.marigrove', 'backups');
  makeFolder(folder, vault);
  const ignoring = join(folder, '.gitignore');
  if (!existsSync(ignoring)) writeFileAtomicSync(ignoring, '*\n');
  return folder;
}

async function makeBackup(
  wanted: string,
  vault: string,
  create: (free: string) => Promise<void>,
  fill?: (copy: string) => Promise<void>,
): Promise<string> {
  makeBackupFolder(vault);
  const copy = await createNumbered(wanted, create);
  try {
    await fill?.(copy);
  } catch (error) {
    await rm(copy, { recursive: true, force: true });
    throw error;
  }
  for (const folder of [dirname(copy), dirname(dirname(copy)), vault]) await flushFolder(folder);
  rememberOwnChange(copy);
  return copy;
}
