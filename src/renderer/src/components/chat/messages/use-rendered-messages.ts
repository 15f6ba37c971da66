import { type RefObject, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

import type { ChatMessage } from '../../../../../shared/types/messages';
import type { FoundText } from '../../../hooks/chat/open-conversations';

const INITIAL_RENDERED_MESSAGE_COUNT = 16;
export const RENDERED_MESSAGE_CHUNK_SIZE = 16;

/** Characters that fill a large window. */
const PAGE_CHARS = 6000;
const MESSAGE_CHARS = 200; // the spacing around a message, in characters
const MESSAGES_PER_STEP = 4;

/**
 * Pagination for performance: renders the newest messages, and older ones on request. When a conversation is opened,
 * its last page renders at once; the messages above it follow a few per animation frame. A message that was found renders
 * at once, too, with the page below it; then follow those between that page and the end.
 */
export function useRenderedMessages(
  list: RefObject<HTMLElement | null>,
  messages: ChatMessage[],
  conversationKey: string,
  found?: FoundText,
) {
  const [shownKey, setShownKey] = useState<string>();
  const [shownFound, setShownFound] = useState<FoundText>();
  const [renderedRecentCount, setRenderedRecentCount] = useState(0);
  const [renderedCount, setRenderedCount] = useState(0);
  /** Messages at the end that are not rendered yet. */
  const [skippedCount, setSkippedCount] = useState(0);
  const place = found ? messages.findIndex(({ id }) => id === found.messageId) : -1;
  /** From the found message on, with the question before an answer. It stays rendered when new ones arrive below it. */
  const countFromFound = place < 0 ? 0 : messages.length - Math.max(0, place - 1);
  if (conversationKey !== shownKey || found !== shownFound) {
    setShownKey(conversationKey);
    setShownFound(found);
    if (place >= 0) {
      setRenderedRecentCount(Math.max(countFromFound, INITIAL_RENDERED_MESSAGE_COUNT));
      setRenderedCount(countFromFound);
      setSkippedCount(messages.length - place - countPage(messages.slice(place)));
    } else if (conversationKey !== shownKey) {
      setRenderedRecentCount(INITIAL_RENDERED_MESSAGE_COUNT);
      setRenderedCount(Math.min(countPage(messages.toReversed()), INITIAL_RENDERED_MESSAGE_COUNT));
      setSkippedCount(0);
    }
  }

  useEffect(() => {
    if (skippedCount === 0 && renderedCount >= renderedRecentCount) return;
    const frame = requestAnimationFrame(() => {
      if (skippedCount > 0) return setSkippedCount(Math.max(0, skippedCount - MESSAGES_PER_STEP));
      // Scroll anchoring keeps the view in place when content is inserted above it, but not at scrollTop 0.
      if (list.current?.scrollTop === 0) list.current.scrollBy(0, 1);
      setRenderedCount(Math.min(renderedCount + MESSAGES_PER_STEP, renderedRecentCount));
    });
    return () => cancelAnimationFrame(frame);
  }, [list, renderedCount, renderedRecentCount, skippedCount]);

  useEffect(() => {
    const renderAll = () => {
      setRenderedRecentCount(Infinity);
      setRenderedCount(Infinity);
      setSkippedCount(0);
    };
    const renderForPrint = () => flushSync(renderAll); // the page is printed right after this event
    window.addEventListener('beforeprint', renderForPrint);
    return () => window.removeEventListener('beforeprint', renderForPrint);
  }, []);

  return {
    rendered: messages.slice(-Math.max(renderedCount, countFromFound), messages.length - skippedCount),
    isAtEnd: skippedCount === 0,
    /** Older messages that are rendered on request. */
    hiddenCount: Math.max(0, messages.length - Math.max(renderedRecentCount, countFromFound)),
    renderEarlier: () => setRenderedRecentCount(renderedRecentCount + RENDERED_MESSAGE_CHUNK_SIZE),
  };
}

/** How many messages fill a window, and at least one. */
function countPage(messages: ChatMessage[]): number {
  let chars = 0;
  const last = messages.findIndex(({ parts }) => {
    chars += MESSAGE_CHARS;
    for (const part of parts) if (part.type === 'text') chars += part.text.length;
    return chars >= PAGE_CHARS;
  });
  return last === -1 ? messages.length : last + 1;
}
