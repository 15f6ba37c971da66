import { useEffect } from 'react';
import { create } from 'zustand';

import { getShownId } from '../../../../hooks/chat/open-conversations';
import type { ChatSession } from '../../../../hooks/chat/useChatSession';
import type { QueuedSend } from '../../input/QueuedSendPanel';
import { enqueue, findDue, itemsOf, pause, remove, sendNext, type SendQueues } from './send-queues';

/** Global store: queued messages must not be lost when the chat unmounts because another view is opened. */
const useQueues = create<SendQueues>(() => ({}));

const change = (update: (queues: SendQueues) => SendQueues): void => useQueues.setState(update, true);

/** Queues messages while the agent answers, and sends them afterwards, one per answer. */
export function useQueuedChatSends(session: ChatSession) {
  const { conversationId, status, hasPendingRun, setSelectedTools, sendMessage, stopGeneration } = session;
  const queues = useQueues();

  useEffect(() => {
    // Race condition: another conversation may be opening already, and would get the message.
    if (conversationId === null || conversationId !== getShownId()) return;
    if (status === 'error') change((held) => pause(held, conversationId));
    const due = findDue(useQueues.getState(), conversationId, { status, hasPendingRun });
    if (!due) return;
    change((held) => remove(held, conversationId, due.id));
    setSelectedTools(due.toolNames);
    void sendMessage(due.text, due.docRefs, due.imageRefs);
    setSelectedTools([]);
  }, [queues, conversationId, status, hasPendingRun, setSelectedTools, sendMessage]);

  return {
    activeQueue: itemsOf(queues, conversationId),
    enqueueSend: (item: QueuedSend) => change((held) => enqueue(held, item)),
    handleSendQueuedNow: (item: QueuedSend) => {
      change((held) => sendNext(held, item));
      if (status === 'submitted' || status === 'streaming') stopGeneration();
    },
    handleRemoveActiveQueuedSend: (id: string) => {
      if (conversationId !== null) change((held) => remove(held, conversationId, id));
    },
  };
}
