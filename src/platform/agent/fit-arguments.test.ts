/*
 * Checks how `fitArguments` repairs or refuses the arguments of a call. Each case goes through
 * `run`, which wraps a bare schema as a tool called `f`. The tables of fitting and refused calls
 * run against both `schema` and `plain`, so coercion may rely only on what survives a JSON round
 * trip.
 */
import Type from 'typebox';
import { expect, test } from 'vitest';

import { fitArguments } from './fit-arguments';

const schema = Type.Object({
  path: Type.String(),
  lines: Type.Optional(Type.Integer()),
  all: Type.Optional(Type.Boolean()),
  tags: Type.Optional(Type.Array(Type.String())),
  tasks: Type.Optional(
    Type.Array(Type.Object({ prompt: Type.String(), limit: Type.Optional(Type.Number()) })),
  ),
  mode: Type.Optional(Type.Union([Type.Literal('fast'), Type.Number()])),
  parent: Type.Optional(Type.Union([Type.String(), Type.Null()])),
});
/** The schema as JSON, as it arrives from a server. */
const plain = JSON.parse(JSON.stringify(schema)) as object;
// Depends on `Format.Clear()`, which runs once when `./fit-arguments` is imported.
test('a format is only a note', () => {
  const properties = { url: { type: 'string', format: 'uri' }, at: { type: 'string', format: 'date-time' } };
  const args = { url: 'https://example.com/笔记', at: '2026-05-30T08:15' };
  expect(run(args, { type: 'object', properties })).toEqual(args);
});

/** Its regular expression is invalid, so validation throws. */
const unreadable = {
  type: 'object',
  properties: { path: { type: 'string', pattern: '(' } },
  required: ['path'],
};

// A required argument with a default counts as left out when it is null, so the default fills both
// cases.
test.each([{}, { folder: null }])('%j leaves a needed argument to its default', (args) => {
  const parameters = Type.Object({ folder: Type.String({ default: '.' }) });
  expect(run(args, parameters)).toEqual({ folder: '.' });
});

/**
 * Passes no `isStrict`, so unknown names such as `extra` stay in the result.
 */
const run = (args: Record<string, unknown>, parameters: object) =>
  fitArguments({ name: 'f', parameters }, args);

// A null is dropped for the optional `lines` but kept for `parent`, whose schema accepts it. For
// `mode`, "7" fails the literal, then becomes 7 under the number choice.
test.each([
  [
    { path: 'a', lines: '12', all: 'true' },
    { path: 'a', lines: 12, all: true },
  ],
  [
    { path: 2024, lines: null, parent: null },
    { path: '2024', parent: null },
  ],
  [
    { path: 'a', tags: 'x' },
    { path: 'a', tags: ['x'] },
  ],
  [
    { path: 'a', tags: '["x","y"]' },
    { path: 'a', tags: ['x', 'y'] },
  ],
  [
    { path: 'a', tasks: '[{"prompt":"p","limit":"3"}]' },
    { path: 'a', tasks: [{ prompt: 'p', limit: 3 }] },
  ],
  [
    { path: 'a', mode: '7' },
    { path: 'a', mode: 7 },
  ],
  [
    { path: '{"a":1}', extra: 1 },
    { path: '{"a":1}', extra: 1 },
  ],
])('%j fits', (args, fitted) => {
  expect(run(args, schema)).toEqual(fitted);
  expect(run(args, plain)).toEqual(fitted);
});

// "3.7" does become the number 3.7, which is still no integer. A null `path` is kept, being
// required without a default, so the message names its type.
test.each([
  [{}, 'Invalid arguments for f: must have required properties path'],
  [{ path: null }, 'Invalid arguments for f: path must be string'],
  [{ path: 'a', lines: '3.7' }, 'Invalid arguments for f: lines must be integer'],
  [{ path: 'a', tasks: [{}] }, 'Invalid arguments for f: tasks/0 must have required properties prompt'],
])('%j is refused', (args, message) => {
  expect(() => run(args, schema)).toThrow(message);
  expect(() => run(args, plain)).toThrow(message);
});

test('a schema that cannot be read forbids nothing', () => {
  expect(run({ path: 'a' }, unreadable)).toEqual({ path: 'a' });
});
