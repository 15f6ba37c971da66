/** Prefix of all MCP tool names. No built-in tool has it. */
export const MCP_TOOL_PREFIX = 'mcp__';

/** Replaces the characters that endpoints do not allow in tool names. */
export const normalizeNameForMCP = (name: string): string => name.replace(/[^a-zA-Z0-9_-]/g, '_');

/** The tool name for the model. It cannot be parsed back into its parts, because both may contain "__". */
export const buildMcpToolName = (serverName: string, toolName: string): string =>
  `${MCP_TOOL_PREFIX}${normalizeNameForMCP(serverName)}__${normalizeNameForMCP(toolName)}`;
