const PLAYING_TIME_MS = 30_000;

/**
 * Lets the endless CSS animations in an element rest after half a minute, each at the end of its cycle so that nothing
 * jumps. They play again while the pointer is over the element. Answers how to let go of it, so that it can
 * be the `ref` of the element.
 */
export function playForAWhile(element: HTMLElement | null): (() => void) | void {
  if (!element) return;
  // With reduced motion every animation has one short cycle: none is endless then.
  const effects = element
    .getAnimations({ subtree: true })
    .map((animation) => ({ animation, effect: animation.effect! }))
    .filter(({ effect }) => effect.getTiming().iterations === Infinity);
  const restAt = performance.now() + PLAYING_TIME_MS;
  let timer = 0;

  const rest = () => {
    for (const { effect } of effects) {
      effect.updateTiming({ iterations: (effect.getComputedTiming().currentIteration ?? 0) + 1 });
    }
  };
  const restInTime = () => {
    timer = window.setTimeout(rest, Math.max(0, restAt - performance.now()));
  };
  const play = () => {
    clearTimeout(timer);
    for (const { animation, effect } of effects) {
      const { currentTime } = animation;
      effect.updateTiming({ iterations: Infinity });
      animation.currentTime = currentTime; // go on from there, and not from where it would be by now
      animation.play();
    }
  };

  restInTime();
  element.addEventListener('pointerenter', play);
  element.addEventListener('pointerleave', restInTime);
  return () => {
    clearTimeout(timer);
    element.removeEventListener('pointerenter', play);
    element.removeEventListener('pointerleave', restInTime);
  };
}
