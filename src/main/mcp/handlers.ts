/*
 * Connects the windows with the MCP manager: requests read or change the servers and tools, and
 * status changes are sent back to every window. The stored config and the running manager are kept
 * in step here, each change going to both.
 */
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import { handle } from '../ipc/handle';
import { log } from '../logging/logger';
import { getConfig, setConfig } from '../settings/config-store';
import { getDesktop } from '../window/desktop';
import { normalizeMcpConfig } from './mcp-config';
import { mcpManager } from './mcp-manager';
import type { McpConfig } from './types';

const logger = log.scope('mcp');

const readConfig = (): McpConfig => normalizeMcpConfig(getConfig('mcp'));

export function registerMcpHandlers(): void {
  handle(IPC_CHANNELS.MCP_GET_CONFIG, readConfig);
  handle(IPC_CHANNELS.MCP_GET_SERVERS, () => mcpManager.getServerInfos());
  handle(IPC_CHANNELS.MCP_GET_TOOLS, () => mcpManager.getAllTools());

  handle(IPC_CHANNELS.MCP_SAVE_SERVERS, async (servers) => {
    logger.info(`[MCP] Saving ${servers.length} server configs`);
    // Spreading the stored config keeps `disabledTools`, which the window does not send.
    setConfig('mcp', { ...readConfig(), servers });
    await mcpManager.start(readConfig());
    return mcpManager.getServerInfos();
  });

  handle(IPC_CHANNELS.MCP_RESTART_SERVER, async (name) => {
    logger.info(`[MCP] Restarting server: ${name}`);
    await mcpManager.restartServer(name);
    return mcpManager.getServerInfos();
  });

  handle(IPC_CHANNELS.MCP_TOGGLE_TOOL, (fullName, enabled) => {
    mcpManager.toggleTool(fullName, enabled);
    // The manager changes its list first, and that list is then stored, so the choice outlasts a
    // restart.
    setConfig('mcp', { ...readConfig(), disabledTools: mcpManager.getDisabledTools() });
    return mcpManager.getServerInfos();
  });

  // Servers may still be connecting when a request is answered, so windows learn of later changes
  // this way.
  mcpManager.onStatusChange((servers) => {
    for (const window of getDesktop()?.windows() ?? []) window.send(IPC_CHANNELS.MCP_STATUS_CHANGED, servers);
  });
  logger.info('[MCP] IPC handlers registered');
}
