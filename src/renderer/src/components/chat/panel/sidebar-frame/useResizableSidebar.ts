import { type MouseEvent as ReactMouseEvent, useEffect, useState } from 'react';

import { useMediaQuery } from '../../../../hooks/useMediaQuery';
import { toStylePixels } from '../../../../lib/style-pixels';

/** Where the text is magnified as well, a column beside the chat would leave no room for it. */
const NARROW_WINDOW_PX = 640;

/** Where the drag of the edge began. */
interface Drag {
  x: number;
  width: number;
}

/** The width of a side column whose edge can be dragged. Nothing of it is stored. */
export function useResizableSidebar({ minWidth = 160, maxWidth = 450, initialWidth = 240 } = {}) {
  const isWindowNarrow = useMediaQuery(`(max-width: ${NARROW_WINDOW_PX}px)`);
  const [isCollapsed, setIsCollapsed] = useState<boolean>(); // as the person wants it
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
      event.preventDefault(); // no text is to be selected on the way
      setDrag({ x: event.clientX, width: sidebarWidth });
    },
    toggleSidebarCollapsed: () => setIsCollapsed(!sidebarCollapsed),
  };
}
