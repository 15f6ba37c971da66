/*
 * Runs the spawn_subagent tool against a model endpoint that is started anew for each test and
 * answers from a script. Requests that match SUBAGENTS get the reply set with replyTo, while those
 * of a parent agent get the replies queued with reply. The first tests call the tool directly
 * through spawn and read its JSON. Later ones put it into a real Agent built by inAgent, so that
 * aborts, time limits and the shortening of results take part. Events collect in sent and the ids
 * of executed tool calls in called, both emptied before each test.
 */
import { setTimeout as wait } from 'node:timers/promises';

import { beforeEach, expect, onTestFinished, test } from 'vitest';

import { startModelEndpoint, type ModelEndpoint, type Reply } from '../../../tests/support/model-endpoint';
import { modelSettings } from '../../../tests/support/model-settings';
import { Agent, type AgentTool, type BeforeToolCall } from '../../platform/agent';
import type { EventSink } from '../../platform/desktop/types';
import { streamChat } from '../../platform/llm';
import { estimateTokens } from '../../shared/tokens';
import { isRecord } from '../../shared/values';
import { createBashSecurityHook } from '../bash/bash-security';
import { buildCustomModel } from '../model/model-access';
import { saveProviders } from '../settings/config-store';
import { limitResultsFor } from '../tool-results/limit-tool-result';
import { createSpawnSubagentTool } from './spawn-subagent-tool';

/**
 * Anchored at the start, so the parent's "You help." does not match and its requests go to the
 * queued replies instead.
 */
const SUBAGENTS = /^你是 Marigrove AI 的(通用任务代理|搜索研究专家)/;
const config = { providerId: 'played', modelId: 'played-large' };

let endpoint: ModelEndpoint;
let sent: [channel: string, payload: Record<string, unknown>][];
let called: string[];

beforeEach(async () => {
  endpoint = await startModelEndpoint();
  saveProviders(modelSettings(endpoint).providers);
  onTestFinished(() => endpoint.close());
  sent = [];
  called = [];
});

const sender: EventSink = {
  // A payload that is no record is stored as an empty one, so that the tests can read fields of
  // any event without a check.
  send: (channel, ...[payload]) => void sent.push([channel, isRecord(payload) ? payload : {}]),
  sendGrowing: () => {},
  isDestroyed: () => false,
};

/**
 * The id is noted only on execution, so a call that the hook holds back or refuses leaves no trace
 * in called.
 */
const tool = (name: string, found = ''): AgentTool => ({
  name,
  label: name,
  description: name,
  parameters: { type: 'object', properties: {} },
  async execute(toolCallId) {
    called.push(toolCallId);
    return { content: [{ type: 'text', text: found || `${name} is done.` }] };
  },
});

const spawnTool = (
  beforeToolCall: BeforeToolCall = async () => undefined,
  tools = [tool('list_files'), tool('bash')],
) =>
  createSpawnSubagentTool({
    sender,
    beforeToolCall,
    getTools: () => tools,
    getConfig: () => config,
  });

/**
 * The reply has to be registered before the tool is executed, as the sub-agent sends its first
 * request during that call. Entries of params replace the short defaults "d" and "p".
 */
async function spawn(params: Record<string, unknown>, subagents: Reply, hook?: BeforeToolCall) {
  endpoint.replyTo(SUBAGENTS, subagents);
  const { content } = await spawnTool(hook).execute('call', { description: 'd', prompt: 'p', ...params });
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}

test('the reasoning of a sub-agent is no part of its output', async () => {
  // There is no opening tag: what stands before "</think>" counts as reasoning all the same, and
  // the blank lines after it go too.
  const { output } = await spawn({}, { text: ['Easy.\n', '</think>\n\nTwo', ' notes.'] });
  expect(output).toBe('Two notes.');
});

test('a research agent has only read-only tools, and reports its progress', async () => {
  // The first request carries no tool results and gets a tool call; the second carries one and
  // gets the answer. That makes the 2 turns and 1 tool call expected below.
  const answer = await spawn({ agent_type: 'research', name: 'scout', prompt: 'Count' }, ({ toolResults }) =>
    toolResults.length > 0
      ? { text: ['Two', ' notes.'], reasoning: ['Easy'] }
      : { toolCalls: [{ name: 'list_files', args: { path: '.' }, id: 'call_0' }] },
  );
  const { subagentId } = answer;
  expect(subagentId).toMatch(/^sub-\d{13}-[0-9a-z]{6}$/);
  const tokenUsage = { input: expect.any(Number), output: expect.any(Number), total: expect.any(Number) };
  const counts = { success: true, turns: 2, toolCalls: 1, tokenUsage };
  expect(answer).toEqual({
    subagentId,
    output: 'Two notes.',
    ...counts,
    agentType: 'research',
    agentName: 'scout',
    description: 'd',
  });
  expect(endpoint.requests[0]).toMatchObject({ question: 'Count', tools: ['list_files'] });

  const agentType = 'research';
  // The id from the model gets the id of the sub-agent appended, which keeps the calls of parallel
  // sub-agents apart when their models both say "call_0".
  const call = { callId: `call_0-${subagentId}`, name: 'list_files' };
  expect(sent.every(([, payload]) => payload.subagentId === subagentId && !('sessionId' in payload))).toBe(
    true,
  );
  // Compared as a whole array, so a missing, additional or misplaced event fails as well.
  expect(sent).toMatchObject([
    [
      'ai:subagent-start',
      { agentType, agentName: 'scout', prompt: 'Count', maxTurns: 30, model: 'played-large' },
    ],
    ['ai:stream-tool-call', { ...call, args: '{"path":"."}' }],
    ['ai:subagent-progress', { agentType, turns: 1, maxTurns: 30, toolCalls: 1, currentTool: 'list_files' }],
    ['ai:stream-tool-result', { ...call, result: 'list_files is done.', isError: false }],
    ['ai:stream-reasoning', { chunk: 'Easy' }],
    ['ai:stream-chunk', { chunk: 'Two' }],
    ['ai:stream-chunk', { chunk: ' notes.' }],
    ['ai:subagent-done', counts],
  ]);
});

test('five of seven tasks run at once, the results keep their order, and a failed task is reported', async () => {
  let most = 0;
  const prompts = ['1', '2', '3', '4', '5', '6', '7'];
  const { results } = await spawn(
    { tasks: prompts.map((prompt) => ({ prompt, description: `task ${prompt}` })) },
    async ({ question }) => {
      // Holds each reply until five requests have been open at the same time, for at most 500 × 10
      // ms. If the tasks ran one after another, the peak would stay at 1 and the test would fail
      // rather than hang.
      for (let tries = 0; most < 5 && tries < 500; tries++) {
        await wait(10);
        most = Math.max(most, endpoint.openRequests);
      }
      // Odd tasks take longer than even ones, so they finish out of order and the results can only
      // be in order if they follow the tasks given. Counting again after the wait would reveal a
      // sixth request.
      await wait(Number(question) % 2 ? 60 : 20);
      most = Math.max(most, endpoint.openRequests);
      // One refused task must not make the whole batch reject: the other six still deliver their
      // answers.
      return question === '3'
        ? { status: 401, body: { error: { message: 'Wrong key' } } }
        : `Answer ${question}`;
    },
  );
  expect(most).toBe(5);
  const agentType = 'general-purpose';
  expect(results).toMatchObject(
    prompts.map((prompt) => ({
      agentType,
      agentName: agentType,
      description: `task ${prompt}`,
      ...(prompt === '3'
        ? { success: false, output: '(子 Agent 未产生文本输出)', error: expect.stringContaining('Wrong key') }
        : { success: true, output: `Answer ${prompt}` }),
    })),
  );
});

test('a risky command of a sub-agent waits for the person like one of the run itself', async () => {
  const pending = new Map<string, (approved: boolean) => void>();
  const hook = createBashSecurityHook(sender, pending, { question: '' });
  const tasks = ['rm -r old', 'rm -r notes'].map((prompt) => ({ prompt, description: '' }));
  // Not awaited here, because the batch cannot finish before the requests for confirmation are
  // answered below. Each sub-agent repeats its tool result as its final text, so its output shows
  // whether the command ran or was refused.
  const spawned = spawn(
    { tasks },
    ({ question, toolResults }) =>
      toolResults[0] ?? { toolCalls: [{ name: 'bash', args: { command: question }, id: 'bash:0' }] },
    hook,
  );
  const asked = () =>
    sent.flatMap(([name, payload]) => (name === 'ai:bash-confirm-request' ? [payload] : []));
  await expect.poll(() => asked().length).toBe(2); // both at once, although their calls have the same id
  expect(called).toEqual([]);
  // Both calls were named "bash:0" by the model. The answers reach the right one only because
  // pending is keyed by the extended id.
  for (const { callId, command } of asked()) pending.get(String(callId))?.(command === 'rm -r old');

  const { results } = await spawned;
  expect(results.map(({ output }: { output: string }) => output)).toEqual([
    'bash is done.',
    expect.stringContaining('命令被用户拒绝: rm -r notes'),
  ]);
  // The refused command never got as far as execute.
  expect(called).toEqual([`bash:0-${results[0].subagentId}`]);
});

test('an agent that does not finish is stopped at the turn limit', async () => {
  // The path is the number of requests so far, 1 for the first, so the list of calls shows each
  // turn in order.
  const answer = await spawn({ agent_type: 'research' }, () => ({
    toolCalls: [{ name: 'list_files', args: { path: `${endpoint.requests.length}` } }],
  }));
  // The turn counter ends at 31, one past the limit, though the endpoint sees only 30 requests and
  // 30 tools run.
  expect(answer).toMatchObject({
    success: false,
    turns: 31,
    toolCalls: 30,
    error: '达到最大轮次限制 (30 轮)',
    calls: Array.from({ length: 30 }, (_, index) => `list_files {"path":"${index + 1}"}`).join('\n'),
  });
  expect(endpoint.requests).toHaveLength(30);
});

test('an agent that reads much in many turns stays within the context window of its model', async () => {
  endpoint.replyTo(SUBAGENTS, () => {
    const args = { page: endpoint.requests.length };
    return { toolCalls: Array(2).fill({ name: 'grep', args }) };
  });
  // Each result has 50,000 characters. With two per turn, the last request would carry 58 of them,
  // or 2.9 million characters, if nothing were shortened or dropped.
  const reader = spawnTool(undefined, [tool('grep', 'Tea. '.repeat(10_000))]);
  await reader.execute('call', { description: 'd', prompt: 'p', agent_type: 'research' });
  expect(endpoint.requests).toHaveLength(30);
  const longest = endpoint.requests.at(-1)?.messages.map(({ text }) => text) ?? [];
  expect(estimateTokens(longest.join(''))).toBeLessThan(128_000);
});

/**
 * A parent run with the result limit of a 128,000 token window. Tests that call execute directly
 * bypass this limit and the time limit.
 */
const inAgent = (tools: AgentTool[], toolTimeLimitMs?: number) =>
  new Agent(
    { model: buildCustomModel(config), systemPrompt: 'You help.', tools, messages: [] },
    {
      stream: (model, context, options) =>
        streamChat(model, context, { ...options, apiKey: endpoint.apiKey }),
      limitResult: limitResultsFor(128_000),
      toolTimeLimitMs,
    },
  );

/**
 * Takes the newest tool result, and throws if it is not whole JSON, so a report cut in the wrong
 * place fails the test.
 */
function resultOf({ state }: Agent) {
  const result = state.messages.findLast(({ role }) => role === 'toolResult')?.content[0];
  return JSON.parse(typeof result === 'object' && result.type === 'text' ? result.text : '');
}

// Without a time limit the tool itself triggers the abort; with 400 ms nobody aborts and the limit
// has to end the call.
test.each([
  ['is stopped', undefined, 'Request was aborted'],
  ['reaches the time limit', 400, 'Not finished within the time limit of the call. Start what is left anew.'],
])('an agent that %s in a tool tells what it had done by then', async (_case, timeLimitMs, error) => {
  const book: AgentTool = {
    ...tool('write_file'),
    // The first write returns at once, the second never settles. So only "Bills/1.md" may be
    // listed as made, while the second call appears as stopped.
    async execute(_id, { path }) {
      if (path !== 'Bills/2.md') return { content: [{ type: 'text', text: JSON.stringify({ path }) }] };
      // The parent is declared further down, which works because this line runs only after prompt
      // has been called.
      if (!timeLimitMs) setTimeout(() => parent.abort(), 20);
      return new Promise(() => {}); // as a command that ignores the signal
    },
  };
  // The content has 600 characters, enough to be shortened to "..." in the list of calls.
  const write = (path: string) => ({ name: 'write_file', args: { path, content: 'Paid. '.repeat(100) } });
  endpoint.replyTo(SUBAGENTS, { toolCalls: [write('Bills/1.md'), write('Bills/2.md')] });
  endpoint.reply(
    { toolCalls: [{ name: 'spawn_subagent', args: { description: 'd', prompt: 'p' } }] },
    'Well.',
  );
  const parent = inAgent([spawnTool(undefined, [book])], timeLimitMs);
  await parent.prompt('Go');
  expect(resultOf(parent)).toMatchObject({
    success: false,
    error,
    made: ['Bills/1.md'],
    calls: expect.stringMatching(
      /^write_file {"path":"Bills\/1.md","content":"Paid[^"]*\.\.\."}\nwrite_file {"path":"Bills\/2.md".*\(stopped\)$/,
    ),
  });
});

test('of a large batch that does not finish, the work of each sub-agent is told', async () => {
  const tasks = Array.from({ length: 5 }, (_, index) => ({
    agent_type: 'research',
    prompt: `Shelf ${index}`,
    description: `Shelf ${index}`,
  }));
  // Never gives a final answer, so all five run into the turn limit, asking for three calls with
  // long paths each turn. The number of results in the path tells the turns apart: "Shelf 0, 0" is
  // the first.
  endpoint.replyTo(SUBAGENTS, ({ question, toolResults }) => {
    const path = `${question}, ${toolResults.length}: ${'植物'.repeat(30)}`;
    return { toolCalls: Array(3).fill({ name: 'list_files', args: { path } }) };
  });
  const { content } = await spawnTool().execute('call', { tasks });
  const call = { toolCallId: 'call', toolName: 'spawn_subagent', callCount: 1 };
  // Applied by hand, since execute was called without an Agent. The shortened text must still
  // parse, and each sub-agent must keep its earliest calls.
  const [told] = limitResultsFor(128_000)({ content, details: {} }, call).content;
  const { results } = JSON.parse(told?.type === 'text' ? told.text : '') as { results: { calls: string }[] };
  expect(results.map(({ calls }) => calls)).toEqual(
    tasks.map(({ prompt }) => expect.stringContaining(`{"path":"${prompt}, 0`)),
  );
});

test.each([
  [1, 30],
  [4, 2],
])(
  'reports as long as each writer was told are read whole: %i calls with %i tasks each',
  async (calls, each) => {
    const tasks = Array(each).fill({ prompt: 'Read a paper', description: 'Read' });
    const sentence = 'Trees talk with each other through their roots. ';
    // Writes as many words as the system prompt allows: the sentence has 8, so a limit of 100
    // gives 12 sentences. A limit under three digits does not match, gives NaN and thus no
    // sentence, and the count below fails.
    endpoint.replyTo(SUBAGENTS, ({ system }) => {
      const words = Number(/may have up to ([1-9]\d\d+) words/.exec(system)?.[1]);
      return `${sentence.repeat(words / 8)}End`;
    });
    const call = { name: 'spawn_subagent', args: { description: '', prompt: '', tasks } };
    endpoint.reply({ toolCalls: Array(calls).fill(call) }, 'All read.');
    await inAgent([spawnTool()]).prompt('Go');
    const told = endpoint.requests.at(-1)?.toolResults.join('');
    // Matches only an unbroken row of sentences up to "End", so a report that lost its middle is
    // not counted. Expected are 1 × 30 and 4 × 2 whole ones.
    expect(told?.match(/"output":"(Trees talk with each other through their roots\. )+End"/g)).toHaveLength(
      calls * each,
    );
  },
);

test('stopping the run stops its sub-agents at once, and queued ones never start', async () => {
  let begun = 0;
  endpoint.replyTo(SUBAGENTS, () => {
    // Aborts only once five are waiting for their model. With replies delayed by a minute, none
    // can end by itself before that.
    if (++begun === 5) setTimeout(() => parent.abort(), 20);
    return { text: 'Well then', delayMs: 60_000 };
  });
  const tasks = Array.from({ length: 6 }, () => ({ prompt: 'Think', description: '' }));
  endpoint.reply({ toolCalls: [{ name: 'spawn_subagent', args: { description: '', prompt: '', tasks } }] });
  const parent = inAgent([spawnTool()]);
  await parent.prompt('Go');
  const { results } = resultOf(parent);
  expect(results).toHaveLength(6);
  // The sixth task reports the same error, although it never sent a request.
  for (const { success, error } of results) {
    expect([success, error]).toEqual([false, 'Request was aborted']);
  }
  // The endpoint may notice closed connections a little later, hence the poll.
  await expect.poll(() => endpoint.openRequests).toBe(0);
  expect(begun).toBe(5);
});
