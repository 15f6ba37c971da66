export type {
  LeftOutTool,
  McpConfig,
  McpServerConfig,
  McpServerInfo,
  McpToolInfo,
  McpTransport,
} from '../../shared/types/mcp';

/** Result of a tool call. A tool that has failed on its server returns one too, with `isError`. */
export interface McpToolAnswer {
  content: unknown;
  isError: boolean;
}

/** Sends a call to the server that provides the tool, unless it is aborted before. */
export type CallMcpTool = (
  fullName: string,
  args: Record<string, unknown>,
  signal?: AbortSignal,
) => Promise<McpToolAnswer>;
