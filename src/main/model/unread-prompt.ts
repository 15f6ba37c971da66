import { type AssistantMessage, type ModelContext, textOfMessage, type Usage } from '../../platform/llm';
import { minTokensOf } from './token-cost';

/** No agent works with a smaller context. Such a count is that of a service that leaves out what it had in its cache. */
const SMALLEST_CONTEXT = 1000;

/**
 * The number of tokens that a model has read when that was not the whole request; otherwise undefined. Some local servers cut
 * a prompt that is too long, and only their token count tells: it is smaller than any tokenizer would make the words, or the
 * same as at the last answer, though the conversation has grown. The tools say nothing, because some services do not count them.
 */
export function tokensReadOfLonger(
  { systemPrompt = '', messages }: Pick<ModelContext, 'systemPrompt' | 'messages'>,
  { model, endpoint, usage }: Pick<AssistantMessage, 'model' | 'endpoint' | 'usage'>,
): number | undefined {
  if (!usage || usage.input < SMALLEST_CONTEXT) return undefined;
  const words = [systemPrompt, ...messages.map(textOfMessage)];
  const isTooFew = tokensIn(usage) < words.reduce((total, text) => total + minTokensOf(text), 0);
  const last = messages.findLast((message) => message.role === 'assistant' && message.usage?.input);
  const hasStayed =
    last?.role === 'assistant' &&
    last.model === model &&
    last.endpoint === endpoint &&
    last.usage !== undefined &&
    tokensIn(last.usage) === tokensIn(usage);
  return isTooFew || hasStayed ? usage.input : undefined;
}

/** Some services do not count as input what they had in their cache. */
const tokensIn = ({ input, cacheRead, cacheWrite }: Usage): number => input + cacheRead + cacheWrite;
