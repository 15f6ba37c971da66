import {
  type AssistantMessage,
  type ModelContext,
  textOfMessage,
  type ToolDeclaration,
} from '../../platform/llm';
import { isRecord } from '../../shared/values';
import { MCP_TOOL_PREFIX } from '../mcp/mcp-naming';
import { maxTokensOf, minTokensOf } from './token-cost';

/** No agent works with a smaller context. Such a count is that of a service that leaves out what it had in its cache. */
const SMALLEST_CONTEXT = 1000;
/** Of one picture, as most services count it. */
const MAX_IMAGE_TOKENS = 3000;

/**
 * The number of tokens that a model has read when that was clearly not the whole request; otherwise undefined. Some local
 * servers cut a prompt that is too long, and only their token count tells.
 */
export function tokensReadOfLonger(
  { systemPrompt = '', tools = [], messages }: ModelContext,
  answer: Pick<AssistantMessage, 'model' | 'endpoint' | 'usage'>,
): number | undefined {
  const { usage } = answer;
  if (!usage || usage.input < SMALLEST_CONTEXT) return undefined;
  // Some services do not count as input what they had in their cache.
  const read = usage.input + usage.cacheRead + usage.cacheWrite;
  const withoutTools = tokensOf([systemPrompt, ...messages.map(textOfMessage)]);
  const isCut =
    read < withoutTools ||
    (read < withoutTools + tokensOf(tools.map(textOfTool)) &&
      hasStayed(read, { systemPrompt, messages }, answer));
  return isCut ? usage.input : undefined;
}

/** A service that does not count the tools counts no more than this. */
function maxWithoutTools({ systemPrompt = '', messages }: ModelContext): number {
  let tokens = 0;
  const contents = messages.map(({ content }) => content);
  const text = JSON.stringify(contents, (_key, value: unknown) => {
    if (!isRecord(value) || value.type !== 'image') return value;
    tokens += MAX_IMAGE_TOKENS;
    return null;
  });
  return tokens + maxTokensOf(systemPrompt + text);
}

/**
 * Whether the count is still that of the last answer, though the conversation has grown. The count of another service says
 * nothing, nor does one from before a compaction, which is much larger. A count that the tools may be missing from has to be
 * exactly the same: the last question may have had a note with it.
 */
function hasStayed(
  read: number,
  context: ModelContext,
  { model, endpoint }: Pick<AssistantMessage, 'model' | 'endpoint'>,
): boolean {
  const { messages } = context;
  const last = messages.findLastIndex((message) => message.role === 'assistant' && message.usage?.input);
  const answer = messages[last];
  if (answer?.role !== 'assistant' || !answer.usage) return false;
  if (answer.model !== model || answer.endpoint !== endpoint) return false;
  const { input, cacheRead, cacheWrite } = answer.usage;
  const grown = read - (input + cacheRead + cacheWrite);
  if (read <= maxWithoutTools(context)) return grown === 0;
  const added = tokensOf(messages.slice(last).map(textOfMessage));
  return grown < added / 2 && grown > -read / 2;
}

const tokensOf = (texts: string[]): number => texts.reduce((total, text) => total + minTokensOf(text), 0);

/**
 * What a model has to read of a tool. Some services write its schema much shorter than JSON; what that saves is little for
 * the built-in tools, but most of the text for those of some MCP servers.
 */
const textOfTool = ({ name, description, parameters }: ToolDeclaration): string =>
  name + description + (name.startsWith(MCP_TOOL_PREFIX) ? '' : JSON.stringify(parameters));
