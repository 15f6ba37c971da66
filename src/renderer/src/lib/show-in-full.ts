import { prefersReducedMotion } from './prefers-reduced-motion';

/** As the `ref` of something that appears at the end of a form: scrolls just far enough to show it whole. */
export function showInFull(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest', behavior: prefersReducedMotion() ? 'auto' : 'smooth' });
}
