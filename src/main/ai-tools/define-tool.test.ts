import { Type } from 'typebox';
import { expect, test } from 'vitest';

import { defineTool } from './define-tool';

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

test.each([
  [{ path: 'a', limit: '5', tags: ['x'] }, '{"path":"a","limit":5,"tags":["x"],"folder":"."}'],
  [{ path: null, limit: null }, '{"path":"","folder":".","limit":50}'],
  [undefined, '{"path":"","folder":".","limit":50}'],
  [{ path: { a: 1 } }, '{"error":"Invalid parameters: path must be string"}'],
])('what a model sends as %j reaches the tool as it is declared', async (sent, answer) => {
  expect(await echo.execute('call_1', sent as Record<string, unknown>)).toEqual({
    content: [{ type: 'text', text: answer }],
    details: {},
  });
});

test('a failure is answered, or fails the call where the tool says so', async () => {
  const declaration = { name: 'x', label: 'X', description: '', parameters: Type.Object({}) };
  const run = async (_: object, signal: AbortSignal, id: string) => {
    signal.throwIfAborted();
    throw new Error(`No such thing: ${id}`);
  };
  const answer = await defineTool({ ...declaration, run }).execute('7', {});
  expect(answer.content).toEqual([{ type: 'text', text: '{"error":"No such thing: 7"}' }]);
  const named = await defineTool({ ...declaration, run, failure: 'Look-up failed' }).execute('7', {});
  expect(named.content).toEqual([{ type: 'text', text: '{"error":"Look-up failed: No such thing: 7"}' }]);
  await expect(defineTool({ ...declaration, run, failsCall: true }).execute('7', {})).rejects.toThrow(
    'No such thing: 7',
  );
});
