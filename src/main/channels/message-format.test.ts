/*
 * Pins down how Markdown is converted to Telegram HTML, how long texts are split, and how choices
 * are taken out of a reply. The tables give exact results where these are easy to state. For
 * overlapping marks and long texts the tests check properties instead: no word is lost, no piece
 * exceeds the limit, no emoji is cut in half.
 */
import { expect, test } from 'vitest';

import { readTelegramHtml } from '../../../tests/support/telegram-html';
import {
  chunkText,
  convertInline,
  markdownToTelegramHtml,
  parseChoices,
  splitMarkdown,
} from './message-format';

// The rows without a change in their marks matter as much as the others: products, powers, globs
// and addresses contain asterisks that must survive. The last row holds the placeholder character
// itself. Nothing was hidden in that line, so index 7 has no part to be replaced with and the text
// stays.
test.each([
  ['**bold** and *italic*, ~~strike~~', '<b>bold</b> and <i>italic</i>, <s>strike</s>'],
  ['see `a<b>c` and `a*b*c`', 'see <code>a&lt;b&gt;c</code> and <code>a*b*c</code>'],
  ['```ls *.md *```, ``a`b`` and `', '<code>ls *.md *</code>, <code>a`b</code> and `'],
  ['[Docs](https://x.test/?a=1&b="2")', '<a href="https://x.test/?a=1&amp;b=&quot;2&quot;">Docs</a>'],
  ['2 * 3 * 4 = 24, *.log and *.tmp', '2 * 3 * 4 = 24, *.log and *.tmp'],
  ['5*3 = 15 and 4*2 = 8, 很*好*吃', '5*3 = 15 and 4*2 = 8, 很<i>好</i>吃'],
  ['**/*.md, src/**/*.ts and *a*', '**/*.md, src/**/*.ts and <i>a</i>'],
  ['src/**/test/**, a/*/b/* and **/a**/**b**', 'src/**/test/**, a/*/b/* and <b>/a</b>/<b>b</b>'],
  ['***both***, ** no ** and ~~ no ~~', '<i><b>both</b></i>, ** no ** and ~~ no ~~'],
  ['x**2 + y**2, 共3**项**, **2 * 3 = 6**', 'x**2 + y**2, 共3<b>项</b>, <b>2 * 3 = 6</b>'],
  ['**a *b* c** and \\*no\\*', '<b>a <i>b</i> c</b> and \\*no\\*'],
  ['[*Plan*](Beds/plan.md#May)', '<i>Plan</i> (<code>Beds/plan.md#May</code>)'],
  ['([M](https://x.test/M_(planet)))', '(<a href="https://x.test/M_(planet)">M</a>)'],
  ['[a*b](https://x.test/a*b*c) *i*', '<a href="https://x.test/a*b*c">a*b</a> <i>i</i>'],
  ['https://x.test/*a*/ **https://x.test/b**', 'https://x.test/*a*/ <b>https://x.test/b</b>'],
  ['a < b & c > d', 'a &lt; b &amp; c &gt; d'],
  ['not ours: \uE0007\uE000', 'not ours: \uE0007\uE000'],
])('%j becomes %j', (markdown, html) => expect(convertInline(markdown)).toBe(html));

test.each([
  '**a ~~b** c~~',
  '*.ts in [src/*.ts](https://x.test)',
  '~~a *b~~ c*',
  '[**a](https://x.test)** b',
])('Telegram accepts the overlapping marks of %j, and no word is lost', (markdown) => {
  // Applied to both sides, since a mark that overlaps another may stay behind as a plain
  // character. The last row comes down to "a b" either way.
  const letters = (text: string) => text.replace(/[*~]|\]\(.*?\)|\[/g, '');
  expect(letters(readTelegramHtml(convertInline(markdown)))).toBe(letters(markdown));
});

test('code keeps its characters, also without its closing fence', () => {
  expect(markdownToTelegramHtml('```ts\na **b** < c\n```\n*d*')).toBe(
    '<pre>\na **b** &lt; c\n</pre>\n<i>d</i>',
  );
  expect(markdownToTelegramHtml('```\nopen')).toBe('<pre>\nopen\n</pre>');
  // Backticks follow the opening ones here, so the line is text and opens no block. The next line
  // proves it: its asterisks still become italics.
  expect(markdownToTelegramHtml('```ls``` lists\n*d*')).toMatch(/ls.* lists\n<i>d<\/i>$/);
});

// Lengths are UTF-16 code units. In the last row the limit of 8 falls between the halves of the
// emoji, so the first piece ends after 7.
test.each([
  ['', 10, []],
  ['short', 10, ['short']],
  ['x'.repeat(25), 10, ['x'.repeat(10), 'x'.repeat(10), 'x'.repeat(5)]],
  ['aaaa bbbb cccc', 10, ['aaaa bbbb ', 'cccc']],
  ['这是第一句。这是第二句。这是第三句。', 12, ['这是第一句。这是第二句。', '这是第三句。']],
  ['one\ntwo\n\nthree', 10, ['one\ntwo', 'three']],
  ['1234567😀90', 8, ['1234567', '😀90']], // an emoji has two halves
])('%j at %i', (text, length, pieces) => expect(chunkText(text, length)).toEqual(pieces));

const lines = (count: number, line = 'const a = 1;') => Array.from({ length: count }, () => line).join('\n');

test('a code block that fits stays whole, and a longer one is cut at a line and fenced again', () => {
  const code = `\`\`\`ts\n${lines(5)}\n\`\`\``;
  // The block has 74 characters and the whole text 86, too many for 80. Cutting before the block
  // leaves a rest of 79, which fits.
  expect(splitMarkdown(`Intro.\n${code}\nEnd.`, 80)).toEqual(['Intro.', `${code}\nEnd.`]);
  // Four of the 50 characters are reserved for the closing fence. The opening line and three lines
  // of code take 45, and a fourth would make 58. The fence that is opened again does not repeat
  // the language.
  expect(splitMarkdown(code, 50)).toEqual([`\`\`\`ts\n${lines(3)}\n\`\`\``, `\`\`\`\n${lines(2)}\n\`\`\``]);
});

// These inputs leave few good places to cut, or none: the endless line has 600 code units without
// a blank or a line break.
test.each([
  ['blank lines in code', `\`\`\`\n${lines(40, 'a\n\n\n  b')}\n\`\`\``],
  ['one endless line of code', `\`\`\`\n${'😀'.repeat(300)}\n\`\`\``],
  ['an endless fence', `\`\`\`${'x'.repeat(300)}\nb\n\`\`\``],
  ['prose', `${lines(20, 'Some words. More of them')}\n\n${'word '.repeat(100)}`],
  ['an open fence', `Text\n\n\`\`\`\n${lines(30)}`],
])('%s: no piece is too long, and nothing is lost', (_, text) => {
  const pieces = splitMarkdown(text, 60);
  expect(Math.max(...pieces.map((piece) => piece.length))).toBeLessThanOrEqual(60);
  // Fences and whitespace are left out of the comparison, because splitting adds the former and
  // drops some of the latter at a cut.
  const content = (markdown: string) => markdown.replace(/```|\s/g, '');
  expect(content(pieces.join(''))).toBe(content(text));
  // With the `u` flag a complete emoji is read as one character, so this class matches nothing but
  // a lone half.
  expect(pieces.filter((piece) => /\p{Surrogate}/u.test(piece))).toEqual([]);
});

// A choice needs a hyphen or an asterisk, a blank and some text, so "no choice" and the bare
// hyphen are dropped. In the last row four line breaks remain where the block was, and they shrink
// to two.
test.each([
  ['No tag', { body: 'No tag', choices: [] }],
  [
    'Pick:\n\n<mg-choices>\n- One \n* Two\nno choice\n-\n</mg-choices>',
    { body: 'Pick:', choices: ['One', 'Two'] },
  ],
  ['A\n\n<mg-choices>\n</mg-choices>\n\nB', { body: 'A\n\nB', choices: [] }],
])('the choices of %j', (reply, parsed) => expect(parseChoices(reply)).toEqual(parsed));
