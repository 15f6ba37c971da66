import type { ChatStatus } from '../../../../../shared/types/chat';
import type { ChatMessage, MessagePart } from '../../../../../shared/types/messages';
import { createChatScrollFollower, EASING_FACTOR } from '../chat-scroll-follower';
import { createReadingPlace } from './reading-place';

const NEAR_BOTTOM_PX = 150;
/** Keys that scroll up, or that open or focus something in the list. They pause the auto-scroll. */
const KEYS_THAT_LEAVE = new Set(['ArrowUp', 'PageUp', 'Home', 'Enter', ' ', 'Tab']);

interface Shown {
  /** Changes when another conversation is shown. */
  conversationKey: string;
  messages: ChatMessage[];
  status: ChatStatus;
  /** The person has looked up an earlier message: a queued one that leaves does not take them away from it. */
  isReading: boolean;
}

/**
 * Auto-scroll: keeps the end of a conversation in view while it grows. Any action of the person in the list pauses
 * it, until the person scrolls back to the end, sends a message, opens another conversation, or is asked something: an
 * unseen question would lapse, and take the next message for its answer.
 */
export function keepEndInView(list: HTMLElement) {
  const follower = createChatScrollFollower({
    requestFrame: (draw) =>
      requestAnimationFrame(() => {
        catchUp();
        draw();
      }),
  });
  const readingPlace = createReadingPlace(list);
  let isAutoScrolling = true;
  let isAnswering = false;
  let conversationKey = '';
  let questionId = '';
  let isAsked = false;
  let last = { scrollTop: 0, scrollHeight: 0 };

  const follow = () => follower.follow(list, { preventScrollUp: true });
  const showEnd = () => {
    list.scrollTop = list.scrollHeight;
  };
  const distanceFromEnd = () => list.scrollHeight - list.scrollTop - list.clientHeight;
  const isNearEnd = () => distanceFromEnd() < NEAR_BOTTOM_PX;
  /** Catches up with a model that writes faster than the smooth scrolling moves. */
  const catchUp = () => {
    if (isAnswering) list.scrollTop += Math.max(0, distanceFromEnd() - NEAR_BOTTOM_PX) * EASING_FACTOR;
  };
  const pauseAutoScroll = () => {
    follower.cancel();
    if (isAutoScrolling) readingPlace.remember();
    isAutoScrolling = false;
    last = { ...last, scrollTop: list.scrollTop }; // the follower's last scroll event is still to come
  };

  // The height also changes without a new message: text that renders a little later, images and diagrams that load.
  const sizes = new ResizeObserver(() => {
    if (!isAutoScrolling) readingPlace.restore();
    else if (isAnswering || follower.isFollowing()) follow();
    else showEnd();
  });
  for (const element of [list, ...list.children]) sizes.observe(element, { box: 'border-box' });

  const listening = new AbortController();
  const options = { passive: true, signal: listening.signal };
  const on = <Type extends keyof HTMLElementEventMap>(
    type: Type,
    listener: (event: HTMLElementEventMap[Type]) => void,
  ) => list.addEventListener(type, listener, options);
  const handlePress = ({ target }: Event) => {
    if (!belongsToAnswer(target)) pauseAutoScroll();
  };
  on('pointerdown', handlePress);
  on('touchstart', handlePress);
  on('wheel', ({ deltaY }) => {
    if (deltaY <= 0 || !isNearEnd()) pauseAutoScroll();
  });
  const onKey = ({ key, target }: KeyboardEvent) => {
    // Without a focused element, the keys scroll what was clicked last.
    const isMeant = target === document.body || list.contains(target as Node);
    if (isMeant && KEYS_THAT_LEAVE.has(key) && !belongsToAnswer(target)) pauseAutoScroll();
  };
  document.addEventListener('keydown', onKey, options);
  on('scroll', () => {
    const { scrollTop, scrollHeight } = list;
    const moved = scrollTop - last.scrollTop;
    const hasGrown = scrollHeight !== last.scrollHeight;
    last = { scrollTop, scrollHeight };
    if (follower.isFollowing()) return;
    // Near the end only scrolling down resumes the auto-scroll. Further up, scrolling up pauses it, unless the height
    // has changed: that moves the view as well.
    if (isNearEnd()) isAutoScrolling ||= moved > 0;
    else if (moved < 0 && !hasGrown) isAutoScrolling = false;
  });

  on('scrollend', () => {
    if (!isAutoScrolling) readingPlace.remember();
  });

  return {
    /** Must be called after every change of the messages or the status. */
    update({ messages, status, isReading, ...shown }: Shown): void {
      const question = messages.findLast(({ role }) => role === 'user');
      const isSent = status === 'submitted' && question?.id !== questionId && !isReading;
      const isOpened = shown.conversationKey !== conversationKey;
      const wasAsked = isAsked;
      isAsked = messages.at(-1)?.parts.some(awaitsAnswer) ?? false;
      questionId = question?.id ?? '';
      conversationKey = shown.conversationKey;
      isAnswering = status === 'submitted' || status === 'streaming';

      follower.cancel();
      if (isSent || isOpened || (isAsked && !wasAsked)) isAutoScrolling = true;
      if (isSent) showQuestion(list, questionId);
      else if (isOpened) showEnd();
      if (isAutoScrolling) follow();
    },
    /** Scrolls a found text into the upper half of the view, where it stays. */
    show(text: Element | Range): void {
      const distance = text.getBoundingClientRect().top - list.getBoundingClientRect().top;
      list.scrollTop += distance - list.clientHeight / 4;
      pauseAutoScroll();
      readingPlace.remember();
    },
    stop(): void {
      follower.cancel();
      sizes.disconnect();
      listening.abort();
    },
  };
}

const awaitsAnswer = (part: MessagePart): boolean =>
  part.type === 'tool_call' && part.hil === true && part.status === 'calling';

/** Clicks and keys in a card that awaits an answer do not pause: the person wants to see what the agent does next. */
const belongsToAnswer = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('[data-awaits-answer]') !== null;

/** Scrolls the message that was just sent to the top, as far as there is content below it. */
function showQuestion(list: HTMLElement, id: string): void {
  const question = list.querySelector<HTMLElement>(`[data-message-id="${id}"][data-message-role="user"]`);
  if (question) list.scrollTop = question.offsetTop - parseFloat(getComputedStyle(question).scrollMarginTop);
}
