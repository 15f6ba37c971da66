/*
 * Checks that askGit reports an absent object as missing and does not start the connection program
 * which the vault's settings name.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { askGit } from './ask-git';

test('a prepared vault, whose repository lacks an object, runs no program of its own', () => {
  const vault = makeVault();
  execFileSync('git', ['init', '-q'], { cwd: vault });
  // A promisor remote lets git fetch an absent object on demand, here over ssh, so sshCommand
  // would leave the file "ran".
  const settings = `[core]
    repositoryformatversion = 1
    sshCommand = touch ran;
  [extensions]
    partialClone = origin
  [remote "origin"]
    url = ssh://example.com/notes
    promisor = true`;
  writeFileSync(join(vault, '.git/config'), settings);
  expect(askGit(vault, ['cat-file', '--batch-check'], '1'.repeat(40))).toContain('missing');
  expect(existsSync(join(vault, 'ran'))).toBe(false);
});
