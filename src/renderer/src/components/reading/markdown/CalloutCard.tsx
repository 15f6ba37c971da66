import { ChevronRight } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, memo, useState } from 'react';

import type { Callout } from './callout-text';
import { CALLOUT_TYPES } from './callout-types';
import type { WikiLinkHandler } from './inline-text';
import { MarkdownSegment } from './MarkdownSegment';

interface CalloutCardProps extends Callout {
  activeFilePath?: string;
  onWikiLinkClick?: WikiLinkHandler;
}

export const CalloutCard = memo(function CalloutCard({
  calloutType,
  title,
  collapsible,
  defaultOpen,
  body,
  activeFilePath,
  onWikiLinkClick,
}: CalloutCardProps) {
  const [chosen, setChosen] = useState<boolean>(); // undefined: `defaultOpen` applies, which may change while streaming
  const isOpen = chosen ?? defaultOpen;
  const look = CALLOUT_TYPES.has(calloutType) ? calloutType : 'note';
  const { icon: Icon, role } = CALLOUT_TYPES.get(look)!;
  const name = title || calloutType.charAt(0).toUpperCase() + calloutType.slice(1);

  const toggle = () => setChosen(!isOpen);
  const folding = collapsible && {
    role: 'region',
    tabIndex: 0,
    'aria-label': `${name} - ${isOpen ? '已展开' : '已折叠'}`,
    'aria-expanded': isOpen,
    // React events bubble through portals: ignores clicks in an image or diagram viewer that the card has opened.
    onClick: ({ currentTarget, target }: MouseEvent) => currentTarget.contains(target as Node) && toggle(),
    onKeyDown: (event: KeyboardEvent) => {
      if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return;
      event.preventDefault();
      toggle();
    },
  };
  return (
    <aside className={`callout callout-${look}`} data-role={role} {...folding}>
      <div className="callout-head">
        <span>
          <Icon />
        </span>
        {name}
        {collapsible && <ChevronRight data-open={isOpen || undefined} />}
      </div>
      {(isOpen || !collapsible) && body && (
        <div className="callout-body">
          <MarkdownSegment content={body} activeFilePath={activeFilePath} onWikiLinkClick={onWikiLinkClick} />
        </div>
      )}
    </aside>
  );
});
