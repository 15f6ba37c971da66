import { FAILURES, errorOf } from '../../shared/failures';
import { createTaskQueue } from '../../shared/task-queue';
import { McpClient } from './mcp-client';
import { MCP_TOOL_PREFIX } from './mcp-naming';
import type { McpConfig, McpServerConfig, McpServerInfo, McpToolAnswer, McpToolInfo } from './types';

type StatusListener = (servers: McpServerInfo[]) => void;

/**
 * All configured servers. Changes run in a queue, one after another, so that a server never runs twice. The queue does
 * not wait for connections, so that a later change can abort them.
 */
export class McpManager {
  readonly #clients = new Map<string, McpClient>();
  readonly #listeners = new Set<StatusListener>();
  #disabledTools = new Set<string>();
  #started = false;
  readonly #enqueue = createTaskQueue();

  /** Starts or restarts all servers. Resolves when each has connected or failed. */
  start({ servers, disabledTools }: McpConfig): Promise<void> {
    this.#disabledTools = new Set(disabledTools); // not queued, or it would undo toggles made while servers stop
    return this.#change(async () => {
      if (this.#started) await this.#stopAll();
      this.#started = true;
      const connecting = servers
        .filter(({ enabled }) => enabled)
        .map((server) => this.#getOrCreateClient(server).connect());
      for (const server of servers) this.#getOrCreateClient(server);
      return connecting;
    });
  }

  stop(): Promise<void> {
    this.#disabledTools.clear();
    return this.#enqueue(() => this.#stopAll());
  }

  /** Replaces a server of the same name. */
  addServer(config: McpServerConfig): Promise<void> {
    return this.#change(async () => {
      if (this.#clients.has(config.name)) {
        await this.#remove(config.name);
        this.#notify();
      }
      return [this.#launch(config)];
    });
  }

  removeServer(name: string): Promise<void> {
    return this.#change(async () => {
      await this.#remove(name);
      return [];
    });
  }

  restartServer(name: string): Promise<void> {
    return this.#change(async () => [this.#launch(await this.#remove(name))]);
  }

  getAllTools(): McpToolInfo[] {
    return [...this.#clients.values()].flatMap((client) => this.#toolsOf(client));
  }

  getEnabledTools(): McpToolInfo[] {
    return this.getAllTools().filter(({ enabled }) => enabled);
  }

  toggleTool(fullName: string, enabled: boolean): void {
    if (enabled) this.#disabledTools.delete(fullName);
    else this.#disabledTools.add(fullName);
    this.#notify();
  }

  getDisabledTools(): string[] {
    return [...this.#disabledTools];
  }

  /** Two servers may have a tool of the same full name; the first one gets the call. */
  async callTool(fullName: string, args: Record<string, unknown>): Promise<McpToolAnswer> {
    if (!fullName.startsWith(MCP_TOOL_PREFIX)) throw new Error(`Invalid MCP tool name: ${fullName}`);
    for (const [serverName, client] of this.#clients) {
      const tool = client.tools.find(({ name }) => name === fullName);
      if (!tool) continue;
      if (client.isCallable) return client.callTool(tool.originalName, args);
      throw new Error(`MCP server "${serverName}" is not connected (status: ${client.status})`);
    }
    throw new Error(`MCP tool "${fullName}" not found`);
  }

  getServerInfos(): McpServerInfo[] {
    return [...this.#clients].map(([name, client]) => {
      const { displayName, transport } = client.getConfig();
      const tools = this.#toolsOf(client);
      return {
        name,
        displayName: displayName || name,
        status: client.status,
        ...(client.status === 'error' && { error: 'Connection failed', reason: client.reason }),
        toolCount: tools.length,
        tools,
        transport,
      };
    });
  }

  /** Called after every change, once its connections have settled. Returns the unsubscribe function. */
  onStatusChange(listener: StatusListener): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /** Runs a change in the queue, and then waits outside the queue for the connections that it has started. */
  async #change(work: () => Promise<Promise<void>[]>): Promise<void> {
    await Promise.all(await this.#enqueue(work));
    this.#notify();
  }

  async #stopAll(): Promise<void> {
    await Promise.all([...this.#clients.values()].map((client) => client.disconnect()));
    this.#clients.clear();
    this.#started = false;
  }

  async #remove(name: string): Promise<McpServerConfig> {
    const client = this.#clients.get(name);
    if (!client) throw errorOf(FAILURES.noServer, { name });
    await client.disconnect();
    this.#clients.delete(name);
    return client.getConfig();
  }

  async #launch(config: McpServerConfig): Promise<void> {
    const client = this.#getOrCreateClient(config);
    if (config.enabled) await client.connect();
  }

  /** Returns the client of that name, and creates it if necessary. */
  #getOrCreateClient(config: McpServerConfig): McpClient {
    const client = this.#clients.get(config.name) ?? new McpClient(config);
    this.#clients.set(config.name, client);
    return client;
  }

  #toolsOf(client: McpClient): McpToolInfo[] {
    return client.tools.map((tool) => ({ ...tool, enabled: !this.#disabledTools.has(tool.name) }));
  }

  #notify(): void {
    const servers = this.getServerInfos();
    for (const listener of this.#listeners) {
      try {
        listener(servers);
      } catch {
        // A listener that throws must not prevent the others from being called.
      }
    }
  }
}

export const mcpManager = new McpManager();
