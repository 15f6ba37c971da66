const RESTS_AFTER_MS = 30_000;
const root = document.documentElement;

export const isResting = (): boolean => 'resting' in root.dataset;

/**
 * Marks the page as resting half a minute after the last key or movement of the pointer. Whatever only decorates stands
 * still then: the mascots, the lights behind the page, and the caret, whose blinking costs as much as the rest of the window.
 */
export function startResting(): void {
  let usedAt = 0;
  let timer = 0;
  const restInTime = () => {
    const remaining = usedAt + RESTS_AFTER_MS - performance.now();
    timer = remaining > 0 ? window.setTimeout(restInTime, remaining) : 0;
    if (remaining <= 0) root.dataset.resting = '';
  };
  const wake = () => {
    usedAt = performance.now();
    if (timer) return;
    delete root.dataset.resting;
    restInTime();
  };
  for (const type of ['pointermove', 'pointerdown', 'keydown']) {
    addEventListener(type, wake, { capture: true, passive: true });
  }
  wake();
}
