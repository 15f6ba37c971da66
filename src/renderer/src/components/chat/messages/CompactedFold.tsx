import { Archive, ChevronDown } from 'lucide-react';
import { Collapsible } from 'radix-ui';
import type { ReactNode } from 'react';

interface CompactedFoldProps {
  title: string;
  /** Only rendered while open. */
  children: ReactNode;
}

/** Collapsed messages that a compaction has replaced by a summary. */
export const CompactedFold = ({ title, children }: CompactedFoldProps) => (
  <Collapsible.Root className="compacted-messages">
    <div className="reading-inset">
      <Collapsible.Trigger>
        <Archive />
        {title}
        <ChevronDown />
      </Collapsible.Trigger>
    </div>
    <Collapsible.Content className="overflow-hidden data-[state=closed]:animate-fold data-[state=open]:animate-unfold">
      {children}
    </Collapsible.Content>
  </Collapsible.Root>
);
