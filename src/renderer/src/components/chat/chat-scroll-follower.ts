import type { ChatMessage } from '../../../../shared/types/messages';

/** Largest scroll step per animation frame: scrolling stays smooth however fast the text grows. */
export const MAX_STEP_PX = 12;
export const MIN_STEP_PX = 1;
/** Easing: the fraction of the remaining distance that one frame scrolls. */
export const EASING_FACTOR = 0.12;
/** From this many screens on, smooth scrolling would take too long: the follower jumps close to the end first. */
const MAX_SCREENS_BEHIND = 5;

interface ScrollContainer {
  scrollTop: number;
  readonly scrollHeight: number;
  readonly clientHeight: number;
}

interface FollowOptions {
  /** Never scrolls up: a view beyond the target waits until the text has grown. */
  preventScrollUp?: boolean;
  /** Scroll target; the end by default. */
  getTargetScrollTop?: () => number;
}

interface FrameClock {
  requestFrame?: (draw: () => void) => number;
  cancelFrame?: (frame: number) => void;
}

/** Smooth auto-scroll to the end of a growing container, one step per animation frame. */
export function createChatScrollFollower({
  requestFrame = requestAnimationFrame,
  cancelFrame = cancelAnimationFrame,
}: FrameClock = {}) {
  let followed: ({ container: ScrollContainer } & FollowOptions) | undefined;
  let frame: number | undefined;

  const requestStep = () => {
    frame ??= requestFrame(step);
  };

  function step(): void {
    frame = undefined;
    if (!followed) return;
    const { container, preventScrollUp, getTargetScrollTop } = followed;
    const end = getTargetScrollTop?.() ?? container.scrollHeight - container.clientHeight;
    const target = Math.max(0, end);
    const distance = target - container.scrollTop;
    if (distance < 0 && preventScrollUp) {
      // scrollHeight is rounded and scrollTop is not: the real end may lie a fraction of a pixel beyond the target.
      if (distance <= -MIN_STEP_PX) requestStep();
    } else if (distance <= MIN_STEP_PX) {
      container.scrollTop = target;
    } else if (distance > MAX_SCREENS_BEHIND * container.clientHeight) {
      container.scrollTop = target - container.clientHeight;
      requestStep();
    } else {
      container.scrollTop += Math.min(MAX_STEP_PX, Math.max(MIN_STEP_PX, distance * EASING_FACTOR));
      requestStep();
    }
  }

  return {
    /** Can be called on every change of the text: at most one animation frame is pending. */
    follow(container: ScrollContainer, options: FollowOptions = {}): void {
      followed = { container, ...options };
      requestStep();
    },
    cancel(): void {
      followed = undefined;
      if (frame !== undefined) cancelFrame(frame);
      frame = undefined;
    },
    isFollowing: (): boolean => frame !== undefined,
  };
}

/** Key that changes when other messages are shown, but not when their content changes. */
export const getMessageAnimationKey = (messages: Pick<ChatMessage, 'id'>[]): string =>
  messages.map(({ id }) => id).join('\0');
