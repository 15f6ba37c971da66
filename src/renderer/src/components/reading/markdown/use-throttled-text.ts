import { useEffect, useEffectEvent, useState } from 'react';

const REDRAW_AFTER_MS = 50;

/**
 * Throttles the drawing of a streaming text, which arrives in more pieces than anybody can see. The time counts from the end
 * of a drawing: a long text may take longer than that to draw, and input has to get its turn.
 */
export function useThrottledText(text: string, isGrowing: boolean): string {
  const [shown, setShown] = useState(text);
  const showAll = useEffectEvent(() => setShown(text));
  useEffect(() => {
    if (!isGrowing) return;
    const timer = setInterval(showAll, REDRAW_AFTER_MS);
    return () => clearInterval(timer);
  }, [shown, isGrowing]); // begins anew with each drawing
  return isGrowing ? shown : text;
}
