import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { prepareForGit } from './git-files';

test('a vault in git has its conversations in the commits, and its databases out of them', () => {
  const committed = [
    '.marigrove/sessions/1.jsonl',
    '.marigrove/skills/tea/data.db',
    '.marigrove/folders.json',
  ];
  const left = ['.marigrove/analytics.db-wal', '.marigrove/memory.db', '.marigrove/folders.json.lock'];
  const vault = makeVault(Object.fromEntries([...committed, ...left].map((path) => [path, ''])));
  const git = (...args: string[]) => execFileSync('git', args, { cwd: vault }).toString();
  git('init', '-q');
  prepareForGit(vault);
  git('add', '-A');
  const own = ['.marigrove/.gitattributes', '.marigrove/.gitignore'];
  expect(git('ls-files').trim().split('\n').toSorted()).toEqual([...own, ...committed].toSorted());
  expect(git('check-attr', 'merge', committed[0] ?? '')).toContain('merge: union');

  writeFileSync(join(vault, '.marigrove/.gitignore'), 'mine');
  prepareForGit(vault);
  expect(readFileSync(join(vault, '.marigrove/.gitignore'), 'utf8')).toBe('mine');
});
