/*
 * Gives a page its saved conversations along with the tags, folders and projects that sort them.
 * The members are plain bindings: what a caller passes goes to the channel as it is, and the one
 * subscription reports snapshot updates.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createConversationsApi({ on, request }: Transport) {
  // These 23 requests and one event are part of the totals 187 and 31 in index.test.ts, so adding
  // or removing a member means changing the numbers there. A subscription's name has to begin with
  // `on`, and a request's must not, because that test tells them apart by the name.
  return {
    conversationList: request(IPC_CHANNELS.CONVERSATION_LIST),
    conversationGet: request(IPC_CHANNELS.CONVERSATION_GET),
    conversationSave: request(IPC_CHANNELS.CONVERSATION_SAVE),
    conversationDelete: request(IPC_CHANNELS.CONVERSATION_DELETE),
    conversationRename: request(IPC_CHANNELS.CONVERSATION_RENAME),
    conversationPin: request(IPC_CHANNELS.CONVERSATION_PIN),
    conversationUnpin: request(IPC_CHANNELS.CONVERSATION_UNPIN),
    conversationReorder: request(IPC_CHANNELS.CONVERSATION_REORDER),
    conversationMoveToFolder: request(IPC_CHANNELS.CONVERSATION_MOVE_TO_FOLDER),
    conversationArchive: request(IPC_CHANNELS.CONVERSATION_ARCHIVE),
    conversationUnarchive: request(IPC_CHANNELS.CONVERSATION_UNARCHIVE),
    conversationAddTag: request(IPC_CHANNELS.CONVERSATION_ADD_TAG),
    conversationRemoveTag: request(IPC_CHANNELS.CONVERSATION_REMOVE_TAG),
    tagList: request(IPC_CHANNELS.TAG_LIST),
    conversationAutoArchive: request(IPC_CHANNELS.CONVERSATION_AUTO_ARCHIVE),
    conversationSearchFull: request(IPC_CHANNELS.CONVERSATION_SEARCH_FULL),
    folderList: request(IPC_CHANNELS.FOLDER_LIST),
    folderCreate: request(IPC_CHANNELS.FOLDER_CREATE),
    folderRename: request(IPC_CHANNELS.FOLDER_RENAME),
    folderDelete: request(IPC_CHANNELS.FOLDER_DELETE),
    folderReorder: request(IPC_CHANNELS.FOLDER_REORDER),
    projectList: request(IPC_CHANNELS.PROJECT_LIST),
    projectSet: request(IPC_CHANNELS.PROJECT_SET),

    onConversationSnapshotUpdate: on(IPC_CHANNELS.CONVERSATION_SNAPSHOT_UPDATE),
  };
}
