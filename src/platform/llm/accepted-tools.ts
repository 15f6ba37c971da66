import type { ToolDeclaration } from './model';
import { wireToolName } from './wire-tools';

/** What an endpoint has refused of a model's tools. One bad schema, or one tool too many, refuses every request. */
export interface ToolLimits {
  /** Name and schema of each tool that was refused. One whose server has mended it is sent again. */
  refusedTools: readonly string[];
  maxTools: number;
}

const keyOf = ({ name, parameters }: ToolDeclaration) =>
  `${wireToolName(name)} ${JSON.stringify(parameters)}`;

/** The tools that the endpoint takes, in their order. Optional ones are left out first. */
export function acceptedTools(
  tools: ToolDeclaration[],
  { refusedTools, maxTools }: ToolLimits,
): ToolDeclaration[] {
  const valid = refusedTools.length > 0 ? tools.filter((tool) => !refusedTools.includes(keyOf(tool))) : tools;
  if (valid.length <= maxTools) return valid;
  const byWorth = [...valid.filter((tool) => !tool.isOptional), ...valid.filter((tool) => tool.isOptional)];
  const kept = new Set(byWorth.slice(0, maxTools));
  return valid.filter((tool) => kept.has(tool));
}

/** The limits after a refused request, when the refusal is about its tools. */
export function limitsAfter(
  refusal: string,
  sent: ToolDeclaration[],
  { refusedTools }: ToolLimits,
): Partial<ToolLimits> | undefined {
  const maxTools = maximumIn(refusal, sent.length);
  if (maxTools) return { maxTools };
  const refused = toolsNamedIn(refusal, sent).map(keyOf);
  return refused.length > 0 ? { refusedTools: [...refusedTools, ...refused] } : undefined;
}

/** Whether a request is refused because the model cannot read that much. */
export const isAboutLength = (refusal: string): boolean =>
  /context[ _](length|window|size|limit)/i.test(refusal);

/** The limit of most services, for a refusal that names none. */
const USUAL_MAXIMUM = 128;

/** "Expected an array with maximum length 128", "at most 128 function declarations", "more than 128 tools". */
function maximumIn(refusal: string, count: number): number | undefined {
  if (!/\btools?\b|function/i.test(refusal) || isAboutLength(refusal)) return undefined;
  const named = refusal.matchAll(
    /(?:max(?:imum)?|at most|more than|limit|up to|exceeds?|<=)\D{0,40}?(\d+)/gi,
  );
  const fitting = Array.from(named, ([, number]) => Number(number)).filter(
    (number) => number > 0 && number < count,
  );
  if (fitting.length > 0) return Math.max(...fitting);
  return count > USUAL_MAXIMUM && /too (?:many|long)/i.test(refusal) ? USUAL_MAXIMUM : undefined;
}

/** By their place in the request, as in "tools[3].function.parameters" or `["body","tools",3]`, else by their name. */
function toolsNamedIn(refusal: string, sent: ToolDeclaration[]): ToolDeclaration[] {
  const names = [...new Set(sent.map(({ name }) => wireToolName(name)))];
  const places = [/function_?declarations\[(\d+)/gi, /\btools(?:\[|\.|["'], ?)(\d+)/g]
    .map((pattern) => Array.from(refusal.matchAll(pattern), ([, place]) => names[Number(place)]))
    .find((found) => found.length > 0);
  const isOfSchema = /schema|declaration/i.test(refusal) && !refusal.includes('failed_generation');
  const isQuoted = (name: string) =>
    new RegExp(`(?:(?:function|tool) |["'\`])${name}(?![\\w-])`).test(refusal);
  const refused = places ?? (isOfSchema ? names.filter(isQuoted) : []);
  return sent.filter(({ name }) => refused.includes(wireToolName(name)));
}
