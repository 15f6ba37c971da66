import { isRecord } from '../../shared/values';
import type { ToolCallBlock } from '../llm';
import type { AgentTool } from './tool';

/** What models add to the arguments of any tool to say why they call it. */
const COMMENTS = [
  'comment',
  'description',
  'explanation',
  'justification',
  'purpose',
  'rationale',
  'reason',
  'reasoning',
  'thought',
];

const lettersOf = (name: string): string => name.replace(/[^\p{L}\p{N}]/gu, '').toLowerCase();

/** The one of these names that has the same letters, e.g. "old_string" for "oldString". Undefined when several have. */
function sameLetters(name: string, known: readonly string[]): string | undefined {
  if (known.includes(name)) return name;
  const same = known.filter((other) => lettersOf(other) === lettersOf(name));
  return same.length === 1 ? same[0] : undefined;
}

/** The tool that a model means by a name. */
export const findTool = <Tool extends Pick<AgentTool, 'name'>>(
  name: string,
  tools: readonly Tool[],
): Tool | undefined => {
  const meant = sameLetters(
    name,
    tools.map((tool) => tool.name),
  );
  return tools.find((tool) => tool.name === meant);
};

type Declared = Pick<AgentTool, 'parameters' | 'accepts' | 'isStrict'>;

/** The names of all arguments of a tool that takes no others. */
export function argumentNames({
  parameters,
  accepts = parameters,
  isStrict,
}: Declared): string[] | undefined {
  const { properties } = accepts as { properties?: unknown };
  const names = isRecord(properties) ? Object.keys(properties) : [];
  return isStrict && names.length > 0 ? names : undefined;
}

/**
 * Gives the arguments of a call the names that the tool knows, and leaves out what says nothing to it. Every other unknown
 * argument stays, and the tool refuses it: without it, the call would do something else than it says.
 */
export function withKnownNames(tool: Declared, args: Record<string, unknown>): Record<string, unknown> {
  const names = argumentNames(tool);
  if (!names) return args;
  const named = Object.entries(args).flatMap(([name, value]) => {
    const known = sameLetters(name, names);
    if (known) return [[known === name || !(known in args) ? known : name, value]];
    const saysNothing =
      value === null || value === '' || (typeof value === 'string' && COMMENTS.includes(name));
    return saysNothing ? [] : [[name, value]];
  });
  return Object.fromEntries(named);
}

/** Corrects the names in a call before anybody sees or stores it. */
export function correctNames(call: ToolCallBlock, tools: readonly AgentTool[]): void {
  const tool = findTool(call.name, tools);
  if (!tool) return;
  call.name = tool.name;
  call.arguments = withKnownNames(tool, call.arguments);
}
