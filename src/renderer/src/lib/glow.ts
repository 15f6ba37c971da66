import { prefersReducedMotion } from './prefers-reduced-motion';
import { isResting } from './resting';

const STEP_MS = 1000;

/**
 * Moves the lights behind the page, which only the theme "aurora" shows, while somebody uses the window. A step changes
 * no pixel by more than one shade, so it looks like steady motion, while a CSS animation would render sixty frames a
 * second.
 */
export function startGlow(): void {
  const glow = document.createElement('div');
  glow.className = 'glow';
  document.body.prepend(glow);
  let timer = 0;
  let angle = 0;
  const step = () => {
    const isShown = !document.hidden && document.documentElement.classList.contains('theme-aurora');
    if (!isShown || isResting() || prefersReducedMotion()) {
      clearInterval(timer);
      timer = 0;
      return;
    }
    angle += STEP_MS / 60_000;
    glow.style.transform = `translate(${Math.sin(angle) * 5}%, ${Math.sin(angle * 0.7) * 4}%)`;
  };
  const play = () => {
    timer ||= window.setInterval(step, STEP_MS);
  };
  for (const type of ['pointermove', 'keydown']) addEventListener(type, play, { passive: true });
}
