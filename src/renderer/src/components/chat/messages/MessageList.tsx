/*
 * Draws a conversation from top to bottom: the compaction card, the fold with summarised messages,
 * the button for earlier ones, the bubbles and the status line. Meta messages are dropped first;
 * the rest is split into folded and recent ones, and useRenderedMessages decides how many of the
 * recent ones are drawn. Replies are coalesced just before drawing, so one bubble can stand for
 * several stored messages. The layout effects share the list element and the scroll follower,
 * which the first of them creates for the later ones.
 */
import { ChevronUp } from 'lucide-react';
import { memo, useEffectEvent, useLayoutEffect, useRef } from 'react';

import { describeFailure } from '../../../../../shared/describe-failure';
import type { ChatStatus } from '../../../../../shared/types/chat';
import type { CompactResult } from '../../../../../shared/types/compaction';
import type { Deliverable } from '../../../../../shared/types/deliverables';
import type { ChatMessage, ErrorPart } from '../../../../../shared/types/messages';
import type { FoundText } from '../../../hooks/chat/open-conversations';
import { useLanguage } from '../../../lib/language';
import { Button } from '../../ui/Button';
import { CompactBoundary, CompactLoadingCard } from '../cards/CompactionCards';
import { StatusIndicator } from '../cards/confirmation/StatusIndicator';
import { getMessageAnimationKey } from '../chat-scroll-follower';
import { coalesceAssistantReplies } from '../message-coalesce';
import { animateNewMessages } from './animate-new-messages';
import { CompactedFold } from './CompactedFold';
import { keepEndInView } from './keep-end-in-view';
import { MessageBubble } from './MessageBubble';
import type { ReadingProps } from './MessagePartView';
import { markFoundText, unmarkFoundText } from './show-found-text';
import { RENDERED_MESSAGE_CHUNK_SIZE, useRenderedMessages } from './use-rendered-messages';

const TEXT = {
  en: {
    expandCompressed: 'Show all earlier messages',
    // The count is what the next click adds, not all that is hidden: with 24 hidden and a chunk of
    // 16 it is 16.
    loadEarlier: (count: number) => `Load ${count} earlier messages`,
  },
  zh: {
    expandCompressed: '展开之前的全部消息',
    loadEarlier: (count: number) => `加载更早的 ${count} 条消息`,
  },
};

const NO_IDS: ReadonlySet<string> = new Set();
/**
 * One shared array, because a fresh empty one in each render would defeat the memo of every bubble
 * without deliverables.
 */
const NO_DELIVERABLES: Deliverable[] = [];

export interface MessageListProps extends ReadingProps {
  /** Without an id, another first message counts as another conversation. */
  conversationId?: string | null;
  /** Oldest first. */
  messages: ChatMessage[];
  /**
   * Both "submitted" and "streaming" count as answering; "error" makes the list look for the last
   * error part.
   */
  status: ChatStatus;
  /** Is scrolled into view. */
  found?: FoundText;
  /**
   * While true, the loading card takes the place of the summary, even if an earlier compactResult
   * is still there.
   */
  isCompacting?: boolean;
  /** Messages that the last compaction has summarised; they are collapsed. */
  compactedMessageIds?: ReadonlySet<string>;
  compactResult?: CompactResult | null;
  /** By message id. */
  messageDeliverables?: ReadonlyMap<string, Deliverable[]>;
}

/** Message list of one conversation, followed by its status. */
export const MessageList = memo(function MessageList({
  conversationId,
  messages,
  status,
  found,
  isCompacting = false,
  compactedMessageIds = NO_IDS,
  compactResult,
  messageDeliverables,
  ...reading
}: MessageListProps) {
  const language = useLanguage();
  const text = TEXT[language];
  const visible = messages.filter(({ isMeta }) => !isMeta);
  // A closed fold does not draw its messages, so a found message inside it could not be scrolled
  // to. In that case nothing is folded and the summarised messages count as recent.
  const folded = found && compactedMessageIds.has(found.messageId) ? NO_IDS : compactedMessageIds;
  const old = visible.filter(({ id }) => folded.has(id));
  const recent = visible.filter(({ id }) => !folded.has(id));

  // An empty conversation without an id has the key ''; its first visible message then changes the
  // key.
  const conversationKey = conversationId ?? visible[0]?.id ?? '';
  const list = useRef<HTMLDivElement>(null);
  const { rendered, isAtEnd, hiddenCount, renderEarlier } = useRenderedMessages(
    list,
    recent,
    conversationKey,
    found,
  );
  const isAnswering = status === 'submitted' || status === 'streaming';
  // Searches all messages, including the meta ones that are not drawn.
  const lastError = status === 'error' ? findLastError(messages) : undefined;

  const end = useRef<ReturnType<typeof keepEndInView>>(null);
  // Must stay above the effects that use end.current: layout effects of a component run in the
  // order of their declaration, so the follower exists by then.
  useLayoutEffect(() => {
    end.current = keepEndInView(list.current!);
    return () => end.current?.stop();
  }, []);
  // isCompacting is not passed on, but it swaps the card at the top and so can change the height
  // of the content.
  useLayoutEffect(() => {
    end.current?.update({ conversationKey, messages, status, isReading: found !== undefined });
  }, [conversationKey, messages, status, isCompacting, found]);

  // An effect event reads the latest rendered messages without being a dependency. Otherwise each
  // streamed change would scroll the reader back to the found text.
  const showFound = useEffectEvent(({ messageId, text: words }: FoundText) => {
    // The found message may have been merged into a reply whose bubble bears another id, so it is
    // looked up by sourceIds first. If the words cannot be marked, the whole bubble is shown.
    const reply = coalesceAssistantReplies(rendered).find(({ sourceIds }) => sourceIds.includes(messageId));
    const element = reply && list.current?.querySelector(`[data-message-id="${reply.message.id}"]`);
    if (element) end.current?.show(markFoundText(element, words) ?? element);
  });
  // The cleanup removes the marks before another found text is marked, and when the list unmounts.
  useLayoutEffect(() => {
    if (!found) return;
    showFound(found);
    return unmarkFoundText;
  }, [found]);

  const animationKey = getMessageAnimationKey(rendered);
  // Kept in a ref, since changing the set must not cause a render. Another conversation gets an
  // empty set, so ids of the previous one do not carry over.
  const animated = useRef({ conversationKey, ids: new Set<string | undefined>() });
  useLayoutEffect(() => {
    if (animated.current.conversationKey !== conversationKey)
      animated.current = { conversationKey, ids: new Set() };
    animateNewMessages(list.current!, animated.current.ids);
  }, [animationKey, conversationKey]);

  // Used for the fold and for the recent messages. The fold passes false for isAtEnd, so none of
  // its bubbles counts as last or as streaming.
  const drawReplies = (shown: ChatMessage[], isAtEnd: boolean) =>
    coalesceAssistantReplies(shown).map(({ message, sourceIds }, index, replies) => (
      <MessageBubble
        {...reading}
        key={message.id}
        message={message}
        isLast={isAtEnd && index === replies.length - 1}
        isLastMessageStreaming={isAtEnd && isAnswering}
        deliverables={gatherDeliverables(sourceIds, messageDeliverables)}
      />
    ));

  return (
    <div ref={list} className="message-list" role="log" aria-busy={isAnswering}>
      <div>
        {isCompacting ? (
          <CompactLoadingCard />
        ) : (
          compactResult && <CompactBoundary summary={compactResult.summary} />
        )}
        {old.length > 0 && (
          <CompactedFold
            title={text.expandCompressed}
            messageCount={old.length}
            drawFirst={(count) => drawReplies(old.slice(0, count), false)}
          />
        )}
        {hiddenCount > 0 && (
          <div className="load-earlier">
            <Button variant="ghost" size="sm" onClick={renderEarlier}>
              <ChevronUp />
              {text.loadEarlier(Math.min(hiddenCount, RENDERED_MESSAGE_CHUNK_SIZE))}
            </Button>
          </div>
        )}
        {drawReplies(rendered, isAtEnd)}
        {!(lastError && messages.at(-1)?.parts.includes(lastError)) && ( // else its card has said it
          <StatusIndicator
            status={status}
            errorMessage={lastError && describeFailure(lastError.text, language)}
          />
        )}
      </div>
    </div>
  );
});

/** Returns the stored array itself where possible: a new one would re-render the memoized bubble. */
function gatherDeliverables(
  ids: string[],
  byMessage: MessageListProps['messageDeliverables'],
): Deliverable[] {
  // Ids without deliverables drop out first. For two ids of which only the second has a list, that
  // very list is returned; a new array is made only when two or more have one.
  const lists = ids.flatMap((id) => {
    const list = byMessage?.get(id);
    return list ? [list] : [];
  });
  return lists.length > 1 ? lists.flat() : (lists[0] ?? NO_DELIVERABLES);
}

/**
 * Returns the object stored in the parts, not a copy: the list compares by identity to see whether
 * the last message already shows this error.
 */
const findLastError = (messages: ChatMessage[]): ErrorPart | undefined =>
  messages.flatMap(({ parts }) => parts.filter((part) => part.type === 'error')).at(-1);
