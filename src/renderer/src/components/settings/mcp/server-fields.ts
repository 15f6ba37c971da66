import { escapeForRegExp } from '../../../../../shared/escape-for-reg-exp';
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

/**
 * Keeps the fields of the other transports too, because the person may be trying which transport works. The edited
 * server gives what the form does not show, such as its working folder and the blanks inside an argument.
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
    args: splitArguments(fields.args, edited?.args ?? []),
    env: edited && fields.env === before.env ? edited.env : readLines(fields.env, '='),
    headers: edited && fields.headers === before.headers ? edited.headers : readLines(fields.headers, ':'),
    ...(transport === 'stdio' ? { command: fields.command.trim() } : { url: fields.url.trim() }),
  };
}

/** Splits at blanks, except inside arguments that had blanks before: a path, for example. */
function splitArguments(text: string, before: string[]): string[] {
  if (text === before.join(' ')) return before;
  const whole = before.filter((argument) => /\S\s+\S/.test(argument)).map(escapeForRegExp);
  const one = [...whole.map((argument) => `(?<!\\S)${argument}(?!\\S)`), '\\S+'].join('|');
  return text.match(new RegExp(one, 'g')) ?? [];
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
