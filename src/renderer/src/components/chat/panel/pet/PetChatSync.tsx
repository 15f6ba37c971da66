import { useEffect, useRef } from 'react';

import type { Language } from '../../../../../../shared/types/settings';
import { useMessages, useShownConversation, useShownId } from '../../../../hooks/chat/open-conversations';
import { getRow } from '../../../../hooks/chat/useConversationList';
import { getChatTextPreview } from './chat-text-preview';

const THINKING = { en: 'Thinking...', zh: '正在思考...' };

/** A text that grows is told on as often as somebody can read it; its end, like its beginning, at once. */
const TELL_EVERY_MS = 250;

/** There may be no pet to listen. */
const ignore = () => {};

/** Draws nothing: tells the desktop pet what the conversation on screen is doing. */
export function PetChatSync({ language }: { language: Language }) {
  const conversationId = useShownId();
  const messages = useMessages();
  const status = useShownConversation((conversation) => conversation.status);
  const last = useRef({ key: '', moment: '', toldAt: 0 });

  useEffect(() => {
    if (conversationId === null) return;
    const id = `chat:${conversationId}`;
    const moment = `${id}:${status}`;
    const isNews = (key: string) => {
      if (key === last.current.key) return false;
      last.current = { key, moment, toldAt: Date.now() };
      return true;
    };
    const tell = () => {
      const answer = messages.findLast(({ role, isMeta }) => role === 'assistant' && !isMeta);
      const preview = getChatTextPreview(answer?.parts ?? []);
      if (!preview && status === 'ready') {
        if (isNews(`${id}:cleared`)) window.api.petChatClear(id).catch(ignore);
        return;
      }
      const text = preview || THINKING[language];
      if (!isNews([id, status, text].join(':'))) return;
      const title = getRow(conversationId)?.title;
      window.api
        .petChatUpdate({ id, conversationId, title, text, status, updatedAt: Date.now() })
        .catch(ignore);
    };

    const waitMs = last.current.toldAt + TELL_EVERY_MS - Date.now();
    if (waitMs <= 0 || moment !== last.current.moment) return tell();
    const timer = setTimeout(tell, waitMs);
    return () => clearTimeout(timer);
  }, [conversationId, messages, status, language]);
  return null;
}
