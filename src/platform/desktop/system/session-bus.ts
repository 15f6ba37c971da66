import { join } from 'node:path';

import type { MessageBus } from 'dbus-native';

const CONNECT_TIMEOUT_MS = 3_000;

/** A connection of its own to the D-Bus session of a Linux desktop; nothing where there is no such session. */
export async function connectSessionBus(): Promise<MessageBus | undefined> {
  const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env;
  const busAddress =
    DBUS_SESSION_BUS_ADDRESS || (XDG_RUNTIME_DIR && `unix:path=${join(XDG_RUNTIME_DIR, 'bus')}`);
  if (process.platform !== 'linux' || !busAddress) return undefined;

  const dbus = await import('dbus-native');
  try {
    const bus = dbus.sessionBus({ busAddress, plainValues: true });
    const { connection } = bus;
    // A lost bus or a peer's malformed call costs a tray icon; without a listener it would end the program.
    connection.on('error', () => {});
    connection.on('handlerError', () => {});
    const connected = await new Promise<boolean>((resolve) => {
      connection.once('connect', () => resolve(true));
      connection.once('error', () => resolve(false));
      connection.once('close', () => resolve(false));
      setTimeout(resolve, CONNECT_TIMEOUT_MS, false).unref();
    });
    if (connected) return bus;
    connection.stream.destroy();
  } catch {
    // An address that cannot be used is as good as none.
  }
  return undefined;
}
