/*
 * Binds the calls for capturing a URL, the search index, the scan for analytics and the database.
 * Arguments go on as they are: `searchQuery('plan')` sends just 'plan', not a record.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createNoteIndexApi({ request }: Transport) {
  return {
    captureUrl: request(IPC_CHANNELS.CAPTURE_URL),
    searchBuildIndex: request(IPC_CHANNELS.SEARCH_BUILD_INDEX),
    searchQuery: request(IPC_CHANNELS.SEARCH_QUERY),
    scanVaultForAnalytics: request(IPC_CHANNELS.ANALYTICS_SCAN_VAULT),
    dbQuery: request(IPC_CHANNELS.DB_QUERY),
    dbGetStatus: request(IPC_CHANNELS.DB_GET_STATUS),
    dbFullSync: request(IPC_CHANNELS.DB_FULL_SYNC),
  };
}
