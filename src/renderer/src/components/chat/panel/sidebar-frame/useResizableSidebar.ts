import { type MouseEvent as ReactMouseEvent, useEffect, useState } from 'react';

import { useIsWindowWide } from '../../../../hooks/useIsWindowWide';
import { toStylePixels } from '../../../../lib/style-pixels';

/** In a narrower window the sidebar starts collapsed: with zoomed text it would leave no room for the chat. */
const NARROW_WINDOW_PX = 720;

/** Pointer position and sidebar width at the start of the drag. */
interface Drag {
  x: number;
  width: number;
}

/** Width and collapsed state of a resizable sidebar. Neither is stored. */
export function useResizableSidebar({ minWidth = 160, maxWidth = 450, initialWidth = 240 } = {}) {
  const isWindowNarrow = !useIsWindowWide(NARROW_WINDOW_PX);
  const [isCollapsed, setIsCollapsed] = useState<boolean>(); // undefined until the person toggles it
  const sidebarCollapsed = isCollapsed ?? isWindowNarrow;
  const [sidebarWidth, setSidebarWidth] = useState(initialWidth);
  const [drag, setDrag] = useState<Drag | null>(null);

  useEffect(() => {
    if (!drag) return;
    const resize = ({ clientX }: MouseEvent) =>
      setSidebarWidth(Math.min(maxWidth, Math.max(minWidth, drag.width + toStylePixels(clientX - drag.x))));
    const end = () => setDrag(null);
    window.addEventListener('mousemove', resize);
    window.addEventListener('mouseup', end);
    document.documentElement.classList.add('resizing-column');
    return () => {
      window.removeEventListener('mousemove', resize);
      window.removeEventListener('mouseup', end);
      document.documentElement.classList.remove('resizing-column');
    };
  }, [drag, minWidth, maxWidth]);

  return {
    sidebarCollapsed,
    sidebarWidth,
    isResizing: drag !== null,
    startResizing: (event: ReactMouseEvent) => {
      event.preventDefault(); // prevents text selection while dragging
      setDrag({ x: event.clientX, width: sidebarWidth });
    },
    toggleSidebarCollapsed: () => setIsCollapsed(!sidebarCollapsed),
  };
}
