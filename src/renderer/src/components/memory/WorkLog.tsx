/*
 * Lists the conversations as cards that open to show the memories that came from them. The
 * memories are grouped by conversation id once, and each card then looks up its own group. Which
 * cards are open is remembered here, and only the cards near the visible part are mounted.
 */
import { MessageSquare } from 'lucide-react';
import { useMemo, useState } from 'react';
import { Virtualizer } from 'virtua';

import type { ConversationSummary } from '../../../../shared/types/conversations';
import type { MemoryItem } from '../../../../shared/types/memory';
import { useLanguage } from '../../lib/language';
import { EmptyState } from '../ui/EmptyState';
import { ConversationLogCard } from './ConversationLogCard';
import { MEMORY_TEXT } from './memory-texts';
import { groupByProvenanceConversation } from './vector-memory-utils';

interface WorkLogProps {
  /** The newest first. */
  conversations: readonly ConversationSummary[];
  /**
   * One without a usable provenance, or from a conversation that is not in the list, appears under
   * no card.
   */
  memories: readonly MemoryItem[];
  onOpenConversation: (id: string) => void;
}

/** All conversations, each with the memories that come from it. */
export function WorkLog({ conversations, memories, onOpenConversation }: WorkLogProps) {
  const language = useLanguage();
  const memoriesOf = useMemo(() => groupByProvenanceConversation(memories), [memories]);
  // Kept here and not in the cards, because a card that is scrolled away is unmounted and would
  // forget that it was open.
  const [openIds, setOpenIds] = useState<readonly string[]>([]);
  const toggle = (id: string) =>
    setOpenIds((open) => (open.includes(id) ? open.filter((other) => other !== id) : [...open, id]));

  // Has to come after the hooks, which must run in the same order on every render.
  if (conversations.length === 0) {
    return (
      <EmptyState className="flex-1" icon={<MessageSquare />} title={MEMORY_TEXT[language].noConversations} />
    );
  }
  // Without a scrollRef the Virtualizer takes its parent element as the scroller, so no element
  // may come between them. The space at the top is therefore padding in the first row, which is
  // measured with it, and no startMargin is needed.
  return (
    <div className="min-w-0 flex-1 overflow-y-auto [scrollbar-gutter:stable]">
      <Virtualizer as="ul" item="li" data={conversations}>
        {(conversation, place) => (
          <div key={conversation.id} className={place === 0 ? 'pt-5' : undefined}>
            <div className="mx-auto max-w-4xl px-5 pb-2">
              <ConversationLogCard
                conversation={conversation}
                memories={memoriesOf.get(conversation.id) ?? []}
                isOpen={openIds.includes(conversation.id)}
                onToggle={() => toggle(conversation.id)}
                onOpenConversation={onOpenConversation}
              />
            </div>
          </div>
        )}
      </Virtualizer>
    </div>
  );
}
