import type { McpServerConfig, McpTransport } from '../../../../../shared/types/mcp';

/** The form state of an MCP server: lists and maps are edited as text. */
export interface ServerFields {
  name: string;
  transport: McpTransport;
  command: string;
  args: string;
  env: string;
  url: string;
  headers: string;
  enabled: boolean;
}

export function toFields(config: McpServerConfig | undefined): ServerFields {
  return {
    name: config?.name ?? '',
    transport: config?.transport ?? 'stdio',
    command: config?.command ?? '',
    args: config?.args.join(' ') ?? '',
    env: toLines(config?.env, '='),
    url: config?.url ?? '',
    headers: toLines(config?.headers, ': '),
    enabled: config?.enabled ?? true,
  };
}

/** Keeps the fields of the other transports too, because the person may be trying which transport works. */
export function toConfig(fields: ServerFields): McpServerConfig {
  const { transport, enabled } = fields;
  const name = fields.name.trim();
  return {
    name,
    displayName: name,
    enabled,
    transport,
    args: fields.args.split(/\s+/).filter(Boolean),
    env: readLines(fields.env, '='),
    headers: readLines(fields.headers, ':'),
    ...(transport === 'stdio' ? { command: fields.command.trim() } : { url: fields.url.trim() }),
  };
}

const toLines = (map: Record<string, string> = {}, separator: string): string =>
  Object.entries(map)
    .map(([name, value]) => `${name}${separator}${value}`)
    .join('\n');

/** A line is split at its first separator, because values may hold more of them. */
function readLines(text: string, separator: string): Record<string, string> {
  const lines = text.split('\n').filter((line) => line.includes(separator));
  return Object.fromEntries(
    lines.map((line) => {
      const at = line.indexOf(separator);
      return [line.slice(0, at).trim(), line.slice(at + 1).trim()];
    }),
  );
}
