/*
 * Checks how the word before the caret is recognised as a trigger, in two halves. The tables and
 * the timing test hand plain strings to findTrigger; the last test builds real DOM content, sets
 * the selection and checks the string that getTextBeforeCursor collects from it.
 */
import { expect, test } from 'vitest';

import { createSkillChip } from './chips';
import { findTrigger, getTextBeforeCursor } from './find-trigger';

test.each([
  ['/', 'skill', ''],
  ['help me /brain-re', 'skill', 'brain-re'],
  ['帮我/写作', 'skill', '写作'],
  ['你好，/写作', 'skill', '写作'],
  ['/café', 'skill', 'café'],
  ['@', 'mention', ''],
  ['问问@计划', 'mention', '计划'],
  ['read @2026-12-31', 'mention', '2026-12-31'],
  ['@plan and /wri', 'skill', 'wri'],
  ['see https://host/team /docs', 'skill', 'docs'],
  ['(@plan', 'mention', 'plan'],
  ['“/writing', 'skill', 'writing'],
  ['compare ["@plan', 'mention', 'plan'],
])('%j triggers a %s with the query %j', (text, kind, query) => {
  expect(findTrigger(text)).toEqual({ kind, query });
});

// In "/usr/bin" the first slash fails because a query cannot hold another slash, the second
// because it follows a letter. A no-break space ends a query like a normal blank.
test.each([
  '',
  'hello',
  'yes/no',
  '“yes”/"no"/maybe',
  '(http://host',
  'café/',
  '12/30',
  'save it to ~/Desktop',
  '/usr/bin',
  'C++/Rust',
  'Ada@example',
  '/writing ',
  '/compact now',
  'lunch @ noon',
  'read @quick sw',
  '/a\u00a0b',
  'https://host/team/docs',
  '（https://host/@someone',
])('%j triggers nothing', (text) => expect(findTrigger(text)).toBeNull());

test('a long text without a blank is looked through once', () => {
  const start = performance.now();
  // Searching anew from each position to the end would take about 300,000 squared steps here.
  findTrigger(`${'x'.repeat(300_000)} /a`);
  findTrigger('/x'.repeat(150_000));
  expect(performance.now() - start).toBeLessThan(1000);
});

test('the text before the caret goes on over line breaks and ends at a chip', () => {
  const editor = document.createElement('div');
  // A selection cannot be set in an element outside the document.
  document.body.append(editor);
  const read = (html: string, path: number[], offset: number) => {
    editor.innerHTML = html;
    // An empty path leaves the editor itself, so the offset then counts child nodes.
    const node = path.reduce<Node>((parent, index) => parent.childNodes[index]!, editor);
    getSelection()!.collapse(node, offset);
    return getTextBeforeCursor(editor);
  };
  const chip = createSkillChip({ id: 'writing', name: 'writing' }).outerHTML;

  expect(read('see /wri now', [0], 8)).toBe('see /wri');
  expect(read('/w<div>ri</div>', [1, 0], 2)).toBe('/wri');
  expect(read('/w<br><br>', [], 2)).toBe('/w');
  expect(read('see @qu<b>ic</b>k', [2], 1)).toBe('see @quick');
  // The blank in the bold text stops the walk, so "far away" is not collected.
  expect(read('far away<b> and </b>/c', [2], 2)).toBe(' and /c');
  expect(read(`${chip}ing`, [1], 3)).toBe('ing');
  expect(read(chip, [], 1)).toBe('');
});
