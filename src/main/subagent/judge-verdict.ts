/*
 * Builds the question that asks a model whether a goal has been reached, and turns the model's
 * answer back into a checked object. The prompt asks for JSON with the keys verdict, reason and
 * confidence, and the parser reads the same three, so a change of that shape has to be made on
 * both sides.
 */
import { findJson } from '../../shared/json-in-answer';
import { numberOr, parseRecord, textOr } from '../../shared/values';

export interface GoalJudgeVerdict {
  verdict: 'done' | 'continue';
  reason: string;
  /** Meant to lie between 0 and 1. */
  confidence: number;
}

/** A recent message of the agent or result of a tool, as text for the judge. */
export interface RecentTurn {
  role: string;
  content: string;
}

export function buildJudgePrompt({
  goalDescription,
  recentTurns,
  userWords = [],
}: {
  goalDescription: string;
  recentTurns: readonly RecentTurn[];
  /** What the person has said since the goal was set. */
  userWords?: readonly string[];
}): string {
  // These words can end a goal without any evidence of success: the last line tells the judge to
  // answer done once the person has called it off.
  const said = [
    '',
    '--- 用户设定目标后说的话 ---',
    userWords.join('\n---\n'),
    '',
    '用户已叫停、放弃目标或表示到此为止时，判定 done。',
  ];
  return [
    '你是目标达成判断器。根据 agent 的工作产出，判断下面的目标是否已【实质达成】。',
    `目标：${goalDescription}`,
    '判定 done 需有明确证据（文件已写、任务已完成等）；否则 continue 并简述还差什么。',
    '只输出 JSON：{"verdict":"done|continue","reason":"...","confidence":0~1}',
    '',
    '--- agent 最近产出 ---',
    recentTurns.map(({ role, content }) => `[${role}] ${content}`).join('\n---\n'),
    ...(userWords.length > 0 ? said : []),
  ].join('\n');
}

export function parseJudgeVerdict(text: string): GoalJudgeVerdict {
  const json = findJson(text, 'object');
  if (!json) throw new Error('judge verdict: no JSON found');
  const record = parseRecord(json);
  if (!record) throw new Error('judge verdict: invalid JSON');
  const { verdict, reason, confidence } = record;
  // A bad verdict is the one field that throws, for instance "Done" with a capital or none at all.
  if (verdict !== 'done' && verdict !== 'continue') {
    throw new Error(`judge verdict: unknown verdict ${String(verdict)}`);
  }
  return { verdict, reason: textOr(reason, ''), confidence: numberOr(confidence, 0.5) };
}
