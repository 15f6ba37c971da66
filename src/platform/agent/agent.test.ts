/*
 * Runs the real agent against a scripted model and small fake tools, and compares the order of
 * events, the requests the model got and the state left behind. Each request takes the next
 * scripted answer, so the number of requests shows how many turns ran. The tests cover parallel
 * and sequential tools, aborts and time limits, bad arguments, models that loop or fall silent,
 * and listeners that throw.
 */
import Type from 'typebox';
import { expect, onTestFinished, test, vi } from 'vitest';

import type { AnswerEvent, AssistantMessage, ModelContext, ModelRecord, ToolCallBlock } from '../llm';
import { Agent, type AgentEvent, type AgentOptions, type AgentTool } from './index';

const model: ModelRecord = {
  id: 'm',
  name: 'm',
  api: 'openai-completions',
  provider: 'test',
  baseUrl: '',
  reasoning: false,
  input: ['text'],
  cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
  contextWindow: 1,
  maxTokens: 1,
};

/**
 * One tool call in the content makes the stop reason 'toolUse', without which the agent runs no
 * calls. What is in `more` comes last, so a test can still turn such an answer into a failed or
 * aborted one.
 */
const answer = (
  content: AssistantMessage['content'],
  more: Partial<AssistantMessage> = {},
): AssistantMessage => ({
  role: 'assistant',
  content,
  api: '',
  provider: '',
  model: 'm',
  stopReason: content.some((block) => block.type === 'toolCall') ? 'toolUse' : 'stop',
  timestamp: 0,
  ...more,
});
const says = (text: string) => answer([{ type: 'text', text }]);
const calls = (...names: string[]) => answer(names.map((name) => call(name)));
/**
 * The id follows from the name, so repeated calls of one tool share an id.
 */
const call = (name: string, args: Record<string, unknown> = {}): ToolCallBlock => ({
  type: 'toolCall',
  id: `id-${name}`,
  name,
  arguments: args,
});

/**
 * Tools are sequential unless `more` sets `parallel`. An `execute` in `more` replaces the one
 * built here, and then the function passed as second argument is not used.
 */
const tool = (name: string, execute: () => Promise<string>, more: Partial<AgentTool> = {}): AgentTool => ({
  name,
  label: name,
  description: '',
  parameters: Type.Object({}),
  execute: async () => ({ content: [{ type: 'text', text: await execute() }] }),
  ...more,
});
/**
 * Never settles, so a test with such a tool ends only if the agent does not run it or stops
 * waiting for it.
 */
const never = () => new Promise<string>(() => {});
/**
 * The timer starts when the tool runs, not when the test sets it up.
 */
const after = (milliseconds: number, text: string) => () =>
  new Promise<string>((resolve) => setTimeout(resolve, milliseconds, text));

/** An agent whose model gives the answers in order, and the list of what happened, one short line for each event. */
function agentWith(
  answers: AssistantMessage[],
  { tools = [], ...options }: Partial<AgentOptions> & { tools?: AgentTool[] } = {},
) {
  const asked: ModelContext[] = [];
  const log: string[] = [];
  const agent = new Agent(
    { model, systemPrompt: 'You help.', tools, messages: [] },
    {
      async *stream(_model, context): AsyncGenerator<AnswerEvent> {
        asked.push(context);
        // The request has just been added, so the first one reads index 0. Once the script is used
        // up, a plain text ends the run.
        const message = answers[asked.length - 1] ?? says('That is all.');
        // Only text is streamed. Tool calls and thinking reach the agent with the final message.
        for (const block of message.content) {
          if (block.type === 'text') yield { type: 'text_delta', delta: block.text, partial: message };
        }
        yield { type: 'done', message };
      },
      ...options,
    },
  );
  // Leaves out 'message_end', which would add a line to each turn. This listener is the first one,
  // so it logs an event before a listener that a test adds later can throw or abort.
  agent.subscribe((event) => event.type !== 'message_end' && log.push(describe(event)));
  return { agent, asked, log };
}

function describe(event: AgentEvent): string {
  switch (event.type) {
    case 'message_update':
      return 'delta' in event.update ? event.update.delta : event.update.type;
    case 'tool_execution_start':
      return `start ${event.toolName}`;
    case 'tool_execution_end':
      return `end ${event.toolName}${event.isError ? ' (error)' : ''}: ${textOf(event.result)}`;
    case 'turn_end':
      // Names the tools in the order of the results. The trim leaves a bare 'turn_end' when there
      // are none.
      return `turn_end ${event.toolResults.map(({ toolName }) => toolName).join(' ')}`.trim();
    default:
      return event.type;
  }
}
const textOf = ({ content }: { content: { type: string; text?: string }[] }) =>
  content.map(({ text }) => text).join('');

// The two parallel tools start together and end by speed, fast after 5 ms and slow after 40. The
// sequential bash starts only when both have ended. The results still go to the model in the order
// of the calls, whichever ended first.
test('a turn with two tools side by side and a blocked one, then the answer', async () => {
  const { agent, asked, log } = agentWith([calls('slow', 'fast', 'bash'), says('Done.')], {
    tools: [
      tool('slow', after(40, 'slow result'), { parallel: true }),
      tool('fast', after(5, 'fast result'), { parallel: true }),
      tool('bash', never),
    ],
    // The start event comes before this check, so a blocked call also shows up as started. Were
    // bash run after all, the test would hang.
    beforeToolCall: async ({ name }) => (name === 'bash' ? { block: true, reason: 'refused' } : undefined),
  });
  await agent.prompt('Go');
  expect(log).toEqual([
    'turn_start',
    'start slow',
    'start fast',
    'end fast: fast result',
    'end slow: slow result',
    'start bash',
    'end bash (error): refused',
    'turn_end slow fast bash',
    'turn_start',
    'Done.',
    'turn_end',
  ]);
  expect(asked[1]?.messages.map((message) => message.role)).toEqual([
    'user',
    'assistant',
    'toolResult',
    'toolResult',
    'toolResult',
  ]);
  expect(agent.state.errorMessage).toBeUndefined();
});

// The read would take 1 ms and the write 20, so a parallel run would end the read first.
test('tools that may depend on one another run one after the other', async () => {
  const tools = [tool('write', after(20, 'written')), tool('read', after(1, 'read'))];
  const { agent, log } = agentWith([calls('write', 'read')], { tools });
  await agent.prompt('Go');
  expect(log.slice(1, 5)).toEqual(['start write', 'end write: written', 'start read', 'end read: read']);
});

test('an abort does not wait for a tool that ignores it, answers every call, and the next prompt works', async () => {
  const { agent, log } = agentWith([calls('deaf', 'next'), says('Back again.')], {
    tools: [tool('deaf', never), tool('next', never)],
  });
  setTimeout(() => agent.abort(), 20);
  const start = performance.now();
  await agent.prompt('Go');
  // The agent gives the deaf tool 250 ms after the abort at 20 ms, and then goes on without it.
  expect(performance.now() - start).toBeLessThan(1000);
  // The second call is never run, but still gets its events and a result, because a history with
  // an unanswered call is rejected by endpoints.
  expect(log).toEqual([
    'turn_start',
    'start deaf',
    'end deaf (error): Stopped before it ended. What it had begun may have taken effect.',
    'start next',
    'end next (error): Not run: the request ended before this call.',
    'turn_end deaf next',
  ]);
  expect(agent.state).toMatchObject({ errorMessage: 'Request was aborted' });
  // The answer arrived as 'toolUse' and is changed to 'aborted' after the turn has ended.
  expect(agent.state.messages[1]).toMatchObject({ stopReason: 'aborted' });

  agent.abort(); // idle: nothing to stop
  agent.state.messages = agent.state.messages.slice(0, 1); // as after a compaction
  await agent.prompt('Again');
  expect(log.slice(-3)).toEqual(['turn_start', 'Back again.', 'turn_end']);
  expect(agent.state.errorMessage).toBeUndefined();
  // Only the first user message was kept, so the new prompt and its answer follow it directly.
  expect(agent.state.messages.map(({ role }) => role)).toEqual(['user', 'user', 'assistant']);
});

test('a tool that obeys the abort signal can still return its result', async () => {
  const patient: AgentTool = {
    ...tool('patient', never),
    // Resolves inside the grace period after the abort, so its result counts as a success and the
    // log line has no '(error)'.
    execute: (_id, _params, signal) =>
      new Promise((resolve) => {
        signal?.addEventListener('abort', () => resolve({ content: [{ type: 'text', text: 'half done' }] }));
      }),
  };
  const { agent, log } = agentWith([calls('patient')], { tools: [patient] });
  setTimeout(() => agent.abort(), 20);
  await agent.prompt('Go');
  expect(log).toContain('end patient: half done');
});

test('the time limit stops the tools, not the agent', async () => {
  const patient: AgentTool = {
    ...tool('patient', never),
    // The signal of a call fires at its time limit while that of the prompt does not. The tool's
    // own error becomes the result, and the model is asked again.
    execute: (_id, _params, signal) =>
      new Promise((_resolve, reject) => {
        signal?.addEventListener('abort', () => reject(new Error('took too long')));
      }),
  };
  const { agent, log } = agentWith([calls('patient'), says('Sorry.')], {
    tools: [patient],
    toolTimeLimitMs: 20,
  });
  await agent.prompt('Go');
  expect(log.slice(2)).toEqual([
    'end patient (error): took too long',
    'turn_end patient',
    'turn_start',
    'Sorry.',
    'turn_end',
  ]);
});

test('a tool that ignores the time limit does not hold up the agent', async () => {
  // Only these two are faked, so that the 10 seconds of grace after a time limit pass at once.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { agent, log } = agentWith([calls('deaf'), says('Sorry.')], {
    tools: [tool('deaf', never)],
    toolTimeLimitMs: 20,
  });
  const work = agent.prompt('Go');
  // Covers the limit of 20 ms and the 10,000 ms of grace. The async form lets promises settle
  // between the timers.
  await vi.advanceTimersByTimeAsync(20_000);
  await work;
  expect(log).toContain('Sorry.');
});

test('the time limit counts for each call, so that tools still work late in a long run', async () => {
  // Outlasts the limit of 50 ms but ends within the grace period, so its result is kept.
  const slow = tool('slow', after(60, 'thought about it'));
  const write: AgentTool = {
    ...tool('write', never),
    execute: async (_id, _params, signal) => {
      // Would throw if the signal were shared with the slow call, whose limit has already passed
      // by now.
      signal?.throwIfAborted();
      return { content: [{ type: 'text', text: 'written' }] };
    },
  };
  const { agent, log } = agentWith([calls('slow'), calls('write'), says('Done.')], {
    tools: [slow, write],
    toolTimeLimitMs: 50,
  });
  await agent.prompt('Go');
  expect(log).toContain('end write: written');
});

test('a listener may abort the agent at any event; a permission granted later runs nothing', async () => {
  // An abort at 'turn_start' comes before the request, so the model is not asked. At
  // 'tool_execution_start' the model has answered, but the tool is not run. At 'turn_end' the tool
  // has run, and only the next turn is left out.
  for (const moment of ['turn_start', 'tool_execution_start', 'turn_end']) {
    let ran = false;
    const bash = tool('bash', async () => {
      ran = true;
      return '';
    });
    const { agent, asked } = agentWith([calls('bash')], {
      tools: [bash],
      beforeToolCall: async () => {
        if (moment === 'tool_execution_start') await after(400, '')();
        return undefined;
      },
    });
    agent.subscribe(({ type }) => type === moment && agent.abort());
    await agent.prompt('Go');
    // Leaves time for a tool that starts late to set `ran`.
    await after(200, '')();
    expect({ ran, asked: asked.length }).toEqual({
      ran: moment === 'turn_end',
      asked: moment === 'turn_start' ? 0 : 1,
    });
    expect(agent.state.messages.findLast(({ role }) => role === 'assistant')).toMatchObject({
      stopReason: 'aborted',
    });
  }
});

// One answer holds four calls that fail in different ways: the tool throws, no tool has the name,
// the arguments break the schema, and the arguments are cut off. They run one after the other, so
// the errors come in the order of the calls.
test('every failed call is a result from which the model can learn', async () => {
  const parameters = Type.Object({ path: Type.String(), lines: Type.Optional(Type.Integer()) });
  const broken = tool('broken', () => Promise.reject(new Error('disk full')));
  const read = tool('read', async () => 'text', { parameters });
  const { agent, log } = agentWith(
    [
      answer([
        call('broken'),
        call('missing'),
        call('read', { lines: 'many' }),
        { ...call('read'), partialArgs: '{"path":"x' },
      ]),
    ],
    { tools: [broken, read] },
  );
  await agent.prompt('Go');
  // The last entry is a pattern because the reason in brackets is the message of `JSON.parse`,
  // whose wording belongs to the JavaScript engine.
  expect(log.filter((entry) => entry.startsWith('end'))).toEqual([
    'end broken (error): disk full',
    'end missing (error): There is no tool named missing. The tools are: broken, read',
    'end read (error): Invalid arguments for read: must have required properties path; lines must be integer',
    expect.stringMatching(
      /^end read \(error\): The arguments are no valid JSON object \(.*string.*\)\. JSON wants/,
    ),
  ]);
});

test('a tool is found by its letters, and so are the arguments of one that takes no others', async () => {
  const parameters = Type.Object({ old_text: Type.String() });
  const asked: unknown[] = [];
  // Records the arguments as the tool gets them, after they have been fitted to its parameters.
  const read = async (_id: string, args: object) => {
    asked.push(args);
    return { content: [] };
  };
  // The strict tool gets `oldText` as `old_text` and loses `reason` and the empty `mode`. The
  // other one, without `isStrict`, gets its arguments unchanged.
  const edit = tool('edit_note', never, { parameters, isStrict: true, execute: read });
  const foreign = tool('mcp__x__edit', never, { parameters, execute: read });
  const args = { oldText: 'a', reason: 'r', mode: '' };
  const { agent, log } = agentWith(
    [
      answer([call('EditNote', args), call('mcp__x__edit', { ...args, old_text: 'b' })]),
      answer([call('edit_note', { old_text: 'a', overwrite: false })]),
    ],
    { tools: [edit, foreign] },
  );
  await agent.prompt('Go');
  // Two entries for three calls: the one with `overwrite` is refused before the tool runs.
  expect(asked).toEqual([{ old_text: 'a' }, { ...args, old_text: 'b' }]);
  expect(log).toContain('start edit_note');
  expect(log).toContain(
    'end edit_note (error): Invalid arguments for edit_note: there is no overwrite. The arguments are: old_text',
  );
});

// The same result each time ends the run at 10 requests, while results that differ allow 50.
test.each([
  ['the same result', () => 'same', 10],
  ['other results', () => String(Math.random()), 50],
])('a model that repeats one call with %s is stopped', async (_, result, limit) => {
  const { agent, asked } = agentWith(
    Array.from({ length: 99 }, () => calls('look')),
    {
      tools: [tool('look', async () => result())],
    },
  );
  await agent.prompt('Go');
  expect(asked).toHaveLength(limit);
  expect(agent.state.errorMessage).toContain('the same call again and again');
  // The third request holds the results of the first two calls. The first has nothing to repeat,
  // and the second carries the note only if its result was the same.
  const results = asked[2]?.messages.filter(({ role }) => role === 'toolResult').map(textOf as never) ?? [];
  expect(results.map((text) => String(text).includes('same result as before'))).toEqual([
    false,
    limit === 10,
  ]);
  await agent.prompt('Try once more');
  // Each prompt counts repeats from zero, so the limit applies once more. With a limit of 50 the
  // 99 scripted answers run out first, and request 100 gets the closing text.
  expect(asked).toHaveLength(Math.min(2 * limit, 99 + 1));
});

test('a model whose calls take turns without bringing anything new is told so, and then stopped', async () => {
  const edit = tool('edit', () => Promise.reject(new Error('Text not found')));
  // Even requests read and odd ones edit, so no call directly follows an equal one. The edit fails
  // with the same text each time, which counts as a repeated result.
  const { agent, asked } = agentWith(
    Array.from({ length: 99 }, (_, index) => calls(index % 2 ? 'edit' : 'read')),
    { tools: [tool('read', async () => 'text'), edit] },
  );
  await agent.prompt('Go');
  expect(asked).toHaveLength(34);
  expect(agent.state.errorMessage).toContain('again and again');
  const firstTold = asked.findIndex(({ messages }) => JSON.stringify(messages).includes('result as before'));
  // The index counts from 0, so the 15th request is the first with the note, which belongs to the
  // 14th call.
  expect(firstTold).toBe(14);
});

// The second round repeats 40 calls with equal results, yet is no loop. The third request is the
// one that gets the closing text.
test('a model may look at many notes once more', async () => {
  const names = Array.from({ length: 40 }, (_, index) => `read${index}`);
  const tools = names.map((name) => tool(name, async () => 'text'));
  const { agent, asked } = agentWith([calls(...names), calls(...names)], { tools });
  await agent.prompt('Go');
  expect(asked).toHaveLength(3);
});

test('calls that take turns may go on while they bring something new', async () => {
  let page = 0;
  // The shift by 2 divides by four, so pictures 0 to 3 are equal and the fifth is new. The calls
  // repeat themselves but keep bringing something new, and all 60 run before the closing answer.
  const picture = async () => ({
    content: [{ type: 'image' as const, data: String(page++ >> 2), mimeType: 'image/png' }],
  });
  const { agent, asked } = agentWith(
    Array.from({ length: 60 }, (_, index) => calls(index % 2 ? 'look' : 'turn')),
    { tools: [tool('turn', async () => 'Turned'), tool('look', never, { execute: picture })] },
  );
  await agent.prompt('Go');
  expect(asked).toHaveLength(61);
});

test('a model that waits between its calls may repeat them', async () => {
  // Fakes the clock as well, because the agent passes the duration of each call to its count of
  // repeats.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { agent, asked } = agentWith(
    Array.from({ length: 20 }, () => calls('wait')),
    {
      tools: [tool('wait', after(6000, 'not yet'))],
    },
  );
  const prompt = agent.prompt('Go');
  // Twenty calls of 6 seconds each, twice as many as the 10 requests at which quick repeats are
  // stopped.
  await vi.advanceTimersByTimeAsync(20 * 6000);
  await prompt;
  expect(asked).toHaveLength(21);
  expect(agent.state.errorMessage).toBeUndefined();
});

test('a model that says nothing to the result of a tool is asked once more', async () => {
  const silent = answer([{ type: 'thinking', thinking: 'Hm.' }]);
  const options = { tools: [tool('read', async () => 'text')] };
  const { agent, asked } = agentWith([calls('read'), silent, says('It says "text".')], options);
  await agent.prompt('Go');
  // The third request ends with a reminder in the role of the user. It is added to a copy of the
  // messages, so the conversation itself keeps one user message.
  expect(asked.map(({ messages }) => messages.at(-1)?.role)).toEqual(['user', 'toolResult', 'user']);
  expect(agent.state.messages.filter(({ role }) => role === 'user')).toHaveLength(1);

  const mute = agentWith([calls('read'), silent, silent], options);
  await mute.agent.prompt('Go');
  // A second silence in a row is accepted as the end.
  expect(mute.asked).toHaveLength(3);
});

test('a written call that is stopped half-way is a text, and whoever allows calls knows that one was written', async () => {
  // The closing tag is missing, so this is a call only once the second answer adds it.
  const written = 'I write.\n<tool_call>{"name": "write", "arguments": {}}';
  const stopped = answer([{ type: 'text', text: written }], {
    stopReason: 'aborted',
    errorMessage: 'Stopped',
  });
  const told: unknown[] = [];
  const { agent, log } = agentWith([stopped, says(`${written}</tool_call>`), calls('write')], {
    tools: [tool('write', async () => 'Written')],
    // Gives undefined, which lets the call run.
    beforeToolCall: async ({ isWritten }) => void told.push(isWritten),
  });
  await agent.prompt('Write it');
  // Joined, because the agent may hold back the start of a written call and show the text in
  // pieces.
  expect(log.join('')).toContain(written);
  await agent.prompt('Go on');
  expect(log.slice(log.lastIndexOf('I write.\n'))).toEqual(
    expect.arrayContaining(['I write.\n', 'start write', 'end write: Written']),
  );
  // The stopped answer asked for no permission. The completed written call gives true and the
  // regular one false.
  expect(told).toEqual([true, false]);
});

// The answer holds a call but its stop reason is 'error', so the call is answered as not run. The
// error is found in the state and not thrown.
test('a failed answer runs no tools, and the prompt resolves', async () => {
  const failed = answer([call('bash')], { stopReason: 'error', errorMessage: '503' });
  const { agent, log } = agentWith([failed], { tools: [tool('bash', never)] });
  await agent.prompt('Go');
  expect(log).toEqual([
    'turn_start',
    'start bash',
    'end bash (error): Not run: the request ended before this call.',
    'turn_end bash',
  ]);
  expect(agent.state.errorMessage).toBe('503');
});

test('a listener that fails ends the prompt, stops the tools and leaves the agent usable', async () => {
  const { agent } = agentWith([calls('a', 'b')], {
    tools: [tool('a', after(5, ''), { parallel: true }), tool('b', never, { parallel: true })],
  });
  const unsubscribe = agent.subscribe(({ type }) => {
    // Thrown when the first tool ends after 5 ms. The agent then aborts the run, which also ends
    // the wait for the second tool, and passes the error on to the caller of the prompt.
    if (type === 'tool_execution_end') throw new Error('disk full');
  });
  const prompt = agent.prompt('Go');
  // Refused before it changes the state, so the running prompt is not disturbed.
  await expect(agent.prompt('Me too')).rejects.toThrow('busy');
  await expect(prompt).rejects.toThrow('disk full');
  unsubscribe();
  await agent.prompt('Again');
  // The script had one answer, so this prompt gets the closing text.
  expect(agent.state.messages.at(-1)).toMatchObject({ content: [{ text: 'That is all.' }] });
});
