import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { ResultSchema } from '@modelcontextprotocol/sdk/types.js';

import { createTransport } from './create-transport';
import { ProcessTransport } from './process-transport';
import type { McpServerConfig } from './types';

type Answer = Record<string, unknown>;

/** Our caller sets the limits. What it no longer waits for may still come to its end on the server. */
const NO_LIMIT = { timeout: 2 ** 31 - 1 };

/**
 * One connection to a server, from its start to its end. The protocol library is imported here and below alone, so that
 * it is loaded only when there is a server. Answers are taken as they come: one odd field must not cost a server all of
 * its tools.
 */
export class McpConnection {
  readonly #client: Client;
  readonly #transport: Transport;
  isOpen = true;

  /** `onClosed` is also called when the server goes away. */
  constructor(config: McpServerConfig, onClosed: () => void) {
    this.#client = new Client({ name: `marigrove-ai-mcp-${config.name}`, version: '1.0.0' });
    this.#client.onclose = () => {
      this.isOpen = false;
      onClosed();
    };
    this.#transport = createTransport(config);
  }

  /** Known of a child process that has ended by itself. */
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

  /** Also closes what is still being opened. */
  async close(): Promise<void> {
    await this.#transport.close();
  }
}
