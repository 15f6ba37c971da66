import { waitAtMost } from '../../shared/wait-at-most';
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

/** How long a question waits for the servers that start with the program. */
const QUESTION_WAIT_MS = 10_000;
/** The start for which a question has waited in vain: the next one goes without the missing tools at once. */
let givenUp: Promise<void> | undefined;

/** Lets the first question after a start have the tools of the servers. Ends at once when the signal is aborted. */
export async function awaitMcpTools(signal: AbortSignal): Promise<void> {
  const awaited = started;
  if (awaited === givenUp) return;
  const limit = { limitMs: QUESTION_WAIT_MS, signal };
  await waitAtMost(limit, awaited, 'The start of the MCP servers').catch(() => {
    if (!signal.aborted) givenUp = awaited;
  });
}

/** Vault service: the MCP servers, whose processes work in the vault. */
export function startMcpServers(): () => Promise<void> {
  started = initMcpSystem().catch((error) => logger.error('Init failed:', error));
  return shutdownMcpSystem;
}

export const shutdownMcpSystem = (): Promise<void> => mcpManager.stop();
