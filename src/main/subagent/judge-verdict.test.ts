/*
 * Pins the exact prompt for the judge and how its answer is read, with or without text around the
 * JSON.
 */
import { expect, test } from 'vitest';

import { buildJudgePrompt, parseJudgeVerdict } from './judge-verdict';

test('the judge reads the goal and the newest work', () => {
  const recentTurns = [
    { role: 'toolResult', content: 'written' },
    { role: 'assistant', content: 'Done.' },
  ];
  // The whole text is compared, so any change of wording fails here; turns keep their order, with
  // a line of dashes between them.
  expect(buildJudgePrompt({ goalDescription: '写完文档', recentTurns })).toBe(`\
你是目标达成判断器。根据 agent 的工作产出，判断下面的目标是否已【实质达成】。
目标：写完文档
判定 done 需有明确证据（文件已写、任务已完成等）；否则 continue 并简述还差什么。
只输出 JSON：{"verdict":"done|continue","reason":"...","confidence":0~1}

--- agent 最近产出 ---
[toolResult] written
---
[assistant] Done.`);
});

// In the second case the missing reason becomes an empty string and the missing confidence 0.5.
test.each([
  ['{"verdict":"done","reason":"ok","confidence":0.9}', { verdict: 'done', reason: 'ok', confidence: 0.9 }],
  [
    'I think:\n```json\n{"verdict":"continue"}\n```\nThat is all.',
    { verdict: 'continue', reason: '', confidence: 0.5 },
  ],
])('%j is a verdict', (text, verdict) => expect(parseJudgeVerdict(text)).toEqual(verdict));

// Two verdicts in one answer are an error; neither is picked.
test.each([
  ['It is done.', 'judge verdict: no JSON found'],
  ['{"verdict":"done"} or {"verdict":"continue"}', 'judge verdict: invalid JSON'],
  ['{"verdict":"maybe"}', 'judge verdict: unknown verdict maybe'],
  ['{}', 'judge verdict: unknown verdict undefined'],
])('%j is no verdict', (text, message) => expect(() => parseJudgeVerdict(text)).toThrow(new Error(message)));
