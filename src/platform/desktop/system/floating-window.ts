import { setTimeout as sleep } from 'node:timers/promises';

import { startStopwatch } from '../../../shared/stopwatch';
import { type XDisplay, connectXDisplay, padded, uint16, uint32 } from './x-display';

/** In pixels of the screen, from the top left corner of the window. */
export interface PointerArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

const CHANGE_PROPERTY = 18;
const GET_PROPERTY = 20;
const GET_SELECTION_OWNER = 23;
const INTERN_ATOM = 16;
const QUERY_EXTENSION = 98;
const QUERY_TREE = 15;
const SEND_EVENT = 25;

const WM_HINTS = 35;
const WM_CLASS = 67;
const ANY_TYPE = 0;

const APPEARS_WITHIN_MS = 3_000;
const LOOK_EVERY_MS = 100;

/**
 * Makes an X11 window of another process a guest on the desktop: the keyboard stays with the window that has it, task
 * bars leave it out, and clicks beside its `setPointerAreas` go to the window below. Calls `show` when the window refuses
 * the keyboard: the desktop would else give it the keyboard, or announce that it is waiting for it. Undefined where the
 * window is not found, or where no window manager keeps a list of windows.
 */
export async function openFloatingWindow(windowClass: string, show: () => Promise<unknown>) {
  const display = await connectXDisplay();
  // Until it is shown, a window lies directly in the root window.
  const hidden = display && (await findWindow(display, windowClass, () => childrenOf(display, display.root)));
  if (hidden) refuseKeyboard(display, hidden);
  await show().catch((error: unknown) => {
    display?.close();
    throw error;
  });
  const list = display && (await internAtom(display, '_NET_CLIENT_LIST'));
  const window =
    list && (await findWindow(display, windowClass, () => getProperty(display, display.root, list)));
  if (!window) {
    display?.close();
    return undefined;
  }
  await leaveTaskBar(display, window);
  return {
    setPointerAreas: await shapeSetter(display, window),
    close: () => display.close(),
  };
}

async function findWindow(
  display: XDisplay,
  windowClass: string,
  listWindows: () => Promise<Buffer>,
): Promise<number | undefined> {
  for (const elapsed = startStopwatch(); elapsed() < APPEARS_WITHIN_MS; await sleep(LOOK_EVERY_MS)) {
    const windows = await listWindows();
    for (let at = windows.length - 4; at >= 0; at -= 4) {
      const window = windows.readUInt32LE(at);
      const names = String(await getProperty(display, window, WM_CLASS)).split('\0');
      if (names.includes(windowClass)) return window;
    }
  }
  return undefined;
}

async function childrenOf(display: XDisplay, window: number): Promise<Buffer> {
  const reply = await display.ask(QUERY_TREE, 0, uint32(window));
  return reply?.subarray(32) ?? Buffer.alloc(0);
}

/** The window manager gives the keyboard only to windows that accept it ("input" in the window's hints). */
function refuseKeyboard(display: XDisplay, window: number): void {
  const hasInput = 1;
  const hints = uint32(hasInput, 0, 0, 0, 0, 0, 0, 0, 0);
  const head = uint32(window, WM_HINTS, WM_HINTS, 32, hints.length / 4);
  display.tell(CHANGE_PROPERTY, 0, Buffer.concat([head, hints]));
}

async function leaveTaskBar(display: XDisplay, window: number): Promise<void> {
  const [state, taskBar, pager] = [
    await internAtom(display, '_NET_WM_STATE'),
    await internAtom(display, '_NET_WM_STATE_SKIP_TASKBAR'),
    await internAtom(display, '_NET_WM_STATE_SKIP_PAGER'),
  ];
  const [clientMessage, format, add, fromApplication] = [33, 32, 1, 1];
  const toWindowManager = 0x18_0000; // SubstructureNotify and SubstructureRedirect
  const event = uint32(clientMessage | (format << 8), window, state, add, taskBar, pager, fromApplication, 0);
  display.tell(SEND_EVENT, 0, Buffer.concat([uint32(display.root, toWindowManager), event]));
}

/** Where nothing draws see-through windows (no compositing manager), the rest of the window is cut off as well. */
async function shapeSetter(display: XDisplay, window: number) {
  const name = Buffer.from('SHAPE');
  const extension = await display.ask(
    QUERY_EXTENSION,
    0,
    Buffer.concat([uint16(name.length, 0), padded(name)]),
  );
  const owner = await display.ask(GET_SELECTION_OWNER, 0, uint32(await internAtom(display, '_NET_WM_CM_S0')));
  const [bounding, input] = [0, 2];
  const kind = owner?.readUInt32LE(8) ? input : bounding;
  const code = extension?.[8] ? extension.readUInt8(9) : undefined;
  return (areas: PointerArea[]): void => {
    if (code === undefined) return;
    const rectangles = areas.map(({ x, y, width, height }) => uint16(x, y, width, height));
    const setRectangles = 1;
    display.tell(code, setRectangles, Buffer.concat([uint32(kind << 8, window, 0), ...rectangles]));
  };
}

async function internAtom(display: XDisplay, name: string): Promise<number> {
  const text = Buffer.from(name);
  const reply = await display.ask(INTERN_ATOM, 0, Buffer.concat([uint16(text.length, 0), padded(text)]));
  return reply?.readUInt32LE(8) ?? 0;
}

async function getProperty(display: XDisplay, window: number, property: number): Promise<Buffer> {
  const upTo = 4096; // blocks of four bytes
  const reply = await display.ask(GET_PROPERTY, 0, uint32(window, property, ANY_TYPE, 0, upTo));
  if (!reply) return Buffer.alloc(0);
  const [unitBytes, units] = [reply.readUInt8(1) / 8, reply.readUInt32LE(16)];
  return reply.subarray(32, 32 + unitBytes * units);
}
