import { expect, test } from 'vitest';

import { toConfig, toFields } from './server-fields';

test('what is typed becomes a server, and comes back into the form', () => {
  const typed = {
    ...toFields(undefined),
    name: ' github ',
    command: ' npx ',
    args: ' -y   server\t--all ',
    env: 'A=1\nno variable\n B = x=y \nA=2',
    headers: 'Authorization:  Bearer a:b',
  };
  const config = {
    name: 'github',
    displayName: 'github',
    enabled: true,
    transport: 'stdio' as const,
    command: 'npx',
    args: ['-y', 'server', '--all'],
    env: { A: '2', B: 'x=y' },
    headers: { Authorization: 'Bearer a:b' },
  };
  expect(toConfig(typed)).toEqual(config);
  expect(toFields(config)).toEqual({
    name: 'github',
    transport: 'stdio',
    command: 'npx',
    args: '-y server --all',
    env: 'A=2\nB=x=y',
    url: '',
    headers: 'Authorization: Bearer a:b',
    enabled: true,
  });
  const { command: _command, ...rest } = config;
  expect(toConfig({ ...typed, transport: 'http', url: ' https://a.test/mcp ' })).toEqual({
    ...rest,
    transport: 'http',
    url: 'https://a.test/mcp',
  });
});

test('an edited server keeps what the form does not show', () => {
  const stored = {
    name: 'notes',
    displayName: 'My notes',
    enabled: true,
    transport: 'stdio' as const,
    command: 'node',
    args: ['server.js', '/home/My Notes (old)', '--all'],
    env: { KEY: 'two\nlines' },
    headers: {},
    cwd: '/srv',
    toolTimeout: 5000,
  };
  const fields = toFields(stored);
  expect(toConfig({ ...fields, command: 'bun' }, stored)).toEqual({ ...stored, command: 'bun' });
  const args = ['-v', ...stored.args, '--new'];
  expect(toConfig({ ...fields, args: ` -v  ${fields.args} --new` }, stored)).toEqual({ ...stored, args });
});

test.each([
  ['-y server "/home/My Notes"', ['-y', 'server', '/home/My Notes']],
  ['"" --all', ['', '--all']],
  ['C:\\Notes\\ "C:\\My Notes\\"', ['C:\\Notes\\', 'C:\\My Notes\\']],
  [`'{"a": "b c"}' "Ada's notes"`, ['{"a": "b c"}', "Ada's notes"]],
  [`'5" and '"'"'x'`, [`5" and 'x`]],
])('the arguments %s are shown again as they were typed', (text, args) => {
  const config = toConfig({ ...toFields(undefined), args: text });
  expect(config.args).toEqual(args);
  expect(toFields(config).args).toBe(text);
});

test.each([
  [`--dir="My Notes"  --name='a'b`, ['--dir=My Notes', '--name=ab']],
  [`don't 5"`, ["don't", '5"']],
])('the arguments %s are read as in a shell, but a single quote means itself', (text, args) => {
  expect(toConfig({ ...toFields(undefined), args: text }).args).toEqual(args);
});
