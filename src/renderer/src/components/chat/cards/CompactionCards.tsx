/*
 * Shows the two stages of shortening a conversation: a status line while the summary is written,
 * and then a line that folds out to show it. Both take their words from TEXT in the current
 * language. The summary arrives with one fixed heading, which the second card swaps for the
 * heading of the language on display.
 */
import { Archive, Check, ChevronRight } from 'lucide-react';
import { Collapsible } from 'radix-ui';

import { type CompactResult, QUOTE_HEADING } from '../../../../../shared/types/compaction';
import { useText } from '../../../lib/language';
import { Spinner } from '../../ui/EmptyState';
import { RawText } from '../tools/ResultLines';

/**
 * The Chinese heading is QUOTE_HEADING itself, so there the swap leaves the summary as it is.
 */
const TEXT = {
  en: {
    label: 'Compact conversation',
    running: 'Writing a summary...',
    done: 'Compacted the earlier messages',
    quoteHeading: '\n\n## Your recent message, word for word\n',
  },
  zh: {
    label: '压缩对话',
    running: '正在生成摘要...',
    done: '已压缩较早的消息',
    quoteHeading: QUOTE_HEADING,
  },
};

/** Progress of a running compaction. Sticky, because its place in the list is far above the newest messages. */
export function CompactLoadingCard() {
  const text = useText(TEXT);
  return (
    <div className="reading-inset sticky top-3 z-sticky my-3">
      <p className="compact-card bg-card shadow-card" role="status">
        <Archive className="text-muted-foreground" />
        <strong className="shrink-0 font-medium">{text.label}</strong>
        <span className="min-w-0 flex-1 truncate text-muted-foreground">{text.running}</span>
        <Spinner />
      </p>
    </div>
  );
}

/** Marks the compacted part of the conversation and expands to its summary. */
export function CompactBoundary({ summary }: Pick<CompactResult, 'summary'>) {
  const text = useText(TEXT);
  // The heading is replaced through a function, so that a dollar sign in it is not read as a
  // replacement pattern. Only the first match is swapped: a later copy inside the quoted message
  // stays as written, and a summary without the heading is shown unchanged.
  return (
    <Collapsible.Root className="reading-inset my-3">
      <Collapsible.Trigger className="compact-card group">
        <Archive className="text-muted-foreground" />
        <strong className="shrink-0 font-medium">{text.label}</strong>
        <span className="min-w-0 flex-1 truncate text-muted-foreground">{text.done}</span>
        <Check className="text-success" />
        <ChevronRight className="text-faint transition-transform duration-base group-data-[state=open]:rotate-90" />
      </Collapsible.Trigger>
      <Collapsible.Content className="overflow-hidden data-[state=closed]:animate-fold data-[state=open]:animate-unfold">
        <div className="tool-card-body">
          <RawText className="font-sans text-sm">
            {summary.replace(QUOTE_HEADING, () => text.quoteHeading)}
          </RawText>
        </div>
      </Collapsible.Content>
    </Collapsible.Root>
  );
}
