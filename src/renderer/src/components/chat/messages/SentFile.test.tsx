/*
 * Checks that a sent file is named unless the text mentions it with an @, where a note goes
 * without its ".md".
 */
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';

import { SentFile } from './SentFile';

test.each([
  ['Notes/Plan.md', 'Look at @Plan', ''],
  ['Notes/Plan.md', 'Look at this', 'Plan.md'],
  ['Plan.pdf', 'Look at the Plan', 'Plan.pdf'],
])('%s with "%s" shows "%s"', (path, text, expected) => {
  const { container } = render(<SentFile path={path} parts={[{ type: 'text', text }]} />);
  expect(container.textContent).toBe(expected);
});
