import { spawn } from 'node:child_process';

import { SSEClientTransport } from '@modelcontextprotocol/sdk/client/sse.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { Agent } from 'undici';

import { ProcessTransport, type ServerProcess } from './process-transport';
import type { McpServerConfig } from './types';

const DEFAULT_URL = 'http://localhost:8080';

/** The way to a server. Nothing is started or asked before the transport itself is. */
export function createTransport(config: McpServerConfig): Transport {
  const { transport, command = '', args, cwd, url = DEFAULT_URL, headers } = config;
  if (transport === 'stdio') {
    const server = { command, args, cwd, env: { ...process.env, ...config.env } };
    return process.platform === 'win32' ? new WindowsProcessTransport(server) : new ProcessTransport(server);
  }
  const options = { requestInit: { headers }, fetch: patientFetch };
  if (transport === 'sse') return new SSEClientTransport(new URL(url), options);
  if (transport === 'http') return new StreamableHTTPClientTransport(new URL(url), options);
  throw new Error(`Unsupported transport: ${String(transport)}`);
}

let patient: Promise<Agent> | undefined;

/** A server may have nothing to say for hours, and `fetch` by itself hangs up after five minutes of silence. */
async function patientFetch(url: string | URL, init?: RequestInit): Promise<Response> {
  patient ??= import('undici').then((undici) => new undici.Agent({ headersTimeout: 0, bodyTimeout: 0 }));
  return fetch(url, Object.assign({ ...init }, { dispatcher: await patient }));
}

const PATIENCE_MS = 1_500;

/** There are no process groups on Windows, but the library knows how to start its script files. */
class WindowsProcessTransport extends StdioClientTransport {
  constructor(server: ServerProcess) {
    super({ ...server, env: server.env as Record<string, string>, stderr: 'ignore' });
  }

  override async close(): Promise<void> {
    const endTree = ['/T', '/F', '/PID', String(this.pid)];
    const timer = setTimeout(
      () => spawn('taskkill', endTree, { stdio: 'ignore' }).on('error', () => {}),
      PATIENCE_MS,
    );
    await super.close();
    clearTimeout(timer);
  }
}
