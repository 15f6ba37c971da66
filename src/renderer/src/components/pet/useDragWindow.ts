import { type PointerEvent, useEffect, useState } from 'react';

/** Pixels that the pointer may slip during a click. */
const CLICK_SLIP = 4;

/**
 * Moves the window with the element that gets these handlers. (The browser's own drag region would hide the pointer from
 * the page.) A press that moves nothing is a click.
 */
export function useDragWindow(onClick: () => void) {
  const [grip, setGrip] = useState<{ x: number; y: number; hasMoved: boolean } | null>(null);
  useEffect(() => {
    const letGo = () => setGrip(null);
    window.addEventListener('blur', letGo);
    return () => window.removeEventListener('blur', letGo);
  }, []);

  const handlers = {
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      setGrip({ x: event.screenX - window.screenX, y: event.screenY - window.screenY, hasMoved: false });
    },
    onPointerMove({ screenX, screenY }: PointerEvent) {
      if (!grip) return;
      const [x, y] = [screenX - grip.x, screenY - grip.y];
      const slip = Math.hypot(x - window.screenX, y - window.screenY);
      if (!grip.hasMoved && slip < CLICK_SLIP) return;
      if (!grip.hasMoved) setGrip({ ...grip, hasMoved: true });
      window.moveTo(x, y);
    },
    onPointerUp() {
      if (grip && !grip.hasMoved) onClick();
      setGrip(null);
    },
    onPointerCancel: () => setGrip(null),
  };
  return { isDragged: grip !== null, handlers };
}
