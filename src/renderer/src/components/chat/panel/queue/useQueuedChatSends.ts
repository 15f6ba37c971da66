import { useEffect, useState } from 'react';
import { createStore, useStore } from 'zustand';

import { getShownId } from '../../../../hooks/chat/open-conversations';
import type { ChatSession } from '../../../../hooks/chat/useChatSession';
import type { QueuedSend } from '../../input/QueuedSendPanel';
import { enqueue, findDue, itemsOf, pause, remove, sendNext, type SendQueues } from './send-queues';

/** Holds what is written while the agent answers, and sends it afterwards, one message for each answer. */
export function useQueuedChatSends(session: ChatSession) {
  const { conversationId, status, hasPendingRun, setSelectedTools, sendMessage, stopGeneration } = session;
  const [store] = useState(() => createStore<SendQueues>(() => ({})));
  const queues = useStore(store);

  useEffect(() => {
    // The next conversation may be on its way to the screen already, and would get the message.
    if (conversationId === null || conversationId !== getShownId()) return;
    if (status === 'error') store.setState((held) => pause(held, conversationId), true);
    const due = findDue(store.getState(), conversationId, { status, hasPendingRun });
    if (!due) return;
    store.setState((held) => remove(held, conversationId, due.id), true);
    setSelectedTools(due.toolNames);
    void sendMessage(due.text, due.docRefs, due.imageRefs);
    setSelectedTools([]);
  }, [store, queues, conversationId, status, hasPendingRun, setSelectedTools, sendMessage]);

  return {
    activeQueue: itemsOf(queues, conversationId),
    enqueueSend: (item: QueuedSend) => store.setState((held) => enqueue(held, item), true),
    handleSendQueuedNow: (item: QueuedSend) => {
      store.setState((held) => sendNext(held, item), true);
      if (status === 'submitted' || status === 'streaming') stopGeneration();
    },
    handleRemoveActiveQueuedSend: (id: string) => {
      if (conversationId !== null) store.setState((held) => remove(held, conversationId, id), true);
    },
  };
}
