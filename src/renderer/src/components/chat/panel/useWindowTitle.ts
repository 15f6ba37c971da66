import { useEffect } from 'react';

const PROGRAM = 'Marigrove AI';

/** Names what the screen shows in the title of the window, which task bars show. */
export function useWindowTitle(shown: string): void {
  useEffect(() => {
    document.title = shown ? `${shown} – ${PROGRAM}` : PROGRAM;
    return () => void (document.title = PROGRAM);
  }, [shown]);
}
