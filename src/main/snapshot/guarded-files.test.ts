/*
 * Fills a vault and a folder of skills, then checks that walking the folders and asking about
 * single paths agree on what is guarded, and of which kind.
 */
import { expect, test } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import { isGuarded, kindOf, listGuarded } from './guarded-files';

/**
 * Only a `.marigrove` at the start of a path sets a file apart, so the one in `Old vault` is
 * 'person'; below `node_modules` only notes count.
 */
const GUARDED = {
  'a.md': 'person',
  'Photos/1.jpg': 'person',
  'node_modules/x/README.md': 'person',
  'Old vault/.marigrove/sessions/1.jsonl': 'person',
  '.marigrove/sessions/1.jsonl': 'conversation',
  '.marigrove/backups/2026_a.md': 'backup',
  '.marigrove/folders.json': 'own',
  '.marigrove/canvas/.versions/1/2.md': 'own',
  '.marigrove/skills/tea/data.db': 'skill',
};
const LEFT_OUT = [
  '.hidden.md',
  '.git/config',
  'node_modules/x/index.js',
  '.marigrove/analytics.db',
  '.marigrove/memory.db-wal',
  '.marigrove/tool-results/1.txt',
  '.marigrove/folders.json.lock',
  '.marigrove/folders.json.01234567-89ab-cdef-0123-456789abcdef.tmp',
];

test('lists what is guarded, and tells it of single files, too', () => {
  const vault = makeVault(
    Object.fromEntries([...Object.keys(GUARDED), ...LEFT_OUT].map((path) => [path, ''])),
  );
  const skills = makeVault();
  putFiles(skills, { 'tea/SKILL.md': '' });
  const own = `${skills}/tea/SKILL.md`;
  const expected = { ...GUARDED, [own]: 'skill' };
  expect(Object.fromEntries(listGuarded(vault, skills).map((path) => [path, kindOf(path)]))).toEqual(
    expected,
  );
  // `filter` keeps the order, so a left-out path that passes would make the arrays differ.
  expect([...Object.keys(expected), ...LEFT_OUT].filter(isGuarded)).toEqual(Object.keys(expected));
});
