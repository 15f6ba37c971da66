/*
 * Gives a page its requests about the files, folders, tags and statistics of the vault, plus two
 * events about changes. Requests go to the main process, while subscribing only registers a
 * listener in the page.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

/**
 * Watching and listening are separate steps: `onInboxChanged` does not send `watchInbox`, and its
 * unsubscribe function does not send `unwatchInbox`.
 */
export function createVaultApi({ on, request }: Transport) {
  return {
    loadInboxFiles: request(IPC_CHANNELS.LOAD_INBOX_FILES),
    moveFile: request(IPC_CHANNELS.MOVE_FILE),
    updateFrontmatter: request(IPC_CHANNELS.UPDATE_FRONTMATTER),
    getAllTags: request(IPC_CHANNELS.GET_ALL_TAGS),
    getFolderTree: request(IPC_CHANNELS.GET_FOLDER_TREE),
    getNoteTree: request(IPC_CHANNELS.GET_NOTE_TREE),
    getAllFolders: request(IPC_CHANNELS.GET_ALL_FOLDERS),
    resolveNotePath: request(IPC_CHANNELS.RESOLVE_NOTE_PATH),
    openFile: request(IPC_CHANNELS.OPEN_FILE),
    writeFile: request(IPC_CHANNELS.WRITE_FILE),
    readFileContent: request(IPC_CHANNELS.FS_READ_FILE_CONTENT),
    resolveObsidianImagePath: request(IPC_CHANNELS.RESOLVE_OBSIDIAN_IMAGE),
    watchInbox: request(IPC_CHANNELS.WATCH_INBOX),
    unwatchInbox: request(IPC_CHANNELS.UNWATCH_INBOX),
    getVaultStats: request(IPC_CHANNELS.GET_VAULT_STATS),
    getFileTypeStats: request(IPC_CHANNELS.GET_FILE_TYPE_STATS),

    onInboxChanged: on(IPC_CHANNELS.INBOX_CHANGED),
    onVaultFileEvent: on(IPC_CHANNELS.VAULT_FILE_EVENT),
  };
}
