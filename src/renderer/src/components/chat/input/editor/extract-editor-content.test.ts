/*
 * Feeds editor HTML to the two readers and checks the text that would be sent, the chips collected
 * on the way, and what counts as empty. The chips come from the real factories, so their
 * attributes are tested along with the reading.
 */
import { expect, test } from 'vitest';

import { createDocRefChip, createSkillChip, createToolChip } from './chips';
import { extractEditorContent, isEditorEmpty } from './extract-editor-content';
import { BEHIND_CHIP, SAME_LINE } from './invisible-marks';

const skill = createSkillChip({ id: 'writing', name: 'writing' }).outerHTML;
/**
 * Quotes and angle brackets in the label must survive being written to HTML and parsed again.
 */
const tool = createToolChip({ name: 'web_search', label: '网络 "搜索" <b>' }).outerHTML;
const note = createDocRefChip({ path: 'Notes/My plan.md', name: 'My plan' }).outerHTML;

const editorWith = (html: string) => Object.assign(document.createElement('div'), { innerHTML: html });

// A chip brings its own blank unless one follows: `&nbsp;` after it gives a single space, whereas
// the invisible mark before 谢谢 is not a blank, so one is added. Tools appear by name, not label.
test.each([
  ['help', 'help'],
  [`help ${skill}&nbsp;with it`, 'help /writing with it'],
  [`help${skill}&nbsp;`, 'help/writing'],
  [`${tool}&nbsp;now`, '@web_search now'],
  [`read ${note} first`, 'read @My plan first'],
  ['one<br>two', 'one\ntwo'],
  ['one<div>two</div>three', 'one\ntwo\nthree'],
  ['<div>one</div><div><br></div><div>&nbsp; two<br></div><div>three</div>', 'one\n\n  two\nthree'],
  ['if (a) {\n\tb\n}', 'if (a) {\n\tb\n}'],
  [' a\u00a0 \u3000b \n', 'a  \u3000b'],
  [`long ${SAME_LINE}<div>line</div>`, 'long line'],
  [`${skill}${BEHIND_CHIP}谢谢`, '/writing 谢谢'],
  ['', ''],
])('%j is sent as %j', (html, text) => expect(extractEditorContent(editorWith(html)).text).toBe(text));

// A skill used twice is listed twice, as duplicates are kept.
test('chips are listed in their order; a mentioned note is none of them', () => {
  expect(extractEditorContent(editorWith(`${tool}<div>${skill} ${note}</div>${skill}`))).toMatchObject({
    skills: [
      { id: 'writing', name: 'writing' },
      { id: 'writing', name: 'writing' },
    ],
    tools: [{ name: 'web_search', label: '网络 "搜索" <b>' }],
  });
});

// A chip alone makes the editor non-empty, even that of a note, which is not listed among skills
// or tools.
test.each([
  ['', true],
  [' \n\u00a0<div><br></div>', true],
  [BEHIND_CHIP, true],
  ['<div><br></div>.', false],
  [skill, false],
  [`<div>${note}</div>`, false],
])('%j is empty: %s', (html, isEmpty) => expect(isEditorEmpty(editorWith(html))).toBe(isEmpty));
