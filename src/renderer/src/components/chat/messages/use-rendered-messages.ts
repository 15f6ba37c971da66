import { type RefObject, useEffect, useState } from 'react';

import type { ChatMessage } from '../../../../../shared/types/messages';

const INITIAL_RENDERED_MESSAGE_COUNT = 16;
export const RENDERED_MESSAGE_CHUNK_SIZE = 16;

/** Characters that fill a large window. */
const PAGE_CHARS = 6000;
const MESSAGE_CHARS = 200; // the spacing around a message, in characters
const MESSAGES_PER_STEP = 4;

/**
 * Pagination for performance: renders the newest messages, and older ones on request. When a conversation is opened,
 * its last page renders at once; the messages above it follow a few per animation frame.
 */
export function useRenderedMessages(
  list: RefObject<HTMLElement | null>,
  messages: ChatMessage[],
  conversationKey: string,
) {
  const [shownKey, setShownKey] = useState<string>();
  const [renderedRecentCount, setRenderedRecentCount] = useState(0);
  const [renderedCount, setRenderedCount] = useState(0);
  if (conversationKey !== shownKey) {
    setShownKey(conversationKey);
    setRenderedRecentCount(INITIAL_RENDERED_MESSAGE_COUNT);
    setRenderedCount(Math.min(countLastPage(messages), INITIAL_RENDERED_MESSAGE_COUNT));
  }

  useEffect(() => {
    if (renderedCount >= renderedRecentCount) return;
    const frame = requestAnimationFrame(() => {
      // Scroll anchoring keeps the view in place when content is inserted above it, but not at scrollTop 0.
      if (list.current?.scrollTop === 0) list.current.scrollBy(0, 1);
      setRenderedCount(Math.min(renderedCount + MESSAGES_PER_STEP, renderedRecentCount));
    });
    return () => cancelAnimationFrame(frame);
  }, [list, renderedCount, renderedRecentCount]);

  return {
    rendered: messages.slice(-renderedCount),
    /** Older messages that are rendered on request. */
    hiddenCount: Math.max(0, messages.length - renderedRecentCount),
    renderEarlier: () => setRenderedRecentCount(renderedRecentCount + RENDERED_MESSAGE_CHUNK_SIZE),
  };
}

function countLastPage(messages: ChatMessage[]): number {
  let chars = 0;
  const first = messages.findLastIndex(({ parts }) => {
    chars += MESSAGE_CHARS;
    for (const part of parts) if (part.type === 'text') chars += part.text.length;
    return chars >= PAGE_CHARS;
  });
  return messages.length - Math.max(0, first);
}
