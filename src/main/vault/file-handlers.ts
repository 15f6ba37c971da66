/*
 * Connects the request channels for notes and files to the functions that do the work in the
 * current vault. The vault path is looked up at each request, so the handlers are registered once
 * and follow a change of vault. Note lists come from the index when it has rows and from the disk
 * otherwise. What needs the desktop, such as opening a file, is passed in by the caller.
 */
import { FIND_MOVED_NOTE } from '../../shared/internal-channels';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { assembleNoteTree } from '../../shared/note-tree';
import { handle } from '../ipc/handle';
import { getMainWindow } from '../ipc/main-window';
import { log } from '../logging/logger';
import { getVaultPath, pathInVault, resolve } from './current-vault';
import { resolveObsidianImagePath } from './files/obsidian-image-resolver';
import { validateVaultPath } from './files/path-validator';
import { runsAsProgram } from './files/runs-as-program';
import { requireCurrentVault } from './files/vault-folder';
import { buildFolderTree, scanFolders } from './files/vault-walk';
import type { NoteLookup } from './note-index/note-index-types';
import { getAllTags, getFileTypeStats, getVaultStats } from './note-index/vault-stats';
import { findMovedNote } from './notes/find-moved-note';
import { loadInboxFiles, moveFile, readFileContent, writeVaultFile } from './notes/note-files';
import { buildNoteTree, readNotes, readSlice, toNode } from './notes/note-tree';
import { updateFrontmatter } from './notes/update-frontmatter';
import { startWatching, stopInboxWatching } from './watching/inbox-watcher';

/** Dependencies of the file channels. */
export interface FileSystemParts {
  /** Opens a file with the program that the person has chosen for its kind. */
  openPath(path: string): Promise<void>;
  /**
   * Used in place of openPath for a file that would run as a program.
   */
  showItemInFolder(path: string): Promise<void>;
  /** Undefined while the index of the vault is not open. */
  getIndexer(): NoteLookup | undefined | Promise<NoteLookup | undefined>;
}

const logger = log.scope('vault');

/**
 * Drops paths that are not valid instead of rejecting, so one bad path does not cost the answer
 * for the others. The checks keep the order of the paths, which is why the index links them.
 */
async function onlyInVault(paths: string[]): Promise<string[]> {
  const checks = await Promise.all(paths.map(validateVaultPath));
  return paths.filter((_, index) => checks[index]?.valid);
}

export function registerFileHandlers(system: FileSystemParts): void {
  handle(IPC_CHANNELS.LOAD_INBOX_FILES, loadInboxFiles);
  handle(IPC_CHANNELS.MOVE_FILE, moveFile);
  handle(IPC_CHANNELS.UPDATE_FRONTMATTER, updateFrontmatter);
  handle(IPC_CHANNELS.GET_ALL_TAGS, () => getAllTags(getVaultPath()));
  handle(IPC_CHANNELS.GET_FOLDER_TREE, () => buildFolderTree(getVaultPath()));
  handle(IPC_CHANNELS.GET_NOTE_TREE, async (part?) => {
    // Notes asked for by path are read from the disk even when there is an index.
    if (part && 'paths' in part) return readNotes(getVaultPath(), await onlyInVault(part.paths));
    const rows = await (await system.getIndexer())?.getNotesForTree(part);
    // An index that is not open and one without rows both lead on to the disk. A slice stays a
    // flat list; only the whole answer is assembled into a tree.
    if (rows?.length) return part ? rows.map(toNode) : assembleNoteTree(rows.map(toNode));
    requireCurrentVault();
    return part ? readSlice(getVaultPath(), part) : buildNoteTree(getVaultPath());
  });
  // The target is checked because its type is unknown here. No index and no match both give null.
  handle(IPC_CHANNELS.RESOLVE_NOTE_PATH, async (target: unknown) =>
    typeof target === 'string'
      ? ((await (await system.getIndexer())?.resolveNotePath(target)) ?? null)
      : null,
  );
  handle(FIND_MOVED_NOTE, async (path) => {
    // Throws if the path leaves the vault, before any search begins. The answer is a path within
    // the vault again.
    const place = await findMovedNote(resolve(path));
    return place === undefined ? null : pathInVault(place);
  });
  handle(IPC_CHANNELS.GET_ALL_FOLDERS, () => scanFolders(getVaultPath()));
  handle(IPC_CHANNELS.OPEN_FILE, async (path) => {
    const file = resolve(path);
    // Both calls give a promise, so one handler below logs the failure of either and passes it on
    // to whoever asked.
    const opening = (await runsAsProgram(file)) ? system.showItemInFolder(file) : system.openPath(file);
    await opening.catch((error) => {
      logger.warn('Opening a file failed:', error);
      throw error;
    });
  });
  handle(IPC_CHANNELS.WRITE_FILE, writeVaultFile);
  handle(IPC_CHANNELS.FS_READ_FILE_CONTENT, readFileContent);
  handle(IPC_CHANNELS.WATCH_INBOX, (inboxPath) => {
    const window = getMainWindow();
    // Without a main window there is nobody to tell about changes, so nothing is watched.
    if (window) startWatching(window, inboxPath);
  });
  handle(IPC_CHANNELS.UNWATCH_INBOX, stopInboxWatching);
  handle(IPC_CHANNELS.GET_VAULT_STATS, () => getVaultStats(getVaultPath()));
  handle(IPC_CHANNELS.GET_FILE_TYPE_STATS, () => getFileTypeStats(getVaultPath()));
  handle(
    IPC_CHANNELS.RESOLVE_OBSIDIAN_IMAGE,
    async (notePath, link) => (await resolveObsidianImagePath(getVaultPath(), notePath, link)) ?? null,
  );
}
