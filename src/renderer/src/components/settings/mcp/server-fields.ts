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
    args: config?.args.map(quoteArgument).join(' ') ?? '',
    env: toLines(config?.env, '='),
    url: config?.url ?? '',
    headers: toLines(config?.headers, ': '),
    enabled: config?.enabled ?? true,
  };
}

/**
 * Keeps the fields of the other transports too, because the person may be trying which transport works. The edited
 * server gives what the form does not show, such as its working folder.
 */
export function toConfig(fields: ServerFields, edited?: McpServerConfig): McpServerConfig {
  const { transport, enabled } = fields;
  const name = fields.name.trim();
  const before = toFields(edited);
  return {
    displayName: name,
    ...edited,
    name,
    enabled,
    transport,
    args: splitArguments(fields.args),
    env: edited && fields.env === before.env ? edited.env : readLines(fields.env, '='),
    headers: edited && fields.headers === before.headers ? edited.headers : readLines(fields.headers, ':'),
    ...(transport === 'stdio' ? { command: fields.command.trim() } : { url: fields.url.trim() }),
  };
}

/**
 * Splits a command line at blanks. Quotes hold words together, as in a shell; but a backslash means itself, because
 * Windows has it in paths, and so does a quote that is never closed.
 */
const splitArguments = (text: string): string[] =>
  (text.match(/(?:"[^"]*"|'[^']*'|\S)+/g) ?? []).map((word) => word.replace(/"([^"]*)"|'([^']*)'/g, '$1$2'));

/** The reverse of `splitArguments`. An argument with both kinds of quotes is written in several pieces. */
function quoteArgument(argument: string): string {
  if (/^[^\s"']+$/.test(argument)) return argument;
  if (!argument.includes('"')) return `"${argument}"`;
  const pieces = argument.match(/'+|[^']+/g) ?? [];
  return pieces.map((piece) => (piece.startsWith("'") ? `"${piece}"` : `'${piece}'`)).join('');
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
