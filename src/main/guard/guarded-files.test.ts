/*
 * Checks the walk through the folders and the test of a single path against the same two tables,
 * so that both must agree on what is guarded.
 */
import { expect, test } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import { isGuarded, listGuarded } from './guarded-files';
import { kindOf } from './rules';

/**
 * A note counts even in `node_modules`, where other files do not. Databases are left out only
 * directly below `.marigrove`, so the `data.db` of a skill stays.
 */
const GUARDED = {
  'a.md': 'person',
  'Photos/1.jpg': 'person',
  'node_modules/x/README.md': 'person',
  'Old vault/.marigrove/sessions/1.jsonl': 'person',
  '.marigrove/sessions/1.jsonl': 'conversation',
  '.marigrove/backups/2026_a.md': 'backup',
  '.marigrove/folders.json': 'record',
  '.marigrove/canvas/.versions/1/2.md': 'record',
  '.marigrove/skills/tea/data.db': 'person',
  '.marigrove/images/cat.png': 'person',
  '.marigrove/memories/one.md': 'person',
  'A: Projects/Q: Rent.md': 'person',
};
const LEFT_OUT = [
  '.hidden.md',
  '.git/config',
  'node_modules/x/index.js',
  '.marigrove/analytics.db',
  '.marigrove/memory.db-wal',
  '.marigrove/tool-results/1.txt',
  '.marigrove/folders.json.01234567-89ab-cdef-0123-456789abcdef.tmp',
];

test('lists what is guarded, and tells it of single files, too', () => {
  const vault = makeVault(
    Object.fromEntries([...Object.keys(GUARDED), ...LEFT_OUT].map((path) => [path, ''])),
  );
  const home = makeVault();
  putFiles(home, { '.marigrove/skills/tea/SKILL.md': '' });
  // The skills lie outside the vault, so their path stays absolute.
  const own = `${home}/.marigrove/skills/tea/SKILL.md`;
  const expected = { ...GUARDED, [own]: 'person' };
  const found = listGuarded(vault, `${home}/.marigrove/skills`);
  expect(Object.fromEntries(found.map((path) => [path, kindOf(path)]))).toEqual(expected);
  // The filter keeps the order, so the guarded paths have to come first here.
  expect([...Object.keys(expected), ...LEFT_OUT].filter(isGuarded)).toEqual(Object.keys(expected));
});
