import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Writable } from 'node:stream';
import { setTimeout as delay } from 'node:timers/promises';

import { deserializeMessage, serializeMessage } from '@modelcontextprotocol/sdk/shared/stdio.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js';

import { FAILURES, textOf } from '../../shared/failures';
import { endsWithin } from '../../shared/wait-at-most';
import { FINISH_TIMEOUT_MS, type Installation, POLL_INTERVAL_MS } from './installation';

/** How long a server may take to exit by itself. */
const EXIT_TIMEOUT_MS = 2_000;

/** An installation begins when its lock file is written, and not at all when this program is killed before that. */
const WAIT_FOR_LOCK = 'read -r _ <&3 || exit';
const LOCKED = '\n';

/** Any later line shortens the time of a server that is being installed to the usual one. */
const NO_MORE_TIME = '\n';

/**
 * Starts the server with a watchdog in the same process group, because many servers are started by a launcher that does
 * not kill them when it exits. The watchdog reads from a pipe. When the pipe closes, with the connection or because this
 * program has died (even by SIGKILL), the server has some time to exit by itself, since its input has closed too. Then
 * the process group gets SIGTERM, and finally SIGKILL.
 */
const withWatchdog = (timeoutMs: number) =>
  [
    '{',
    '  trap "" TERM',
    `  tries=${timeoutMs / 100}`,
    `  while read -r _; do tries=${EXIT_TIMEOUT_MS / 100}; done`,
    '  while [ $tries -gt 0 ] && kill -0 $$; do sleep 0.1; tries=$((tries - 1)); done',
    '  kill -s TERM -- -$$',
    '  sleep 1',
    '  kill -s KILL -- -$$',
    '} <&3 >/dev/null 2>&1 &',
    'exec "$0" "$@" 3<&-',
  ].join('\n');

/**
 * Timeout for the output pipe to close after the server has exited. It is longer than the watchdog takes: a process
 * that still holds the pipe then has left the process group on purpose.
 */
const OUTPUT_CLOSE_TIMEOUT_MS = 4_000;

/** Buffer limit for one message. Of a longer one only both ends are kept, which tell what it answers. */
const MAX_MESSAGE_CHARS = 10 * 1024 * 1024;
const KEPT_CHARS = 1000;
/** The id of a response, written by JSON-RPC libraries as its first or its last field. */
const RESPONSE_ID =
  /^\{(?:"jsonrpc":\s*"2\.0",\s*)?"id":\s*(\d+)|"id":\s*(\d+)(?:,\s*"jsonrpc":\s*"2\.0")?\}\s*$/;

const COMMAND_NOT_FOUND = 127;

/** `exit` is an exit code or the name of a signal. */
function explainExit(exit: number | string | null, command: string): string {
  if (exit === COMMAND_NOT_FOUND) return textOf(FAILURES.commandNotFound, { command });
  if (typeof exit === 'number') return textOf(FAILURES.serverEnded, { code: exit });
  return textOf(FAILURES.serverKilled, { signal: String(exit) });
}

export interface ServerProcess {
  command: string;
  args: string[];
  env: NodeJS.ProcessEnv;
  cwd?: string;
  /** With a package runner. */
  installation?: Installation;
}

/** Transport over stdin and stdout of a child process (stdio), with one JSON message per line. */
export class ProcessTransport implements Transport {
  onmessage?: (message: JSONRPCMessage) => void;
  onerror?: (error: Error) => void;
  onclose?: () => void;
  /** Set when the server has exited by itself. */
  endedBecause?: string;
  readonly #server: ServerProcess;
  #child?: ChildProcess;
  #watchdogPipe?: Writable;
  #ended?: Promise<void>;
  #isClosed = false;
  #buffer = '';
  #isTooLong = false;

  constructor(server: ServerProcess) {
    this.#server = server;
  }

  async start(): Promise<void> {
    const { command, args, env, cwd, installation } = this.#server;
    while (!this.#isClosed && installation?.isBlocked()) await delay(POLL_INTERVAL_MS);
    if (this.#isClosed) throw new Error('Not connected');
    const script = installation
      ? `${WAIT_FOR_LOCK}\n${withWatchdog(FINISH_TIMEOUT_MS)}`
      : withWatchdog(EXIT_TIMEOUT_MS);
    const child = spawn('/bin/sh', ['-c', script, command, ...args], {
      cwd,
      env,
      stdio: ['pipe', 'pipe', 'ignore', 'pipe'], // stderr is ignored: a full pipe would block the server
      detached: true,
    });
    this.#child = child;
    this.#watchdogPipe = (child.stdio[3] as Writable).on('error', () => {});
    if (child.pid && installation) {
      installation.begin(child.pid);
      this.#watchdogPipe.write(LOCKED);
    }
    this.#ended = this.#waitForExit(child);
    child.stdin?.on('error', (error) => this.onerror?.(error));
    child.stdout?.setEncoding('utf8').on('data', (text: string) => this.#readChunk(text));
    await once(child, 'spawn');
  }

  async send(message: JSONRPCMessage): Promise<void> {
    const input = this.#child?.stdin;
    if (!input || this.#isClosed) throw new Error('Not connected');
    // Write errors are ignored: they mean that the server is exiting, which `onclose` reports.
    await new Promise<void>((resolve) => input.write(serializeMessage(message), () => resolve()));
  }

  /** Resolves when the server has ended, except one that is still being installed: that can take minutes. */
  async close(): Promise<void> {
    this.#finish();
    this.#child?.stdin?.end();
    if (this.#server.installation?.isRunning) {
      setTimeout(() => this.#triggerWatchdog(), FINISH_TIMEOUT_MS).unref();
    } else {
      this.#triggerWatchdog();
      await this.#ended;
    }
  }

  async #waitForExit(child: ChildProcess): Promise<void> {
    const outputClosed = new Promise((resolve) => child.stdout?.on('close', resolve));
    const exit = await new Promise<number | string | null>((resolve) =>
      child.on('exit', (code, signal) => resolve(code ?? signal)).on('error', () => resolve(null)),
    );
    this.#server.installation?.end();
    this.#triggerWatchdog(); // the watchdog kills processes that the server has left running
    await endsWithin(OUTPUT_CLOSE_TIMEOUT_MS, outputClosed);
    if (this.#isClosed) return;
    this.endedBecause = explainExit(exit, this.#server.command);
    this.#finish();
  }

  /** The server has answered, so that it may be ended like any other from now on. */
  #endInstallation(): void {
    this.#server.installation?.end();
    if (this.#isClosed) this.#triggerWatchdog();
    else this.#watchdogPipe?.write(NO_MORE_TIME);
  }

  #triggerWatchdog(): void {
    this.#watchdogPipe?.end(NO_MORE_TIME);
  }

  #finish(): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    this.onclose?.();
  }

  #readChunk(text: string): void {
    this.#buffer += text;
    if (text.includes('\n')) {
      const lines = this.#buffer.split('\n');
      this.#buffer = lines.pop() ?? '';
      for (const line of lines) {
        if (this.#isTooLong) this.#refuse(line);
        else if (line.startsWith('{')) this.#receive(line); // some servers also print plain text to stdout
        this.#isTooLong = false;
      }
    }
    if (this.#buffer.length <= MAX_MESSAGE_CHARS) return;
    this.#isTooLong = true;
    this.#buffer = this.#buffer.slice(0, KEPT_CHARS) + this.#buffer.slice(-KEPT_CHARS);
  }

  /** Answers the request in the place of the server, which goes on to serve. */
  #refuse(cutResponse: string): void {
    const [, first, last] = RESPONSE_ID.exec(cutResponse) ?? [];
    const id = Number(first ?? last);
    const message = 'The answer of the server is longer than 10 MB. Ask it for less.';
    if (!Number.isNaN(id)) this.onmessage?.({ jsonrpc: '2.0', id, error: { code: -32_000, message } });
  }

  #receive(line: string): void {
    if (this.#server.installation?.isRunning) this.#endInstallation();
    if (this.#isClosed) return;
    try {
      this.onmessage?.(deserializeMessage(line));
    } catch (error) {
      this.onerror?.(error as Error);
    }
  }
}
