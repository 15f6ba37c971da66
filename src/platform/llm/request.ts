import { acceptedTools, isAboutLength, limitsAfter, type ToolLimits } from './accepted-tools';
import { toWireMessages, type ReasoningReturn } from './history';
import type { ModelContext, ModelRecord, ToolDeclaration } from './model';
import { toWireTools } from './wire-tools';

/** The variant of the API that a model has: which optional fields a request may have, and how its answers begin. */
export interface Dialect extends ToolLimits {
  asksForUsage: boolean;
  takesTemperature: boolean;
  outputLimit: 'max_tokens' | 'max_completion_tokens' | 'none';
  reasoning: ReasoningReturn;
  /** False when the endpoint has refused the ids or the sealed data of answers that name no service. */
  ownsUnmarked: boolean;
  /** Whether a tool without parameters is sent with an empty schema. Some endpoints demand it, others reject it. */
  describesNoParameters: boolean;
  /** Whether answers begin with reasoning that has only a closing tag, because the opening one stands in the prompt. */
  beginsInThought: boolean;
}

const COMMON: Dialect = {
  asksForUsage: true,
  takesTemperature: true,
  outputLimit: 'max_tokens',
  reasoning: 'as received',
  ownsUnmarked: true,
  describesNoParameters: true,
  beginsInThought: false,
  refusedTools: [],
  maxTools: Infinity,
};

/** Cache of dialects by model, learnt from rejected requests and from answers, so that each fault happens only once. */
const dialects = new Map<string, Dialect>();

const keyOf = (model: ModelRecord) => `${model.id} ${model.baseUrl}`;

export const dialectOf = (model: ModelRecord): Dialect => dialects.get(keyOf(model)) ?? COMMON;

/** Adds to what is known by now: other requests to the same model may have learnt something in the meantime. */
export function rememberDialect(model: ModelRecord, learnt: Partial<Dialect>): void {
  dialects.set(keyOf(model), { ...dialectOf(model), ...learnt });
}

interface DialectChange {
  fields: Partial<Dialect>;
  /** False when only this one request needs it. */
  isLasting: boolean;
}

/**
 * The change of the dialect for the retry after a rejected request; undefined when the request was rejected for another
 * reason. No change is ever undone, so the retries cannot loop forever.
 */
export function changeAfter(
  refusal: string,
  dialect: Dialect,
  tools: ToolDeclaration[] = [],
): DialectChange | undefined {
  const { asksForUsage, takesTemperature, outputLimit, reasoning, describesNoParameters } = dialect;
  const lasting = (fields: Partial<Dialect>): DialectChange => ({ fields, isLasting: true });
  if (takesTemperature && refusal.includes('temperature')) return lasting({ takesTemperature: false });
  if (asksForUsage && /stream_options|include_usage/.test(refusal)) return lasting({ asksForUsage: false });
  if (reasoning !== 'never' && refusal.includes('reasoning_content')) {
    return lasting({ reasoning: reasoning === 'always' ? 'never' : 'always' });
  }
  if (describesNoParameters && /properties\b.*\b(non-?empty|empty)|empty\b.*\bproperties/i.test(refusal)) {
    return lasting({ describesNoParameters: false });
  }
  if (dialect.ownsUnmarked && OF_ANOTHER_SERVICE.test(refusal)) return lasting({ ownsUnmarked: false });
  const limits = limitsAfter(refusal, acceptedTools(tools, dialect), dialect);
  if (limits) return lasting(limits);
  if (outputLimit === 'none') return undefined;
  // Prompt and longest answer together may exceed the model's window; without a limit the answer takes what is left.
  if (isAboutLength(refusal)) return { fields: { outputLimit: 'none' }, isLasting: false };
  if (outputLimit === 'max_tokens' && refusal.includes('max_completion_tokens')) {
    return lasting({ outputLimit: 'max_completion_tokens' });
  }
  return /max_tokens|max_completion_tokens/.test(refusal) ? lasting({ outputLimit: 'none' }) : undefined;
}

/**
 * "Unknown parameter: 'messages[2].tool_calls[0].extra_content'", "Tool call id was … but must be …", "Corrupted thought
 * signature".
 */
const OF_ANOTHER_SERVICE =
  /extra_content|reasoning_details|thought[ _]signature|tool[ _](?:calls?|use)(?:\[\d+\])?[ ._]id\b/i;

/** The tools that a model does not get, because its endpoint has refused them or takes no more. */
export function findLeftOut(
  model: ModelRecord,
  tools: ToolDeclaration[],
): { name: string; isOneTooMany: boolean }[] {
  const dialect = dialectOf(model);
  const accepted = new Set(acceptedTools(tools, dialect));
  const valid = new Set(acceptedTools(tools, { ...dialect, maxTools: Infinity }));
  return tools
    .filter((tool) => !accepted.has(tool))
    .map((tool) => ({ name: tool.name, isOneTooMany: valid.has(tool) }));
}

export function requestBody(
  model: ModelRecord,
  context: ModelContext,
  dialect: Dialect,
  temperature?: number,
): string {
  const { systemPrompt, messages } = context;
  const tools = acceptedTools(context.tools ?? [], dialect);
  const body = {
    model: model.id,
    messages: [
      ...(systemPrompt ? [{ role: 'system', content: systemPrompt }] : []),
      ...toWireMessages(messages, model, dialect),
    ],
    tools: tools.length > 0 ? toWireTools(tools, dialect.describesNoParameters) : undefined,
    [dialect.outputLimit]: dialect.outputLimit === 'none' ? undefined : model.maxTokens,
    temperature: dialect.takesTemperature ? temperature : undefined,
    stream: true,
    stream_options: dialect.asksForUsage ? { include_usage: true } : undefined,
  };
  return JSON.stringify(body, (_key, value: unknown) =>
    typeof value === 'string' ? wellFormed(value) : value,
  );
}

/** Replaces lone surrogates, which a text cut in the middle of an emoji ends with: some endpoints fail on them. */
const wellFormed = (text: string) => text.replace(/\p{Surrogate}/gu, '\ufffd');
