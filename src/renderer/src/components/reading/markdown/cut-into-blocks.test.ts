/*
 * Checks the cutter with text that grows, as in streaming, and with text that changes in the
 * middle. Joined, the blocks must always give back the input, and a reused cutter must end with
 * the same blocks as a fresh one.
 */
import { expect, test } from 'vitest';

import { makeCutter } from './cut-into-blocks';

/**
 * Marks count from 1, the item texts from 0.
 */
const items = (count: number, mark: (number: number) => string) =>
  Array.from({ length: count }, (_, index) => `${mark(index + 1)} Item **${index}**\n`).join('');

const TEXT = `# Title
Text[^1] with a [link][ref].
[^1]: A note
goes on

    and on.

${items(25, () => '-')}
${items(25, (number) => `${number}.`)}
## Once more
${items(12, () => '1.')}
| a | b |
|---|---|
| 1 | 2 |

\`\`\`ts
const a = 1;
\`\`\`
[ref]: https://example.com
Last line`;

test('a text that grows is cut like the whole one, and the blocks are all of it', () => {
  const cut = makeCutter();
  // Steps of 7 characters also stop within words, markers and fences.
  for (let end = 0; end < TEXT.length; end += 7) {
    const blocks = cut(TEXT.slice(0, end));
    expect(blocks.map(({ text }) => text).join('')).toBe(TEXT.slice(0, end));
  }
  const whole = makeCutter()(TEXT);
  expect(cut(TEXT)).toEqual(whole);
  // Lists of 25 items are cut into 10, 10 and 5, so the numbered one continues at 11 and 21.
  expect(
    whole.filter(({ text }) => /^(?:-|\d+\.) Item/.test(text)).map(({ text }) => text.slice(0, 3)),
  ).toEqual([
    '- I',
    '- I',
    '- I',
    '1. ',
    '11.',
    '21.',
    '1. ', // its numbers are not consecutive, so it is not split
  ]);
  expect(whole.filter(({ defines }) => defines)).toEqual([
    { defines: '[^1]', text: '[^1]: A note\ngoes on\n\n    and on.\n\n' },
    { defines: '[ref]', text: '[ref]: https://example.com\n' },
  ]);
  expect(whole.flatMap(({ code }) => code ?? [])).toEqual([{ language: 'ts', text: 'const a = 1;' }]);
});

test('a text that changes in the middle is cut anew from there', () => {
  const cut = makeCutter();
  cut('one\n\ntwo\n\nthree\n\nfour\n\nfive');
  // Only the first block still matches, and min(1 + 1, 5) - 3 is below zero, so nothing is kept
  // and all is parsed again.
  expect(cut('one\n\ntwo\n---\n\nfour').map(({ text }) => text)).toEqual(['one\n\n', 'two\n---\n\n', 'four']);
});
