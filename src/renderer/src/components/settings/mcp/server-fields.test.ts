/*
 * Checks how the texts of the server form are turned into a stored configuration and back. Most
 * tests start from `toFields(undefined)`, the fields of a new server, and replace only the texts
 * in question. They cover both directions, the stored values that the form cannot show, and the
 * mistakes that are reported.
 */
import { expect, test } from 'vitest';

import { findMistakes, toConfig, toFields } from './server-fields';

test('what is typed becomes a server, and comes back into the form', () => {
  // Each text holds an edge case: blanks around values, a tab between arguments, a line without
  // '=', and A given twice, where the later 2 wins. ' B = x=y ' is split at its first '=' only,
  // which leaves 'x=y' as the value.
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
  // An http server must come out without the typed command, while the arguments and variables
  // stay.
  const { command: _command, ...rest } = config;
  expect(toConfig({ ...typed, transport: 'http', url: ' https://a.test/mcp ' })).toEqual({
    ...rest,
    transport: 'http',
    url: 'https://a.test/mcp',
  });
});

test('an edited server keeps what the form does not show', () => {
  // The path with blanks and the value with a line break do not fit plainly into the text fields,
  // and `cwd` and `toolTimeout` have no field at all.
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
  // Now the text of the arguments differs from the stored one, yet the path with its blanks must
  // still come out as one argument.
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
  // Exact to the character, so these rows also fix which quotes are written. In the last row three
  // quoted parts touch and form one argument: `5" and `, then a single quote, then x.
  expect(toFields(config).args).toBe(text);
});

test.each([
  [`--dir="My Notes"  --name='a'b`, ['--dir=My Notes', '--name=ab']],
  [`don't 5"`, ["don't", '5"']],
])('the arguments %s are read as in a shell, but a single quote means itself', (text, args) => {
  // Only reading is checked, because these spellings are not the ones written back: `'a'b` is read
  // as ab.
  expect(toConfig({ ...toFields(undefined), args: text }).args).toEqual(args);
});

test('quotes around a value are read as in an .env file, but not those of a header', () => {
  // One pair of quotes is taken off, so D keeps the inner pair, and the lone quote of C stays.
  const typed = { env: `A="b c"\nB='{"x": 1}'\nC=5"\nD=""e""`, headers: 'If-Match: "1"' };
  const config = toConfig({ ...toFields(undefined), ...typed });
  expect(config).toMatchObject({
    env: { A: 'b c', B: '{"x": 1}', C: '5"', D: '"e"' },
    headers: { 'If-Match': '"1"' },
  });
  // D gets its outer pair back, since `"e"` alone would be read as e the next time. A needs none,
  // as a blank within a value does no harm.
  expect(toFields(config)).toMatchObject({ env: `A=b c\nB={"x": 1}\nC=5"\nD=""e""` });
});

/**
 * A fragment with a trailing comma, not valid JSON by itself, and with a number that must become
 * the text '80'.
 */
const README = `"env": {
  "API_KEY": "a=b",
  "PORT": 80
},`;

test.each([
  ['["-y", "server"]', README],
  ['"args": ["-y", "server"],', '"API_KEY": "a=b",\n"PORT": "80",'],
  ['"-y", "server"', '{ "API_KEY": "a=b", "PORT": 80 }'],
  ['"command": "npx",\n"args": ["-y", "server"],', `"command": "npx",\n${README}`],
  ['{ "args": ["-y", "server"] }', ' API_KEY=a=b\n\nPORT = 80\n'],
])('%s and %s are read, as they stand in the README of a server', (args, env) => {
  const fields = { ...toFields(undefined), args, env };
  expect(findMistakes(fields)).toEqual({});
  expect(toConfig(fields)).toMatchObject({
    args: ['-y', 'server'],
    env: { API_KEY: 'a=b', PORT: '80' },
  });
});

test('what cannot be read is named', () => {
  // Of the variables only the unreadable line is named, not the good one before it. The header is
  // wrong too, but does not count for a local process.
  const fields = { ...toFields(undefined), args: '["-y", server', env: 'A=1\n"KEY": "a=b"\n', headers: 'X' };
  expect(findMistakes(fields)).toEqual({ args: '["-y", server', env: '"KEY": "a=b"' });
  // With http it is the other way round: the hidden arguments and variables must not block the
  // form.
  expect(findMistakes({ ...fields, transport: 'http' })).toEqual({ headers: 'X' });
  // A whole configuration with named servers is refused as arguments, although an object holding
  // just `args` is read.
  const servers = '{ "mcpServers": { "notes": { "args": ["-y", "server"] } } }';
  expect(findMistakes({ ...fields, args: servers, env: '' })).toEqual({ args: servers });
});

test('what is stored can be saved again', () => {
  // Arguments that look like broken JSON may already be stored, and a person who changes nothing
  // must still be able to save.
  const config = { ...toConfig(toFields(undefined)), args: ['[x', '{a}'], env: { KEY: 'two\nlines' } };
  const stored = toFields(config);
  expect(findMistakes(stored, stored)).toEqual({});
  expect(toConfig(stored, config)).toEqual(config);
});
