import type { EventChannel } from '../../shared/channel';
import type { WorkArea } from '../../shared/wire';

/** Says that a payload equals the one sent before it, but for text added at the end of one of its texts. */
export interface Growth {
  /** Where that text stands in the payload, e.g. ['message', 'parts', 2, 'text']. */
  path: (string | number)[];
  added: string;
}

/** Whoever reports to a window needs no more of it than this; a test hands in a list that records. */
export interface EventSink {
  /** Dropped while the window has no page. */
  send<Payload>(
    channel: EventChannel<Payload>,
    ...payload: [Payload] extends [void] ? [] : [payload: Payload]
  ): void;
  /**
   * Like `send`, for a record that is sent again and again while a text in it grows. With `growth`, only the added
   * text crosses to the page, whose listeners still get the whole payload, each one, in order. `stream` tells
   * records apart that grow side by side on one channel.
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
 * A window as the main process holds it. The handle lives until `close` or until the program quits: when the person
 * closes the page, the window counts as hidden, and `show` opens the page again. What needs the page waits for it.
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
  /** Like `send`, but the event waits until the page is there and listens to the channel. */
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
}

export interface WindowOptions {
  width: number;
  height: number;
  /** The size above is then the one that the window shrinks to. */
  isMaximized?: boolean;
  /** Where the window opens, given the part of the screen that panels leave free. */
  place?: (workArea: WorkArea) => { x: number; y: number };
  /** Put behind the page's address, e.g. "windowType=pet". */
  query?: string;
  /** What the bridge script in the page can tell this window by. */
  marks?: string[];
  zoom?: number;
  frameColor?: string;
}
