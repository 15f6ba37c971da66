import { useState } from 'react';

const KEY = 'desktop_nav_expanded';

/** Whether the navigation rail shows its words. The window remembers it. */
export function useRailExpanded(): [boolean, (expanded: boolean) => void] {
  const [isExpanded, setIsExpanded] = useState(() => {
    try {
      return localStorage.getItem(KEY) === 'true';
    } catch {
      return false;
    }
  });
  return [
    isExpanded,
    (expanded) => {
      setIsExpanded(expanded);
      try {
        localStorage.setItem(KEY, String(expanded));
      } catch {
        // A full or forbidden storage: the next window begins folded.
      }
    },
  ];
}
