import { event, request } from '../channel';
import type {
  FileContent,
  FileTypeStat,
  InboxFile,
  NoteSlice,
  NoteTreeNode,
  VaultFileEvent,
  VaultStats,
} from '../types/notes';

export const VAULT_CHANNELS = {
  LOAD_INBOX_FILES: request<[inboxPath: string], InboxFile[]>('fs:load-inbox-files'),
  MOVE_FILE: request<[path: string, targetPath: string], void>('fs:move-file'),
  UPDATE_FRONTMATTER: request<[path: string, data: Record<string, unknown>], void>('fs:update-frontmatter'),
  GET_ALL_TAGS: request<[], string[]>('fs:get-all-tags'),
  GET_FOLDER_TREE: request<[], string>('fs:get-folder-tree'),
  /**
   * The whole tree. A large vault would block the page while it arrives, so with a slice, or with the paths of changed
   * notes, the answer is a flat list of those notes; what is no longer there is left out.
   */
  GET_NOTE_TREE: request<[part?: NoteSlice | { paths: string[] }], NoteTreeNode[]>('fs:get-note-tree'),
  GET_ALL_FOLDERS: request<[], string[]>('fs:get-all-folders'),
  RESOLVE_NOTE_PATH: request<[target: string], string | null>('fs:resolve-note-path'),
  OPEN_FILE: request<[path: string], void>('fs:open-file'),
  WRITE_FILE: request<[path: string, content: string], void>('fs:write-file'),
  FS_READ_FILE_CONTENT: request<[filePath: string], FileContent>('fs:read-file-content'),
  RESOLVE_OBSIDIAN_IMAGE: request<[notePath: string, imagePath: string], string | null>(
    'fs:resolve-obsidian-image',
  ),
  WATCH_INBOX: request<[inboxPath: string], void>('fs:watch-inbox'),
  UNWATCH_INBOX: request<[], void>('fs:unwatch-inbox'),
  GET_VAULT_STATS: request<[], VaultStats>('fs:get-vault-stats'),
  GET_FILE_TYPE_STATS: request<[], FileTypeStat[]>('fs:get-file-type-stats'),

  INBOX_CHANGED: event('fs:inbox-changed'),
  VAULT_FILE_EVENT: event<VaultFileEvent>('fs:vault-file-event'),
};
