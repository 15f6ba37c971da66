import { Archive, ChevronDown } from 'lucide-react';
import { Collapsible } from 'radix-ui';
import { type ReactNode, useEffect, useState } from 'react';

const MESSAGES_PER_STEP = 16;

interface CompactedFoldProps {
  title: string;
  messageCount: number;
  /** Only called while open. */
  drawFirst: (count: number) => ReactNode;
}

/** Collapsed messages that a compaction has replaced by a summary. */
export const CompactedFold = ({ title, ...messages }: CompactedFoldProps) => (
  <Collapsible.Root className="compacted-messages">
    <div className="reading-inset">
      <Collapsible.Trigger>
        <Archive />
        {title}
        <ChevronDown />
      </Collapsible.Trigger>
    </div>
    <Collapsible.Content className="overflow-hidden data-[state=closed]:animate-fold data-[state=open]:animate-unfold">
      <GrowingList {...messages} />
    </Collapsible.Content>
  </Collapsible.Root>
);

/** Renders a few messages per animation frame: thousands at once would block the window for seconds. */
function GrowingList({ messageCount, drawFirst }: Omit<CompactedFoldProps, 'title'>) {
  const [renderedCount, setRenderedCount] = useState(MESSAGES_PER_STEP);
  useEffect(() => {
    if (renderedCount >= messageCount) return;
    const frame = requestAnimationFrame(() => setRenderedCount(renderedCount + MESSAGES_PER_STEP));
    return () => cancelAnimationFrame(frame);
  }, [renderedCount, messageCount]);
  return drawFirst(renderedCount);
}
