import type { EventSink } from '../../platform/desktop/types';
import { endOf } from '../../shared/cut-text';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { MAX_OUTPUT_BYTES, TRUNCATED_TAIL_BYTES } from './output-limits';

type Stream = 'stdout' | 'stderr';

const SEND_EVERY_MS = 50;
/** Whole characters: half an emoji at the beginning of what is kept would be refused by some endpoints. */
const SMALL_PIECES = /.{1,1000}/gsu;
/** The window keeps no more of either stream. */
const MAX_LIVE_CHARS = 65_536;

/** Colours and titles of a terminal. An unfinished one ends before the next, so that no output takes long to clean. */
const ESCAPE = String.fromCharCode(27);
const BELL = String.fromCharCode(7);
const ANSI_REGEX = new RegExp(
  `${ESCAPE}\\[[^A-Za-z${ESCAPE}]*[A-Za-z]|${ESCAPE}\\][^${BELL}${ESCAPE}]*${BELL}`,
  'g',
);

export const stripAnsi = (text: string): string => text.replace(ANSI_REGEX, '');

/** The end of what a command prints: kept for the answer, and shown in a window while the command runs. */
export class CommandOutput {
  readonly chunks: string[] = [];
  /** Characters received, also those that are gone. */
  totalBytes = 0;
  /** Who sees it now. A command that moves to the background changes hands. */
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
    // A command may print faster than any window can show.
    this.#timer ??= setTimeout(() => this.#send(), SEND_EVERY_MS);
  }

  /** Takes nothing more: what a command prints while it is being ended would come after its answer. */
  close(lastWords = ''): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    if (lastWords) this.#keep(lastWords);
    this.#send();
  }

  /** In small pieces: what comes in one large one would also go in one, and leave next to nothing of the end. */
  #keep(text: string): void {
    for (const piece of text.match(SMALL_PIECES) ?? []) this.chunks.push(piece);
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

/** The output as a model reads it: whole, or its end under a line that says so. */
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
