/*
 * Turns the AI session channels into functions that a page can call, and adds subscriptions for
 * token usage, compaction and the queue. Requests settle as promises, while events reach callbacks
 * for as long as they are subscribed.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createSessionsApi({ on, request }: Transport) {
  return {
    sessionCreate: request(IPC_CHANNELS.AI_SESSION_CREATE),
    sessionList: request(IPC_CHANNELS.AI_SESSION_LIST),
    sessionLoad: request(IPC_CHANNELS.AI_SESSION_LOAD),
    sessionDelete: request(IPC_CHANNELS.AI_SESSION_DELETE),
    sessionRename: request(IPC_CHANNELS.AI_SESSION_RENAME),
    sessionCompact: request(IPC_CHANNELS.AI_SESSION_COMPACT),
    sessionGetCompaction: request(IPC_CHANNELS.AI_SESSION_GET_COMPACTION),
    // Packs two positional arguments into the one object that travels over the channel. Both are
    // strings, so the compiler does not notice when a caller swaps them.
    sessionSteer: (entryId: string, reason: string) => request(IPC_CHANNELS.AI_STEER)({ entryId, reason }),

    onTokenUsage: on(IPC_CHANNELS.AI_TOKEN_USAGE),
    onCompactDone: on(IPC_CHANNELS.AI_COMPACT_DONE),
    onCompactState: on(IPC_CHANNELS.AI_COMPACT_STATE),
    onSessionQueueUpdate: on(IPC_CHANNELS.AI_QUEUE_UPDATE),
  };
}
