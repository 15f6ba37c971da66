/**
 * An agent: a model that works with tools until it has an answer.
 *
 *   const agent = new Agent({ model, systemPrompt, tools, messages }, {
 *     stream: (model, context, options) => streamChat(model, context, { ...options, apiKey }),
 *     beforeToolCall: async ({ name }) => (allowed(name) ? undefined : { block: true, reason: 'Not allowed' }),
 *   });
 *   agent.subscribe((event) => { if (event.type === 'turn_end') store(event.message, event.toolResults); });
 *   await agent.prompt('Tidy up my inbox'); // and again, after an abort too
 *   if (agent.state.errorMessage) report(agent.state.errorMessage);
 *
 * A turn is one answer of the model with the calls it asks for. Its events: "turn_start"; "message_update" for each piece
 * of the answer; "message_end"; "tool_execution_start" and "tool_execution_end" for each call, run or not; "turn_end".
 */
export { Agent, type AgentEvent, type AgentOptions, type AgentState, type BeforeToolCall } from './agent';
export { fitArguments } from './fit-arguments';
export { endsSilently } from './silence';
export type { AgentTool, AgentToolResult, CallingAnswer } from './tool';
export { findWrittenCalls } from './written-calls';
