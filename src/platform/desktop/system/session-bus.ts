import { join } from 'node:path';

import type { MessageBus } from 'dbus-native';

import { endsWithin } from '../../../shared/wait-at-most';

const CONNECT_TIMEOUT_MS = 3_000;

/** Undefined where there is no session. */
export function sessionBusAddress(): string | undefined {
  const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env;
  if (process.platform !== 'linux') return undefined;
  return DBUS_SESSION_BUS_ADDRESS || (XDG_RUNTIME_DIR && `unix:path=${join(XDG_RUNTIME_DIR, 'bus')}`);
}

/** Opens a new connection to the D-Bus session bus of a Linux desktop; undefined when there is none. */
export async function connectSessionBus(): Promise<MessageBus | undefined> {
  const busAddress = sessionBusAddress();
  if (!busAddress) return undefined;

  const dbus = await import('dbus-native');
  try {
    const bus = dbus.sessionBus({ busAddress, plainValues: true });
    const { connection } = bus;
    // An "error" event without a listener would crash the program, and a lost bus should only cost the tray icon.
    connection.on('error', () => {});
    connection.on('handlerError', () => {});
    const connected = new Promise<void>((resolve, reject) => {
      connection.once('connect', resolve);
      connection.once('error', reject);
      connection.once('close', reject);
    });
    if (await endsWithin(CONNECT_TIMEOUT_MS, connected).catch(() => false)) return bus;
    connection.stream.destroy();
  } catch {
    // An invalid address counts as no session bus.
  }
  return undefined;
}
