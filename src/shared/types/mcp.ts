export type McpTransport = 'stdio' | 'sse' | 'http';

export interface McpServerConfig {
  /** The server's key, unique among the servers. */
  name: string;
  displayName: string;
  enabled: boolean;
  transport: McpTransport;
  /** The next four serve "stdio", the two after them "sse" and "http". */
  command?: string;
  args: string[];
  env: Record<string, string>;
  cwd?: string;
  url?: string;
  headers?: Record<string, string>;
  /** Milliseconds, as is `toolTimeout`. Missing or 0 means the usual limit. */
  startupTimeout?: number;
  toolTimeout?: number;
}

export interface McpConfig {
  servers: McpServerConfig[];
  /** Full tool names. */
  disabledTools: string[];
}

export interface McpToolInfo {
  /** The name that the model sees: "mcp__SERVER__TOOL". */
  name: string;
  /** The server's own name of the tool. */
  originalName: string;
  serverName: string;
  description: string;
  /** A JSON schema. */
  inputSchema: Record<string, unknown>;
  /** The schema describes no object, so the tool is not offered to the model. */
  isUnusable?: true;
  /** The models that do not get this tool. */
  leftOut?: LeftOutTool[];
  enabled: boolean;
}

export interface LeftOutTool {
  /** The endpoint's name for the model. */
  model: string;
  /** The endpoint takes no more tools. Otherwise it has refused this one. */
  isOneTooMany: boolean;
}

export interface McpServerInfo {
  name: string;
  displayName: string;
  status: 'disconnected' | 'connecting' | 'connected' | 'error';
  /** Only with the status "error", as is `reason`. */
  error?: string;
  /** Why the connection failed or ended, without secrets. */
  reason?: string;
  /** Only with the status "connecting": a package runner is still downloading the server. */
  isInstalling?: true;
  toolCount: number;
  tools: McpToolInfo[];
  transport: McpTransport;
}
