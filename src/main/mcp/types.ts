export type {
  McpConfig,
  McpServerConfig,
  McpServerInfo,
  McpToolInfo,
  McpTransport,
} from '../../shared/types/mcp';

/** What came of a tool call. A tool that failed on its server has answered too, with `isError`. */
export interface McpToolAnswer {
  content: unknown;
  isError: boolean;
}

/** Hands a call to the server that has the tool. */
export type CallMcpTool = (fullName: string, args: Record<string, unknown>) => Promise<McpToolAnswer>;
