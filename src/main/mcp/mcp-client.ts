import { resolve } from 'node:path';

import { FAILURES, errorOf, isFailure, textOf } from '../../shared/failures';
import { isRecord, messageOf, textOr } from '../../shared/values';
import { waitAtMost } from '../../shared/wait-at-most';
import { guardWork } from '../guard/guard-work';
import { log } from '../logging/logger';
import { explainFailure } from './explain-failure';
import { flattenAnswer } from './flatten-answer';
import { INSTALL_TIMEOUT_MS, packageOf } from './installation';
import { DEFAULT_STARTUP_TIMEOUT_MS, DEFAULT_TOOL_TIMEOUT_MS } from './mcp-config';
import type { McpConnection } from './mcp-connection';
import { buildMcpToolName } from './mcp-naming';
import { isToolSchema } from './tool-schema';
import type { McpServerConfig, McpServerInfo, McpToolInfo } from './types';

const logger = log.scope('mcp');

/** An answer with such a name also tells the working folder, which the agent does not know. */
const FILE_NAME = /\S\.[a-z]\w/i;

interface ToolAnswer {
  content: string;
  isError: boolean;
}

/** Whether the server runs on this computer, and so may write to its files. */
const isLocal = ({ transport, url = '' }: McpServerConfig): boolean =>
  transport === 'stdio' || /^https?:\/\/(?:localhost|127\.|\[::1\])/i.test(url);

/** One configured server. A changed configuration means a new client. */
export class McpClient {
  readonly #config: McpServerConfig;
  readonly #onChange: () => void;
  #status: McpServerInfo['status'] = 'disconnected';
  #reason?: string;
  #tools: McpToolInfo[] = [];
  /** Tools that the server marks as reading only. */
  readonly #readingTools = new Set<string>();
  /** Since when a package runner has been at work without an answer of the server (`performance.now`). */
  installingSince?: number;
  #connection?: McpConnection;
  #renewing?: Promise<void>;
  #callsUnderWay = 0;
  /** After a call without an answer: the event stream of a remote server ends silently when the network changes. */
  #mayBeDeaf = false;
  /** Aborted by `disconnect`, also while the connection is still being opened. */
  #stopping = new AbortController();

  /** `onChange` is called when the server has ended by itself, and when a call or a retry starts it again. */
  constructor(config: McpServerConfig, onChange = () => {}) {
    this.#config = config;
    this.#onChange = onChange;
  }

  get status(): McpServerInfo['status'] {
    return this.#status;
  }

  /** Why the status is "error". */
  get reason(): string | undefined {
    return this.#reason;
  }

  get tools(): McpToolInfo[] {
    return this.#tools;
  }

  /** Whether a call may succeed: it restarts a local server that has ended, and tries a remote one again. */
  get isCallable(): boolean {
    return this.#status === 'connected' || this.#status === 'error' || this.#renewing !== undefined;
  }

  getTools(): McpToolInfo[] {
    return this.#tools;
  }

  getConfig(): McpServerConfig {
    return this.#config;
  }

  /** Never rejects; `status` tells whether it has succeeded. */
  async connect(): Promise<void> {
    if (this.#status === 'connected' || this.#status === 'connecting') return;
    this.#status = 'connecting';
    const { name, startupTimeout } = this.#config;
    const { signal } = (this.#stopping = new AbortController());
    const limit = { limitMs: startupTimeout || DEFAULT_STARTUP_TIMEOUT_MS, signal };
    const mayInstall = packageOf(this.#config) !== undefined;
    if (mayInstall) this.installingSince = performance.now();
    try {
      const connection = await this.#prepareConnection(signal);
      const startupLimit = { signal, limitMs: Math.max(limit.limitMs, mayInstall ? INSTALL_TIMEOUT_MS : 0) };
      await waitAtMost(startupLimit, connection.open(), `MCP server "${name}" startup`);
      this.installingSince = undefined;
      const tools = await waitAtMost(
        limit,
        this.#discover(connection),
        `MCP server "${name}" tool discovery`,
      );
      this.#tools = tools;
      this.#status = 'connected';
      logger.info(`[MCP] Server "${name}" connected with ${tools.length} tools`);
    } catch (error) {
      this.installingSince = undefined;
      if (signal.aborted) return;
      const reason = this.#connection?.endedBecause ?? this.#explain(error);
      await this.#close();
      if (signal.aborted) return;
      this.#status = 'error';
      this.#reason = reason;
      logger.error(`[MCP] Failed to connect server "${name}": ${reason}`);
    }
  }

  /** Tries a server again that could not be reached. Calls wait for it. */
  async reconnect(): Promise<void> {
    if (this.#status === 'error') this.#renewing ??= this.#renew();
    await this.#renewing;
  }

  /** Resolves when the connection is closed and its process has exited. */
  async disconnect(): Promise<void> {
    this.#stopping.abort();
    this.#status = 'disconnected';
    this.#tools = [];
    await this.#close();
  }

  /**
   * `toolName` is the server's own name for the tool. A tool that fails on the server does not reject, but returns
   * `isError`. What a server on this computer takes from files is kept, as with commands. After an abort the call is not
   * sent any more; one that was sent goes on.
   */
  async callTool(toolName: string, args: Record<string, unknown>, signal?: AbortSignal): Promise<ToolAnswer> {
    const calls: Promise<unknown>[] = [];
    if (!isLocal(this.#config) || this.#readingTools.has(toolName)) {
      return this.#call(toolName, args, { calls, signal });
    }
    const work = await guardWork({ named: [], mayDeleteBackups: false }, () => {
      const answer = this.#call(toolName, args, { calls, signal });
      const ended = answer.catch(() => {});
      return { answer, ended, gone: ended.then(() => Promise.allSettled(calls)) };
    });
    const answer = await work.answer;
    const notice = await work.notice;
    return notice ? { ...answer, content: `${answer.content}\n\n${notice}` } : answer;
  }

  /** Adds its calls to `calls`: one that takes too long goes on at the server. */
  async #call(
    toolName: string,
    args: Record<string, unknown>,
    { calls, signal }: { calls: Promise<unknown>[]; signal?: AbortSignal },
  ): Promise<ToolAnswer> {
    const limitMs = this.#config.toolTimeout || DEFAULT_TOOL_TIMEOUT_MS;
    for (let isRepeated = false; ; isRepeated = true) {
      const connection = await this.#reach({ limitMs, signal });
      this.#callsUnderWay += 1;
      try {
        const call = connection.callTool(toolName, args);
        calls.push(call);
        const answer = await waitAtMost({ limitMs }, call, `Tool "${toolName}"`);
        return { content: this.#withFolder(flattenAnswer(answer)), isError: answer.isError === true };
      } catch (error) {
        if (this.#config.transport === 'sse' && isFailure(error, FAILURES.timedOut)) this.#mayBeDeaf = true;
        // The renewal also ends the other calls of the lost session.
        const isLost = this.#renewing !== undefined || isSessionLost(error);
        if (isRepeated || !isLost) throw new Error(this.#explain(error)); // without the cause, which may hold a secret
        if (connection === this.#connection) this.#renewing ??= this.#renew();
      } finally {
        this.#callsUnderWay -= 1;
      }
    }
  }

  /**
   * Returns the open connection, and connects again if there is none. Calls that come meanwhile wait for the same attempt,
   * which goes on after their time limit: somebody may still be logging in.
   */
  async #reach(limit: { limitMs: number; signal?: AbortSignal }): Promise<McpConnection> {
    const { name } = this.#config;
    const isDeaf = this.#mayBeDeaf && this.#callsUnderWay === 0;
    if (isDeaf || (!this.#openConnection && this.isCallable)) this.#renewing ??= this.#renew();
    await waitAtMost(limit, Promise.resolve(this.#renewing), `MCP server "${name}" startup`);
    if (!this.#openConnection) throw errorOf(FAILURES.serverNotConnected, { name });
    return this.#openConnection;
  }

  get #openConnection(): McpConnection | undefined {
    return this.#status === 'connected' && this.#connection?.isOpen ? this.#connection : undefined;
  }

  #withFolder(answer: string): string {
    const { transport, cwd = '' } = this.#config;
    const namesFile = transport === 'stdio' && FILE_NAME.test(answer);
    return namesFile ? `${answer}\n\n[Relative paths begin in ${resolve(cwd)}]` : answer;
  }

  /** Starts a local server that has ended, or begins a new session with a remote one. */
  async #renew(): Promise<void> {
    const { signal } = this.#stopping;
    logger.info(`[MCP] Connecting to server "${this.#config.name}" again`);
    this.#status = 'disconnected';
    this.#mayBeDeaf = false;
    await this.#close();
    if (!signal.aborted) {
      const connected = this.connect();
      this.#onChange();
      await connected;
    }
    this.#renewing = undefined;
    this.#onChange();
  }

  async #prepareConnection(signal: AbortSignal): Promise<McpConnection> {
    const { McpConnection } = await import('./mcp-connection');
    signal.throwIfAborted();
    const connection: McpConnection = new McpConnection(this.#config, () =>
      this.#handleDisconnect(connection),
    );
    this.#connection = connection;
    return connection;
  }

  /** Lists the tools of the server. If that fails, the server stays connected, without tools. */
  async #discover(connection: McpConnection): Promise<McpToolInfo[]> {
    const { name: serverName } = this.#config;
    try {
      const { tools } = await connection.listTools();
      const names = new Set<string>();
      return (Array.isArray(tools) ? tools : []).filter(isRecord).map((tool) => {
        const originalName = textOr(tool.name, '');
        const { readOnlyHint } = isRecord(tool.annotations) ? tool.annotations : {};
        if (readOnlyHint === true) this.#readingTools.add(originalName);
        else this.#readingTools.delete(originalName);
        return {
          name: addUniqueName(names, buildMcpToolName(serverName, originalName)),
          originalName,
          serverName,
          description: textOr(tool.description, ''),
          inputSchema: isRecord(tool.inputSchema) ? tool.inputSchema : { type: 'object', properties: {} },
          ...(!isToolSchema(tool.inputSchema) && { isUnusable: true }),
          enabled: true,
        };
      });
    } catch (error) {
      if (!connection.isOpen) throw error;
      logger.error(`[MCP] Failed to discover tools for "${serverName}": ${this.#explain(error)}`);
      return [];
    }
  }

  /**
   * Handles an unexpected disconnect. The tools stay listed, because the next call connects again. A remote server may close its
   * event stream at any time, which is no error.
   */
  #handleDisconnect(connection: McpConnection): void {
    if (this.#connection !== connection || this.#status !== 'connected') return;
    if (this.#config.transport !== 'stdio') return;
    this.#status = 'error';
    this.#reason = connection.endedBecause ?? textOf(FAILURES.serverClosed);
    logger.warn(`[MCP] Lost server "${this.#config.name}": ${this.#reason}`);
    this.#onChange();
  }

  async #close(): Promise<void> {
    const connection = this.#connection;
    await connection?.close().catch(() => {});
    if (this.#connection === connection) this.#connection = undefined;
  }

  #explain(error: unknown): string {
    return explainFailure(error, secretsOf(this.#config));
  }
}

/** Chinese names of the same length are the same to a model: the second one gets a number. */
function addUniqueName(names: Set<string>, name: string): string {
  let unique = name;
  for (let number = 2; names.has(unique); number += 1) unique = `${name}_${number}`;
  names.add(unique);
  return unique;
}

/** Values to redact in error messages, because servers and libraries often quote a key that they reject. */
function secretsOf({ env, headers, url = '' }: McpServerConfig): string[] {
  const values = [...Object.values(env ?? {}), ...Object.values(headers ?? {})].map(String);
  const { username, password, searchParams } = new URL(URL.canParse(url) ? url : 'http://none');
  return [
    ...values,
    ...values.flatMap((value) => value.split(/\s+/)),
    username,
    password,
    ...searchParams.values(),
  ];
}

/** By the protocol such a request gets the status 404; some servers answer 400 and speak of the session. */
function isSessionLost(error: unknown): boolean {
  const status = isRecord(error) ? error.code : undefined;
  const text = messageOf(error);
  const isRefused = [400, 404].includes(Number(status)) || /\(HTTP 40[04]\)/.test(text);
  return isRefused && (status === 404 || /session/i.test(text));
}
