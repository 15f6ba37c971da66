/*
 * Checks how many earlier pictures stay for a given context window, and how the lists of attached
 * files at the end of a text are written and relabelled.
 */
import { expect, test } from 'vitest';

import { countLeftOut, markNotShown, withAttached } from './sent-files';

// With at most 9 pictures, 5 go at once: 10 leave 5, 14 still leave 9, and 15 leave 5 again.
test.each([
  [128_000, [1, 9, 10, 14, 15], [1, 9, 5, 9, 5]],
  [32_000, [5, 6, 8, 9], [5, 3, 5, 3]],
  [8000, [1, 2, 3], [1, 1, 1]],
  [4000, [1], [0]],
])('a model of %i tokens gets, of %j pictures, the newest %j', (contextWindow, pictures, kept) => {
  expect(pictures.map((count) => count - countLeftOut(count, contextWindow))).toEqual(kept);
});

test('a text tells which of its files the model does not see, also when pictures are left out after all', () => {
  const sent = { images: [{ path: 'a.png', mimeType: 'image/png' }], files: ['B.md'] };
  const typed = 'Why?\n\n[Attached: x]\n\nTell me';
  // Only the picture counts as shown, so the note gets a list of its own.
  const text = withAttached(typed, [sent], (path) => path === 'a.png');
  expect(text).toBe(
    `${typed}\n\n[Attached: a.png]\n\n[Attached, not shown here; read it again if needed: B.md]`,
  );
  expect(markNotShown(text)).toBe(
    text.replace('[Attached: a', '[Attached, not shown here; read it again if needed: a'),
  );
  // The list inside the typed text stays, because only one at the very end is relabelled.
  expect(markNotShown(typed)).toBe(typed);
});
