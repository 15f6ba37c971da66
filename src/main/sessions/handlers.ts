/*
 * Connects the channels for conversations, folders, tags and projects with the functions that do
 * the work. Small changes share one path: the vault is looked up at each request, the session
 * opened by its id, and an entry appended within keepDate, so that sorting a conversation does not
 * move it to the top. The list of conversations and the folder channels first wait for what a
 * running command may have taken away.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { SessionMeta } from '../../shared/types/conversations';
import { bringBack, conversationsAreBack } from '../guard/guard';
import { handle } from '../ipc/handle';
import { log } from '../logging/logger';
import { projectService } from '../projects/project-service';
import { getVaultPath } from '../vault/current-vault';
import { runAutoArchive } from './auto-archive';
import {
  createFolder,
  deleteFolder,
  readFolders,
  renameFolder,
  reorderFolders,
} from './conversation-folders';
import { listSessionsFromJsonl, listTags } from './conversation-list';
import { deleteConversation } from './delete-conversation';
import { keepDate } from './keep-date';
import { openConversation } from './open-sessions';
import { readConversation } from './read-conversation';
import { saveConversation } from './save-conversation';
import { searchConversations } from './search-conversations';
import type { MarigroveSessionManager } from './session-manager';

export function registerConversationHandlers(): void {
  // A list read too early would lack the conversations that are still being brought back.
  handle(IPC_CHANNELS.CONVERSATION_LIST, async () => {
    await conversationsAreBack();
    return listSessionsFromJsonl();
  });
  handle(IPC_CHANNELS.CONVERSATION_GET, readConversation);
  handle(IPC_CHANNELS.CONVERSATION_SAVE, saveConversation);
  handle(IPC_CHANNELS.CONVERSATION_DELETE, async (id) => {
    await deleteConversation(id);
  });
  handle(IPC_CHANNELS.CONVERSATION_RENAME, renameConversation);
  handle(IPC_CHANNELS.CONVERSATION_PIN, (id) => changeMeta(id, { pinned: true }));
  handle(IPC_CHANNELS.CONVERSATION_UNPIN, (id) => changeMeta(id, { pinned: false }));
  handle(IPC_CHANNELS.CONVERSATION_REORDER, () => {}); // only the window keeps the order of pinned ones
  // Without a folder the conversation leaves the one it is in. This needs null, since undefined
  // would vanish when the entry is written as JSON.
  handle(IPC_CHANNELS.CONVERSATION_MOVE_TO_FOLDER, (id, folderId = null) => changeMeta(id, { folderId }));
  handle(IPC_CHANNELS.CONVERSATION_ARCHIVE, (id) => changeMeta(id, { archived: true }));
  handle(IPC_CHANNELS.CONVERSATION_UNARCHIVE, (id) => changeMeta(id, { archived: false }));
  handle(IPC_CHANNELS.CONVERSATION_SEARCH_FULL, searchConversations);
  handle(IPC_CHANNELS.CONVERSATION_ADD_TAG, (id, tag) =>
    change(id, (session) => {
      // An entry replaces the whole list of tags, so the earlier ones are written again. For a tag
      // that is already there nothing is written, and keepDate then leaves the file time alone.
      const tags = session.getLastSessionMeta()?.tags ?? [];
      if (!tags.includes(tag)) session.appendSessionMeta({ tags: [...tags, tag] });
    }),
  );
  handle(IPC_CHANNELS.CONVERSATION_REMOVE_TAG, (id, tag) =>
    change(id, (session) => {
      const tags = session.getLastSessionMeta()?.tags ?? [];
      session.appendSessionMeta({ tags: tags.filter((other) => other !== tag) });
    }),
  );
  handle(IPC_CHANNELS.CONVERSATION_AUTO_ARCHIVE, runAutoArchive);

  handle(IPC_CHANNELS.FOLDER_LIST, onWholeList(readFolders));
  handle(IPC_CHANNELS.FOLDER_CREATE, onWholeList(createFolder));
  handle(IPC_CHANNELS.FOLDER_RENAME, onWholeList(renameFolder));
  handle(IPC_CHANNELS.FOLDER_DELETE, onWholeList(deleteFolder));
  handle(IPC_CHANNELS.FOLDER_REORDER, onWholeList(reorderFolders));
  handle(IPC_CHANNELS.TAG_LIST, listTags);

  handle(IPC_CHANNELS.PROJECT_LIST, () => {
    const vaultPath = getVaultPath();
    return vaultPath ? projectService.listProjects(vaultPath) : [];
  });
  handle(IPC_CHANNELS.PROJECT_SET, (id, projectId = null) => changeMeta(id, { projectId }));
}

/** On the list from before a command that still runs: conversations of a missing folder would not be shown anywhere. */
const onWholeList =
  <Args extends unknown[], Answer>(change: (...args: Args) => Answer | Promise<Answer>) =>
  async (...args: Args): Promise<Answer> => {
    // Has to finish before the list is read, as the functions passed in work on the file as they
    // find it.
    await bringBack();
    return change(...args);
  };

/**
 * Unlike the other changes, a conversation that cannot be opened is only logged here, and the
 * request still succeeds.
 */
async function renameConversation(id: string, title: string): Promise<void> {
  const vaultPath = getVaultPath();
  if (!vaultPath) return;
  const session = await openConversation(id, vaultPath).catch((error: unknown) => {
    log.scope('conversation-rename').debug('Session not found for rename', id, error);
  });
  if (!session) return;
  // Both entries in one keepDate move the file time on by one second, not two. The mark
  // customTitle keeps a generated title from replacing this one later.
  keepDate(session, () => {
    session.setSessionName(title);
    session.appendSessionMeta({ customTitle: true });
  });
}

/**
 * Names only the fields to change; the others keep the values of earlier entries.
 */
const changeMeta = (id: string, meta: SessionMeta): Promise<void> =>
  change(id, (session) => {
    session.appendSessionMeta(meta);
  });

/** Conversations keep their dates when they are sorted. Does nothing without a vault. */
async function change(id: string, apply: (session: MarigroveSessionManager) => void): Promise<void> {
  const vaultPath = getVaultPath();
  if (!vaultPath) return;
  // Rejects for an unknown id, and the error goes on to whoever asked.
  const session = await openConversation(id, vaultPath);
  // The change must be synchronous: keepDate compares the file size as soon as it returns, and
  // would miss anything written later.
  keepDate(session, () => apply(session));
}
