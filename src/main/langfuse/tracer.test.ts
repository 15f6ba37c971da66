/*
 * Tests which events a trace emits, in which order and with which content. The helper collects the
 * events in an array instead of sending them, with a fixed time and predictable ids, so whole
 * events can be compared. The tests follow a complete turn, a failure with everything still open,
 * and the cases in which nothing may be emitted.
 */
import { expect, test } from 'vitest';

import { NO_USAGE } from '../../platform/llm';
import { createLangfuseTrace, type LangfuseTraceOptions } from './tracer';
import type { LangfuseEvent } from './types';

/** A trace with a fake clock, whose ids are numbered by the events so far. */
function traceWith(options: Partial<LangfuseTraceOptions> = {}) {
  const events: LangfuseEvent[] = [];
  const trace = createLangfuseTrace({
    enabled: true,
    name: 'chat.completion',
    model: 'm',
    provider: 'example.com',
    push: (event) => events.push(event),
    // The time stands still, so every duration is 0.
    now: () => new Date('2026-05-24T00:00:00.000Z'),
    // An object and the event that creates it get the same number, as both ids are made before the
    // event is pushed: the generation is `gen-2` in `event-2`.
    id: (prefix) => `${prefix}-${events.length + 1}`,
    ...options,
  });
  return { trace, events, types: () => events.map(({ type }) => type) };
}

/**
 * The default environment, which is added to the body of every event.
 */
const BODY_END = { environment: 'production' };
const AT = '2026-05-24T00:00:00.000Z';

test('a turn with reasoning and a tool call, from the first event to the last', () => {
  const { trace, events } = traceWith({
    sessionId: 's',
    metadata: { vaultPath: '/v' },
    input: { messages: [] },
  });
  const modelParameters = { temperature: 0.7 };
  expect(trace.startGeneration({ input: { messages: [] }, modelParameters })).toBe('gen-2');
  // The second call returns the open generation and emits nothing, or the ids below would shift by
  // one.
  expect(trace.startGeneration()).toBe('gen-2');
  trace.appendText('hello');
  trace.startReasoningTurn(1);
  trace.appendReasoning('thinking');
  trace.endReasoningTurn(1);
  trace.startToolCall('call', 'read_file', { path: 'a.md' });
  // No tool call with this id is open, so no event may follow.
  trace.endToolCall('unknown', 'x');
  trace.endToolCall('call', { resultText: 'A', success: true });
  // Usage given here takes the place of the sum from `addUsage`, which this test does not call.
  trace.endGeneration({ usageDetails: { input: 10, output: 5, total: 15 } });
  trace.endTrace({ text: 'hello' }, { duration: 3 });
  // The trace has already ended, so this output must not appear.
  trace.endTrace({ text: 'again' });

  const base = { model: 'm', provider: 'example.com', vaultPath: '/v' };
  // "hello" has 5 letters and "thinking" has 8; the ended call with the unknown id does not count.
  const counts = { textLength: 5, reasoningLength: 8, toolCallCount: 1 };
  // The span is created by the third event and keeps its id in the update. The tool span below
  // comes with the fifth.
  const reasoning = { id: 'span-3', traceId: 'trace-1', name: 'reasoning:turn' };
  const tool = { id: 'span-5', traceId: 'trace-1', name: 'tool:read_file' };
  const generation = { id: 'gen-2', name: 'llm.chat', traceId: 'trace-1' };
  const root = { id: 'trace-1', name: 'chat.completion' };
  const toolCallId = 'call';
  // The expected events in order; the id, time and environment that all of them share are added in
  // the comparison.
  const bodies: [LangfuseEvent['type'], object][] = [
    ['trace-create', { ...root, sessionId: 's', input: { messages: [] }, metadata: base }],
    [
      'generation-create',
      {
        ...generation,
        startTime: AT,
        model: 'm',
        modelParameters,
        input: { messages: [] },
        metadata: { provider: 'example.com' },
      },
    ],
    [
      'span-create',
      {
        ...reasoning,
        parentObservationId: 'gen-2',
        startTime: AT,
        input: { turnNumber: 1 },
        metadata: { type: 'reasoning' },
      },
    ],
    [
      'span-update',
      {
        ...reasoning,
        endTime: AT,
        output: { thinking: 'thinking', toolCallsInThisTurn: 1 },
        metadata: { duration: 0, type: 'reasoning', turnNumber: 1 },
      },
    ],
    [
      'span-create',
      {
        ...tool,
        parentObservationId: 'gen-2',
        startTime: AT,
        input: { toolCallId, args: { path: 'a.md' } },
        metadata: { toolCallId, toolName: 'read_file' },
      },
    ],
    [
      'span-update',
      {
        ...tool,
        endTime: AT,
        output: { resultText: 'A', success: true },
        level: 'DEFAULT',
        metadata: { duration: 0, toolCallId },
      },
    ],
    [
      'generation-update',
      {
        ...generation,
        model: 'm',
        endTime: AT,
        output: { role: 'assistant', content: 'hello' },
        usageDetails: { input: 10, output: 5, total: 15 },
        metadata: { provider: 'example.com', duration: 0, ...counts },
      },
    ],
    ['trace-create', { ...root, output: { text: 'hello' }, metadata: { ...base, ...counts, duration: 3 } }],
  ];
  // The detour through JSON removes fields that are undefined, such as `userId`, which
  // `toStrictEqual` would otherwise report. It also matches what is sent.
  expect(JSON.parse(JSON.stringify(events))).toStrictEqual(
    bodies.map(([type, body], index) => ({
      id: `event-${index + 1}`,
      type,
      timestamp: AT,
      body: { ...body, ...BODY_END },
    })),
  );
});

test('a failure closes all that is open, innermost first, and tells the tokens of the calls before it', () => {
  const { trace, events, types } = traceWith();
  trace.startGeneration();
  const usage = { ...NO_USAGE, input: 10, output: 5, cacheRead: 4 };
  trace.addUsage(usage);
  // A message without usage must leave the sum as it is.
  trace.addUsage(undefined);
  trace.addUsage({ ...usage, totalTokens: 20 });
  trace.startReasoningTurn(1);
  trace.startToolCall('a', 'bash', {});
  // Forgets the events of the setup. The array itself has to stay, because `push` writes to it.
  events.length = 0;
  trace.fail(new Error('model exploded'));
  // The reasoning turn, the tool call, the generation, the trace.
  expect(types()).toEqual(['span-update', 'span-update', 'generation-update', 'trace-create']);
  for (const { body } of events) {
    expect(body).toMatchObject({ level: 'ERROR', statusMessage: 'model exploded' });
  }
  // The first call reports no total and counts as 10 + 5 = 15, the second as its own 20, which
  // makes 35. Tokens read from the cache are 4 + 4 = 8.
  const usageDetails = { input: 20, output: 10, total: 35, cacheRead: 8, cacheWrite: 0 };
  expect(events[2]?.body).toMatchObject({ usageDetails });
  // Generation and trace were closed by `fail`, so ending them again adds nothing to the four
  // events.
  trace.endGeneration();
  trace.endTrace({});
  expect(events).toHaveLength(4);
});

test('spans before the first call of the model, and everything while tracing is off, leave no trace', () => {
  const early = traceWith();
  // A span needs the generation as its parent, so without one there is neither an id nor an event.
  expect([early.trace.startReasoningTurn(1), early.trace.startToolCall('a', 'bash', {})]).toEqual([
    undefined,
    undefined,
  ]);
  expect(early.types()).toEqual(['trace-create']);

  const off = traceWith({ enabled: false });
  // No id is handed out either, which keeps all later spans from starting.
  expect(off.trace.startGeneration()).toBeUndefined();
  expect(off.trace.startReasoningTurn(1)).toBeUndefined();
  off.trace.appendText('hello');
  off.trace.endGeneration();
  off.trace.endTrace({});
  off.trace.fail('no');
  expect(off.events).toEqual([]);
});
