import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import { handle } from '../../ipc/handle';
import { getCurrentIndexer, getIndexer } from '../open-index';

/** Quick open: the notes that "@" offers while somebody types. Those of the memory come last, because nobody wrote them. */
export function registerQuickOpenHandlers(getMemoryFolder: () => string): void {
  handle(IPC_CHANNELS.SEARCH_BUILD_INDEX, () => getIndexer() !== undefined);
  handle(
    IPC_CHANNELS.SEARCH_QUERY,
    async (query, count = 20) =>
      (await (await getCurrentIndexer())?.findNotes(query ?? '', count, getMemoryFolder())) ?? [],
  );
}
