import type { ChatMessage } from '../../../../shared/types/messages';

/** The largest step of one frame: the view glides, however fast the text grows. */
export const MAX_STEP_PX = 12;
export const MIN_STEP_PX = 1;
/** The share of what is left that one frame moves. */
export const EASING_FACTOR = 0.12;
/** Gliding over more screens than these would take long: an answer that arrives all at once is caught up with a leap. */
const MAX_SCREENS_BEHIND = 5;

interface ScrollContainer {
  scrollTop: number;
  readonly scrollHeight: number;
  readonly clientHeight: number;
}

interface FollowOptions {
  /** Waits for the text to catch up where the view is ahead of it. */
  preventScrollUp?: boolean;
  /** Where to go; without it, to the end. */
  getTargetScrollTop?: () => number;
}

interface FrameClock {
  requestFrame?: (draw: () => void) => number;
  cancelFrame?: (frame: number) => void;
}

/** Moves a view towards an end that may itself be moving, a little with each frame. */
export function createChatScrollFollower({
  requestFrame = requestAnimationFrame,
  cancelFrame = cancelAnimationFrame,
}: FrameClock = {}) {
  let followed: ({ container: ScrollContainer } & FollowOptions) | undefined;
  let frame: number | undefined;

  const goOn = () => {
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
      // Heights are whole numbers and places are not: the very end may lie a fraction of a pixel beyond the target.
      if (distance <= -MIN_STEP_PX) goOn();
    } else if (distance <= MIN_STEP_PX) {
      container.scrollTop = target;
    } else if (distance > MAX_SCREENS_BEHIND * container.clientHeight) {
      container.scrollTop = target - container.clientHeight;
      goOn();
    } else {
      container.scrollTop += Math.min(MAX_STEP_PX, Math.max(MIN_STEP_PX, distance * EASING_FACTOR));
      goOn();
    }
  }

  return {
    /** May be called as often as the text grows: there is never more than one frame on its way. */
    follow(container: ScrollContainer, options: FollowOptions = {}): void {
      followed = { container, ...options };
      goOn();
    },
    cancel(): void {
      followed = undefined;
      if (frame !== undefined) cancelFrame(frame);
      frame = undefined;
    },
    isFollowing: (): boolean => frame !== undefined,
  };
}

/** Another text whenever other messages are shown, whatever is written in them. */
export const getMessageAnimationKey = (messages: Pick<ChatMessage, 'id'>[]): string =>
  messages.map(({ id }) => id).join('\0');
