import type { ChatStatus } from '../../../../../shared/types/chat';
import type { ChatMessage } from '../../../../../shared/types/messages';
import { createChatScrollFollower, EASING_FACTOR } from '../chat-scroll-follower';

const NEAR_BOTTOM_PX = 150;
/** With these a person looks further up, or opens and reaches something. */
const KEYS_THAT_LEAVE = new Set(['ArrowUp', 'PageUp', 'Home', 'Enter', ' ', 'Tab']);

interface Shown {
  /** Another one when another conversation is on screen. */
  conversationKey: string;
  messages: ChatMessage[];
  status: ChatStatus;
}

/**
 * Keeps the end of a conversation in view while it grows. Whatever the person does in the list goes first: it then stays
 * where it is, until the person comes back to the end, sends a message or opens another conversation.
 */
export function keepEndInView(list: HTMLElement) {
  const follower = createChatScrollFollower({
    requestFrame: (draw) =>
      requestAnimationFrame(() => {
        keepPace();
        draw();
      }),
  });
  let isOn = true;
  let isAnswering = false;
  let conversationKey = '';
  let questionId = '';
  let last = { scrollTop: 0, scrollHeight: 0 };

  const follow = () => follower.follow(list, { preventScrollUp: true });
  const showEnd = () => {
    list.scrollTop = list.scrollHeight;
  };
  const distanceFromEnd = () => list.scrollHeight - list.scrollTop - list.clientHeight;
  const isNearEnd = () => distanceFromEnd() < NEAR_BOTTOM_PX;
  /** Fast models write faster than the view glides: it must not lose them. */
  const keepPace = () => {
    if (isAnswering) list.scrollTop += Math.max(0, distanceFromEnd() - NEAR_BOTTOM_PX) * EASING_FACTOR;
  };
  const letGo = () => {
    follower.cancel();
    isOn = false;
    last = { ...last, scrollTop: list.scrollTop }; // the follower's last step is still to be reported
  };

  // Much grows without a new message: text that is drawn a little later, pictures and diagrams that have been loaded.
  const sizes = new ResizeObserver(() => {
    if (!isOn) return;
    if (isAnswering || follower.isFollowing()) follow();
    else showEnd();
  });
  for (const element of [list, ...list.children]) sizes.observe(element);

  const listening = new AbortController();
  const options = { passive: true, signal: listening.signal };
  const on = <Type extends keyof HTMLElementEventMap>(
    type: Type,
    listener: (event: HTMLElementEventMap[Type]) => void,
  ) => list.addEventListener(type, listener, options);
  const takePress = ({ target }: Event) => {
    if (!belongsToAnswer(target)) letGo();
  };
  on('pointerdown', takePress);
  on('touchstart', takePress);
  on('wheel', ({ deltaY }) => {
    if (deltaY <= 0 || !isNearEnd()) letGo();
  });
  const onKey = ({ key, target }: KeyboardEvent) => {
    // Where nothing has the focus, keys scroll what was clicked last.
    const isMeant = target === document.body || list.contains(target as Node);
    if (isMeant && KEYS_THAT_LEAVE.has(key) && !belongsToAnswer(target)) letGo();
  };
  document.addEventListener('keydown', onKey, options);
  on('scroll', () => {
    const { scrollTop, scrollHeight } = list;
    const moved = scrollTop - last.scrollTop;
    const hasGrown = scrollHeight !== last.scrollHeight;
    last = { scrollTop, scrollHeight };
    if (follower.isFollowing()) return;
    // A small step up from the end is no wish to be taken back there, and what has just grown moves the view by itself.
    if (isNearEnd()) isOn ||= moved > 0;
    else if (moved < 0 && !hasGrown) isOn = false;
  });

  return {
    /** To be told of every change of what is shown. */
    update({ messages, status, ...shown }: Shown): void {
      const question = messages.findLast(({ role }) => role === 'user');
      const isSent = status === 'submitted' && question?.id !== questionId;
      const isOpened = shown.conversationKey !== conversationKey;
      questionId = question?.id ?? '';
      conversationKey = shown.conversationKey;
      isAnswering = status === 'submitted' || status === 'streaming';

      follower.cancel();
      if (isSent || isOpened) isOn = true;
      if (isSent) showQuestion(list, questionId);
      else if (isOpened) showEnd();
      if (isOn) follow();
    },
    stop(): void {
      follower.cancel();
      sizes.disconnect();
      listening.abort();
    },
  };
}

/** Whoever answers the agent wants to see what it does next. */
const belongsToAnswer = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('[data-awaits-answer]') !== null;

/** Brings what the person has just sent to the top, as far as there is text below it. */
function showQuestion(list: HTMLElement, id: string): void {
  const question = list.querySelector<HTMLElement>(`[data-message-id="${id}"][data-message-role="user"]`);
  if (question) list.scrollTop = question.offsetTop - parseFloat(getComputedStyle(question).scrollMarginTop);
}
