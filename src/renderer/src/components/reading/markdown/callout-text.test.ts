/*
 * Checks both ways to read a callout: cutting Markdown source into segments, and reading the plain
 * text of a quote that is already parsed.
 */
import { expect, test } from 'vitest';

import { extractCallouts, parseObsidianCalloutText } from './callout-text';

/**
 * Builds the expected segment; a fold of "-" means collapsible and closed, "+" collapsible and
 * open, and none neither.
 */
const callout = (calloutType: string, title: string, body = '', fold = '') => ({
  type: 'callout',
  calloutType,
  title,
  collapsible: fold !== '',
  defaultOpen: fold === '+',
  body,
});
const markdown = (content: string) => ({ type: 'markdown', content });

// A blank line ends a callout; between two callouts it leaves no segment, but before other text it
// stays in that text.
test.each([
  ['> [!TIP] Title\n> one\n>two', [callout('tip', 'Title', 'one\ntwo')]],
  ['> [!note] A\n> [!made-up]\n> b', [callout('note', 'A'), callout('made-up', '', 'b')]],
  ['> [!faq]- 点击展开\n> a\n> > [!note] inner', [callout('faq', '点击展开', 'a\n> [!note] inner', '-')]],
  ['> [!faq]+\n\n> quote', [callout('faq', '', '', '+'), markdown('\n> quote')]],
  ['a\n> [!info]\n\n> [!info]\nb', [markdown('a'), callout('info', ''), callout('info', ''), markdown('b')]],
  ['> [!tip] a\n> ```md\n> [!b]\n> ```\n> c', [callout('tip', 'a', '```md\n[!b]\n```\nc')]],
  ['> [!no type]\n> a', [markdown('> [!no type]\n> a')]],
  ['> [!note] a\r\n> b', [markdown('> [!note] a\r\n> b')]], // the quote rule finds it
  ['', [markdown('')]],
])('%j is cut into its callouts', (text, segments) => expect(extractCallouts(text)).toEqual(segments));

// The result has no type field, and toEqual treats an undefined property as absent.
test('the plain text of a quote is a callout only when it begins like one', () => {
  expect(parseObsidianCalloutText('\n[!Warning]- Mind \nthe gap \n')).toEqual({
    ...callout('warning', 'Mind', 'the gap', '-'),
    type: undefined,
  });
  expect(parseObsidianCalloutText('see [!note]')).toBeNull();
});
