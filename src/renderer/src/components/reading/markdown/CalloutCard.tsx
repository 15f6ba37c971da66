import { ChevronRight } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, type ReactNode, memo, useState } from 'react';

import { useText } from '../../../lib/language';
import type { Callout } from './callout-text';
import { CALLOUT_TYPES } from './callout-types';
import { type WikiLinkHandler, readWikiLink } from './inline-text';
import { MarkdownSegment } from './MarkdownSegment';
import { getTextContent } from './text-content';

const TEXT = {
  en: { open: (name: string) => `${name}, open`, closed: (name: string) => `${name}, closed` },
  zh: { open: (name: string) => `${name} - 已展开`, closed: (name: string) => `${name} - 已折叠` },
};

interface CalloutCardProps extends Omit<Callout, 'title' | 'body'> {
  /** Markdown, or what has been rendered from it. */
  title: ReactNode;
  body: ReactNode;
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
  const text = useText(TEXT);
  const [chosen, setChosen] = useState<boolean>(); // undefined: `defaultOpen` applies, which may change while streaming
  const isOpen = chosen ?? defaultOpen;
  const look = CALLOUT_TYPES.has(calloutType) ? calloutType : 'note';
  const { icon: Icon, role } = CALLOUT_TYPES.get(look)!;
  // The name of the type is English, and does not count for the direction of the card (`bdi`).
  const heading = title || <bdi>{calloutType.charAt(0).toUpperCase() + calloutType.slice(1)}</bdi>;
  const name = plainTitle(getTextContent(heading));
  const draw = (part: ReactNode) =>
    typeof part !== 'string' ? (
      part
    ) : (
      <MarkdownSegment content={part} activeFilePath={activeFilePath} onWikiLinkClick={onWikiLinkClick} />
    );

  const toggle = () => setChosen(!isOpen);
  const folding = collapsible && {
    role: 'region',
    tabIndex: 0,
    'aria-label': isOpen ? text.open(name) : text.closed(name),
    'aria-expanded': isOpen,
    onClick: ({ currentTarget, target }: MouseEvent) => {
      // React events bubble through portals, such as the viewer of an image in the card. Buttons in it act by themselves.
      const isOwn = currentTarget.contains(target as Node) && !(target as Element).closest('button');
      const isSelecting = getSelection()?.type === 'Range'; // the end of a drag over the text
      if (isOwn && !isSelecting) toggle();
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return;
      event.preventDefault();
      toggle();
    },
  };
  return (
    <aside className={`callout callout-${look}`} data-role={role} dir="auto" {...folding}>
      <div className="callout-head">
        <span>
          <Icon />
        </span>
        <div>{typeof heading === 'string' ? draw(asParagraph(heading)) : heading}</div>
        {collapsible && <ChevronRight data-open={isOpen || undefined} />}
      </div>
      {(isOpen || !collapsible) && body && <div className="callout-body">{draw(body)}</div>}
    </aside>
  );
});

/** Escapes what would begin a list, a heading or a quote: "1. Sowing" is a title. */
const asParagraph = (title: string): string => title.replace(/^(\d*)([-+*#>.)]+)(?=\s|$)/, '$1\\$2');

/** For screen readers. */
const plainTitle = (title: string): string =>
  title
    .replace(/\[\[([^\]]*)\]\]/g, (_link, link: string) => readWikiLink(link).label)
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/\*\*|__|==|~~|`/g, '');
