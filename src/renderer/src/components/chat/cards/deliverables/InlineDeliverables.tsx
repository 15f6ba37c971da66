/*
 * Lists the deliverables it is given as small wrapping cards under a heading, and leaves opening
 * them to DeliverableCard. It keeps no state and is memoised, so its output depends on the props
 * and the language.
 */
import { Package } from 'lucide-react';
import { memo } from 'react';

import type { Deliverable } from '../../../../../../shared/types/deliverables';
import { useText } from '../../../../lib/language';
import { DeliverableCard } from './DeliverableCard';

const TEXT = {
  en: { title: 'Outputs & Deliverables', showInFolder: 'Show in folder' },
  zh: { title: '本次产出', showInFolder: '在文件夹中显示' },
};

interface InlineDeliverablesProps {
  /**
   * memo compares props by identity: a new array or a new callback on each render of the parent
   * would make this list render again each time.
   */
  deliverables: Deliverable[];
  onOpenFilePreview?: (path: string) => void;
}

/** Deliverables of one reply, listed below it. */
export const InlineDeliverables = memo(function InlineDeliverables({
  deliverables,
  onOpenFilePreview,
}: InlineDeliverablesProps) {
  const text = useText(TEXT);
  // Returns after the hook, so the hook order stays the same; an empty list leaves no heading or
  // border behind.
  if (deliverables.length === 0) return null;
  return (
    <section className="reading-inset mt-6" aria-label={text.title}>
      <p className="flex items-center gap-1.5 border-t pt-3 text-2xs font-medium tracking-wide text-faint uppercase">
        <Package className="size-3.5" />
        {text.title}
      </p>
      <ul className="mt-2 flex flex-wrap gap-2">
        {deliverables.map((deliverable) => (
          <DeliverableCard
            key={deliverable.id}
            deliverable={deliverable}
            className="max-w-65 rounded-md border bg-panel py-1 pr-1 pl-1.5"
            showInFolder={text.showInFolder}
            onOpenFilePreview={onOpenFilePreview}
          >
            <span className="block truncate text-sm font-medium group-hover:text-primary">
              {deliverable.title}
            </span>
          </DeliverableCard>
        ))}
      </ul>
    </section>
  );
});
