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
