import type { EventChannel } from '../../shared/channel';
import type { PointerArea, WorkArea } from '../../shared/wire';

/** Incremental update: the payload equals the one sent before it, except for text appended to one of its strings. */
export interface Growth {
  /** The path of that string in the payload, e.g. ['message', 'parts', 2, 'text']. */
  path: (string | number)[];
  added: string;
}

/** The part of a window that is needed to send events to it. Tests pass in a fake that records them. */
export interface EventSink {
  /** Dropped while the window has no page. */
  send<Payload>(
    channel: EventChannel<Payload>,
    ...payload: [Payload] extends [void] ? [] : [payload: Payload]
  ): void;
  /**
   * Like `send`, for a streaming record that is sent again and again while a text in it grows. With `growth`, only the
   * added text is transferred; the page's listeners still get whole payloads, in order. A page that falls far behind
   * may skip some of them. `stream` identifies the record, since several may grow on one channel at the same time.
   */
  sendGrowing<Payload>(
    channel: EventChannel<Payload>,
    stream: string,
    payload: Payload,
    growth?: Growth,
  ): void;
  isDestroyed(): boolean;
}

/**
 * Handle of a window in the main process. It is valid until `close` or until the program quits: when the person closes
 * the page, the window counts as hidden, and `show` opens the page again. Calls that need the page wait for it to open.
 */
export interface DesktopWindow extends EventSink {
  readonly id: number;
  show(): void;
  hide(): void;
  focus(): void;
  minimize(): void;
  maximize(): void;
  restore(): void;
  isMinimized(): boolean;
  isVisible(): boolean;
  /** For good: the handle is of no use afterwards. */
  close(): void;
  /** Like `send`, but the event is queued until the page has loaded and listens to the channel. */
  sendWhenHeard<Payload>(
    channel: EventChannel<Payload>,
    ...payload: [Payload] extends [void] ? [] : [payload: Payload]
  ): void;
  /** The person closed the window, or its browser ended. */
  onClosed(listener: () => void): void;
  setZoom(factor: number): void;
  /** These keys, pressed with Control (Command on macOS), come here instead of to the page. */
  onShortcut(keys: string[], listener: (key: string) => void): void;
  /** The colour of the window's frame, where the system lets us choose it, and of the window while its page loads. */
  setFrameColor(color: string): void;
  /** A floating window takes clicks only in these areas, where the desktop can do that; others take them everywhere. */
  setPointerAreas(areas: PointerArea[]): void;
}

export interface WindowOptions {
  width: number;
  height: number;
  /** The size above is then the one that the window gets when it is restored. */
  isMaximized?: boolean;
  /** The position of the window, given the work area: the part of the screen without panels. */
  place?: (workArea: WorkArea) => { x: number; y: number };
  /** Query string of the page's URL, e.g. "windowType=pet". */
  query?: string;
  /** Labels by which the bridge script in the page recognises this window. */
  marks?: string[];
  zoom?: number;
  frameColor?: string;
  /**
   * Without a frame, transparent, above all others, and shown without taking the keyboard. Where that is impossible, it
   * is a plain window. The page finds "floating" in its query where it worked.
   */
  isFloating?: boolean;
  /** Window title until the page sets its own. A plain window of its own title keeps its size from the last time. */
  title?: string;
}
