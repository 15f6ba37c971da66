/** Every full name begins with it, and no built-in tool does. */
export const MCP_TOOL_PREFIX = 'mcp__';

/** Endpoints take no other characters in the name of a tool. */
export const normalizeNameForMCP = (name: string): string => name.replace(/[^a-zA-Z0-9_-]/g, '_');

/** The name that the model sees. It cannot be taken apart again: either half may hold "__" itself. */
export const buildMcpToolName = (serverName: string, toolName: string): string =>
  `${MCP_TOOL_PREFIX}${normalizeNameForMCP(serverName)}__${normalizeNameForMCP(toolName)}`;
