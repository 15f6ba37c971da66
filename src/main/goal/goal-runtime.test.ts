/*
 * Runs the goal loop with a real agent and session against a local model endpoint that plays both
 * the agent's model and the judge. The endpoint tells the two apart by the system prompt, and its
 * list of requests shows how often each was asked. Goal settings and models are global, so they
 * are reset or saved again for each test. The first tests need none of this and check the booking
 * of a turn and the text for the judge as plain functions.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, onTestFinished, test } from 'vitest';

import { startModelEndpoint, type Reply } from '../../../tests/support/model-endpoint';
import { modelSettings } from '../../../tests/support/model-settings';
import { Agent } from '../../platform/agent';
import type { EventSink } from '../../platform/desktop/types';
import { streamChat, type Message } from '../../platform/llm';
import { DEFAULT_GOAL_SETTINGS } from '../../shared/default-settings';
import { pause } from '../../shared/pause';
import type { Goal } from '../../shared/types/goals';
import { buildCustomModel } from '../model/model-access';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { getModels, saveModels, saveProviders, setConfig } from '../settings/config-store';
import { sumTokenUsage } from '../subagent/executor';
import type { GoalJudgeVerdict } from '../subagent/judge-verdict';
import { afterTurn, collectRecentTurns, pursueGoal, type GoalRun } from './goal-runtime';
import { createGoal } from './goal-state';

const verdict = (word: GoalJudgeVerdict['verdict'], reason = ''): GoalJudgeVerdict => ({
  verdict: word,
  reason,
  confidence: 0.8,
});
const goOn = JSON.stringify(verdict('continue', '还差一章'));
const reached = JSON.stringify(verdict('done', '写好了'));

// Each row gives the goal before the turn, the verdict and the fields that differ afterwards. The
// turn costs 200 tokens, so 800 used ones reach the budget of 1000 exactly, and 4 turns become the
// allowed 5. A budget of 0 sets no limit. "Done" is looked at before the budgets, so a goal
// reached with its last token is not paused.
test.each<[string, Partial<Goal>, GoalJudgeVerdict | undefined, Partial<Goal>]>([
  ['goes on', { consecutiveJudgeFailures: 2 }, verdict('continue'), { consecutiveJudgeFailures: 0 }],
  [
    'has no budget',
    { turnBudget: 0, turnsUsed: 999, tokenBudget: 0 },
    verdict('continue'),
    { turnsUsed: 1000 },
  ],
  [
    'is out of turns',
    { turnsUsed: 4 },
    verdict('continue'),
    { status: 'paused', pausedReason: 'turn_budget' },
  ],
  [
    'is out of tokens and turns',
    { tokensUsed: 800, turnsUsed: 4 },
    verdict('continue'),
    { status: 'paused', pausedReason: 'token_budget' },
  ],
  [
    'is reached with its last token',
    { tokensUsed: 800 },
    verdict('done', 'ok'),
    { status: 'done', doneSummary: 'ok' },
  ],
  [
    'has no verdict',
    { consecutiveJudgeFailures: 1 },
    undefined,
    { status: 'paused', pausedReason: 'judge_failed', consecutiveJudgeFailures: 2 },
  ],
])('a turn of a goal that %s', (_case, before, given, after) => {
  const goal: Goal = { ...createGoal('x', { turnBudget: 5, tokenBudget: 1000 }), ...before, updatedAt: 1 };
  const booked = { turnsUsed: goal.turnsUsed + 1, tokensUsed: goal.tokensUsed + 200 };
  // The row comes last and so overrides the booked counters and the unchanged goal.
  expect(afterTurn(goal, given, 200)).toEqual({
    ...goal,
    ...booked,
    updatedAt: expect.any(Number),
    ...after,
  });
});

test('the judge gets the newest work as text, without pictures', () => {
  const content = (text: string) => [{ type: 'text' as const, text }];
  const result = {
    role: 'toolResult' as const,
    toolCallId: 'c',
    toolName: 't',
    isError: false,
    timestamp: 0,
  };
  const messages: Message[] = [
    { ...result, content: content('old') },
    { ...result, content: content('a "new" one') },
    { role: 'user', content: '【目标续跑】', timestamp: 0 },
    { ...result, content: [...content('seen'), { type: 'image', data: 'AAAA', mimeType: 'image/png' }] },
  ];
  // User messages are dropped before the last two are counted, otherwise the continue prompt would
  // take the place of "new". Content of text blocks alone is joined, hence the bare quotes; mixed
  // content becomes JSON with a placeholder for the picture.
  expect(collectRecentTurns(messages, 2).map((turn) => turn.content)).toEqual([
    'a "new" one',
    '[{"type":"text","text":"seen"},"[image]"]',
  ]);
});

// Several tests change these settings, and they would stay changed for the next one.
beforeEach(() => setConfig('goal', DEFAULT_GOAL_SETTINGS));

/** A conversation with a goal, whose agent has just answered the person's first message. */
async function goalRun(judge: Reply, answers: Reply[], more: Partial<GoalRun> = {}) {
  const endpoint = await startModelEndpoint();
  onTestFinished(() => endpoint.close());
  const { providers, models } = modelSettings(endpoint);
  saveProviders(providers);
  saveModels(models);
  // Judge calls are answered by this pattern and do not use up the queued answers, so both can be
  // scripted independently.
  endpoint.replyTo(/^你是 Marigrove AI 的目标达成判断器/, judge);
  endpoint.reply('Chapter one.', ...answers);

  const session = await MarigroveSessionManager.create(mkdtempSync(join(tmpdir(), 'vault-')));
  session.appendSessionMeta({ goal: createGoal('写完文档', { turnBudget: 20, tokenBudget: 0 }) });
  const model = buildCustomModel({ providerId: 'played', modelId: 'played-large' });
  const agent = new Agent(
    { model, systemPrompt: 'You help.', tools: [], messages: [] },
    {
      stream: (asked, context, options) =>
        streamChat(asked, context, { ...options, apiKey: endpoint.apiKey }),
    },
  );
  // Uses up "Chapter one.", because the loop begins with the judge and expects an answer to be
  // there already.
  await agent.prompt('Begin');

  const sent: unknown[] = [];
  const sender: EventSink = {
    send: (_channel, ...payload) => void sent.push(payload[0]),
    sendGrowing: () => {},
    isDestroyed: () => false,
  };
  const run: GoalRun = {
    agent,
    session,
    sender,
    providerId: 'played',
    modelName: 'played-large',
    signal: new AbortController().signal,
    // A running total, as the loop expects: it books the difference from the total of the round
    // before.
    countTokens: () => sumTokenUsage(agent.state.messages)?.total ?? 0,
    isAwaited: () => false,
    ...more,
  };
  const goal = () => session.getLastSessionMeta()?.goal;
  const isJudge = ({ system }: { system: string }) => system.includes('目标达成判断器');
  const prompts = () =>
    endpoint.requests.filter((request) => !isJudge(request)).map(({ question }) => question);
  return { run, agent, session, sent, goal, prompts, judged: () => endpoint.requests.filter(isJudge) };
}

test('the agent goes on until the judge says that the goal is reached', async () => {
  let turns = 0;
  // The first two verdicts come after a line of prose, and have to be found in it. The third ends
  // the loop, so there are two continue prompts after "Begin".
  const { run, sent, goal, prompts, judged, session } = await goalRun(
    () => (++turns < 3 ? `Hm.\n${goOn}` : reached),
    ['Chapter two.', { text: 'Chapter three.', usage: { prompt_tokens: 70, completion_tokens: 7 } }],
  );
  await pursueGoal(run);

  expect(prompts()).toHaveLength(3);
  expect(prompts()[2]).toMatch(
    /^【目标续跑】当前目标：写完文档\n进度：已用 2\/20 轮，\d+\/∞ tokens。\n请继续推进目标，完成后用工具产出结果。不要重复已完成的工作。\nThe user reads English\. Go on in the language of the conversation\.$/,
  );
  expect(judged()[2]).toMatchObject({ body: { model: 'played-large' }, tools: [] });
  expect(judged()[2]?.question).toMatch(/\[assistant\] Chapter two\.\n---\n\[assistant\] Chapter three\.$/);
  expect(goal()).toMatchObject({ status: 'done', doneSummary: '写好了', turnsUsed: 3, turnBudget: 20 });
  // One update goes out after each verdict, three in all, and the last equals the stored goal with
  // the session id added.
  expect(sent).toMatchObject([{ tokensUsed: expect.any(Number) }, { turnsUsed: 2 }, { status: 'done' }]);
  expect(sent.at(-1)).toEqual({ ...goal(), sessionId: session.getSessionId() });
  // The third turn costs 70 + 7 = 77 tokens. If the loop booked the whole total each time, earlier
  // turns would be counted again here.
  expect(goal()?.tokensUsed).toBe(77 + (sent[1] as Goal).tokensUsed);
});

test('the judge reads what the person has said since the goal was set, and when it was resumed', async () => {
  const { run, session, judged } = await goalRun(reached, []);
  session.appendUserMessage('/goal 写完文档\nIn English.');
  session.appendUserMessage('That is enough, stop here.');
  // Timestamps are in milliseconds and a message of the same one as the resumption still counts,
  // so without the pause the two messages above could reach the judge.
  await pause(2);
  const goal = session.getLastSessionMeta()?.goal;
  session.appendSessionMeta({ goal: goal && { ...goal, resumedAt: Date.now() } });
  session.appendUserMessage('One more chapter.');
  await pursueGoal(run);
  expect(judged()[0]?.question).toMatch(/--- 用户设定目标后说的话 ---\nOne more chapter\.\n\n用户已叫停/);
});

test('a stop ends the judge at once, books nothing and sends no further prompt', async () => {
  const stop = new AbortController();
  const { run, goal, prompts } = await goalRun(
    () => {
      // The verdict would take a minute, so the test ends in time only if the abort cuts the call
      // short. After it the goal no longer counts as active, and the loop leaves before it books
      // the turn.
      setTimeout(() => stop.abort(), 20);
      return { text: reached, delayMs: 60_000 };
    },
    [],
    { signal: stop.signal },
  );
  await pursueGoal(run);
  expect(prompts()).toEqual(['Begin']);
  expect(goal()).toMatchObject({ status: 'active', turnsUsed: 0 });
});

test('a change of the goal by the person during the call of the judge is kept', async () => {
  // The pause is stored while the loop waits for the verdict. The loop reads the goal again
  // afterwards, finds it paused and drops the verdict, so the turn is not counted and the person's
  // reason stays.
  const { run, session, goal, prompts } = await goalRun(() => {
    const stored = goal();
    session.appendSessionMeta({ goal: stored && { ...stored, status: 'paused', pausedReason: 'user' } });
    return goOn;
  }, []);
  await pursueGoal(run);
  expect(prompts()).toEqual(['Begin']);
  expect(goal()).toMatchObject({ status: 'paused', pausedReason: 'user', turnsUsed: 0 });
});

test('one failed turn is retried, a second in a row fails the run', async () => {
  const down = { status: 400, body: { error: { message: 'Out of order' } } };
  // The first failure is followed by "Chapter two.", which clears it; only the last two are in a
  // row. That makes "Begin" and four continue prompts. The four turns before those prompts are
  // booked, and the last failure throws before the judge is asked again.
  const { run, goal, prompts } = await goalRun(goOn, [down, 'Chapter two.', down, down]);
  await expect(pursueGoal(run)).rejects.toThrow('400');
  expect(prompts()).toHaveLength(5);
  expect(goal()).toMatchObject({ status: 'active', turnsUsed: 4 });
});

test('a message that waits ends the loop after the turn under way, and is the next try when that has failed', async () => {
  const down = { status: 400, body: { error: { message: 'Out of order' } } };
  const { run, goal, prompts } = await goalRun(goOn, ['Chapter two.', down], {
    // True once the third turn is booked, and that is the failed one. The loop then returns
    // without throwing, since the waiting message serves as the retry.
    isAwaited: () => goal()?.turnsUsed === 3,
  });
  await pursueGoal(run);
  expect(prompts()).toHaveLength(3);
  expect(goal()).toMatchObject({ status: 'active', turnsUsed: 3 });
});

test('a goal under way ends when goals are switched off', async () => {
  const { run, prompts } = await goalRun(() => {
    // Switched off during the call of the judge, so the check after the verdict has to read the
    // settings anew.
    setConfig('goal', { ...DEFAULT_GOAL_SETTINGS, enabled: false });
    return goOn;
  }, []);
  await pursueGoal(run);
  expect(prompts()).toEqual(['Begin']);
});

// Neither reply yields a verdict. The turn is counted all the same, and a single failure is enough
// to pause; the run itself does not fail.
test.each([
  ['talks', 'It looks fine to me.'],
  ['cannot be reached', { status: 500 }],
])('a goal whose judge %s pauses', async (_case, answer) => {
  const { run, goal, prompts } = await goalRun(answer, []);
  await pursueGoal(run);
  expect(prompts()).toEqual(['Begin']);
  expect(goal()).toMatchObject({ status: 'paused', pausedReason: 'judge_failed', turnsUsed: 1 });
});

test('long work fits the context window of the judge, with its end', async () => {
  // About 99,000 characters, far more than the 32,000 that the last line allows for a window of
  // 8000 tokens at four characters each.
  const chapter = `Chapter two. ${'And so on. '.repeat(9000)} The end.`;
  const { run, judged } = await goalRun(() => (judged().length > 1 ? reached : goOn), [chapter]);
  // Has to come after goalRun, which saves the models itself and would overwrite the smaller
  // window.
  saveModels(getModels().map((model) => ({ ...model, contextWindow: 8000 })));
  await pursueGoal(run);
  expect(judged()[1]?.question).toMatch(/Chapter one\.\n---\n\[assistant\] Chapter two\.[^]* The end\.$/);
  expect(judged()[1]?.question.length).toBeLessThan(8000 * 4);
});

test('the judge may have a model of its own, and goals may be off', async () => {
  setConfig('goal', { ...DEFAULT_GOAL_SETTINGS, judgeModelId: 'played-small' });
  const { run, goal, judged } = await goalRun(reached, []);
  setConfig('goal', { ...DEFAULT_GOAL_SETTINGS, enabled: false });
  // Returns before the judge is asked, so the single request at the end comes from the second
  // call.
  await pursueGoal(run);
  expect(goal()?.status).toBe('active');
  setConfig('goal', { ...DEFAULT_GOAL_SETTINGS, judgeModelId: 'played-small' });
  await pursueGoal(run);
  expect(judged()).toMatchObject([{ body: { model: 'played-small' } }]);
});

test('a goal goes on with its own model when that of the judge has been deleted', async () => {
  // No saved model has this id, so the judge has to fall back to the provider and model of the
  // run.
  setConfig('goal', { ...DEFAULT_GOAL_SETTINGS, judgeModelId: 'deleted' });
  const { run, judged } = await goalRun(reached, []);
  await pursueGoal(run);
  expect(judged()).toMatchObject([{ body: { model: 'played-large' } }]);
});
