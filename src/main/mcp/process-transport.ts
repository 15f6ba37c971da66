import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';

import { deserializeMessage, serializeMessage } from '@modelcontextprotocol/sdk/shared/stdio.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js';

/**
 * Starts the server with a guard beside it, in a process group of their own: many servers are started by a launcher
 * that does not take them along when it ends. The guard reads from a pipe that nobody writes to. Once that closes, with
 * the connection or with this program, however suddenly, the server has two seconds to end by itself, as one does whose
 * input has closed; then the whole group is asked to end, and at last made to.
 */
const GUARDED = [
  '{',
  '  trap "" TERM',
  '  read -r _',
  '  tries=20',
  '  while [ $tries -gt 0 ] && kill -0 $$; do sleep 0.1; tries=$((tries - 1)); done',
  '  kill -s TERM -- -$$',
  '  sleep 1',
  '  kill -s KILL -- -$$',
  '} <&3 >/dev/null 2>&1 &',
  'exec "$0" "$@" 3<&-',
].join('\n');

/** Longer than the guard takes. Whoever still holds the output then has left the group on purpose. */
const LAST_OUTPUT_MS = 4_000;

/** A server that sends this much without ending its message is not going to. */
const MAX_MESSAGE_CHARS = 10 * 1024 * 1024;

const COMMAND_NOT_FOUND = 127;

export interface ServerProcess {
  command: string;
  args: string[];
  env: NodeJS.ProcessEnv;
  cwd?: string;
}

/** Speaks with a server over the standard input and output of a child process, one message a line. */
export class ProcessTransport implements Transport {
  onmessage?: (message: JSONRPCMessage) => void;
  onerror?: (error: Error) => void;
  onclose?: () => void;
  /** Set when the server has ended by itself. */
  endedBecause?: string;
  readonly #server: ServerProcess;
  #child?: ChildProcess;
  #ended?: Promise<void>;
  #isClosed = false;
  #rest = '';

  constructor(server: ServerProcess) {
    this.#server = server;
  }

  async start(): Promise<void> {
    const { command, args, env, cwd } = this.#server;
    const child = spawn('/bin/sh', ['-c', GUARDED, command, ...args], {
      cwd,
      env,
      stdio: ['pipe', 'pipe', 'ignore', 'pipe'], // nobody reads its complaints, and a full pipe would hold it up
      detached: true,
    });
    this.#child = child;
    this.#ended = this.#follow(child);
    child.stdin?.on('error', (error) => this.onerror?.(error));
    child.stdout?.setEncoding('utf8').on('data', (text: string) => this.#take(text));
    await once(child, 'spawn');
  }

  async send(message: JSONRPCMessage): Promise<void> {
    const input = this.#child?.stdin;
    if (!input || this.#isClosed) throw new Error('Not connected');
    // A failure means that the server is ending, which is told once it has.
    await new Promise<void>((resolve) => input.write(serializeMessage(message), () => resolve()));
  }

  /** Resolves when the server has ended. */
  async close(): Promise<void> {
    this.#finish();
    this.#child?.stdin?.end();
    this.#releaseGuard();
    await this.#ended;
  }

  async #follow(child: ChildProcess): Promise<void> {
    const outputClosed = new Promise((resolve) => child.stdout?.on('close', resolve));
    const exit = await new Promise<number | string | null>((resolve) =>
      child.on('exit', (code, signal) => resolve(code ?? signal)).on('error', () => resolve(null)),
    );
    this.#releaseGuard(); // it ends what the server may have left behind
    await Promise.race([outputClosed, sleep(LAST_OUTPUT_MS, undefined, { ref: false })]);
    if (this.#isClosed) return;
    this.endedBecause =
      exit === COMMAND_NOT_FOUND
        ? `The command "${this.#server.command}" was not found`
        : `The server ended by itself (${exit})`;
    this.#finish();
  }

  #releaseGuard(): void {
    const pipe = this.#child?.stdio[3];
    if (pipe && 'end' in pipe) pipe.on('error', () => {}).end();
  }

  #finish(): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    this.onclose?.();
  }

  #take(text: string): void {
    this.#rest += text;
    if (!text.includes('\n')) {
      if (this.#rest.length > MAX_MESSAGE_CHARS) void this.close();
      return;
    }
    const lines = this.#rest.split('\n');
    this.#rest = lines.pop() ?? '';
    for (const line of lines) {
      if (line.startsWith('{')) this.#receive(line); // some servers greet people there
    }
  }

  #receive(line: string): void {
    if (this.#isClosed) return;
    try {
      this.onmessage?.(deserializeMessage(line));
    } catch (error) {
      this.onerror?.(error as Error);
    }
  }
}
