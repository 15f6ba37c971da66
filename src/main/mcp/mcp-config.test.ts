/*
 * Feeds damaged and sound settings through normalizing and validating, and compares the whole
 * result. Normalizing has to repair or drop what it cannot use, while validating only reports.
 */
import { expect, test } from 'vitest';

import { normalizeMcpConfig, normalizeServerConfig, validateMcpServerConfig } from './mcp-config';

/**
 * What an entry with nothing but the name "a" becomes. The tables below state only differences
 * from it.
 */
const repaired = {
  transport: 'stdio',
  name: 'a',
  displayName: 'a',
  enabled: false,
  args: [],
  env: {},
  startupTimeout: 30_000,
  toolTimeout: 120_000,
};

// Entries without a usable name disappear, but two with the same name both stay. Of the disabled
// tools, "bash" goes because it lacks the prefix.
test.each([
  [null, [], []],
  ['text', [], []],
  [{ servers: {}, disabledTools: 'mcp__a__b' }, [], []],
  [{ servers: [null, 'a', {}, { name: ' ' }, { name: 'a' }, { name: 'a' }] }, [repaired, repaired], []],
  [{ disabledTools: ['mcp__a__b', 123, null, 'bash', 'mcp__c__d'] }, [], ['mcp__a__b', 'mcp__c__d']],
])('the stored setting %j is read', (stored, servers, disabledTools) =>
  expect(normalizeMcpConfig(stored)).toEqual({ servers, disabledTools }),
);

// `toStrictEqual` also fails on a key that is present but undefined, so a bad `cwd` has to vanish
// altogether.
test.each([
  [{ transport: 'pigeon', enabled: 'yes', args: 'x', env: null, headers: 'x', cwd: 1, old: true }, {}],
  [
    { transport: 'http', url: 'https://a.test', headers: { a: 'b' }, displayName: '' },
    { transport: 'http', url: 'https://a.test', headers: { a: 'b' }, displayName: '' },
  ],
  [
    {
      enabled: true,
      command: 'npx',
      args: ['-y', 1, 'x'],
      env: { K: 'v' },
      cwd: '/tmp',
      toolTimeout: 15_000,
    },
    { enabled: true, command: 'npx', args: ['-y', 'x'], env: { K: 'v' }, cwd: '/tmp', toolTimeout: 15_000 },
  ],
])('the entry %j is repaired', (entry, expected) =>
  expect(normalizeServerConfig({ name: 'a', ...entry })).toStrictEqual({ ...repaired, ...expected }),
);

// The number and order of the errors count. An empty name is reported as missing and not also as a
// bad slug.
test.each([
  [{ name: 'my-server_v2', command: 'npx' }, []],
  [{ name: 'a', transport: 'sse', url: 'https://a.test/sse' }, []],
  [{ name: 'my server', command: 'npx' }, [/slug/]],
  [{ name: '' }, [/^name is required$/, /^command is required for stdio transport$/]],
  [{ name: 'a', transport: 'http' }, [/url/]],
  [{ name: 'a', transport: 'sse', url: 'not-a-url' }, [/url/]],
])('the entry %j is checked', (entry, problems) =>
  expect(validateMcpServerConfig(normalizeServerConfig(entry))).toEqual({
    valid: problems.length === 0,
    errors: problems.map((problem) => expect.stringMatching(problem)),
  }),
);
