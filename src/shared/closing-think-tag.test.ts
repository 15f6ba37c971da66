/*
 * Checks that a lone closing tag splits an answer on its own line or after a sentence, but not
 * inside code.
 */
import { expect, test } from 'vitest';

import { splitAtClosingTag } from './closing-think-tag';

test.each([
  ['Hm.\n</think>\n\nYes.', 'Hm.', 'Yes.'],
  ['Hm, so.</think>Yes.', 'Hm, so.', 'Yes.'],
  ['想好了。</think>\n\n好的', '想好了。', '好的'],
  ['The tag </think> ends it.', undefined, undefined],
  ['Write `so.</think>` at the end.', undefined, undefined],
  ['```\nso.</think>Yes.\n```', undefined, undefined],
])('%j begins with the reasoning %j', (answer, thinking, text) => {
  // Rows without reasoning expect undefined.
  expect(splitAtClosingTag(answer)).toEqual(thinking && { thinking, text });
});
