/*
 * Checks that inline notes become numbered footnotes collected at the end, while notes that span
 * lines and code stay as written.
 */
import { expect, test } from 'vitest';

import { preprocessObsidianFootnotes } from './footnotes';

// Brackets nested in a note must not end it early.
test.each([
  ['a^[ one ] b^[two]\n', 'a[^inline-1] b[^inline-2]\n\n[^inline-1]: one\n[^inline-2]: two'],
  ['a^[two\nlines]', 'a^[two\nlines]'],
  ['a^[see [b](c), [[d]]].', 'a[^inline-1].\n\n[^inline-1]: see [b](c), [[d]]'],
  // In code this is a regular expression, not a footnote.
  ['`/^[a-z]+$/` and ```\n/^[0-9]/\n```', '`/^[a-z]+$/` and ```\n/^[0-9]/\n```'],
])('%j', (text, prepared) => expect(preprocessObsidianFootnotes(text)).toBe(prepared));
