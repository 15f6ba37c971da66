/*
 * Plays the desktop's tray panel on a test's session bus and talks to the menus of the icons that
 * register there. Registrations arrive as D-Bus calls and leave as events, whose service name can
 * then serve as the item for menuCall.
 */
import { EventEmitter } from 'node:events';

import type { Message, MessageBus } from 'dbus-native';

import type { startSessionBus } from './played-session-bus';

/** A panel that takes tray icons; `registered` emits "item" with the name of each. */
export async function playPanel(session: Awaited<ReturnType<typeof startSessionBus>>) {
  const registered = new EventEmitter();
  const { bus } = await session.play('org.kde.StatusNotifierWatcher', '/StatusNotifierWatcher', {
    name: 'org.kde.StatusNotifierWatcher',
    properties: { IsStatusNotifierHostRegistered: { type: 'b', access: 'read', value: true } },
    methods: {
      RegisterStatusNotifierItem: {
        in: { service: 's' },
        handler: ({ service }: { service: string }) => {
          // The emitter keeps nothing for later, so a listener has to be attached before the icon
          // registers.
          registered.emit('item', service);
          return null;
        },
      },
    },
  });
  return { bus, registered };
}

/**
 * The timeout makes an icon that never answers fail the call instead of hanging the test.
 */
export const call = async (bus: MessageBus, destination: string, message: Message) =>
  bus.invoke<unknown>({ destination, ...message }, { timeout: 2_000 });

export const menuCall = (bus: MessageBus, item: string, member: string, signature: string, body: unknown[]) =>
  call(bus, item, { path: '/MenuBar', interface: 'com.canonical.dbusmenu', member, signature, body });
