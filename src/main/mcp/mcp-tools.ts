/*
 * Wraps each usable MCP tool as an agent tool that calls the server by the full tool name and
 * returns the answer as a single text, with the error flag kept in the details instead of thrown.
 */
import type { AgentTool } from '../../platform/agent';
import type { CallMcpTool, McpToolInfo } from './types';

/** Converts the enabled MCP tools to agent tools, except those that a model could not call. */
export const getMcpAgentTools = (tools: McpToolInfo[], callTool: CallMcpTool): AgentTool[] =>
  tools
    .filter(({ enabled, isUnusable }) => enabled && !isUnusable)
    .map((tool) => mcpToolToAgentTool(tool, callTool));

export function mcpToolToAgentTool(tool: McpToolInfo, callTool: CallMcpTool): AgentTool {
  const { name, serverName, originalName } = tool;
  return {
    name,
    label: `MCP: ${serverName}/${originalName}`,
    description: `[MCP:${serverName}] ${tool.description}`,
    parameters: tool.inputSchema,
    isOptional: true,
    async execute(_toolCallId, params, signal) {
      const { content, isError } = await callTool(name, params, signal);
      // `JSON.stringify` returns undefined for undefined content, which then becomes an empty
      // text.
      const text = typeof content === 'string' ? content : (JSON.stringify(content, null, 2) ?? '');
      return {
        content: [{ type: 'text', text }],
        details: { serverName, toolName: originalName, isError },
      };
    },
  };
}
