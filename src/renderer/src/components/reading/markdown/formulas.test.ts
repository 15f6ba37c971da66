/*
 * Checks how formulas are kept: escaped within a line, turned into a "latex" fence on lines of
 * their own.
 */
import { expect, test } from 'vitest';

import { keepFormulas } from './formulas';

// The spread cases at the end must come back unchanged: prices, escaped brackets, web addresses,
// code and a formula with an empty line inside.
test.each([
  ['a $x_1 * y_2 \\{z\\}$ b', 'a $x\\_1 \\* y\\_2 \\\\{z\\\\}$ b'],
  ['so $$a * b * \\{c\\}$$ is', 'so $$a \\* b \\* \\\\{c\\\\}$$ is'],
  ['\\( x_1 \\) and \\(y\\)', '\\\\( x\\_1 \\\\) and \\\\(y\\\\)'],
  ['$$\na_1 \\\\\n- b\n$$', '```latex\na_1 \\\\\n- b\n```'],
  ['> $$\n> a\n> $$', '> ```latex\n> a\n> ```'],
  ['  $$ a_1 $$', '  ```latex\n  a_1\n  ```'],
  ['\\[\n a \n\\]\n\nb', '```latex\n a\n```\n\nb'],
  ...[
    '$5 *and* $6',
    'US$5_a_$',
    '\\[edit\\]',
    '[Bee](https://a.org/Bee_\\(insect\\))',
    '[b](/?$a_=1&$b_$)',
    '`$a_1$`',
    '```\n$$\na\n$$\n```',
    '$$\n\n*a*\n\n$$',
  ].map((text) => [text, text]),
])('%j', (text, kept) => expect(keepFormulas(text!)).toBe(kept));
