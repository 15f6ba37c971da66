import { execFile } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { link, mkdir, mkdtemp, readdir, rename, rm } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { promisify } from 'node:util';

import { createNumbered, fileIdentity, listFolder } from '../../platform/files';
import { log } from '../logging/logger';
import { getVaultPath } from '../vault/current-vault';
import { withSlashes } from '../vault/files/vault-path';
import { holdsMore } from './take-in-copies';

const PREFIX = 'marigrove-kept-';
const BACKUPS = '.marigrove/backups';
const KEPT = [
  '.marigrove/sessions',
  '.marigrove/folders.json',
  '.marigrove/memories',
  '.marigrove/canvas',
  BACKUPS,
];
/** Takes tracked files only. `git stash pop` gives them back, but refuses when they have been changed meanwhile. */
const PLAIN_STASH = /\bstash\b(?!.*\s-(?:-include-untracked|-all|\w*[ua]))/s;

const logger = log.scope('keep-from-git');

const gitFolderOf = (vault: string): string => join(vault, '.git');

const keptFolders = (vault: string): string[] =>
  listFolder(gitFolderOf(vault)).flatMap(({ name }) =>
    name.startsWith(PREFIX) ? join(gitFolderOf(vault), name) : [],
  );

/**
 * Protects conversations and backups from a git command, which often means the notes alone: `git checkout .` takes tracked
 * conversations back to the last commit, and `git stash -u` and `git clean` delete the others. What is in no commit gets
 * hard links in `.git`, which need no room and where git deletes nothing. Returns how to bring back what is missing after
 * the command.
 */
export async function keepFromGit(command: string): Promise<() => Promise<void>> {
  const vault = getVaultPath();
  const isInGit = statSync(gitFolderOf(vault), { throwIfNoEntry: false })?.isDirectory();
  if (!vault || !isInGit || !/\bgit\b/.test(command)) return async () => {};
  try {
    const names = await filesInNoCommit(vault, PLAIN_STASH.test(command) ? ['-o'] : ['-o', '-m']);
    const folder = await mkdtemp(join(gitFolderOf(vault), PREFIX));
    for (const parent of new Set(names.map(dirname))) await mkdir(join(folder, parent), { recursive: true });
    const links = await Promise.allSettled(
      names.map((name) => link(join(vault, name), join(folder, name))), // fails on a disk without hard links
    );
    const failed = links.find(({ status }) => status === 'rejected');
    if (failed) logger.warn('Some conversations are not protected from this git command:', failed);
    return () => bringBack(vault, folder);
  } catch (error) {
    logger.warn('Conversations are not protected from this git command:', error);
    return async () => {};
  }
}

/** Brings back what a git command has taken that was under way when the program ended. */
export async function bringBackFromGit(vault: string): Promise<void> {
  for (const folder of keptFolders(vault)) await bringBack(vault, folder);
}

/** For a conversation that is deleted while a git command runs: it must not come back. */
export async function forgetKept(sessionId: string): Promise<void> {
  for (const folder of keptFolders(getVaultPath())) {
    for (const path of await filesBelow(folder))
      if (path.includes(sessionId)) await rm(path, { force: true });
  }
}

async function bringBack(vault: string, folder: string): Promise<void> {
  try {
    for (const kept of await filesBelow(folder))
      await bringBackFile(kept, join(vault, relative(folder, kept)));
    await rm(folder, { recursive: true, force: true });
  } catch (error) {
    logger.error('What a git command took could not be brought back; the next start tries again:', error);
  }
}

async function bringBackFile(kept: string, path: string): Promise<void> {
  if (fileIdentity(path) === fileIdentity(kept)) return;
  if (!existsSync(path)) {
    await mkdir(dirname(path), { recursive: true });
    await rename(kept, path);
  } else if (path.endsWith('.jsonl') && (await holdsMore(kept, path))) {
    // When git has brought other messages, it becomes a copy like one of a sync service, which is taken in.
    if (await holdsMore(path, kept)) await createNumbered(path, (free) => link(kept, free), ' ');
    else await rename(kept, path);
  } else if (withSlashes(path).includes(`/${BACKUPS}/`)) {
    await createNumbered(path, (free) => link(kept, free)); // the command's own backup got the same name
  }
}

async function filesInNoCommit(vault: string, kinds: readonly string[]): Promise<string[]> {
  // Without the monitor, a program that the settings of the repository may name.
  const args = ['-c', 'core.fsmonitor=false', 'ls-files', '-z', ...kinds, '--', ...KEPT];
  const { stdout } = await promisify(execFile)('git', args, { cwd: vault, maxBuffer: 100_000_000 });
  const names = new Set(stdout.split('\0')); // git tells a file with a merge conflict once for each side
  return [...names].filter((name) => name && existsSync(join(vault, name)));
}

async function filesBelow(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  return entries.flatMap((entry) => (entry.isFile() ? join(entry.parentPath, entry.name) : []));
}
