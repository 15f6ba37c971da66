/*
 * Checks how message text becomes wiki links, highlights and chips, and how the text between a
 * link's brackets is parsed. Text is rendered to HTML, which a helper shortens to a notation such
 * as "{skill /x}" so that a whole line can be compared at once. Unsent text goes through the
 * general chip pattern, while sent text also knows the names of notes and skills.
 */
import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { drawSentText, processTextWithWiki, readWikiLink } from './inline-text';

const drawn = (text: string) => render(<>{processTextWithWiki(text, () => {})}</>).container.innerHTML;
/**
 * Chips are rewritten first: the second step strips the attributes of the remaining tags, and
 * "data-kind" would be lost with them.
 */
const plain = (html: string) =>
  html
    .replace(/<span[^>]*data-kind="(\w+)"[^>]*>(.*?)<\/span>/g, '{$1 $2}')
    .replace(/<(\/?\w+)[^>]*>/g, '<$1>');

// Links are cut out first, then highlights, then chips, and a piece that is already an element is
// not split again. So "==x==" in an alias and "/b" within a highlight stay plain.
test.each([
  ['use /summarise-all and @a/b_c now', 'use {skill /summarise-all} and {mention @a/b_c} now'],
  ['/总结 a/b me@example.com', '{skill /总结} a/b me@example.com'],
  ['saved in /home/ada/a.md and /tmp/', 'saved in /home/ada/a.md and /tmp/'],
  ['run 🔧read note', 'run {tool 🔧read note}'],
  ['@My Note.md', '{mention @My} Note.md'],
  ['==a /b== /c', '<mark>a /b</mark> {skill /c}'],
  [
    '这是==重点==。if a == 1 and b == 2, a==1 or b==2',
    '这是<mark>重点</mark>。if a == 1 and b == 2, a==1 or b==2',
  ],
  ['==a=b==', '==a=b=='],
  ['====', '===='],
  ['see [[a/b.md|==x==]]!', 'see <a>==x==</a>!'],
  ['[[ ]] [[a\nb]]', '<a></a> [[a\nb]]'],
])('%j is drawn as %j', (text, expected) => expect(plain(drawn(text))).toBe(expected));

// In "Code/C# notes" the blank behind "#" makes the label the whole file name, though target and
// heading are still cut there. "C#" has nothing behind its "#", so it has no heading.
test.each([
  ['Folder/My Note.md#Setup|setup notes', 'Folder/My Note.md', 'Setup', 'setup notes'],
  ['Folder/My Note.md#Setup', 'Folder/My Note.md', 'Setup', 'Setup'],
  ['Folder\\My Note.MD', 'Folder\\My Note.MD', '', 'My Note'],
  ['#Setup', '', 'Setup', 'Setup'],
  ['Code/C# notes', 'Code/C', ' notes', 'C# notes'],
  ['C#', 'C#', '', 'C#'],
])('[[%s]]', (link, target, heading, label) =>
  expect(readWikiLink(link)).toEqual({ target, heading, label }),
);

test('a wiki link asks for its note, and stays as written where nobody could open it', () => {
  const open = vi.fn();
  render(<p>{processTextWithWiki('[[Plan#Today|the plan]]', open)}</p>);
  screen.getByText('the plan').click();
  expect(open.mock.calls).toEqual([['Plan', 'Today']]);
  render(<p>{processTextWithWiki('[[Other]]')}</p>);
  expect(screen.getByText('[[Other]]')).toBeTruthy();
});

test.each([
  ['read @Kitchen plan first', 'read {mention @Kitchen plan} first'],
  ['@Kitchen plan B, @Kitchen planning', '{mention @Kitchen plan B}, {mention @Kitchen} planning'],
  [
    '看看@旅行：京都 (2026) 吧，再用@web_search 查',
    '看看{mention @旅行：京都 (2026)} 吧，再用{mention @web_search} 查',
  ],
  ['问张三@李四，me@Kitchen plan', '问张三@李四，me@Kitchen plan'],
  ['/Thank-you note to Priya, a/Plan B', '{skill /Thank-you note} to Priya, a/Plan B'],
  ['/Thank-you notes', '{skill /Thank-you} notes'],
])('a sent %j is drawn as %j', (text, expected) => {
  const notes = ['Kitchen plan', 'Kitchen plan B', '旅行：京都 (2026)'];
  const mentioned = { notes, skills: ['Thank-you', 'Thank-you note', 'Plan B'] };
  expect(plain(render(<>{drawSentText(text, mentioned)}</>).container.innerHTML)).toBe(expected);
});

test('a sent log has no chips', () => {
  // 13 characters times 2000 are 26,000, above the limit of 20,000 up to which chips are drawn.
  const log = 'GET /api 200\n'.repeat(2000);
  const { container } = render(<>{drawSentText(log, { notes: [], skills: ['api'] })}</>);
  expect([container.innerHTML, container.children.length]).toEqual([log, 0]);
});
