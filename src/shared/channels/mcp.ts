/*
 * Reads and edits the MCP servers and their tools, and pushes status changes as an event.
 */
import { event, request } from '../channel';
import type { McpConfig, McpServerConfig, McpServerInfo, McpToolInfo } from '../types/mcp';

/**
 * Save, restart and toggle answer with the same server array that the event carries, so one piece
 * of code can take in all of them.
 */
export const MCP_CHANNELS = {
  MCP_GET_CONFIG: request<[], McpConfig>('mcp:get-config'),
  MCP_GET_SERVERS: request<[], McpServerInfo[]>('mcp:get-servers'),
  MCP_SAVE_SERVERS: request<[servers: McpServerConfig[]], McpServerInfo[]>('mcp:save-servers'),
  MCP_RESTART_SERVER: request<[name: string], McpServerInfo[]>('mcp:restart-server'),
  MCP_GET_TOOLS: request<[], McpToolInfo[]>('mcp:get-tools'),
  MCP_TOGGLE_TOOL: request<[fullName: string, enabled: boolean], McpServerInfo[]>('mcp:toggle-tool'),

  MCP_STATUS_CHANGED: event<McpServerInfo[]>('mcp:status-changed'),
};
