/**
 * Asks the system setting anew at each call, so a change counts at once.
 */
export const prefersReducedMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;
