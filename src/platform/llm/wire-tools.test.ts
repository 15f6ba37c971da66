/*
 * Checks how `toWireTools` rewrites loosely written parameter schemas into ones that strict
 * endpoints take, with one tool per row and the default handling of tools without parameters.
 */
import { expect, test } from 'vitest';

import { toWireTools } from './wire-tools';

/**
 * `b` already has `items`, so it must come through unchanged.
 */
const [a, b] = [{ type: 'string' }, { type: 'array', items: { type: 'number' } }];

// `sent` omits the `type: 'object'` that all rows share. In the row with a choice, `required` is
// dropped, since only the properties of the alternatives are merged.
test.each<[what: string, parameters: object, sent: object]>([
  ['nothing', {}, { properties: {} }],
  [
    'an empty list, as some languages write an empty record',
    { properties: [], required: [] },
    { properties: {}, required: [] },
  ],
  ['null', { properties: null, required: null }, { properties: {} }],
  [
    'a choice',
    { oneOf: [{ properties: { a }, required: ['a'] }, { properties: { b } }] },
    { properties: { a, b } },
  ],
  [
    'lists without items',
    {
      type: 'object',
      properties: { a: { type: 'array' }, c: { type: 'object', properties: { d: { type: 'array' } } } },
    },
    {
      properties: {
        a: { type: 'array', items: {} },
        c: { type: 'object', properties: { d: { type: 'array', items: {} } } },
      },
    },
  ],
  [
    'a property that is "required" itself',
    { properties: { a: { ...a, required: false } } },
    { properties: { a } },
  ],
])('parameters that are described by %s reach a strict endpoint as an object', (_, parameters, sent) => {
  expect(toWireTools([{ name: 'find', description: '', parameters }])).toEqual([
    {
      type: 'function',
      function: { name: 'find', description: '', parameters: { type: 'object', ...sent } },
    },
  ]);
});
