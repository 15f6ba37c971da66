import { type RefObject, useEffect, useState } from 'react';

import type { ChatMessage } from '../../../../../shared/types/messages';

const INITIAL_RENDERED_MESSAGE_COUNT = 16;
export const RENDERED_MESSAGE_CHUNK_SIZE = 16;

/** As many letters as a large window shows at once. */
const PAGE_CHARS = 6000;
const MESSAGE_CHARS = 200; // the room around a message, in terms of letters
const MESSAGES_PER_STEP = 4;

/**
 * The newest of the messages: an older one costs nothing until somebody asks for it. The last page of another
 * conversation is there at once; what lies above it follows in steps that nobody feels.
 */
export function useDrawnMessages(
  list: RefObject<HTMLElement | null>,
  messages: ChatMessage[],
  conversationKey: string,
) {
  const [shownKey, setShownKey] = useState<string>();
  const [renderedRecentCount, setRenderedRecentCount] = useState(0);
  const [drawnCount, setDrawnCount] = useState(0);
  if (conversationKey !== shownKey) {
    setShownKey(conversationKey);
    setRenderedRecentCount(INITIAL_RENDERED_MESSAGE_COUNT);
    setDrawnCount(Math.min(countLastPage(messages), INITIAL_RENDERED_MESSAGE_COUNT));
  }

  useEffect(() => {
    if (drawnCount >= renderedRecentCount) return;
    const frame = requestAnimationFrame(() => {
      // The browser holds in place what is being read when something comes above it, but not at the very top.
      if (list.current?.scrollTop === 0) list.current.scrollBy(0, 1);
      setDrawnCount(Math.min(drawnCount + MESSAGES_PER_STEP, renderedRecentCount));
    });
    return () => cancelAnimationFrame(frame);
  }, [list, drawnCount, renderedRecentCount]);

  return {
    drawn: messages.slice(-drawnCount),
    /** Those that only a wish brings. */
    hiddenCount: Math.max(0, messages.length - renderedRecentCount),
    drawEarlier: () => setRenderedRecentCount(renderedRecentCount + RENDERED_MESSAGE_CHUNK_SIZE),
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
