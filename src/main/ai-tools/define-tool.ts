import { type Static, type TObject, type TProperties, IsOptional, IsString } from 'typebox';
import { Value } from 'typebox/value';

import type { AgentTool, AgentToolResult } from '../../platform/agent';
import { isRecord } from '../../shared/values';

export type { AgentTool, AgentToolResult };

interface ToolDefinition<Properties extends TProperties> extends Omit<AgentTool, 'parameters' | 'execute'> {
  parameters: TObject<Properties>;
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
  parameters,
  failsCall = false,
  failure,
  run,
  ...declaration
}: ToolDefinition<Properties>): AgentTool {
  return {
    ...declaration,
    parameters,
    async execute(toolCallId, sent, signal = new AbortController().signal) {
      try {
        const answer = await run(readParams(parameters, sent), signal, toolCallId);
        return typeof answer === 'string' ? textContent(answer) : textResult(answer);
      } catch (error) {
        if (failsCall) throw error;
        const message = error instanceof Error ? error.message : String(error);
        return textResult({ error: failure ? `${failure}: ${message}` : message });
      }
    },
  };
}

export const textResult = (data: object): AgentToolResult => textContent(JSON.stringify(data));

const textContent = (text: string): AgentToolResult => ({ content: [{ type: 'text', text }], details: {} });

/**
 * Models send numbers as text, and null for what they leave out. A missing text counts as empty, because every tool
 * has its own answer to an empty one.
 */
function readParams<Properties extends TProperties>(
  schema: TObject<Properties>,
  sent: unknown,
): Static<TObject<Properties>> {
  const given = Object.entries(isRecord(sent) ? sent : {}).filter(([, value]) => value !== null);
  const texts = Object.entries(schema.properties)
    .filter(([, property]) => IsString(property) && !IsOptional(property) && !('default' in property))
    .map(([name]) => [name, '']);
  const params = Value.Convert(schema, Value.Default(schema, Object.fromEntries([...texts, ...given])));
  if (Value.Check(schema, params)) return params;
  const [problem] = Value.Errors(schema, params);
  throw new Error(`Invalid parameters: ${problem?.instancePath.slice(1)} ${problem?.message}`.trim());
}
