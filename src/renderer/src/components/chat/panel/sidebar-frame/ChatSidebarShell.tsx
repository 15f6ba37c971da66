import type { MouseEventHandler, ReactNode } from 'react';

const RAIL_WIDTH = 48;

interface ChatSidebarShellProps {
  sidebarElement: ReactNode;
  sidebarCollapsed: boolean;
  sidebarWidth: number;
  isResizing: boolean;
  onStartResizing: MouseEventHandler;
}

/** The column of the conversation list: a rail, or as wide as the person drags its edge. */
export function ChatSidebarShell({
  sidebarElement,
  sidebarCollapsed,
  sidebarWidth,
  isResizing,
  onStartResizing,
}: ChatSidebarShellProps) {
  return (
    <div
      className="relative h-full shrink-0 border-r bg-rail"
      style={{ width: sidebarCollapsed ? RAIL_WIDTH : sidebarWidth }}
    >
      {!sidebarCollapsed && (
        <div className="column-edge" data-resizing={isResizing || undefined} onMouseDown={onStartResizing} />
      )}
      {sidebarElement}
    </div>
  );
}
