/*
 * Shows one conversation with its title, date and preview, and below them the memories taken from
 * it. Whether that list is open is decided by the parent: the button calls onToggle, and the new
 * state comes back as isOpen. Opening the conversation itself is likewise handed to the parent,
 * with the id.
 */
import { ArrowRight, ChevronRight } from 'lucide-react';

import { sayTitle } from '../../../../shared/placeholder-titles';
import type { ConversationSummary } from '../../../../shared/types/conversations';
import type { MemoryItem } from '../../../../shared/types/memory';
import { useLanguage } from '../../lib/language';
import { plainPreview } from '../../lib/plain-text';
import { Button } from '../ui/Button';
import { MEMORY_TEXT } from './memory-texts';

interface ConversationLogCardProps {
  conversation: ConversationSummary;
  /** The memories that come from it. */
  memories: readonly MemoryItem[];
  /**
   * Goes into aria-expanded as well, and the arrow's rotation is styled from that attribute, so
   * the two cannot disagree.
   */
  isOpen: boolean;
  onToggle: () => void;
  /**
   * Called with the id of this card's conversation, so one function can serve a whole list of
   * cards.
   */
  onOpenConversation: (id: string) => void;
}

/** A conversation and what is remembered of it. */
export function ConversationLogCard({
  conversation,
  memories,
  isOpen,
  onToggle,
  onOpenConversation,
}: ConversationLogCardProps) {
  const language = useLanguage();
  // Also carries the locale for the date, so that it follows the language chosen in the app and
  // not that of the system.
  const text = MEMORY_TEXT[language];
  // An estimated message count is left out rather than shown as if it were exact. An empty preview
  // leaves out its paragraph.
  const { id, title, messageCount, isCountEstimated, updatedAt, preview } = conversation;
  // When sayTitle gives an empty string, the text for untitled conversations stands in. The button
  // for the memories appears from one memory on and shows their number even while the list is
  // closed.
  return (
    <div className="flex flex-col gap-1.5 rounded-lg border bg-panel px-4 py-3">
      <div className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          <h3 className="truncate text-sm font-semibold">
            {sayTitle(title, language) || text.untitledConversation}
          </h3>
          <p className="flex flex-wrap gap-x-3 text-xs text-faint tabular-nums">
            {!isCountEstimated && <span>{text.messages(messageCount)}</span>}
            <time>{new Date(updatedAt).toLocaleString(text.locale)}</time>
          </p>
        </div>
        <Button variant="ghost" size="sm" className="-mr-2.5" onClick={() => onOpenConversation(id)}>
          {text.openConversation}
          <ArrowRight aria-hidden />
        </Button>
      </div>
      {preview && (
        <p className="line-clamp-2 text-sm wrap-anywhere text-muted-foreground">{plainPreview(preview)}</p>
      )}
      {memories.length > 0 && (
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={onToggle}
          className="group flex w-fit items-center gap-1 text-xs text-primary"
        >
          <ChevronRight className="size-3 transition-transform group-aria-expanded:rotate-90" aria-hidden />
          {`${text.dreamExtracted}: ${memories.length}`}
        </button>
      )}
      {isOpen && (
        <ul className="flex flex-col gap-1 border-l-2 pl-3 text-sm">
          {memories.map((memory) => (
            <li key={memory.id} className="wrap-anywhere">
              {memory.content}
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
