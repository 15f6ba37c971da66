/*
 * Turns a server's config into a transport: a child process, an SSE connection or streamable HTTP.
 * For a command that installs a package, an `Installation` travels with the process, so that two
 * installations of one package do not overlap. On Windows, `start` waits for the other one and
 * sets the lock, the first message releases it, and `close` gives a running installation time to
 * finish.
 */
import { spawn } from 'node:child_process';
import { setTimeout as delay } from 'node:timers/promises';

import { SSEClientTransport } from '@modelcontextprotocol/sdk/client/sse.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';

import { fetchWithoutTimeout, findSystemCertificates } from '../../platform/http';
import { FINISH_TIMEOUT_MS, Installation, packageOf, POLL_INTERVAL_MS } from './installation';
import { ProcessTransport, type ServerProcess } from './process-transport';
import type { McpServerConfig } from './types';

const DEFAULT_URL = 'http://localhost:8080';

/** Creates the transport to a server. The process or connection only starts with `transport.start()`. */
export function createTransport(config: McpServerConfig): Transport {
  const { transport, command = '', args, cwd, url = DEFAULT_URL, headers } = config;
  if (transport === 'stdio') {
    const packageName = packageOf(config);
    const installation = packageName ? new Installation(packageName) : undefined;
    // Package runners and most servers run in Node, which does not know the certificate of a company's proxy.
    const certificates = findSystemCertificates();
    const trusted = certificates && { NODE_EXTRA_CA_CERTS: certificates };
    // Later entries win: a certificate file set in the environment replaces the one found here,
    // and the server's own config replaces both.
    const env = { ...trusted, ...process.env, ...config.env };
    const server = { command, args, cwd, env, installation };
    return process.platform === 'win32' ? new WindowsProcessTransport(server) : new ProcessTransport(server);
  }
  const options = { requestInit: { headers }, fetch: fetchWithoutTimeout };
  if (transport === 'sse') return new SSEClientTransport(new URL(url), options);
  if (transport === 'http') return new StreamableHTTPClientTransport(new URL(url), options);
  throw new Error(`Unsupported transport: ${String(transport)}`);
}

const KILL_AFTER_MS = 1_500;

/**
 * Windows has no process groups, so that `taskkill` has to kill the process tree. The library's transport serves here
 * because it can start script files.
 */
class WindowsProcessTransport extends StdioClientTransport {
  readonly #installation?: Installation;
  #isClosed = false;

  constructor({ installation, ...server }: ServerProcess) {
    super({ ...server, env: server.env as Record<string, string>, stderr: 'ignore' });
    this.#installation = installation;
  }

  override async start(): Promise<void> {
    // Nothing may be awaited between the last `isBlocked` and `begin`, or another server in this
    // program could start installing the same package.
    while (!this.#isClosed && this.#installation?.isBlocked()) await delay(POLL_INTERVAL_MS);
    // `close` may have been called during the wait; starting now would leave a process that nobody
    // closes.
    if (this.#isClosed) throw new Error('Not connected');
    // The handler has to be set before `start`: one assigned later would replace this wrapper, and
    // no message would release the lock.
    const receive = this.onmessage;
    this.onmessage = (message) => {
      this.#installation?.end();
      receive?.(message);
    };
    // Awaited only below, because the process id exists as soon as the library has spawned the
    // process, and the lock should be written at once.
    const started = super.start();
    if (this.pid) this.#installation?.begin(this.pid);
    await started;
  }

  override async close(): Promise<void> {
    this.#isClosed = true;
    // Returns without waiting for the installation. The timer is unreferenced, so it does not keep
    // the program running.
    if (this.#installation?.isRunning) setTimeout(() => void this.#end(), FINISH_TIMEOUT_MS).unref();
    else await this.#end();
  }

  async #end(): Promise<void> {
    // Read before closing, because the library then lets go of its process and the id with it.
    const killTree = ['/T', '/F', '/PID', String(this.pid)];
    const timer = setTimeout(
      () => spawn('taskkill', killTree, { stdio: 'ignore' }).on('error', () => {}),
      KILL_AFTER_MS,
    );
    await super.close();
    clearTimeout(timer);
  }
}
