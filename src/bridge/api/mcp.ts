/*
 * Lets a page read and save the MCP servers, restart one, and list or toggle their tools. Status
 * changes arrive through the one subscription rather than as the answer to a request.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { Transport } from '../transport';

export function createMcpApi({ on, request }: Transport) {
  return {
    mcpGetConfig: request(IPC_CHANNELS.MCP_GET_CONFIG),
    mcpGetServers: request(IPC_CHANNELS.MCP_GET_SERVERS),
    mcpSaveServers: request(IPC_CHANNELS.MCP_SAVE_SERVERS),
    mcpRestartServer: request(IPC_CHANNELS.MCP_RESTART_SERVER),
    mcpGetTools: request(IPC_CHANNELS.MCP_GET_TOOLS),
    mcpToggleTool: request(IPC_CHANNELS.MCP_TOGGLE_TOOL),

    onMcpStatusChanged: on(IPC_CHANNELS.MCP_STATUS_CHANGED),
  };
}
