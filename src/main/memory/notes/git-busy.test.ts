/*
 * Sets up a real repository with notes that are committed, edited, staged, in conflict, ignored or
 * new, then asks about them in both ways. askAboutAll reads one listing for the folder, isFromGit
 * asks anew for each file, and both must pick the same notes. The stash comes before the other
 * edits, as it would take them along.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { askAboutAll, isFromGit } from './git-busy';

test('git says the same about each note and about all of them', () => {
  const names = ['clean', 'edited', 'staged', 'undecided', 'a "b" ä', 'ignored', 'new'];
  const vault = makeVault({ 'vault/🧠 Memory/general/clean.md': 'One\n' });
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.org', ...args], {
      cwd: vault,
      stdio: 'pipe',
    });
  // The repository starts one folder above the vault, so askAboutAll has to cut that prefix from
  // the paths git lists.
  const folder = join(vault, 'vault/🧠 Memory');
  const pathOf = (name: string) => join(folder, `general/${name}.md`);
  const write = (name: string, text: string) => writeFileSync(pathOf(name), text);
  git('init', '-q');
  for (const name of names.slice(0, 5)) write(name, 'One\n');
  git('add', '-A');
  git('commit', '-qm', 'One');
  write('undecided', 'Two\n');
  git('stash', '-q');
  write('undecided', 'Three\n');
  git('commit', '-qam', 'Three');
  // Both versions change the same line, so the note stays in conflict, with the state UU.
  expect(() => git('stash', 'pop')).toThrow('Command failed');
  write('staged', 'Two\n');
  git('add', pathOf('staged'));
  for (const name of ['edited', 'ignored', 'new']) write(name, 'Two\n');
  writeFileSync(join(vault, '.gitignore'), 'ignored.md\n');

  const isPutThere = askAboutAll(folder);
  const fromGit = names.filter((name) => isPutThere(pathOf(name)));
  expect(fromGit).toEqual(['clean', 'staged', 'undecided', 'a "b" ä']);
  expect(names.filter((name) => isFromGit(join(vault, 'vault'), pathOf(name)))).toEqual(fromGit);
  // Without a repository the question fails, and the answer is false for every path.
  expect(askAboutAll(makeVault())(pathOf('clean'))).toBe(false);
});
