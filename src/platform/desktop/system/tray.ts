import { Socket } from 'node:net';

import type { DefinedInterface, Message, MessageBus } from 'dbus-native';

import { connectSessionBus, sessionBusAddress } from './session-bus';
import type { TrayMenu } from './tray-menu';

export interface TrayOptions {
  /** The bytes of a PNG picture. */
  icon: Uint8Array;
  tooltip: string;
  menu: TrayMenu;
  onClick: () => void;
}

export interface Tray {
  setMenu(menu: TrayMenu): void;
  setOnClick(onClick: () => void): void;
  /** False when the session of its panel has ended, or when the program was moved to another one. */
  isInSession(): boolean;
  destroy(): void;
}

const WATCHER = 'org.kde.StatusNotifierWatcher'; // the panel's D-Bus service, under this name on every desktop
const WATCHER_PATH = '/StatusNotifierWatcher';
const MENU_PATH = '/MenuBar';
const ICON_SIZES = [16, 22, 24, 32, 48]; // panels take the one that fits and scale badly
const CALL_TIMEOUT_MS = 3_000;

let traysMade = 0;

/**
 * Shows a tray icon on a Linux desktop, as soon as a panel is there that takes one: at a log-in it may start later than
 * we. Undefined on other systems and without a session.
 */
export async function createTray({ icon, tooltip, ...options }: TrayOptions): Promise<Tray | undefined> {
  const address = sessionBusAddress();
  const bus = await connectSessionBus();
  if (!bus) return undefined;
  let { menu, onClick } = options;
  let item: Promise<TrayItem> | undefined;

  const register = async () => {
    if (!(await hasPanel(bus))) return;
    item ??= exportItem(bus, tooltip, icon, menu, () => onClick());
    await askWatcher(bus, {
      interface: WATCHER,
      member: 'RegisterStatusNotifierItem',
      signature: 's',
      body: [(await item).name],
    });
  };
  // Errors and timeouts are ignored: the icon may still be shown, and the program works without it.
  const tryToRegister = () => register().catch(() => {});

  // Registers the icon when a panel starts, also for the second time.
  const ownerChanged = {
    path: '/org/freedesktop/DBus',
    interface: 'org.freedesktop.DBus',
    member: 'NameOwnerChanged',
  };
  bus.signals.on(bus.mangle(ownerChanged), ([changed, , owner]: string[]) => {
    if (changed === WATCHER && owner) void tryToRegister();
  });
  await bus.addMatch(
    `type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='${WATCHER}'`,
  );
  await tryToRegister();

  // The connection must not keep the process alive.
  if (bus.connection.stream instanceof Socket) bus.connection.stream.unref();
  return {
    setMenu(changed) {
      menu = changed;
      if (!bus.connection.stream.destroyed) void item?.then((shown) => shown.setMenu(changed));
    },
    setOnClick(next) {
      onClick = next;
    },
    isInSession: () => !bus.connection.stream.destroyed && address === sessionBusAddress(),
    destroy: () => void bus.close(),
  };
}

async function hasPanel(bus: MessageBus): Promise<boolean> {
  const question = {
    interface: 'org.freedesktop.DBus.Properties',
    member: 'Get',
    signature: 'ss',
    body: [WATCHER, 'IsStatusNotifierHostRegistered'],
  };
  return askWatcher(bus, question).then(
    () => true, // also when its list of icons is not open yet: it remembers them
    () => false,
  );
}

async function askWatcher(bus: MessageBus, question: Message): Promise<unknown> {
  return bus.invoke({ destination: WATCHER, path: WATCHER_PATH, ...question }, { timeout: CALL_TIMEOUT_MS });
}

interface TrayItem {
  name: string;
  setMenu: (menu: TrayMenu) => void;
}

async function exportItem(
  bus: MessageBus,
  tooltip: string,
  icon: Uint8Array,
  menu: TrayMenu,
  click: () => void,
): Promise<TrayItem> {
  const [{ createTrayMenu }, pixmaps] = await Promise.all([import('./tray-menu'), drawIcon(icon)]);
  const trayMenu = createTrayMenu(menu);
  await bus.export(MENU_PATH, trayMenu.definition);
  await bus.export('/StatusNotifierItem', await describeItem(tooltip, pixmaps, () => setImmediate(click)));
  const name = `org.kde.StatusNotifierItem-${process.pid}-${++traysMade}`;
  await bus.requestName(name, 0);
  return { name, setMenu: (next) => trayMenu.set(next) };
}

type Pixmap = [width: number, height: number, argb: Buffer];

async function drawIcon(png: Uint8Array): Promise<Pixmap[]> {
  const { default: sharp } = await import('sharp');
  return Promise.all(
    ICON_SIZES.map(async (size): Promise<Pixmap> => {
      const background = { r: 0, g: 0, b: 0, alpha: 0 };
      const fitted = sharp(png).resize(size, size, { fit: 'contain', background });
      const pixels = await fitted.toColourspace('srgb').ensureAlpha().raw().toBuffer();
      // From red, green, blue, alpha to alpha first.
      for (let at = 0; at < pixels.length; at += 4) {
        pixels.writeUInt32BE(((pixels.readUInt32BE(at) >>> 8) | (pixels.readUInt8(at + 3) << 24)) >>> 0, at);
      }
      return [size, size, pixels];
    }),
  );
}

async function describeItem(title: string, pixmaps: Pixmap[], click: () => void): Promise<DefinedInterface> {
  const { defineInterface } = await import('dbus-native');
  const constant = (type: string, value: unknown) => ({ type, access: 'read' as const, value });
  const position = { x: 'i', y: 'i' };
  const clicked = () => {
    click();
    return null;
  };
  return defineInterface({
    name: 'org.kde.StatusNotifierItem',
    properties: {
      Category: constant('s', 'ApplicationStatus'),
      Id: constant('s', title),
      Title: constant('s', title),
      Status: constant('s', 'Active'),
      WindowId: constant('i', 0),
      IconName: constant('s', ''),
      IconPixmap: constant('a(iiay)', pixmaps),
      ToolTip: constant('(sa(iiay)ss)', ['', [], title, '']),
      ItemIsMenu: constant('b', false),
      Menu: constant('o', MENU_PATH),
    },
    signals: { NewTitle: {}, NewIcon: {}, NewToolTip: {}, NewStatus: { args: { status: 's' } } },
    methods: {
      Activate: { in: position, handler: clicked },
      SecondaryActivate: { in: position, handler: clicked },
      ContextMenu: { in: position, handler: () => null }, // panels draw the menu themselves
      Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => null },
    },
  });
}
