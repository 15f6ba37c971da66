/*
 * Lays out the column around a conversation list that it gets as an element. It keeps no state:
 * width, collapsed state and drag come from the parent, and a mouse press on the edge is only
 * reported back.
 */
import type { MouseEventHandler, ReactNode } from 'react';

/**
 * In pixels, as React reads a bare number.
 */
const RAIL_WIDTH = 48;

interface ChatSidebarShellProps {
  sidebarElement: ReactNode;
  sidebarCollapsed: boolean;
  sidebarWidth: number;
  isResizing: boolean;
  onStartResizing: MouseEventHandler;
}

/** Resizable column of the conversation list; collapsed it is a narrow rail. */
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
