/*
 * Runs a table of values through `isToolSchema` and compares each verdict with the expected one.
 */
import { expect, test } from 'vitest';

import { isToolSchema } from './tool-schema';

const text = { type: 'string' };

// An array as `properties` passes because it yields no values to check, while `a: null` fails: it
// is neither a record nor a boolean.
test.each<[schema: unknown, isValid: boolean]>([
  [undefined, true],
  [{}, true],
  [{ type: 'object', properties: [] }, true],
  [
    {
      anyOf: [
        { type: 'object', properties: { a: text } },
        { properties: { b: { type: ['string', 'null'] } } },
      ],
    },
    true,
  ],
  [{ type: 'object', properties: { a: true, b: { type: 'array', items: text } } }, true],
  ['object', false],
  [{ type: 'array', items: text }, false],
  [{ anyOf: [text, { type: 'object' }] }, false],
  [{ type: 'object', properties: { a: null } }, false],
  [{ type: 'object', properties: { a: { type: 'array', items: { type: 'str' } } } }, false],
])('%j can describe the parameters of a tool: %j', (schema, isValid) => {
  expect(isToolSchema(schema)).toBe(isValid);
});
