import { create } from 'zustand';

import type { WaitingSends } from '../../../../shared/internal-channels';
import type { AIService } from '../../services/AIService';
import { useShownId } from './open-conversations';
import { followQueuedSend } from './send-message';

/** A copy of the main process's queues, which go on without this window. */
const useQueues = create<Readonly<Record<string, WaitingSends>>>(() => ({}));

const NONE: WaitingSends = { items: [], isPaused: false };

/** Queued messages of the conversation on screen. */
export function useQueuedSends(): WaitingSends {
  const shownId = useShownId();
  return useQueues((queues) => (shownId !== null && queues[shownId]) || NONE);
}

/**
 * Subscribes to the queues and to the messages that leave them; then lets the main process repeat to this page what is
 * under way. Returns the unsubscribe function.
 */
export function followQueuedSends(aiService: AIService): () => void {
  const { internal } = window;
  const subscriptions = [
    internal.onQueuesChanged((queues) => useQueues.setState(queues, true)),
    internal.onQueuedSendStarted((start) => void followQueuedSend(aiService, start)),
  ];
  void internal.repeat();
  return () => subscriptions.forEach((unsubscribe) => unsubscribe());
}
