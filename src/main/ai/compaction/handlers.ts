/*
 * Answers the IPC calls about compaction: compacting the current conversation on request, reading
 * its latest compaction, and getting or setting the token threshold. A requested compaction picks
 * the chat model, finds the earlier compactions that this model can do without, and hands both to
 * a `CompactService`.
 */
import { IPC_CHANNELS } from '../../../shared/ipc-channels';
import type { CompactResult } from '../../../shared/types/compaction';
import { handle } from '../../ipc/handle';
import { getMainWindow } from '../../ipc/main-window';
import { chooseChatModel, chooseModelAgain } from '../../model/choose-model';
import { activeChatRuns } from '../../sessions/active-chat-runs';
import { getCurrentSession } from '../../sessions/session-system';
import { getAutoCompactTokenThreshold, setAutoCompactTokenThreshold } from '../../settings/config-store';
import { CompactService } from './compact-service';
import { findNeedlessCompactions } from './opened-history';

export function registerCompactionHandlers(): void {
  handle(IPC_CHANNELS.AI_SESSION_COMPACT, compactSession);
  handle(IPC_CHANNELS.AI_SESSION_GET_COMPACTION, () => getCurrentSession()?.getLatestCompaction() ?? null);
  handle(IPC_CHANNELS.COMPACT_THRESHOLD_GET, getAutoCompactTokenThreshold);
  handle(IPC_CHANNELS.COMPACT_THRESHOLD_SET, ({ value }) => {
    setAutoCompactTokenThreshold(value);
    return true;
  });
}

/** The summary may take a model minutes, so it can be aborted like an answer. */
async function compactSession(instructions?: string): Promise<CompactResult | null> {
  // Taken once and passed on as `() => session`, so the work stays with this conversation even if
  // another becomes current meanwhile.
  const session = getCurrentSession();
  if (!session) throw new Error('Compact service not initialized');
  return activeChatRuns.runOutsideQueue(session.getSessionId(), async (signal) => {
    try {
      // A conversation from a chat app has no choice of its own, but a model that has answered.
      const chosen = session.getLastSessionMeta()?.lastModelId;
      const chatModel = chosen
        ? chooseChatModel(chosen)
        : chooseModelAgain(session.getLastRealUsage() ?? undefined);
      // The overhead is 0 because no new question is sent along.
      const opened = chatModel && findNeedlessCompactions(session, chatModel, 0);
      const compactService = new CompactService(getMainWindow, () => session, opened);
      // Without `await` a rejection would bypass the catch below, and an abort would reach the
      // caller as an error instead of null.
      return await compactService.compact(instructions, { force: true, signal, chatModel });
    } catch (error) {
      if (signal.aborted) return null;
      throw error;
    }
  });
}
