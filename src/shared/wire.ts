import { parse, stringify } from 'devalue';

/**
 * What travels between a page and the main process, and how. Both ends of the DevTools pipe speak this; nothing else
 * needs to know it.
 */

/** The page's own origin. No server answers there: the shell itself does, from files. */
export const PAGE_ORIGIN = 'http://app.localhost';

/** Names in the global scope of a fresh page; its bridge script takes them away before any other script runs. */
export const PAGE_GLOBALS = {
  call: 'desktopCall',
  start: 'desktopStart',
  receiver: 'desktopReceiver',
} as const;

/** What a page is told before it runs. */
export interface PageStart {
  /** Marks of this window, e.g. "--window-type=pet". */
  marks: string[];
  look: PageLook;
  /** Keys that, pressed with `shortcutModifier`, go to the main process and not to the page. */
  shortcutKeys: string[];
  shortcutModifier: 'ctrlKey' | 'metaKey';
}

export interface PageLook {
  zoom: number;
  /** For the frame that the system draws around the page. */
  frameColor: string;
}

/** What the main process wants to know at any moment without having to ask. */
export interface PageState {
  prefersDark: boolean;
  isMinimized: boolean;
  workArea: WorkArea;
}

/** The part of the screen that panels leave free. */
export interface WorkArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

export type FromPage =
  | [kind: 'request', id: number, channel: string, args: unknown[]]
  | [kind: 'file path', id: number]
  | [kind: 'state', state: PageState]
  | [kind: 'shortcut', key: string]
  | [kind: 'link', url: string]
  | [kind: 'painted', atMs: number];

export type ToPage =
  | [kind: 'answer', id: number, answer: unknown]
  | [kind: 'failure', id: number, error: unknown]
  | [kind: 'event', channel: string, payload: unknown[]]
  /** Like an event, but kept until the page listens to the channel. */
  | [kind: 'kept event', channel: string, payload: unknown[]]
  | [kind: 'snapshot', stream: string, channel: string, payload: unknown]
  /** The last snapshot of the stream again, with this text added at the end of the text that stands at `path`. */
  | [kind: 'growth', stream: string, path: (string | number)[], added: string]
  | [kind: 'look', look: PageLook];

/** As text that keeps what JSON loses: missing values, dates, bytes, maps and errors. */
export const pack = (value: FromPage): string => stringify(value, { Error: takeError });
export const unpack = (text: string) => parse(text, { Error: makeError }) as FromPage;

const LONG_TEXT = 1000;

/** Large messages go this way, and long texts in them as pieces of their own: what is not escaped is there much sooner. */
export function packPieces(message: ToPage): string[] {
  const texts: string[] = [];
  const Text = (value: unknown) =>
    typeof value === 'string' && value.length >= LONG_TEXT && texts.push(value);
  const rest = stringify(message, { Error: takeError, Text });
  return [rest, ...texts];
}

export const unpackPieces = ([rest = '', ...texts]: string[]) =>
  parse(rest, { Error: makeError, Text: (count: number) => texts[count - 1] }) as ToPage;

const takeError = (value: unknown) =>
  value instanceof Error && {
    name: value.name,
    message: value.message,
    stack: value.stack,
    ...('code' in value && { code: value.code }),
  };

function makeError({ message, ...rest }: ReturnType<typeof takeError> & object): Error {
  const error = new Error(message);
  for (const [key, value] of Object.entries(rest)) {
    Object.defineProperty(error, key, { value, configurable: true, writable: true });
  }
  return error;
}

const STREAMS_REMEMBERED = 16;

/**
 * The latest of the records that grow side by side. Both ends keep one of these and forget the same stream at the same
 * moment, so the main process always knows what the page can still build on.
 */
export class GrowingStreams<Value> {
  #latest = new Map<string, Value>();

  get(stream: string): Value | undefined {
    return this.#latest.get(stream);
  }

  set(stream: string, value: Value): void {
    this.#latest.delete(stream); // to the end, as the youngest
    this.#latest.set(stream, value);
    const [oldest] = this.#latest.keys();
    if (this.#latest.size > STREAMS_REMEMBERED && oldest !== undefined) this.#latest.delete(oldest);
  }
}
