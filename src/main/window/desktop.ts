import type { Desktop } from '../../platform/desktop';

let desktop: Desktop | undefined;

/** Missing only where no window is ever shown, as in the tests of single areas. */
export const getDesktop = (): Desktop | undefined => desktop;

export function setDesktop(started: Desktop): void {
  desktop = started;
}
