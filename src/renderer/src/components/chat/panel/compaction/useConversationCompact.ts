/*
 * Follows compactions per conversation and tells the view which messages a summary has replaced.
 * Both ways in, an event from the main process and a request by the person, run through the same
 * pair: begin notes the messages concerned, end removes the note and publishes the outcome. The
 * notes live in a map that outlasts renders, and a set of its keys is copied into state to trigger
 * them. Outcomes are shown and saved just for the conversation on screen.
 */
import { useCallback, useEffect, useState } from 'react';
import { toast } from 'sonner';

import { describeFailure } from '../../../../../../shared/describe-failure';
import { FAILURES } from '../../../../../../shared/failures';
import { type CompactResult, type CompactStatePayload } from '../../../../../../shared/types/compaction';
import { getConversation, getShownId } from '../../../../hooks/chat/open-conversations';
import { compactSession } from '../../../../hooks/chat/switch-conversation';
import { getLanguage } from '../../../../lib/language';

const TEXT = {
  en: {
    compactSuccess: 'Compacted the earlier messages',
    compactFailed: 'Conversation compaction failed',
  },
  zh: {
    compactSuccess: '已压缩较早的消息',
    compactFailed: '对话压缩失败',
  },
};

interface Compaction {
  /** Messages that the summary replaces. */
  messageIds: ReadonlySet<string>;
  /** Started by the person: the result comes from the call itself, and events are ignored. */
  isManual: boolean;
}

const NO_IDS: ReadonlySet<string> = new Set();

interface CompactOptions {
  conversationId: string | null;
  saveCompactResult: (result: CompactResult) => void;
}

/** Tracks compactions (summaries that replace older messages) and starts one when the person asks for it. */
export function useConversationCompact({ conversationId, saveCompactResult }: CompactOptions) {
  // One mutable map for the life of the component. Changing it renders nothing, so begin and end
  // must each copy its keys into compactingIds afterwards.
  const [running] = useState(() => new Map<string, Compaction>());
  const [compactingIds, setCompactingIds] = useState(NO_IDS);
  const [compactedMessageIds, setCompactedMessageIds] = useState(NO_IDS);

  // The collapsed ids belong to the conversation that is being left, so they are cleared as soon
  // as the id changes.
  useEffect(() => () => setCompactedMessageIds(NO_IDS), [conversationId]);

  const begin = useCallback(
    (id: string, isManual: boolean) => {
      // The ids are taken at the start, so messages that arrive while the summary is being made
      // are not collapsed with the rest.
      running.set(id, { messageIds: new Set(findOlderMessages(id)), isManual });
      setCompactingIds(new Set(running.keys()));
    },
    [running],
  );
  const end = useCallback(
    (id: string, outcome: CompactResult | { error: string } | null) => {
      // Read before the entry is deleted. The deletion comes before the early return below, or a
      // conversation in the background would seem to be compacting forever.
      const messageIds = running.get(id)?.messageIds ?? NO_IDS;
      running.delete(id);
      setCompactingIds(new Set(running.keys()));
      if (!outcome || id !== getShownId()) return; // aborted, or another conversation is on screen
      const language = getLanguage();
      if ('error' in outcome) {
        setCompactedMessageIds(NO_IDS);
        toast.error(describeFailure(outcome.error, language) || TEXT[language].compactFailed);
      } else {
        setCompactedMessageIds(messageIds);
        saveCompactResult(outcome);
        toast.success(TEXT[language].compactSuccess);
      }
    },
    [running, saveCompactResult],
  );

  useEffect(() => {
    const follow = ({ sessionId, ...state }: CompactStatePayload) => {
      // An event without a session id is taken to mean the conversation on screen.
      const id = sessionId ?? getShownId();
      if (id === null || running.get(id)?.isManual) return;
      if (state.status === 'started') begin(id, false);
      else end(id, state.status === 'stopped' ? null : state);
    };
    return window.api.onCompactState(follow);
  }, [running, begin, end]);

  const handleCompactStart = async (instructions?: string): Promise<void> => {
    const id = getShownId();
    if (id === null) {
      toast.error(FAILURES.tooShortToCompact[getLanguage()]);
      return;
    }
    begin(id, true);
    // A rejection becomes an outcome like any other, so that end runs in both cases and removes
    // the entry.
    const outcome = await compactSession(id, instructions).catch((error: unknown) => ({
      error: error instanceof Error ? error.message : '',
    }));
    end(id, outcome);
  };
  const isCompacting = conversationId !== null && compactingIds.has(conversationId);
  return { isCompacting, compactedMessageIds, handleCompactStart };
}

/** Ids of all messages, without the question that is being answered and its partial answer. */
function findOlderMessages(id: string): string[] {
  const { messages, status } = getConversation(id) ?? { messages: [], status: 'ready' };
  const isAnswering = status === 'submitted' || status === 'streaming';
  // With user, assistant, user, assistant and an answer under way, the index is 2 and the first
  // two ids are returned. Without a question it is -1, which the limit below turns into an empty
  // list; slice(0, -1) would keep all but the last message.
  const end = isAnswering ? messages.findLastIndex(({ role }) => role === 'user') : messages.length;
  return messages.slice(0, Math.max(end, 0)).map((message) => message.id);
}
