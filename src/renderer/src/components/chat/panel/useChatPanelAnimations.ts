/*
 * Starts entrance animations in layout effects, before the browser paints, so that the final state
 * does not flash up first. One effect follows the conversation, the other the greeting; both
 * return what `play` gives them, so a change or an unmount cancels their animations.
 */
import { type RefObject, useLayoutEffect } from 'react';

import type { ChatStatus } from '../../../../../shared/types/chat';
import { prefersReducedMotion } from '../../../lib/prefers-reduced-motion';

const PANE_ENTRANCE: Entrance = {
  from: { opacity: 0, transform: 'translateX(-4px)' },
  duration: 250,
  easing: 'cubic-bezier(0.33, 1, 0.68, 1)',
};

const GREETING: Record<string, Entrance> = {
  '.empty-state-mascot': {
    from: { opacity: 0, transform: 'scale(0.85)' },
    duration: 500,
    easing: 'cubic-bezier(0.2, 1.1, 0.4, 1.18)',
  },
  '.empty-state-title': {
    from: { opacity: 0, transform: 'translateY(15px)' },
    delay: 150,
    duration: 450,
    easing: 'cubic-bezier(0.25, 1, 0.5, 1)',
  },
  '.empty-state-desc': {
    from: { opacity: 0, transform: 'translateY(10px)' },
    delay: 300,
    duration: 400,
    easing: 'cubic-bezier(0.25, 1, 0.5, 1)',
  },
};

/**
 * `from` becomes the first keyframe, the other fields are passed on as timing.
 */
interface Entrance extends KeyframeEffectOptions {
  from: Keyframe;
}

interface PanelState {
  conversationId: string | null;
  isEmpty: boolean;
  status: ChatStatus;
}

/** Entrance animations: a newly opened conversation fades in, the greeting of an empty chat appears step by step. */
export function useChatPanelAnimations(
  chatPane: RefObject<HTMLElement | null>,
  { conversationId, isEmpty, status }: PanelState,
): void {
  useLayoutEffect(() => {
    if (conversationId !== null) return play([[chatPane.current, PANE_ENTRANCE]]);
  }, [chatPane, conversationId]);

  // Reduced to one boolean, so that only a change of the combined condition replays the greeting.
  const isGreeting = isEmpty && status === 'ready';
  useLayoutEffect(() => {
    if (!isGreeting) return;
    return play(
      Object.entries(GREETING).map(([selector, entrance]) => [document.querySelector(selector), entrance]),
    );
  }, [isGreeting]);
}

/** Animates the elements to their normal styles. Returns a function that cancels the animations. */
function play(entrances: [Element | null, Entrance][]): (() => void) | undefined {
  if (prefersReducedMotion()) return undefined;
  // The empty last keyframe stands for the element's own styles. `backwards` applies `from` during
  // the delay as well: otherwise the title would be visible for 150 ms, then vanish and fade in.
  // Elements that are not found are skipped.
  const animations = entrances.map(([element, { from, ...timing }]) =>
    element?.animate([from, {}], { fill: 'backwards', ...timing }),
  );
  return () => animations.forEach((animation) => animation?.cancel());
}
