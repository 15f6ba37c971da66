/*
 * Turns stored settings of unknown shape into typed server configurations, and checks whether one
 * can be used to connect. Normalizing never reports a problem: it replaces or omits bad values.
 * Validating expects its result and changes nothing, so a configuration can be normalized and
 * still be invalid, for example without a command.
 */
import { isRecord, numberOr, textList, textOr, withoutAbsent } from '../../shared/values';
import { MCP_TOOL_PREFIX } from './mcp-naming';
import type { McpConfig, McpServerConfig } from './types';

/**
 * In milliseconds. McpClient falls back to these two limits for a limit of 0 as well.
 */
export const DEFAULT_STARTUP_TIMEOUT_MS = 30_000;
export const DEFAULT_TOOL_TIMEOUT_MS = 120_000;

type NamedEntry = Record<string, unknown> & { name: string };

/**
 * Builds new lists for each caller, so that changing one result does not alter the defaults of
 * another.
 */
export const getMcpDefaults = (): McpConfig => ({ servers: [], disabledTools: [] });

/** Normalizes the stored settings. An invalid entry is left out, so that the other servers can still start. */
export function normalizeMcpConfig(stored: unknown): McpConfig {
  if (!isRecord(stored)) return getMcpDefaults();
  const servers = Array.isArray(stored.servers) ? stored.servers : [];
  return {
    servers: servers.filter(isNamedEntry).map(normalizeServerConfig),
    disabledTools: textList(stored.disabledTools).filter((name) => name.startsWith(MCP_TOOL_PREFIX)),
  };
}

/**
 * The name is trimmed only for this check: " " is refused, while " a " passes and keeps its
 * spaces.
 */
const isNamedEntry = (entry: unknown): entry is NamedEntry =>
  isRecord(entry) && textOr(entry.name, '').trim() !== '';

export function normalizeServerConfig(entry: NamedEntry): McpServerConfig {
  const { name, transport, command, env, cwd, url, headers } = entry;
  // Optional fields of the wrong type become undefined here, and `withoutAbsent` then removes
  // their keys. An unknown transport becomes "stdio", and only a literal `true` enables a server.
  return withoutAbsent<McpServerConfig>({
    transport: transport === 'sse' || transport === 'http' ? transport : 'stdio',
    name,
    displayName: textOr(entry.displayName, name),
    enabled: entry.enabled === true,
    command: typeof command === 'string' ? command : undefined,
    args: textList(entry.args),
    env: isRecord(env) ? (env as Record<string, string>) : {},
    cwd: typeof cwd === 'string' ? cwd : undefined,
    url: typeof url === 'string' ? url : undefined,
    headers: isRecord(headers) ? (headers as Record<string, string>) : undefined,
    startupTimeout: numberOr(entry.startupTimeout, DEFAULT_STARTUP_TIMEOUT_MS),
    toolTimeout: numberOr(entry.toolTimeout, DEFAULT_TOOL_TIMEOUT_MS),
  });
}

/** Validates a server configuration. The errors are what the person has to correct before a connection is possible. */
export function validateMcpServerConfig(config: McpServerConfig): { valid: boolean; errors: string[] } {
  const { name, transport, command, url } = config;
  // A check that finds nothing leaves false, an empty string or undefined in the list. The
  // conditions exclude each other, so one field gives one error: "not-a-url" is incomplete, but
  // not missing.
  const problems = [
    !name && 'name is required',
    name && !/^[a-zA-Z0-9_-]+$/.test(name) && 'name must be a slug: letters, digits, "-" and "_"',
    transport === 'stdio' && !command && 'command is required for stdio transport',
    transport !== 'stdio' && !url && `url is required for ${transport} transport`,
    transport !== 'stdio' && url && !URL.canParse(url) && 'url must be a complete address',
  ];
  // Drops the empty results and keeps the order of the checks.
  const errors = problems.filter((problem) => typeof problem === 'string' && problem !== '') as string[];
  return { valid: errors.length === 0, errors };
}
