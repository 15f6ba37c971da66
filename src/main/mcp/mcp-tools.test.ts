/*
 * The first test checks how full tool names are built, and the second follows tools through the
 * conversion to agent tools and their calls, with a fake `callTool` that records its arguments.
 */
import { expect, test } from 'vitest';

import { buildMcpToolName } from './mcp-naming';
import { getMcpAgentTools } from './mcp-tools';

// Each UTF-16 code unit outside the permitted set becomes one underscore: three Chinese characters
// after the separator `__` give five in a row.
test.each([
  ['github', 'create_issue', 'mcp__github__create_issue'],
  ['my server', 'a...b', 'mcp__my_server__a___b'],
  ['my.server', '工具名', 'mcp__my_server_____'],
  ['', '🐝', 'mcp______'], // the emoji has two UTF-16 code units
])('the tool of %j named %j', (server, tool, fullName) =>
  expect(buildMcpToolName(server, tool)).toBe(fullName),
);

test('the agent gets the tools that are switched on, and the answers as the server wrote them', async () => {
  const tool = (originalName: string, enabled = true) => ({
    name: buildMcpToolName('github', originalName),
    originalName,
    serverName: 'github',
    description: 'Does it.',
    inputSchema: { type: 'object', properties: {} },
    enabled,
  });
  const calls: unknown[] = [];
  // `b` is switched off and `d` is unusable, so only `a` and `c` remain, in their order.
  const tools = getMcpAgentTools(
    [tool('a'), tool('b', false), tool('c'), { ...tool('d'), isUnusable: true }],
    async (...call) => {
      calls.push(call);
      return { content: call[0].endsWith('a') ? 'Not found' : { n: 1 }, isError: true };
    },
  );
  expect(tools).toMatchObject(
    ['a', 'c'].map((name) => ({
      name: `mcp__github__${name}`,
      label: `MCP: github/${name}`,
      description: '[MCP:github] Does it.',
      parameters: { type: 'object', properties: {} },
    })),
  );
  const { signal } = new AbortController();
  expect(await tools[0]?.execute('1', { x: 1 }, signal)).toEqual({
    content: [{ type: 'text', text: 'Not found' }],
    details: { serverName: 'github', toolName: 'a', isError: true },
  });
  // An answer that is not a string arrives as JSON indented by two spaces.
  expect((await tools[1]?.execute('2', {}, signal))?.content).toEqual([
    { type: 'text', text: '{\n  "n": 1\n}' },
  ]);
  expect(calls).toEqual([
    ['mcp__github__a', { x: 1 }, signal],
    ['mcp__github__c', {}, signal],
  ]);
});
