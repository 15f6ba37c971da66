/*
 * Prepares real git repositories, stages everything and compares the list of staged files with
 * what should travel with the notes. This tests the ignore patterns as git itself reads them.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault, putFiles } from '../../../../tests/support/make-vault';
import { prepareMemoryFolderForGit, prepareForGit } from './git-files';

const RECORDS = ['.marigrove/sessions/1.jsonl', '.marigrove/canvas/plan.md', '.marigrove/folders.json'];
const OF_PERSON = ['.marigrove/skills/tea/data.db', '.marigrove/images/cat.png'];
/**
 * The first carries a suffix after ".db", which the pattern has to cover. The database of the
 * skill above must not be caught by it.
 */
const ALWAYS_LEFT = ['.marigrove/analytics.db-wal', '.marigrove/memory.db'];
const FILES = Object.fromEntries([...RECORDS, ...OF_PERSON, ...ALWAYS_LEFT].map((path) => [path, '']));

function openRepository() {
  const vault = makeVault(FILES);
  const git = (...args: string[]) => execFileSync('git', args, { cwd: vault }).toString();
  git('init', '-q');
  // Lists what a commit would contain. Nothing is committed, so no name or address has to be
  // configured for git.
  const committed = () => {
    git('add', '-A');
    return git('ls-files').trim().split('\n');
  };
  const ignoring = join(vault, '.marigrove/.gitignore');
  return { vault, git, committed, ignoring };
}

test('the records stay out of git, and what a person has made is in it', () => {
  const { vault, committed, ignoring } = openRepository();
  prepareForGit(vault);
  // The new .gitignore is missing from the list as well, because it ignores itself.
  expect(committed().toSorted()).toEqual(OF_PERSON.toSorted());
  // Rules that a person has written survive a second run.
  writeFileSync(ignoring, 'mine');
  prepareForGit(vault);
  expect(readFileSync(ignoring, 'utf8')).toBe('mine');
});

test('generated notes stay out of git, and a pull may bring the very file that says so', () => {
  const { vault, committed } = openRepository();
  putFiles(vault, { 'Memory/INDEX.md': '', 'Memory/one.md': '' });
  prepareMemoryFolderForGit(join(vault, 'Memory'), ['INDEX.md']);
  // Neither INDEX.md nor the two files that git reads its rules from are staged.
  expect(committed().filter((path) => path.startsWith('Memory/'))).toEqual(['Memory/one.md']);
});
