import { startStopwatch, type Stopwatch } from '../../shared/stopwatch';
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
/** Since when questions have been waiting for this start. */
let waiting: { start: Promise<void>; age: Stopwatch } | undefined;

/** Lets the first question after a start have the tools of the servers. Ends at once when the signal is aborted. */
export async function awaitMcpTools(signal: AbortSignal): Promise<void> {
  if (waiting?.start !== started) waiting = { start: started, age: startStopwatch() };
  const limitMs = QUESTION_WAIT_MS - waiting.age();
  if (limitMs <= 0) return; // a second question does not wait once more
  await waitAtMost({ limitMs, signal }, started, 'The start of the MCP servers').catch(() => {});
}

/** Vault service: the MCP servers, whose processes work in the vault. */
export function startMcpServers(): () => Promise<void> {
  started = initMcpSystem().catch((error) => logger.error('Init failed:', error));
  return shutdownMcpSystem;
}

export const shutdownMcpSystem = (): Promise<void> => mcpManager.stop();
