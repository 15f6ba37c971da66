import type { EventSink } from '../../platform/desktop/types';
import { applyCarriageReturns } from '../../shared/carriage-returns';
import { endOf } from '../../shared/cut-text';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { endLineBeforeMarker, removeCwdMarkers } from './cwd-marker';
import { MAX_OUTPUT_BYTES } from './output-limits';

type Stream = 'stdout' | 'stderr';

const SEND_EVERY_MS = 50;
/** Splits between characters, because some endpoints refuse text that begins with half an emoji (a lone surrogate). */
const SMALL_CHUNKS = /.{1,1000}/gsu;
/** An unfinished line is held back up to this length, because a carriage return may begin it anew. */
const MAX_HELD_CHARS = 4000;
/** The window shows no more than this of either stream, so the rest is not sent. */
const MAX_LIVE_CHARS = 65_536;

/**
 * ANSI escape sequences for colours and the terminal title. No match extends past the next escape character, or many
 * unfinished sequences would make the regular expression very slow.
 */
const ESCAPE = String.fromCharCode(27);
const BELL = String.fromCharCode(7);
const ANSI_REGEX = new RegExp(
  `${ESCAPE}\\[[^A-Za-z${ESCAPE}]*[A-Za-z]|${ESCAPE}\\][^${BELL}${ESCAPE}]*${BELL}`,
  'g',
);

/** "Go to the first column", with which some progress bars begin their line anew. */
const TO_LINE_START = new RegExp(`${ESCAPE}\\[[01]?G`, 'g');

export const stripAnsi = (text: string): string => text.replace(TO_LINE_START, '\r').replace(ANSI_REGEX, '');

/** Output buffer of a command: keeps the end for the result, and streams the output to a window meanwhile. */
export class CommandOutput {
  /** Number of characters received, including those that were dropped from the buffer. */
  totalBytes = 0;
  /** Whether a carriage return has taken away text, as in a progress bar and in the tables of some old programs. */
  hasOverwritten = false;
  /** The window that gets the output. It may change when the command moves to the background. */
  getWindow: () => EventSink | undefined;

  readonly #chunks: string[] = [];
  #chunkBytes = 0;
  #lastLine = '';
  #unsent: Record<Stream, string> = { stdout: '', stderr: '' };
  #timer: NodeJS.Timeout | undefined;
  #isClosed = false;

  constructor(
    private readonly toolCallId: string,
    window: EventSink | undefined,
  ) {
    this.getWindow = () => window;
  }

  /** What is kept of the output, as a terminal would show it. */
  get text(): string {
    return [...this.#chunks, this.#lastLine].join('').replace(/\r$/, '');
  }

  add(piece: string, stream: Stream): void {
    if (this.#isClosed) return;
    const text = stripAnsi(piece);
    this.#keep(text);
    this.#unsent[stream] += text;
    // Throttled, because a command may print faster than a window can render.
    this.#timer ??= setTimeout(() => this.#send(), SEND_EVERY_MS);
  }

  /** Ignores all later output: what a command prints while it is being killed would arrive after its result. */
  close(finalText = ''): void {
    if (finalText) this.#keep(finalText);
    if (this.#isClosed) return;
    this.#isClosed = true;
    this.#send();
  }

  #keep(piece: string): void {
    const printed = endLineBeforeMarker(this.#lastLine + piece);
    const text = applyCarriageReturns(printed);
    this.hasOverwritten ||= text.replaceAll('\r', '').length < printed.replaceAll('\r', '').length;
    const lineStart = text.lastIndexOf('\n') + 1;
    const heldFrom = text.length - lineStart > MAX_HELD_CHARS ? text.length : lineStart;
    this.totalBytes += text.length - this.#lastLine.length;
    this.#lastLine = text.slice(heldFrom);
    this.#buffer(text.slice(0, heldFrom));
  }

  /** Buffers small chunks: the oldest are dropped whole, and dropping a huge one would leave almost nothing. */
  #buffer(text: string): void {
    for (const chunk of text.match(SMALL_CHUNKS) ?? []) this.#chunks.push(chunk);
    this.#chunkBytes += text.length;
    while (this.#chunkBytes > MAX_OUTPUT_BYTES && this.#chunks.length > 1) {
      this.#chunkBytes -= this.#chunks.shift()?.length ?? 0;
    }
  }

  #send(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    const window = this.getWindow();
    for (const stream of ['stdout', 'stderr'] as const) {
      const text = removeCwdMarkers(this.#unsent[stream]).replaceAll('\r\n', '\n');
      const data = endOf(text, MAX_LIVE_CHARS);
      this.#unsent[stream] = '';
      if (!data || !this.toolCallId || !window || window.isDestroyed()) continue;
      window.send(IPC_CHANNELS.AI_BASH_OUTPUT_STREAM, { callId: this.toolCallId, data, stream });
    }
  }
}

const inKB = (length: number) => Math.round(length / 1024);

/** The whole output, or its last half when it is too long, with a notice above. */
export function buildTruncatedOutput(
  { text, totalBytes }: Pick<CommandOutput, 'text' | 'totalBytes'>,
  limit = MAX_OUTPUT_BYTES,
): string {
  if (totalBytes <= limit) return text;
  return [
    `[输出已截断: 总计 ${inKB(totalBytes)}KB, 仅保留最后 ${inKB(limit / 2)}KB]`,
    '[提示: 使用更精确的命令缩小输出范围]',
    '',
    endOf(text, limit / 2),
  ].join('\n');
}
