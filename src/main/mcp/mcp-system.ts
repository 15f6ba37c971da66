import { log } from '../logging/logger';
import { getConfig } from '../settings/config-store';
import { DEFAULT_STARTUP_TIMEOUT_MS, normalizeMcpConfig } from './mcp-config';
import { mcpManager } from './mcp-manager';

const logger = log.scope('mcp');

/** Starts or restarts the configured servers. Resolves when each has connected or failed, or is still being installed. */
export async function initMcpSystem(): Promise<void> {
  const config = normalizeMcpConfig(getConfig('mcp'));
  if (config.servers.length === 0) return;
  logger.info(`[MCP] Starting ${config.servers.length} configured servers`);
  await mcpManager.start(config, DEFAULT_STARTUP_TIMEOUT_MS); // scheduled tasks wait for it, and need the tools
}

let started: Promise<void> = Promise.resolve();

/** Resolves when the start of the servers after the opening of the vault is over; installations may go on. */
export const whenMcpServersStarted = (): Promise<void> => started;

/** Vault service: the MCP servers, whose processes work in the vault. */
export function startMcpServers(): () => Promise<void> {
  started = initMcpSystem().catch((error) => logger.error('Init failed:', error));
  return shutdownMcpSystem;
}

export const shutdownMcpSystem = (): Promise<void> => mcpManager.stop();
