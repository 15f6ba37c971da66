import { useEffect, useState } from 'react';

const MINUTE_MS = 60_000;

const thisMinute = () => Math.floor(Date.now() / MINUTE_MS);

/**
 * Renders the component again every minute, so that texts like "5m" stay true. Without the focus the window rests, and
 * catches up when the person returns.
 */
export function useMinute(): void {
  const [, setMinute] = useState(thisMinute);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const update = () => {
      setMinute(thisMinute());
      clearTimeout(timer);
      if (document.hasFocus()) timer = setTimeout(update, MINUTE_MS - (Date.now() % MINUTE_MS));
    };
    update();
    window.addEventListener('focus', update);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('focus', update);
    };
  }, []);
}
