import type { Desktop } from '../../platform/desktop';

let desktop: Desktop | undefined;

/** Undefined only where no window exists, as in unit tests. */
export const getDesktop = (): Desktop | undefined => desktop;

export function setDesktop(started: Desktop): void {
  desktop = started;
}
