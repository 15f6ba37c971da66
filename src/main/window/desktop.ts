/*
 * Keeps the one running desktop for the rest of the main process and sends events to all its
 * windows. Until setDesktop has been called, events are dropped silently.
 */
import type { Desktop } from '../../platform/desktop';
import type { EventChannel } from '../../shared/channel';

let desktop: Desktop | undefined;

/** Undefined only where no window exists, as in unit tests. */
export const getDesktop = (): Desktop | undefined => desktop;

export function setDesktop(started: Desktop): void {
  desktop = started;
}

/**
 * A channel without a payload takes no second argument; any other channel requires one.
 */
export function sendToAllWindows<Payload>(
  channel: EventChannel<Payload>,
  ...payload: [Payload] extends [void] ? [] : [payload: Payload]
): void {
  for (const window of desktop?.windows() ?? []) window.send(channel, ...payload);
}
