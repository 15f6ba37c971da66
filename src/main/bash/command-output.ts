import type { EventSink } from '../../platform/desktop/types';
import { endOf } from '../../shared/cut-text';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { MAX_OUTPUT_BYTES, TRUNCATED_TAIL_BYTES } from './output-limits';

type Stream = 'stdout' | 'stderr';

const SEND_EVERY_MS = 50;
/** Splits between characters, because some endpoints refuse text that begins with half an emoji (a lone surrogate). */
const SMALL_CHUNKS = /.{1,1000}/gsu;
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

export const stripAnsi = (text: string): string => text.replace(ANSI_REGEX, '');

/** Output buffer of a command: keeps the end for the result, and streams the output to a window meanwhile. */
export class CommandOutput {
  readonly chunks: string[] = [];
  /** Number of characters received, including those that were dropped from the buffer. */
  totalBytes = 0;
  /** The window that gets the output. It may change when the command moves to the background. */
  getWindow: () => EventSink | undefined;

  #chunkBytes = 0;
  #unsent: Record<Stream, string> = { stdout: '', stderr: '' };
  #timer: NodeJS.Timeout | undefined;
  #isClosed = false;

  constructor(
    private readonly toolCallId: string,
    window: EventSink | undefined,
  ) {
    this.getWindow = () => window;
  }

  add(piece: string, stream: Stream): void {
    if (this.#isClosed) return;
    const text = stripAnsi(piece).replaceAll('\r', '');
    this.#keep(text);
    this.#unsent[stream] += text;
    // Throttled, because a command may print faster than a window can render.
    this.#timer ??= setTimeout(() => this.#send(), SEND_EVERY_MS);
  }

  /** Ignores all later output: what a command prints while it is being killed would arrive after its result. */
  close(finalText = ''): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    if (finalText) this.#keep(finalText);
    this.#send();
  }

  /** Buffers small chunks: the oldest are dropped whole, and dropping a huge one would leave almost nothing. */
  #keep(text: string): void {
    for (const chunk of text.match(SMALL_CHUNKS) ?? []) this.chunks.push(chunk);
    this.totalBytes += text.length;
    this.#chunkBytes += text.length;
    while (this.#chunkBytes > MAX_OUTPUT_BYTES && this.chunks.length > 1) {
      this.#chunkBytes -= this.chunks.shift()?.length ?? 0;
    }
  }

  #send(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    const window = this.getWindow();
    for (const stream of ['stdout', 'stderr'] as const) {
      const data = endOf(this.#unsent[stream], MAX_LIVE_CHARS);
      this.#unsent[stream] = '';
      if (!data || !this.toolCallId || !window || window.isDestroyed()) continue;
      window.send(IPC_CHANNELS.AI_BASH_OUTPUT_STREAM, { callId: this.toolCallId, data, stream });
    }
  }
}

const inKB = (length: number) => Math.round(length / 1024);

/** The output for the model: complete, or truncated to its end with a notice above. */
export function buildTruncatedOutput({
  chunks,
  totalBytes,
}: Pick<CommandOutput, 'chunks' | 'totalBytes'>): string {
  if (totalBytes <= MAX_OUTPUT_BYTES) return chunks.join('');
  const tail: string[] = [];
  let length = 0;
  for (const chunk of chunks.toReversed()) {
    if (length >= TRUNCATED_TAIL_BYTES) break;
    tail.unshift(chunk);
    length += chunk.length;
  }
  return [
    `[输出已截断: 总计 ${inKB(totalBytes)}KB, 仅保留最后 ${inKB(TRUNCATED_TAIL_BYTES)}KB]`,
    '[提示: 使用更精确的命令缩小输出范围]',
    '',
    tail.join(''),
  ].join('\n');
}
