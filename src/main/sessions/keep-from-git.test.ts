/*
 * Runs real git commands in a temporary vault and checks that conversations, lists and backups
 * survive them. The usual order is to prepare the vault, call keepFromGit with the text of the
 * command, run the command, and call the returned function. One test leaves out the last step and
 * lets bringBackFromGit do it, as after a restart. Results are read from the files again, never
 * from sessions still open.
 */
import { execFileSync } from 'node:child_process';
import { appendFileSync, existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import { setVaultPath } from '../vault/current-vault';
import { listSessionsFromJsonl } from './conversation-list';
import { sessionsDirOf } from './data-folders';
import { deleteConversation } from './delete-conversation';
import { bringBackFromGit, keepFromGit } from './keep-from-git';
import { forgetConversations, openConversation } from './open-sessions';
import { MarigroveSessionManager } from './session-manager';

const OLD = '.marigrove/backups/old.md';
const LISTS = ['.marigrove/folders.json', '.marigrove/memories/store.json'];

/** A vault in git with a conversation that went on after the last commit, and one that is not committed. */
async function prepare() {
  const vault = makeVault({ 'a.md': 'A' });
  setVaultPath(vault);
  // Name and address are given with each command, so that commits work on a machine where git has
  // none configured.
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.com', ...args], { cwd: vault });
  const start = async (text: string) => {
    const session = await MarigroveSessionManager.create(vault);
    session.appendUserMessage(text);
    return session;
  };
  const committed = await start('Before the commit');
  git('init', '-q');
  git('add', '-A');
  git('commit', '-qm', 'Notes');
  // The file is tracked and now differs from the commit. Commands that restore the committed state
  // would take this message.
  committed.appendUserMessage('After the commit');
  // Git does not know this file, so it is at risk from other commands: those that remove or stash
  // untracked files.
  const other = await start('Not committed');
  putFiles(vault, { [OLD]: 'Old', ...Object.fromEntries(LISTS.map((path) => [path, '{}'])) });
  forgetConversations();
  const questions = async () => {
    // Open sessions would still hold the messages in memory and hide that a file is gone.
    forgetConversations();
    const rows = await listSessionsFromJsonl(sessionsDirOf(vault));
    const sessions = await Promise.all(rows.map(({ id }) => openConversation(id, vault)));
    return new Set(
      sessions.flatMap((session) => session.buildSessionContext().messages.map(({ content }) => content)),
    );
  };
  const leftOver = () => readdirSync(join(vault, '.git')).filter((name) => name.includes('kept'));
  return { vault, git, committed, other, questions, leftOver };
}

const ALL = new Set(['Before the commit', 'After the commit', 'Not committed']);

// checkout and reset undo changes in tracked files, clean removes untracked and ignored ones, and
// stash -u takes both changes and untracked files.
test.each([
  ['checkout', '.'],
  ['reset', '--hard'],
  ['stash', '-u'],
  ['clean', '-fdx'],
])('git %s %s takes no conversation, no list and no backup', async (...args) => {
  const { vault, git, questions, leftOver } = await prepare();
  const bringBack = await keepFromGit(`git ${args.join(' ')}`);
  git(...args);
  await bringBack();
  expect(await questions()).toEqual(ALL);
  expect([OLD, ...LISTS].filter((path) => !existsSync(join(vault, path)))).toEqual([]);
  // What was kept inside .git for the duration of the command has to be gone afterwards.
  expect(leftOver()).toEqual([]);
});

test('the next start brings back what a command took before the program ended', async () => {
  const { vault, git, questions, leftOver } = await prepare();
  // The returned function is dropped, as if the program had ended before it could be called.
  await keepFromGit('git stash -u');
  git('stash', '-u');
  // A different backup has meanwhile taken the same path. Both must survive, so the kept one comes
  // back as old-2.md.
  putFiles(vault, { [OLD]: 'Of the same second' });
  await bringBackFromGit(vault);
  expect([await questions(), leftOver()]).toEqual([ALL, []]);
  expect(readFileSync(join(vault, '.marigrove/backups/old-2.md'), 'utf8')).toBe('Old');
});

test('a conversation that a person or a merge has deleted meanwhile stays deleted', async () => {
  const { git, committed, other, questions } = await prepare();
  // Commits the later message first, because git rm refuses a file with uncommitted changes.
  git('commit', '-qam', 'More');
  const bringBack = await keepFromGit('git pull');
  await deleteConversation(other.getSessionId());
  // Stands for a merge that deletes the conversation, while the other one is deleted in the
  // program. Neither may be taken for a loss and brought back.
  git('rm', '-q', committed.getSessionFile());
  await bringBack();
  expect(await questions()).toEqual(new Set());
});

test('a conflict in one conversation leaves no other one unprotected', async () => {
  const { git, committed, questions, leftOver } = await prepare();
  git('commit', '-qam', 'More');
  // The new branch starts one commit earlier, where the later message is missing. The line
  // appended next therefore collides with it in the merge.
  git('checkout', '-qb', 'other', 'HEAD~');
  appendFileSync(committed.getSessionFile(), '{}\n');
  git('commit', '-qam', 'Other');
  // The dash means the branch before. Git ends with an error on a conflict, which makes the call
  // throw and leaves the merge unfinished.
  expect(() => git('merge', '-')).toThrow();
  const bringBack = await keepFromGit('git clean -fdx');
  git('clean', '-fdx');
  await bringBack();
  // The untracked conversation is back, and both messages of the conflicting one can still be
  // read.
  expect([await questions(), leftOver()]).toEqual([ALL, []]);
});

test('a stash can be taken back', async () => {
  const { git, questions } = await prepare();
  const bringBack = await keepFromGit('git stash');
  git('stash');
  await bringBack();
  // Git refuses to apply a stash over local changes in the same file. This call would throw if the
  // restored conversation stood in its way.
  git('stash', 'pop');
  expect(await questions()).toEqual(ALL);
});
