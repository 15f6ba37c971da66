/*
 * Shows a button with the number of deliverables and, once it is pressed, a scrolling list of them
 * with a close button. The open state lives here and is handed to the popover, so the trigger, the
 * popover itself and the close button all work on the same value. Each row is a DeliverableCard,
 * which does the opening; this component only supplies its texts and passes the preview callback
 * through.
 */
import { ChevronDown, Package, X } from 'lucide-react';
import { useState } from 'react';

import type { Deliverable } from '../../../../../../shared/types/deliverables';
import { classNames } from '../../../../lib/class-names';
import { useText } from '../../../../lib/language';
import { Badge } from '../../../ui/Badge';
import { IconButton } from '../../../ui/Button';
import { Popover } from '../../../ui/Popover';
import { DeliverableCard } from './DeliverableCard';

const TEXT = {
  en: {
    deliverables: 'Session outputs',
    // The component renders nothing for an empty list, so the count is at least 1 here: 1 gives "1
    // output", 3 gives "3 outputs".
    deliverableCount: (count: number) => `${count} output${count > 1 ? 's' : ''}`,
    close: 'Close',
    showInFolder: 'Show in folder',
    fromVault: 'Local Vault File',
    fromAgent: 'AI Generated Content',
  },
  zh: {
    deliverables: '本次对话的产出',
    deliverableCount: (count: number) => `${count} 个产出`,
    close: '关闭',
    showInFolder: '在文件夹中显示',
    fromVault: '知识库中的文件',
    fromAgent: 'AI 生成的内容',
  },
};

interface DeliverableZoneProps {
  deliverables: Deliverable[];
  onOpenFilePreview?: (path: string) => void;
}

/** Popover in the top bar that lists all deliverables of the conversation. */
export function DeliverableZone({ deliverables, onOpenFilePreview }: DeliverableZoneProps) {
  // The popover is controlled: it reports its own changes through onOpenChange, and the close
  // button sets the same state directly.
  const [isOpen, setIsOpen] = useState(false);
  const text = useText(TEXT);
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on each render, also when the list goes from empty to filled.
  if (deliverables.length === 0) return null;
  // The second line of a row is the preview text; if that is empty, it names the origin instead,
  // where any source other than "file" counts as generated.
  return (
    <Popover
      open={isOpen}
      onOpenChange={setIsOpen}
      align="end"
      className="w-80 p-0"
      trigger={
        <button
          type="button"
          className="flex h-6.5 items-center gap-1.5 rounded-sm border px-2 text-xs text-muted-foreground hover:bg-accent hover:text-accent-foreground data-[state=open]:bg-accent"
          data-tip={text.deliverables}
        >
          <Package className="size-3.5" />
          {text.deliverableCount(deliverables.length)}
          <ChevronDown
            className={classNames('size-3 transition-transform duration-base', isOpen && 'rotate-180')}
          />
        </button>
      }
    >
      <header className="flex items-center gap-2 border-b py-1.5 pr-1.5 pl-3">
        <Package className="text-muted-foreground" />
        <strong className="font-medium">{text.deliverables}</strong>
        <Badge>{deliverables.length}</Badge>
        <IconButton label={text.close} className="ml-auto" onClick={() => setIsOpen(false)}>
          <X />
        </IconButton>
      </header>
      <ul className="max-h-70 overflow-y-auto p-1.5">
        {deliverables.map((deliverable) => (
          <DeliverableCard
            key={deliverable.id}
            deliverable={deliverable}
            className="rounded-sm p-1.5"
            showInFolder={text.showInFolder}
            onOpenFilePreview={onOpenFilePreview}
          >
            <span className="block truncate text-sm font-medium">{deliverable.title}</span>
            <span className="block truncate text-xs text-muted-foreground">
              {deliverable.preview || (deliverable.source === 'file' ? text.fromVault : text.fromAgent)}
            </span>
          </DeliverableCard>
        ))}
      </ul>
    </Popover>
  );
}
