import type { EventChannel } from '../../shared/channel';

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
 * A window as the main process holds it. The handle lives until the program quits: when the person closes the page,
 * the window counts as hidden, and `show` opens the page again.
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
  close(): void;
}
