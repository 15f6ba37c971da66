/*
 * Feeds `parseArguments` cut-off, fenced and slightly broken JSON, and limits the processor time
 * spent on refusing it.
 */
import { expect, test } from 'vitest';

import { cpuTime } from '../../../tests/support/cpu-time';
import { parseArguments } from './arguments';

test('a long page that was cut off is refused without delay', () => {
  const start = cpuTime();
  const page = '<a href=\\"x\\">x</a>\\n'.repeat(20_000);
  // The page breaks off after a whole escape, after a lone backslash, or after a comma within the
  // text; no closing quote follows.
  for (const end of ['', '\\', '\\n,']) {
    expect(parseArguments(`{"path":"a.html","content":"${page}${end}`)).toBeUndefined();
  }
  expect(parseArguments(`\`\`\`json${'\n'.repeat(20_000)}{`)).toBeUndefined(); // a model that writes nothing else any more
  expect(cpuTime() - start).toBeLessThan(1000);
});

test.each([
  ['a code block', '```json\n{"path": "a.md",}\n```\n', { path: 'a.md' }],
  ['a code block in one line', '```{"path": "a.md"}```', { path: 'a.md' }],
  ['a text with a code block', '{"content": "```\ntea\n```"}', { content: '```\ntea\n```' }],
])('arguments in %s are read', (_, text, args) => expect(parseArguments(text)).toEqual(args));
