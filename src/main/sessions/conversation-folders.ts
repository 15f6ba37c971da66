/*
 * Keeps the list of conversation folders in one JSON file of the vault. Every change goes through
 * changeFolders, which hands the stored list to a function and stores what that returns; versions
 * of the file are joined by folder id. Which folder a conversation is in is not stored here but in
 * the metadata of the conversation, so deleting a folder also has to go through the conversations.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';

import { changeSharedJson, readSharedJson, type SharedJson } from '../../platform/files';
import { timeAfter } from '../../shared/time-after';
import type { ConversationFolder } from '../../shared/types/conversations';
import { isRecord, parseRecord } from '../../shared/values';
import { log } from '../logging/logger';
import { getVaultPath } from '../vault/current-vault';
import { summarizeSessions } from './conversation-list';
import { getMarigroveDir } from './data-folders';
import { keepDate } from './keep-date';
import { openConversation } from './open-sessions';

const logger = log.scope('folders');

/**
 * Built anew for each use, so that the path follows the vault that is open at that moment.
 */
const foldersFile = (): SharedJson<{ folders: ConversationFolder[] }> => ({
  path: join(getMarigroveDir(), 'folders.json'),
  parse(text) {
    const stored = parseRecord(text);
    // A record without a list counts as an empty one. Text that is no record, or a list of the
    // wrong type, gives undefined instead, so that it is not mistaken for an empty list.
    const folders = stored && (stored.folders ?? []);
    return Array.isArray(folders) ? { folders: folders.filter(isFolder) } : undefined;
  },
  merge: (versions) => ({ folders: mergeFolders(versions.flatMap(({ folders }) => folders)) }),
});

const isFolder = (value: unknown): value is ConversationFolder =>
  isRecord(value) && typeof value.id === 'string' && typeof value.name === 'string';

/** Of each folder, the version that was renamed last. */
function mergeFolders(folders: ConversationFolder[]): ConversationFolder[] {
  const merged = new Map<string, ConversationFolder>();
  for (const folder of folders) {
    const known = merged.get(folder.id);
    // With versions from 100 and 200, the one from 200 wins in either order. Of two equal times
    // the first one stays.
    if (!known || folder.updatedAt > known.updatedAt) merged.set(folder.id, folder);
  }
  return [...merged.values()];
}

/** For display only: a list that cannot be read counts as empty. */
export function readFolders(): ConversationFolder[] {
  try {
    return readSharedJson(foldersFile()).folders;
  } catch (error) {
    logger.debug('Failed to read folders.json', error);
    return [];
  }
}

export function createFolder(name: string, parentId: string | null = null): ConversationFolder {
  const now = Date.now();
  const folder = { id: randomUUID(), name, parentId, sortOrder: 0, createdAt: now, updatedAt: now };
  changeFolders((folders) => {
    // The position is known only here, where the stored list is at hand: after three folders the
    // new one gets 3. The object returned below is the same one, so the caller sees it too.
    folder.sortOrder = folders.length;
    return [...folders, folder];
  });
  return folder;
}

export function renameFolder(id: string, name: string): void {
  // The time is renewed together with the name, because mergeFolders picks the version by it. An
  // unknown id changes no folder.
  changeFolders((folders) =>
    folders.map((folder) =>
      folder.id === id ? { ...folder, name, updatedAt: timeAfter(folder.updatedAt) } : folder,
    ),
  );
}

export function reorderFolders(orderedIds: string[]): void {
  changeFolders((folders) =>
    folders.map((folder) => {
      // For the ids b, a the folder b gets 0 and a gets 1. A folder that is not named keeps its
      // place.
      const position = orderedIds.indexOf(folder.id);
      return position < 0 ? folder : { ...folder, sortOrder: position };
    }),
  );
}

/** Removes the conversations from the folder first, because those of a missing folder would not be shown anywhere. */
export async function deleteFolder(id: string): Promise<void> {
  readSharedJson(foldersFile()); // throws before anything has changed if the list is unreadable
  for (const { path, summary } of await summarizeSessions()) {
    if (summary.meta?.folderId !== id) continue;
    try {
      const session = await openConversation(summary.id, getVaultPath(), path);
      // An explicit null is recorded, which takes the place of the old folder id.
      keepDate(session, () => session.appendSessionMeta({ folderId: null }));
    } catch (error) {
      log.scope('folder-delete').debug('Failed to reset folderId for session', path, error);
    }
  }
  // Filters the list as it is now, not the one read at the start, since the loop above has waited
  // in between.
  changeFolders((folders) => folders.filter((folder) => folder.id !== id));
}

function changeFolders(change: (folders: ConversationFolder[]) => ConversationFolder[]): void {
  const kept = changeSharedJson(foldersFile(), ({ folders }) => ({ folders: change(folders) }));
  if (kept.length > 0) logger.warn('Other or damaged versions of the conversation folders are kept as', kept);
}
