import { ChevronUp } from 'lucide-react';
import { memo, type ReactNode, useLayoutEffect, useRef } from 'react';

import type { ChatStatus } from '../../../../../shared/types/chat';
import type { CompactResult } from '../../../../../shared/types/compaction';
import type { Deliverable } from '../../../../../shared/types/deliverables';
import type { ChatMessage } from '../../../../../shared/types/messages';
import { Button } from '../../ui/Button';
import { CompactBoundary, CompactLoadingCard } from '../cards/CompactionCards';
import { StatusIndicator } from '../cards/confirmation/StatusIndicator';
import { getMessageAnimationKey } from '../chat-scroll-follower';
import { coalesceAssistantReplies } from '../message-coalesce';
import { CompactedFold } from './CompactedFold';
import { keepEndInView } from './keep-end-in-view';
import { letMessagesRise } from './let-messages-rise';
import { MessageBubble } from './MessageBubble';
import type { ReadingProps } from './MessagePartView';
import { RENDERED_MESSAGE_CHUNK_SIZE, useDrawnMessages } from './use-drawn-messages';

const TEXT = {
  en: {
    expandCompressed: (count: number) => `Expand compressed ${count} messages`,
    loadEarlier: (count: number) => `Load ${count} earlier messages`,
  },
  zh: {
    expandCompressed: (count: number) => `展开已压缩的 ${count} 条消息`,
    loadEarlier: (count: number) => `加载更早的 ${count} 条消息`,
  },
};

const NO_IDS: ReadonlySet<string> = new Set();
const NO_DELIVERABLES: Deliverable[] = [];

export interface MessageListProps extends ReadingProps {
  /** Without one, another first message means another conversation. */
  conversationId?: string | null;
  /** Oldest first. */
  messages: ChatMessage[];
  status: ChatStatus;
  isCompacting?: boolean;
  /** What the last compaction has summarised; it is folded. */
  compactedMessageIds?: ReadonlySet<string>;
  compactResult?: CompactResult | null;
  /** By the ids of messages. */
  messageDeliverables?: ReadonlyMap<string, Deliverable[]>;
  /** What the agent waits for; it outlives the list. */
  confirmations?: ReactNode;
}

/** One conversation, and at its foot what the agent is doing or waits for. */
export const MessageList = memo(function MessageList({
  conversationId,
  messages,
  status,
  isCompacting = false,
  compactedMessageIds = NO_IDS,
  compactResult,
  messageDeliverables,
  confirmations,
  ...reading
}: MessageListProps) {
  const text = TEXT[reading.language];
  const visible = messages.filter(({ isMeta }) => !isMeta);
  const old = visible.filter(({ id }) => compactedMessageIds.has(id));
  const recent = visible.filter(({ id }) => !compactedMessageIds.has(id));

  const conversationKey = conversationId ?? visible[0]?.id ?? '';
  const list = useRef<HTMLDivElement>(null);
  const { drawn, hiddenCount, drawEarlier } = useDrawnMessages(list, recent, conversationKey);
  const isAnswering = status === 'submitted' || status === 'streaming';

  const end = useRef<ReturnType<typeof keepEndInView>>(null);
  useLayoutEffect(() => {
    end.current = keepEndInView(list.current!);
    return () => end.current?.stop();
  }, []);
  useLayoutEffect(() => {
    end.current?.update({ conversationKey, messages, status });
  }, [conversationKey, messages, status, isCompacting]);

  const animationKey = getMessageAnimationKey(drawn);
  const risen = useRef({ conversationKey, ids: new Set<string | undefined>() });
  useLayoutEffect(() => {
    if (risen.current.conversationKey !== conversationKey)
      risen.current = { conversationKey, ids: new Set() };
    letMessagesRise(list.current!, risen.current.ids);
  }, [animationKey, conversationKey]);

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
        {isCompacting ? <CompactLoadingCard /> : compactResult && <CompactBoundary {...compactResult} />}
        {old.length > 0 && (
          <CompactedFold title={text.expandCompressed(old.length)}>{drawReplies(old, false)}</CompactedFold>
        )}
        {hiddenCount > 0 && (
          <div className="load-earlier">
            <Button variant="ghost" size="sm" onClick={drawEarlier}>
              <ChevronUp />
              {text.loadEarlier(Math.min(hiddenCount, RENDERED_MESSAGE_CHUNK_SIZE))}
            </Button>
          </div>
        )}
        {drawReplies(drawn, true)}
        <StatusIndicator
          status={status}
          language={reading.language}
          errorMessage={status === 'error' ? findLastError(messages) : undefined}
        />
        {confirmations}
      </div>
    </div>
  );
});

/** The very list that is stored wherever one will do, so that a bubble is not drawn again for it. */
function gatherDeliverables(
  ids: string[],
  byMessage: MessageListProps['messageDeliverables'],
): Deliverable[] {
  const lists = ids.flatMap((id) => {
    const list = byMessage?.get(id);
    return list ? [list] : [];
  });
  return lists.length > 1 ? lists.flat() : (lists[0] ?? NO_DELIVERABLES);
}

const findLastError = (messages: ChatMessage[]): string | undefined =>
  messages.flatMap(({ parts }) => parts.flatMap((part) => (part.type === 'error' ? part.text : []))).at(-1);
