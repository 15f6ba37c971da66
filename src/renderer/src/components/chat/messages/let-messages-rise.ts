import { prefersReducedMotion } from '../../../lib/motion';

const RISE_MS = 350;
const STAGGER_MS = 50;
const RISING: Keyframe[] = [{ opacity: 0, transform: 'translateY(16px)' }, {}];

/**
 * Lets the messages that are new in a list rise into their places, one after another, and puts their ids to the known
 * ones. Those out of view are there at once: nobody would see them rise, and those in view need not wait for them.
 */
export function letMessagesRise(list: HTMLElement, knownIds: Set<string | undefined>): void {
  const bubbles = [...list.querySelectorAll<HTMLElement>('[data-message-id]')];
  const arrived = bubbles.filter(({ dataset }) => !knownIds.has(dataset.messageId));
  for (const { dataset } of arrived) knownIds.add(dataset.messageId);
  if (prefersReducedMotion()) return;

  const view = list.getBoundingClientRect();
  const inView = arrived.filter((bubble) => {
    const { top, bottom } = bubble.getBoundingClientRect();
    return bottom >= view.top && top <= view.bottom;
  });
  for (const [index, bubble] of inView.entries()) {
    bubble.animate(RISING, {
      duration: RISE_MS,
      delay: index * STAGGER_MS,
      easing: 'cubic-bezier(0.33, 1, 0.68, 1)',
      fill: 'backwards',
    });
  }
}
