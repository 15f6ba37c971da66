import { useEffect, useState } from 'react';

const KEY = 'desktop_nav_expanded';

/** Whether the navigation rail is expanded; stored in localStorage. */
export function useRailExpanded() {
  const [isExpanded, setIsExpanded] = useState(() => {
    try {
      return localStorage.getItem(KEY) === 'true';
    } catch {
      return false;
    }
  });
  useEffect(() => {
    try {
      localStorage.setItem(KEY, String(isExpanded));
    } catch {
      // A full or forbidden storage: the next window begins folded.
    }
  }, [isExpanded]);
  return [isExpanded, setIsExpanded] as const;
}
