/*
 * Tests how defineTool turns a plain function into an agent tool: what becomes of the arguments,
 * the result and an exception. One tool returns its parameters, which makes the converted
 * arguments visible in the answer. Another one throws, and is wrapped in three ways to show where
 * the exception ends up.
 */
import { Type } from 'typebox';
import { expect, test } from 'vitest';

import { FAILURES } from '../../shared/failures';
import { defineTool, textEnum } from './define-tool';

const echo = defineTool({
  name: 'echo',
  label: 'Echo',
  description: 'Answers what it was given.',
  parameters: Type.Object({
    path: Type.String(),
    folder: Type.String({ default: '.' }),
    limit: Type.Optional(Type.Number({ default: 50 })),
    tags: Type.Optional(Type.Array(Type.String())),
  }),
  run: (params) => params,
});

// "5" becomes the number 5, and null for an optional argument counts as left out. Only the
// required folder gets its default: limit does not come back as 50. An empty path is a valid
// string, while null is not.
test.each([
  [
    { path: 'a', limit: '5' },
    { path: 'a', limit: 5, folder: '.' },
  ],
  [
    { path: '', limit: null },
    { path: '', folder: '.' },
  ],
  [{ path: null }, { error: 'Invalid arguments for echo: path must be string' }],
  [
    { paht: 'a' },
    {
      error:
        'Invalid arguments for echo: must have required properties path; there is no paht. The arguments are: path, folder, limit, tags',
    },
  ],
  [{ path: { a: 1 } }, { error: 'Invalid arguments for echo: path must be string' }],
])('the arguments %j are converted to the declared parameters', async (sent, answer) => {
  const { content, details } = await echo.execute('call_1', sent);
  expect(content).toEqual([{ type: 'text', text: expect.any(String) }]);
  expect(JSON.parse(content[0]?.type === 'text' ? content[0].text : '')).toEqual(answer);
  // Stays empty, because the tool declares no fileOf.
  expect(details).toEqual({});
});

test('an enum has a type', () => {
  // Some endpoints refuse all tools of a request when one has an enum without a type.
  expect(textEnum(['a', 'b'])).toEqual({ type: 'string', enum: ['a', 'b'] });
});

test('an error is returned as a result, or fails the call with `failsCall`', async () => {
  const declaration = { name: 'x', label: 'X', description: '', parameters: Type.Object({}) };
  // Uses all that execute passes on: the id ends up in the message, and throwIfAborted would fail
  // with another error if execute, called without a signal, did not supply one.
  const run = async (_: object, signal: AbortSignal, id: string) => {
    signal.throwIfAborted();
    throw new Error(`No such thing: ${id}`);
  };
  const answer = await defineTool({ ...declaration, run }).execute('7', {});
  expect(answer.content).toEqual([{ type: 'text', text: '{"error":"No such thing: 7"}' }]);
  const named = await defineTool({ ...declaration, run, failure: FAILURES.searchFailed }).execute('7', {});
  expect(named.content).toEqual([{ type: 'text', text: '{"error":"Search failed: No such thing: 7"}' }]);
  // The exception now reaches the caller instead of becoming an answer.
  await expect(defineTool({ ...declaration, run, failsCall: true }).execute('7', {})).rejects.toThrow(
    'No such thing: 7',
  );
});
