import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { readPlainFileSync, setAside, withLockFile, writeFileAtomicSync } from '../../platform/files';
import type { ConversationFolder } from '../../shared/types/conversations';
import { isRecord, parseRecord } from '../../shared/values';
import { log } from '../logging/logger';
import { getVaultPath } from '../vault/current-vault';
import { summarizeSessions } from './conversation-list';
import { getMarigroveDir } from './data-folders';
import { keepDate } from './keep-date';
import { openConversation } from './open-sessions';

const logger = log.scope('folders');

const getFoldersPath = (): string => join(getMarigroveDir(), 'folders.json');

/** For display only: a list that cannot be read counts as empty. */
export function readFolders(): ConversationFolder[] {
  try {
    const path = getFoldersPath();
    return existsSync(path) ? (parseFolders(readPlainFileSync(path).toString('utf8')) ?? []) : [];
  } catch (error) {
    logger.debug('Failed to read folders.json', error);
    return [];
  }
}

export function createFolder(name: string, parentId: string | null = null): ConversationFolder {
  const now = Date.now();
  const folder = { id: randomUUID(), name, parentId, sortOrder: 0, createdAt: now, updatedAt: now };
  changeFolders((folders) => {
    folder.sortOrder = folders.length;
    return [...folders, folder];
  });
  return folder;
}

export function renameFolder(id: string, name: string): void {
  changeFolders((folders) =>
    folders.map((folder) => (folder.id === id ? { ...folder, name, updatedAt: Date.now() } : folder)),
  );
}

export function reorderFolders(orderedIds: string[]): void {
  changeFolders((folders) =>
    folders.map((folder) => {
      const position = orderedIds.indexOf(folder.id);
      return position < 0 ? folder : { ...folder, sortOrder: position };
    }),
  );
}

/** Removes the conversations from the folder first, because those of a missing folder would not be shown anywhere. */
export async function deleteFolder(id: string): Promise<void> {
  readFoldersToChange(); // throws before anything has changed if the list is unreadable
  for (const { path, summary } of await summarizeSessions()) {
    if (summary.meta?.folderId !== id) continue;
    try {
      const session = await openConversation(summary.id, getVaultPath(), path);
      keepDate(session, () => session.appendSessionMeta({ folderId: null }));
    } catch (error) {
      log.scope('folder-delete').debug('Failed to reset folderId for session', path, error);
    }
  }
  changeFolders((folders) => folders.filter((folder) => folder.id !== id));
}

/** Reads, changes and writes under a lock, so that no change gets lost, also of another program on this vault. */
function changeFolders(change: (folders: ConversationFolder[]) => ConversationFolder[]): void {
  const path = getFoldersPath();
  withLockFile(path, () => {
    const folders = change(readFoldersToChange());
    writeFileAtomicSync(path, JSON.stringify({ folders }, null, 2));
  });
}

/** Throws when the list cannot be read. A file with invalid content is kept under another name. */
function readFoldersToChange(): ConversationFolder[] {
  const path = getFoldersPath();
  if (!existsSync(path)) return [];
  const folders = parseFolders(readPlainFileSync(path).toString('utf8'));
  if (!folders) logger.error(`Conversation folders cannot be read, kept as ${setAside(path)}`);
  return folders ?? [];
}

function parseFolders(text: string): ConversationFolder[] | undefined {
  const stored = parseRecord(text);
  const folders = stored && (stored.folders ?? []);
  return Array.isArray(folders) ? folders.filter(isFolder) : undefined;
}

const isFolder = (value: unknown): value is ConversationFolder =>
  isRecord(value) && typeof value.id === 'string' && typeof value.name === 'string';
