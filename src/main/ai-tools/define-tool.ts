import { type Static, type TObject, type TProperties, Type } from 'typebox';

import { type AgentTool, type AgentToolResult, type CallingAnswer, fitArguments } from '../../platform/agent';
import { type Failure, textOf } from '../../shared/failures';
import { messageOf } from '../../shared/values';

export type { AgentTool, AgentToolResult };

interface ToolDefinition<Properties extends TProperties> extends Omit<
  AgentTool,
  'parameters' | 'isHarmless' | 'execute'
> {
  parameters: TObject<Properties>;
  accepts?: TObject;
  isHarmless?: AgentTool<Static<TObject<Properties>>>['isHarmless'];
  /** Lets an error fail the tool call; otherwise the model gets it as a normal result `{ error }`. */
  failsCall?: boolean;
  /** What such a result says, e.g. "Write failed: …". */
  failure?: Failure<`${string}: {reason}`>;
  /** The file whose text is the result, so that a long one need not be stored once more, and where in it this begins. */
  fileOf?: (params: Static<TObject<Properties>>) => {
    file: string;
    firstLine?: number;
    firstCharacter?: number;
  };
  /** Returns an object, which the model gets as JSON, or a string, which it gets as it is. */
  run: (
    params: Static<TObject<Properties>>,
    signal: AbortSignal,
    toolCallId: string,
    answer: CallingAnswer,
  ) => object | string | Promise<object | string>;
}

/** Wraps a function as an agent tool: validates the arguments, and converts results and errors to text. */
export function defineTool<Properties extends TProperties>({
  failsCall = false,
  failure,
  fileOf,
  isHarmless,
  run,
  ...definition
}: ToolDefinition<Properties>): AgentTool {
  const declaration = { ...definition, isStrict: true };
  return {
    ...declaration,
    isHarmless: (args, question) => isHarmless?.(args as never, question) ?? false,
    async execute(toolCallId, sent, signal = new AbortController().signal, answer = { callCount: 1 }) {
      try {
        const params = fitArguments(declaration, sent);
        const told = await run(params as never, signal, toolCallId, answer);
        const result = typeof told === 'string' ? textContent(told) : textResult(told);
        return fileOf ? { ...result, details: fileOf(params as never) } : result;
      } catch (error) {
        if (failsCall) throw error;
        const reason = messageOf(error);
        return textResult({ error: failure ? textOf(failure, { reason }) : reason });
      }
    },
  };
}

export const textResult = (data: object): AgentToolResult => textContent(JSON.stringify(data));

const textContent = (text: string): AgentToolResult => ({ content: [{ type: 'text', text }], details: {} });

/** A string enum. The explicit type is needed: some endpoints refuse all tools when one has an enum without it. */
export const textEnum = <const Texts extends string[]>(texts: readonly [...Texts], description?: string) =>
  Type.Enum(texts, { type: 'string', ...(description && { description }) });
