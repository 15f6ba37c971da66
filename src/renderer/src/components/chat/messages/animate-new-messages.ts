import { prefersReducedMotion } from '../../../lib/prefers-reduced-motion';

const ENTRANCE_MS = 350;
const STAGGER_MS = 50;
const ENTRANCE: Keyframe[] = [{ opacity: 0, transform: 'translateY(16px)' }, {}];

/**
 * Entrance animation of new messages: they fade and slide in, one after another. Adds their ids to `knownIds`.
 * Messages out of view are not animated: nobody would see it, and those in view would have to wait for them.
 */
export function animateNewMessages(list: HTMLElement, knownIds: Set<string | undefined>): void {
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
    bubble.animate(ENTRANCE, {
      duration: ENTRANCE_MS,
      delay: index * STAGGER_MS,
      easing: 'cubic-bezier(0.33, 1, 0.68, 1)',
      fill: 'backwards',
    });
  }
}
