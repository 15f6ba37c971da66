import { type Static, type TObject, type TProperties, IsString, Type } from 'typebox';

import { type AgentTool, type AgentToolResult, fitArguments } from '../../platform/agent';
import { messageOf } from '../../shared/values';

export type { AgentTool, AgentToolResult };

interface ToolDefinition<Properties extends TProperties> extends Omit<AgentTool, 'parameters' | 'execute'> {
  parameters: TObject<Properties>;
  accepts?: TObject;
  /** Set where a failure is to fail the call itself; otherwise the model gets it as an answer `{ error }`. */
  failsCall?: boolean;
  /** Introduces such an answer, e.g. "Write failed". */
  failure?: string;
  /** Answers a record, which the model reads as JSON, or a finished text. */
  run: (
    params: Static<TObject<Properties>>,
    signal: AbortSignal,
    toolCallId: string,
  ) => object | string | Promise<object | string>;
}

/** Makes a tool that the agent can call from what the tool does. */
export function defineTool<Properties extends TProperties>({
  failsCall = false,
  failure,
  run,
  accepts: accepted,
  ...declaration
}: ToolDefinition<Properties>): AgentTool {
  const accepts = withEmptyTexts(accepted ?? declaration.parameters);
  return {
    ...declaration,
    accepts,
    async execute(toolCallId, sent, signal = new AbortController().signal) {
      try {
        const params = fitArguments({ ...declaration, accepts }, sent);
        const answer = await run(params as never, signal, toolCallId);
        return typeof answer === 'string' ? textContent(answer) : textResult(answer);
      } catch (error) {
        if (failsCall) throw error;
        const message = messageOf(error);
        return textResult({ error: failure ? `${failure}: ${message}` : message });
      }
    },
  };
}

export const textResult = (data: object): AgentToolResult => textContent(JSON.stringify(data));

const textContent = (text: string): AgentToolResult => ({ content: [{ type: 'text', text }], details: {} });

/** A missing text counts as empty: tools have their own answer to an empty one, or a `minLength` that refuses it. */
function withEmptyTexts({ properties, ...schema }: TObject): object {
  const accepted = Object.entries(properties).map(([name, property]) => [
    name,
    IsString(property) ? { default: '', ...property } : property,
  ]);
  return { ...schema, properties: Object.fromEntries(accepted) };
}

/** One of a few texts. Some endpoints refuse every tool that has a choice without a type. */
export const textEnum = <const Texts extends string[]>(texts: readonly [...Texts], description?: string) =>
  Type.Enum(texts, { type: 'string', ...(description && { description }) });
