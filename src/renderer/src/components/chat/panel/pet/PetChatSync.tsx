/*
 * Watches the messages and status of the shown conversation and passes a short preview on to the
 * pet. An effect runs on every change and either sends at once or sets a timer, which the next
 * change cancels. A ref remembers the last report, so that repeated content is dropped and the
 * wait counts from the last sending.
 */
import { useEffect, useRef } from 'react';

import { NEVER, startStopwatch } from '../../../../../../shared/stopwatch';
import { useMessages, useShownConversation, useShownId } from '../../../../hooks/chat/open-conversations';
import { getRow } from '../../../../hooks/chat/useConversationList';
import { useText } from '../../../../lib/language';
import { getChatTextPreview } from './chat-text-preview';

const THINKING = { en: 'Thinking...', zh: '正在思考...' };

/** Throttles updates of a streaming text; the first and the last one are sent at once. */
const THROTTLE_MS = 250;

/** The pet may not be running. */
const ignore = () => {};

/** Renders nothing: sends the state of the conversation on screen to the desktop pet. */
export function PetChatSync() {
  const thinking = useText(THINKING);
  const conversationId = useShownId();
  const messages = useMessages();
  const status = useShownConversation((conversation) => conversation.status);
  const last = useRef({ key: '', phase: '', sinceSent: NEVER });

  useEffect(() => {
    if (conversationId === null) return;
    const id = `chat:${conversationId}`;
    const phase = `${id}:${status}`;
    // Also records the key and restarts the stopwatch, so call it only right before sending.
    const isNews = (key: string) => {
      if (key === last.current.key) return false;
      last.current = { key, phase, sinceSent: startStopwatch() };
      return true;
    };
    const send = () => {
      const answer = messages.findLast(({ role, isMeta }) => role === 'assistant' && !isMeta);
      const preview = getChatTextPreview(answer?.parts ?? []);
      if (!preview && status === 'ready') {
        if (isNews(`${id}:cleared`)) window.api.petChatClear(id).catch(ignore);
        return;
      }
      const text = preview || thinking;
      if (!isNews([id, status, text].join(':'))) return;
      const title = getRow(conversationId)?.title;
      window.api
        .petChatUpdate({ id, conversationId, title, text, status, updatedAt: Date.now() })
        .catch(ignore);
    };

    // The wait shrinks with the time since the last report: after 100 ms, 150 ms remain.
    // Restarting the full 250 ms on each change would hold back a fast stream until it pauses.
    const waitMs = THROTTLE_MS - last.current.sinceSent();
    if (waitMs <= 0 || phase !== last.current.phase) return send();
    const timer = setTimeout(send, waitMs);
    return () => clearTimeout(timer);
  }, [conversationId, messages, status, thinking]);
  return null;
}
