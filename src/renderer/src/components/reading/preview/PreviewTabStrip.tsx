/*
 * Draws the row of preview tabs and the button that closes them all. It holds no state: the open
 * tabs and the active path come from the parent, and each click goes back to it as a path. The
 * path identifies a tab throughout, as its key, as the argument of the callbacks and in the
 * comparison that marks the active one. The name is for display alone.
 */
import { FileText, Globe, X } from 'lucide-react';

import type { PreviewTab } from '../../../hooks/chat/useFilePreviewState';
import { classNames } from '../../../lib/class-names';
import { useText } from '../../../lib/language';
import { IconButton } from '../../ui/Button';

const TEXT = {
  en: { closeAll: 'Close all', close: (name: string) => `Close ${name}` },
  zh: { closeAll: '关闭全部', close: (name: string) => `关闭 ${name}` },
};

interface PreviewTabStripProps {
  tabs: PreviewTab[];
  /**
   * With null, no tab is marked as active.
   */
  activeFilePath: string | null;
  onSelectTab: (filePath: string) => void;
  onCloseTab: (filePath: string) => void;
  onCloseAll: () => void;
}

/** Tabs of the preview panel. The strip is part of the title bar: dragging it moves the window (drag region). */
export function PreviewTabStrip({
  tabs,
  activeFilePath,
  onSelectTab,
  onCloseTab,
  onCloseAll,
}: PreviewTabStripProps) {
  const text = useText(TEXT);
  return (
    <div className="drag-region flex h-9 shrink-0 items-center gap-1 border-b bg-rail px-1.5">
      <div
        role="tablist"
        className="flex min-w-0 flex-1 items-center gap-1 overflow-x-auto [scrollbar-width:none]"
      >
        {tabs.map(({ filePath, fileName, kind }) => (
          <PreviewTabButton
            key={filePath}
            name={fileName}
            tip={filePath}
            isWeb={kind === 'web'}
            isActive={filePath === activeFilePath}
            onSelect={() => onSelectTab(filePath)}
            onClose={() => onCloseTab(filePath)}
          />
        ))}
      </div>
      <IconButton label={text.closeAll} className="size-6" onClick={onCloseAll}>
        <X />
      </IconButton>
    </div>
  );
}

interface PreviewTabButtonProps {
  name: string;
  /**
   * The full path, shown as a tip: the label is cut when it is long, and files in different
   * folders can share a name.
   */
  tip: string;
  isWeb: boolean;
  isActive: boolean;
  onSelect: () => void;
  onClose: () => void;
}

/**
 * Select and close are two buttons side by side, not one inside the other: HTML forbids nested
 * buttons, and a click on the cross would also bubble to the outer one and select the tab that is
 * being closed.
 */
function PreviewTabButton({ name, tip, isWeb, isActive, onSelect, onClose }: PreviewTabButtonProps) {
  const text = useText(TEXT);
  const Icon = isWeb ? Globe : FileText;
  // React calls a ref callback when the element is attached and again when the function has
  // changed, as it does once isActive changes. So a tab that comes to the front scrolls into view,
  // whether it is new or was there before. On detaching it may get null, hence the "?.".
  const showTab = (tab: HTMLElement | null) => {
    // "nearest" scrolls only as far as needed, and not at all for a tab that is fully visible.
    if (isActive) tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  };
  return (
    <div
      ref={showTab}
      className={classNames(
        'no-drag group flex h-7 shrink-0 items-center rounded-md border text-xs',
        isActive
          ? 'bg-panel font-medium text-foreground'
          : 'border-transparent text-muted-foreground hover:bg-accent',
      )}
    >
      <button
        type="button"
        role="tab"
        aria-selected={isActive}
        data-tip={tip}
        className="flex h-full items-center gap-1.5 rounded-md pl-2"
        onClick={onSelect}
      >
        <Icon className="size-3.5 shrink-0" />
        <span className="max-w-30 truncate">{name}</span>
      </button>
      <button
        type="button"
        aria-label={text.close(name)}
        className={classNames(
          'mx-1 grid size-4.5 place-items-center rounded-xs group-hover:opacity-60 hover:bg-secondary hover:opacity-100 focus-visible:opacity-100',
          isActive ? 'opacity-40' : 'opacity-0',
        )}
        onClick={onClose}
      >
        <X className="size-3" />
      </button>
    </div>
  );
}
