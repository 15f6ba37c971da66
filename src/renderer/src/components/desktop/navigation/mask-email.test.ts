/*
 * Pins the edges of masking: the first @ splits the address, and something must precede it.
 */
import { expect, test } from 'vitest';

import { maskEmail } from './mask-email';

test.each([
  ['anna@example.org', 'a***@example.org'],
  ['a@b@c', 'a***@b@c'],
  ['@example.org', '***'],
  ['anna', '***'],
  ['', ''],
])('%j is shown as %j', (email, shown) => expect(maskEmail(email)).toBe(shown));
