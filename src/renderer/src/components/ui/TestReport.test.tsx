/*
 * Checks that `TestReport` splits a failure into advice and report, and leaves out the report when
 * it would only repeat the advice.
 */
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';

import { TestReport } from './TestReport';

test.each([
  ['Invalid URL', ['This is not a complete address. It begins with http:// or https://.']],
  [
    'Network request failed: connect ECONNREFUSED 127.0.0.1:1',
    ['Check the address', 'Failed: ECONNREFUSED 127.0.0.1:1'],
  ],
])('why a test has failed with %j is said once', (message, paragraphs) => {
  const { container } = render(<TestReport message={message} prefix="Failed: " />);
  const shown = [...container.querySelectorAll('p')].map(({ textContent }) => textContent ?? '');
  // Comparing whole arrays also fixes the number of paragraphs: one for the first message, two for
  // the second.
  expect(shown).toEqual(paragraphs.map((text) => expect.stringContaining(text) as string));
});
