import { expect, test } from 'vitest';

import { createSkillChip } from './chips';
import { findTrigger, getTextBeforeCursor } from './find-trigger';

test.each([
  ['/', 'skill', ''],
  ['help me /brain-re', 'skill', 'brain-re'],
  ['帮我/写作', 'skill', '写作'],
  ['/café', 'skill', 'café'],
  ['@', 'mention', ''],
  ['问问@计划', 'mention', '计划'],
  ['/@web', 'mention', 'web'],
  ['read @quick sw', 'mention', 'quick sw'],
  ['@2026-12-31 (draft)', 'mention', '2026-12-31 (draft)'],
  ['@plan, or @C# notes', 'mention', 'C# notes'],
  ['@plan and /wri', 'skill', 'wri'],
  ['https:/', 'skill', ''],
  ['see https://host/team /docs', 'skill', 'docs'],
])('%j triggers a %s with the query %j', (text, kind, query) => {
  expect(findTrigger(text)).toMatchObject({ kind, query });
});

test.each([
  ['帮我 /写作', false],
  ['和/或', true],
  ['ask @Anna', false],
  ['张三@李四', true],
  ['ask @Anna ', true],
])('in %j the trigger may be text: %j', (text, mayBeText) =>
  expect(findTrigger(text)).toMatchObject({ mayBeText }),
);

test.each([
  '',
  'hello',
  'yes/no',
  'café/',
  'cafe\u0301/', // the accent as a character of its own
  '12/30',
  'save it to ~/Desktop',
  './src',
  'C++/Rust',
  'Ada@example',
  '/writing ',
  '/compact now',
  'lunch @ noon',
  'Ada@example.com writes',
  'https://host/@someone writes',
  `@${'far away '.repeat(20)}`,
  '/a\u00a0b',
  'https://host/team/docs',
  '（https://host/@someone',
  'http://a/b/',
])('%j triggers nothing', (text) => expect(findTrigger(text)).toBeNull());

test('a long text without a blank is looked through once', () => {
  const start = performance.now();
  findTrigger(`${'x'.repeat(300_000)} /a`);
  findTrigger('/x'.repeat(150_000));
  expect(performance.now() - start).toBeLessThan(1000);
});

test('the text before the caret goes on over line breaks and ends at a chip', () => {
  const editor = document.createElement('div');
  document.body.append(editor);
  const read = (html: string, path: number[], offset: number) => {
    editor.innerHTML = html;
    const node = path.reduce<Node>((parent, index) => parent.childNodes[index]!, editor);
    getSelection()!.collapse(node, offset);
    return getTextBeforeCursor(editor);
  };
  const chip = createSkillChip({ id: 'writing', name: 'writing' }).outerHTML;

  expect(read('see /wri now', [0], 8)).toBe('see /wri');
  expect(read('/w<div>ri</div>', [1, 0], 2)).toBe('/wri');
  expect(read('/w<br><br>', [], 2)).toBe('/w');
  expect(read('see @quick<b> no</b>te', [2], 2)).toBe('see @quick note');
  expect(read(`${'far away '.repeat(20)}<b>${'a b '.repeat(30)}</b>/c`, [2], 2)).toBe(
    `${'a b '.repeat(30)}/c`,
  );
  expect(read(`${chip}ing`, [1], 3)).toBe('ing');
  expect(read(chip, [], 1)).toBe('');
});
