import type { McpServerConfig, McpTransport } from '../../../../../shared/types/mcp';
import { isRecord, parseRecord, tryTo } from '../../../../../shared/values';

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
    env: toLines(config?.env, '=', quoteValue),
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
    args: readArguments(fields.args) ?? splitArguments(fields.args),
    env: edited && fields.env === before.env ? edited.env : readLines(fields.env, '=').values,
    headers:
      edited && fields.headers === before.headers ? edited.headers : readLines(fields.headers, ':').values,
    ...(transport === 'stdio' ? { command: fields.command.trim() } : { url: fields.url.trim() }),
  };
}

/**
 * Splits a command line at blanks. Quotes hold words together, as in a shell; but a backslash means itself, because
 * Windows has it in paths, and so does a quote that is never closed.
 */
const splitArguments = (text: string): string[] =>
  (text.match(/(?:"[^"]*"|'[^']*'|\S)+/g) ?? []).map((word) => word.replace(/"([^"]*)"|'([^']*)'/g, '$1$2'));

/** Reads a command line, or the list of arguments from a README: `"args": ["-y", "server"],`. */
function readArguments(text: string): string[] | undefined {
  if (!/^\s*(?:\[|\{\s*"|"[^"]*"\s*[,:])/.test(text)) return splitArguments(text);
  const list = readJson(text)?.args ?? parseJson(text) ?? parseJson(`[${withoutComma(text)}]`);
  return Array.isArray(list) && list.every(isPlain) ? list.map(String) : undefined;
}

/** The reverse of `splitArguments`. An argument with both kinds of quotes is written in several pieces. */
function quoteArgument(argument: string): string {
  if (/^[^\s"'[][^\s"']*$/.test(argument)) return argument;
  if (!argument.includes('"')) return `"${argument}"`;
  const pieces = argument.match(/'+|[^']+/g) ?? [];
  return pieces.map((piece) => (piece.startsWith("'") ? `"${piece}"` : `'${piece}'`)).join('');
}

const toLines = (
  map: Record<string, string> = {},
  separator: string,
  write = (value: string) => value,
): string =>
  Object.entries(map)
    .map(([name, value]) => `${name}${separator}${write(value)}`)
    .join('\n');

/** In an `.env` file quotes around a value do not belong to it. One that has quotes of its own gets another pair. */
const unquote = (value: string): string => value.replace(/^(["'])(.*)\1$/, '$2');
const quoteValue = (value: string): string => (unquote(value) === value ? value : `"${value}"`);

/** What stands in a field of lines, and the first line that cannot be read. */
interface ReadLines {
  values: Record<string, string>;
  mistake?: string;
}

/**
 * Reads lines, or the JSON from a README: `"env": { "API_KEY": "..." }`, also some lines of it. A line is split at its first
 * separator, because values may hold more of them.
 */
function readLines(text: string, separator: string): ReadLines {
  const record = readJson(text);
  const json = record?.[separator === '=' ? 'env' : 'headers'] ?? record;
  if (isRecord(json) && Object.values(json).every(isPlain)) {
    return { values: Object.fromEntries(Object.entries(json).map(([name, value]) => [name, String(value)])) };
  }
  const lines = text.split('\n').filter((line) => line.trim() !== '');
  const pairs = lines.map((line) => {
    const at = line.indexOf(separator);
    const value = line.slice(at + 1).trim();
    const name = line.slice(0, Math.max(at, 0)).trim();
    return { line, name, value: separator === '=' ? unquote(value) : value };
  });
  const isReadable = ({ name }: { name: string }) => /^[^\s"'{}]+$/.test(name);
  return {
    values: Object.fromEntries(pairs.filter(isReadable).map(({ name, value }) => [name, value])),
    mistake: pairs.find((pair) => !isReadable(pair))?.line.trim(),
  };
}

/** What cannot be read in the fields on screen. Not what is stored: a value with several lines has lines without a name. */
export function findMistakes({ transport, args, env, headers }: ServerFields, stored?: ServerFields) {
  if (transport !== 'stdio') {
    return { headers: headers === stored?.headers ? undefined : readLines(headers, ':').mistake };
  }
  return {
    args: readArguments(args) ? undefined : args.trim(),
    env: env === stored?.env ? undefined : readLines(env, '=').mistake,
  };
}

const withoutComma = (text: string): string => text.trim().replace(/,$/, '');

/** A record, of which the braces may have been left behind. */
const readJson = (text: string): Record<string, unknown> | undefined =>
  parseRecord(withoutComma(text)) ?? parseRecord(`{${withoutComma(text)}}`);

const parseJson = (text: string): unknown => tryTo((): unknown => JSON.parse(withoutComma(text)));

const isPlain = (value: unknown): boolean => ['string', 'number', 'boolean'].includes(typeof value);
