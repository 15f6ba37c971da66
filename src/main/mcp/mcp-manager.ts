import { isDeepStrictEqual } from 'node:util';

import { FAILURES, errorOf } from '../../shared/failures';
import { Retries } from '../../shared/retries';
import { createTaskQueue } from '../../shared/task-queue';
import { endsWithin } from '../../shared/wait-at-most';
import { McpClient } from './mcp-client';
import { MCP_TOOL_PREFIX } from './mcp-naming';
import type {
  LeftOutTool,
  McpConfig,
  McpServerConfig,
  McpServerInfo,
  McpToolAnswer,
  McpToolInfo,
} from './types';

type StatusListener = (servers: McpServerInfo[]) => void;

/** A package runner starts a server that is installed within this time. */
const INSTALLED_START_MS = 5_000;

const isStillInstalling = ({ installingSince }: McpClient): boolean =>
  installingSince !== undefined && performance.now() - installingSince > INSTALLED_START_MS;

/**
 * All configured servers. Changes run in a queue, one after another, so that a server never runs twice. The queue does
 * not wait for connections, so that a later change can abort them.
 */
export class McpManager {
  readonly #clients = new Map<string, McpClient>();
  readonly #listeners = new Set<StatusListener>();
  #disabledTools = new Set<string>();
  /** By the full name of the tool. */
  readonly #leftOut = new Map<string, LeftOutTool[]>();
  #started = false;
  readonly #enqueue = createTaskQueue();
  readonly #retries = new Retries<string>((name) => void this.#retry(name));

  /**
   * Starts or restarts all servers, except those that have not changed and are connected or still being installed: their
   * calls go on. Resolves when each has connected or failed, or needs longer than `installWaitMs` to be installed.
   */
  start({ servers, disabledTools }: McpConfig, installWaitMs = INSTALLED_START_MS): Promise<void> {
    this.#disabledTools = new Set(disabledTools); // not queued, or it would undo toggles made while servers stop
    return this.#change(async () => {
      const enabled = servers.filter((server) => server.enabled);
      const kept = [...this.#clients.values()].filter(
        (client) =>
          (client.status === 'connected' || client.installingSince !== undefined) &&
          enabled.some((server) => isDeepStrictEqual(server, client.getConfig())),
      );
      if (this.#started) await this.#stopAll(kept);
      this.#started = true;
      const connecting = enabled.map((server) =>
        this.#connect(this.#getOrCreateClient(server, kept), installWaitMs),
      );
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

  /** Notes which of the tools that a request had were not given to its model. */
  noteLeftOut(
    model: string,
    tools: readonly { name: string }[],
    leftOut: readonly { name: string; isOneTooMany: boolean }[],
  ): void {
    let hasChanged = false;
    for (const { name } of tools) {
      if (!name.startsWith(MCP_TOOL_PREFIX)) continue;
      const before = this.#leftOut.get(name) ?? [];
      const found = leftOut.find((tool) => tool.name === name);
      const now = before.filter((one) => one.model !== model);
      if (found) now.push({ model, isOneTooMany: found.isOneTooMany });
      if (isDeepStrictEqual(new Set(before), new Set(now))) continue;
      this.#leftOut.set(name, now);
      hasChanged = true;
    }
    if (hasChanged) this.#notify();
  }

  getDisabledTools(): string[] {
    return [...this.#disabledTools];
  }

  /** Two servers may have a tool of the same full name; the first one gets the call. */
  async callTool(
    fullName: string,
    args: Record<string, unknown>,
    signal?: AbortSignal,
  ): Promise<McpToolAnswer> {
    if (!fullName.startsWith(MCP_TOOL_PREFIX)) throw new Error(`Invalid MCP tool name: ${fullName}`);
    for (const [serverName, client] of this.#clients) {
      const tool = client.tools.find(({ name }) => name === fullName);
      if (!tool) continue;
      if (client.isCallable) return client.callTool(tool.originalName, args, signal);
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
        ...(isStillInstalling(client) && { isInstalling: true as const }),
        ...(client.status === 'error' && { error: 'Connection failed', reason: client.reason }),
        toolCount: tools.length,
        tools,
        transport,
      };
    });
  }

  /**
   * Called after every change, once its connections have settled, and when a server has died or is started again. Returns the
   * unsubscribe function.
   */
  onStatusChange(listener: StatusListener): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /** Runs a change in the queue, and then waits outside the queue for the connections that it has started. */
  async #change(work: () => Promise<Promise<void>[]>): Promise<void> {
    await Promise.all(await this.#enqueue(work));
    this.#notify();
  }

  async #stopAll(kept: readonly McpClient[] = []): Promise<void> {
    this.#retries.cancelAll();
    const clients = [...this.#clients.values()].filter((client) => !kept.includes(client));
    await Promise.all(clients.map((client) => client.disconnect()));
    this.#clients.clear();
    this.#started = false;
  }

  async #remove(name: string): Promise<McpServerConfig> {
    const client = this.#clients.get(name);
    if (!client) throw errorOf(FAILURES.noServer, { name });
    this.#retries.cancel(name);
    await client.disconnect();
    this.#clients.delete(name);
    return client.getConfig();
  }

  async #launch(config: McpServerConfig): Promise<void> {
    const client = this.#getOrCreateClient(config);
    if (config.enabled) await this.#connect(client);
  }

  /** Resolves when the client has connected or failed, but does not wait longer than that for an installation. */
  async #connect(client: McpClient, installWaitMs = INSTALLED_START_MS): Promise<void> {
    const settled = client.connect().then(() => this.#retryIfUnreachable(client));
    if (client.installingSince === undefined) return settled;
    const isInTime = await endsWithin(installWaitMs, settled);
    if (!isInTime) void settled.then(() => client.status !== 'disconnected' && this.#notify());
  }

  /**
   * A remote server or the network may be back soon. Only a call starts a process again: it may fail once more, and some open
   * a page to log in at each start.
   */
  #retryIfUnreachable(client: McpClient): void {
    const { name, transport } = client.getConfig();
    if (this.#clients.get(name) !== client) return;
    if (client.status === 'error' && transport !== 'stdio') this.#retries.schedule(name);
    else this.#retries.cancel(name);
  }

  async #retry(name: string): Promise<void> {
    const client = this.#clients.get(name);
    await client?.reconnect();
    if (client) this.#retryIfUnreachable(client);
  }

  /** Returns the client of that name, and creates it if necessary. */
  #getOrCreateClient(config: McpServerConfig, kept: readonly McpClient[] = []): McpClient {
    const client =
      this.#clients.get(config.name) ??
      kept.find((one) => one.getConfig().name === config.name) ??
      new McpClient(config, () => this.#notify());
    this.#clients.set(config.name, client);
    return client;
  }

  #toolsOf(client: McpClient): McpToolInfo[] {
    return client.tools.map((tool) => {
      const leftOut = this.#leftOut.get(tool.name) ?? [];
      const enabled = !this.#disabledTools.has(tool.name);
      return { ...tool, ...(leftOut.length > 0 && { leftOut }), enabled };
    });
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
