import { expect, test } from 'vitest';

import { acceptedTools, limitsAfter } from './accepted-tools';
import type { ToolDeclaration } from './model';

const tool = (name: string, more = {}): ToolDeclaration => ({
  name,
  description: '',
  parameters: {},
  ...more,
});
const NO_LIMITS = { refusedTools: [], maxTools: Infinity };

const few = ['grep', 'mcp__a__find', 'mcp__a__find_all'].map((name) => tool(name));

test.each([
  [`Invalid schema for function 'mcp__a__find': False is not of type 'array'.`, 'mcp__a__find'],
  [
    'Unable to submit request because `mcp__a__find` functionDeclaration `parameters.x` schema',
    'mcp__a__find',
  ],
  [`tools.2.custom.input_schema: JSON schema is invalid. It must match draft 2020-12`, 'mcp__a__find_all'],
  [`{"loc":["body","tools",1,"function","parameters","required"],"msg":"a valid list"}`, 'mcp__a__find'],
  [
    'tools[0].function_declarations[1].parameters: x; tools[0].function_declarations[2].parameters: y',
    'mcp__a__find mcp__a__find_all',
  ],
  [`Failed to call a function, schema mismatch. "failed_generation":"<function=grep>"`, undefined],
  [`messages.3.tool_calls[1].function.name: unknown tool 'grep'`, undefined],
  [`This model's maximum context length is 8192 tokens: 2 in the functions`, undefined],
])('the refusal %j leaves out %s', (refusal, names) => {
  const limits = limitsAfter(refusal, few, NO_LIMITS);
  const left = acceptedTools(few, { ...NO_LIMITS, ...limits });
  const leftOut = few.filter((one) => !left.includes(one)).map(({ name }) => name);
  expect(leftOut.join(' ') || undefined).toBe(names);
});

const many = Array.from({ length: 137 }, (_, index) => tool(`tool_${index}`));

test.each([
  [`Invalid 'tools': array too long. Expected maximum length 128, but got length 137 instead.`, 128],
  [`'tools' : maximum number of items is 64`, 64],
  ['at most 128 function declarations can be specified', 128],
  ['Too many tools provided: 137. Maximum is 100.', 100],
  [`[{'type': 'function'}] is too long - 'tools'`, 128],
])('the refusal %j allows %i tools', (refusal, maxTools) => {
  expect(limitsAfter(refusal, many, NO_LIMITS)).toEqual({ maxTools });
});

test('optional tools are left out first, and a tool with another schema is sent again', () => {
  const tools = [tool('a'), tool('b', { isOptional: true }), tool('c', { isOptional: true }), tool('d')];
  expect(acceptedTools(tools, { refusedTools: [], maxTools: 3 }).map(({ name }) => name)).toEqual([
    'a',
    'b',
    'd',
  ]);
  const limits = limitsAfter(`Invalid schema for function 'a'`, tools, NO_LIMITS);
  const mended = tool('a', { parameters: { type: 'object' } });
  expect(acceptedTools([tool('a'), mended], { ...NO_LIMITS, ...limits })).toEqual([mended]);
});
