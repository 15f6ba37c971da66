import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { SseError } from '@modelcontextprotocol/sdk/client/sse.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { ResultSchema } from '@modelcontextprotocol/sdk/types.js';

import { createTransport } from './create-transport';
import { ProcessTransport } from './process-transport';
import type { McpServerConfig } from './types';

type Answer = Record<string, unknown>;

/**
 * Disables the request timeout of the library, because the caller has its own. A call that has timed out may still
 * finish on the server.
 */
const NO_LIMIT = { timeout: 2 ** 31 - 1 };

/** What the library says when an event stream was lost and could not be opened again. */
const GIVEN_UP = 'Maximum reconnection attempts';

/**
 * One connection to a server. Only this file and its imports use the protocol library, so that it is loaded lazily,
 * when there is a server. Responses are not validated by the library's schemas, because one invalid field would cost a
 * server all of its tools.
 */
export class McpConnection {
  readonly #client: Client;
  readonly #transport: Transport;
  isOpen = true;

  /** `onClosed` is also called when the server closes the connection. */
  constructor(config: McpServerConfig, onClosed: () => void) {
    this.#client = new Client({ name: `marigrove-ai-mcp-${config.name}`, version: '1.0.0' });
    this.#client.onclose = () => {
      this.isOpen = false;
      onClosed();
    };
    this.#transport = createTransport(config);
    // The library would go on without the handshake that a new session needs, or let open calls wait for ever.
    this.#client.onerror = (error) => {
      if (error instanceof SseError || error.message.startsWith(GIVEN_UP)) void this.close();
    };
  }

  /** Why the server process has exited by itself; undefined for the other transports. */
  get endedBecause(): string | undefined {
    return this.#transport instanceof ProcessTransport ? this.#transport.endedBecause : undefined;
  }

  open(): Promise<void> {
    return this.#client.connect(this.#transport, NO_LIMIT);
  }

  listTools(): Promise<Answer> {
    return this.#client.request({ method: 'tools/list' }, ResultSchema, NO_LIMIT);
  }

  callTool(name: string, args: Answer): Promise<Answer> {
    const request = { method: 'tools/call' as const, params: { name, arguments: args } };
    return this.#client.request(request, ResultSchema, NO_LIMIT);
  }

  /** Also aborts a connection that is still being opened. */
  async close(): Promise<void> {
    await this.#transport.close();
  }
}
