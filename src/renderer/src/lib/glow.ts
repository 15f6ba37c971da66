import { prefersReducedMotion } from './prefers-reduced-motion';

const STEP_MS = 1000;

/**
 * Moves the lights behind the page, which only the theme "aurora" shows. A step changes no pixel by more than one
 * shade, so it looks like steady motion, while a CSS animation would render sixty frames a second for as long as the
 * window is open.
 */
export function startGlow(): void {
  const glow = document.createElement('div');
  glow.className = 'glow';
  document.body.prepend(glow);
  setInterval(() => {
    const shown = !document.hidden && document.documentElement.classList.contains('theme-aurora');
    if (!shown || prefersReducedMotion()) return;
    const angle = performance.now() / 60_000;
    glow.style.transform = `translate(${Math.sin(angle) * 5}%, ${Math.sin(angle * 0.7) * 4}%)`;
  }, STEP_MS);
}
