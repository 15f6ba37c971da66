import { parse, stringify } from 'devalue';

import { isRecord } from './values';

/** The wire protocol between a page and the main process over the DevTools pipe: message types and serialization. */

/** The page's own origin. No server listens there: the desktop shell answers its requests from files. */
export const PAGE_ORIGIN = 'http://app.localhost';

/** Global variables of a new page; the bridge script deletes them before any other script runs. */
export const PAGE_GLOBALS = {
  call: 'desktopCall',
  start: 'desktopStart',
  receiver: 'desktopReceiver',
} as const;

/** What a page is told before it runs. */
export interface PageStart {
  /** Arguments of this window, e.g. "--window-type=pet". */
  marks: string[];
  look: PageLook;
  /** Keys that, pressed with `shortcutModifier`, go to the main process and not to the page. */
  shortcutKeys: string[];
  shortcutModifier: 'ctrlKey' | 'metaKey';
}

export interface PageLook {
  zoom: number;
  /** The colour of the frame that the system draws around the page. */
  frameColor: string;
}

/** Window state that a page reports at every change, so that the main process can read it without a request. */
export interface PageState {
  prefersDark: boolean;
  isMinimized: boolean;
  workArea: WorkArea;
}

/** The part of the screen without task bars and panels. */
export interface WorkArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A part of a floating window that takes the pointer, in pixels of the screen from the window's top left corner. */
export type PointerArea = WorkArea;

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
  /** Like an event, but queued until the page subscribes to the channel. */
  | [kind: 'kept event', channel: string, payload: unknown[]]
  | [kind: 'snapshot', stream: string, channel: string, payload: unknown]
  /** A delta: the stream's last snapshot with `added` appended to the text at `path`. */
  | [kind: 'growth', stream: string, path: (string | number)[], added: string]
  | [kind: 'look', look: PageLook];

/** Serializes with devalue, which keeps what JSON loses: missing values, dates, bytes, maps and errors. */
export const pack = (value: FromPage): string => stringify(value, { Error: takeError });
export const unpack = (text: string) => parse(text, { Error: makeError }) as FromPage;

const LONG_TEXT = 1000;
const LONG_LIST = 100;
/** With so many characters of long texts for each value of a list, escaping them takes longer than JSON saves. */
const MUCH_TEXT = 300;

/**
 * Serializes a large message. Long texts become pieces of their own, because unescaped text is parsed much faster, and
 * so do long lists that JSON keeps unchanged, because JSON takes a fifth of the time unless they are mostly long texts.
 */
export function packPieces(message: ToPage): string[] {
  const pieces: string[] = [];
  const Text = (value: unknown) =>
    typeof value === 'string' && value.length >= LONG_TEXT && pieces.push(value);
  const Json = (value: unknown) => isForJson(value) && pieces.push(JSON.stringify(value));
  const rest = stringify(message, { Error: takeError, Text, Json });
  return [rest, ...pieces];
}

export const unpackPieces = ([rest = '', ...pieces]: string[]) =>
  parse(rest, {
    Error: makeError,
    Text: (count: number) => pieces[count - 1],
    Json: (count: number): unknown => JSON.parse(pieces[count - 1] ?? ''),
  }) as ToPage;

function isForJson(value: unknown): boolean {
  if (!Array.isArray(value)) return isRecord(value) && Object.hasOwn(value, '__proto__'); // devalue refuses this key
  const seen = { values: 0, longText: 0 };
  return value.length >= LONG_LIST && isPlain(value, seen) && seen.longText < seen.values * MUCH_TEXT;
}

const MAX_DEPTH = 20;

/**
 * Whether JSON keeps the value unchanged. Counts its values and the characters of its long texts. The limit of depth also
 * ends the search in circular values.
 */
function isPlain(value: unknown, seen: { values: number; longText: number }, depth = 0): boolean {
  seen.values++;
  if (typeof value === 'string' && value.length >= LONG_TEXT) seen.longText += value.length;
  if (typeof value === 'number') return Number.isFinite(value) && !Object.is(value, -0);
  if (typeof value !== 'object') return typeof value === 'string' || typeof value === 'boolean';
  if (value === null) return true;
  if (depth === MAX_DEPTH) return false;
  // Array.from() turns holes into missing values; every() alone would skip them.
  if (Array.isArray(value)) return Array.from<unknown>(value).every((item) => isPlain(item, seen, depth + 1));
  if (Object.getPrototypeOf(value) !== Object.prototype) return false;
  for (const key in value) if (!isPlain(value[key as keyof typeof value], seen, depth + 1)) return false;
  return true;
}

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

const MAX_STREAMS = 16;

/**
 * LRU cache of the last snapshot of each stream, to which deltas are applied. Both ends keep one and evict the same
 * stream at the same moment, so the main process always knows which snapshots the page still has.
 */
export class SnapshotCache<Value> {
  #latest = new Map<string, Value>();

  get(stream: string): Value | undefined {
    return this.#latest.get(stream);
  }

  set(stream: string, value: Value): void {
    this.#latest.delete(stream); // re-inserted at the end, as the most recently used
    this.#latest.set(stream, value);
    const [oldest] = this.#latest.keys();
    if (this.#latest.size > MAX_STREAMS && oldest !== undefined) this.#latest.delete(oldest);
  }
}
