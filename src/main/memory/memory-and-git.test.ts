/*
 * Plays the memory against real git repositories, to show that memories follow the notes that git
 * checks out, merges or leaves behind. `openInGit` prepares a vault with two committed memories,
 * and `elsewhere` acts as a second computer working in a clone. Requests go to whichever memory is
 * open at the moment, so a test closes its own before `elsewhere` and reopens it afterwards. Many
 * checks end with an empty `git status`, which proves that reading the notes in has not rewritten
 * them.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import Database from 'better-sqlite3';
import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { ask, MEMORY_FOLDER, memoryItem, openMemory } from '../../../tests/support/played-memory';
import { IPC_CHANNELS as CHANNELS } from '../../shared/ipc-channels';
import { saveMemoryTool } from '../ai-tools/memory-tools';
import { markMemory } from './memories';
import { LIST } from './notes/overview-files';
import { bumpRecall, getMemoryDb, memoryPathOf } from './store/memory-db';

/**
 * Sorted, so that expectations do not depend on the order of the store; a disabled memory would
 * show up with "off: ".
 */
const list = async () =>
  (await ask(CHANNELS.MEMORY_LIST))
    .map(({ content, enabled }) => `${enabled ? '' : 'off: '}${content}`)
    .toSorted();
/** Until the changes of git have been reported and read in. */
const POLL = { timeout: 5000 };

/**
 * The identity is passed along so that commits work on a machine without git settings, and the
 * editor `true` ends at once, so a merge does not wait for a message. A command that fails makes
 * `execFileSync` throw, so a pull that runs into a conflict fails the test by itself.
 */
const gitIn =
  (folder: string) =>
  (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.org', ...args], {
      cwd: folder,
      env: { ...process.env, GIT_EDITOR: 'true' },
      stdio: ['ignore', 'pipe', 'pipe'],
    }).toString();

/** A vault in git, in which somebody drinks tea and owes Ada money. */
async function openInGit() {
  const vault = makeVault({ 'a.md': 'One\n' });
  const git = gitIn(vault);
  const commit = () => {
    git('add', '-A');
    git('commit', '-qm', 'Notes');
  };
  // Names the branch explicitly, since the tests check out and pull `main` whatever default git is
  // configured with.
  git('init', '-qb', 'main');
  commit();
  const memory = await openMemory('', vault);
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('tea', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('debt', 'Owes Ada money'));
  // The second commit: the first holds only `a.md`, this one adds both memories.
  commit();
  return { memory, git, commit };
}

/** Opens the same vault on another computer, and closes it there. */
async function elsewhere(vault: string, work: () => Promise<unknown>, clone = makeVault()) {
  const git = gitIn(clone);
  // Git clones into an existing folder only if it is empty; a folder that is already a repository
  // is used as it is.
  if (!existsSync(join(clone, '.git'))) git('clone', '-q', vault, '.');
  const memory = await openMemory('', clone);
  await work();
  // Closed before the commit, so that the commit holds the finished notes and the caller can open
  // its own memory again.
  await memory.close();
  git('add', '-A');
  git('commit', '-qm', 'Elsewhere');
  return clone;
}

test.each(['open', 'closed'])(
  'with the program %s, the memories are those of the commit that somebody looks at',
  async (state) => {
    const { memory, git, commit } = await openInGit();
    await ask(CHANNELS.MEMORY_UPDATE, 'tea', { content: 'Likes rum' });
    await ask(CHANNELS.MEMORY_DELETE, 'debt');
    commit();
    // There are three commits by now, so `HEAD~1` is the second one, with the old text and the
    // deleted debt. Going back to `main` must then bring the correction and the deletion again.
    for (const [target, expected] of [
      ['HEAD~1', ['Likes tea', 'Owes Ada money']],
      ['main', ['Likes rum']],
    ] as const) {
      // While open, the program has to notice the checkout by itself, hence the polling below;
      // otherwise the checkout happens during the reopening.
      if (state === 'open') git('checkout', '-q', target);
      else await memory.reopen(() => git('checkout', '-q', target));
      await expect.poll(list, POLL).toEqual(expected);
      // A deleted note written again, or one saved in a different form, would appear here.
      expect(git('status', '--porcelain')).toBe('');
    }
  },
);

test('the same fact that two computers have learned is one memory, and git has nothing to ask', async () => {
  const { memory, git, commit } = await openInGit();
  const learn = () => saveMemoryTool.execute('call', { content: 'Has a cat called Miso' });
  await memory.close();
  const clone = await elsewhere(memory.vault, learn);
  await memory.reopen();
  await learn();
  commit();
  // Both sides have added the fact independently. The pull succeeds only if their notes merge
  // without a conflict, and the list below shows that no second copy came of it.
  git('pull', '-q', '--no-rebase', clone, 'main');
  await memory.reopen();
  expect(await list()).toEqual(['Has a cat called Miso', 'Likes tea', 'Owes Ada money']);
  await learn(); // once more, which changes no note
  expect(git('status', '--porcelain')).toBe('');
});

test('git joins a memory that two computers have pinned, however often each has recalled it', async () => {
  const { memory, git, commit } = await openInGit();
  const pin = async (recalls: number) => {
    // The database is fetched at each call, because `pin` works first on the clone's and then on
    // this vault's.
    for (let recall = 0; recall < recalls; recall++) bumpRecall(getMemoryDb()!, 'tea', Date.now());
    await markMemory(getMemoryDb()!, 'tea', { state: 'pinned', layer: 'pinned' });
  };
  await memory.close();
  const clone = await elsewhere(memory.vault, () => pin(5));
  await memory.reopen();
  await pin(7);
  commit();
  git('pull', '-q', '--no-rebase', clone, 'main');
  await memory.reopen();
  // The count stays at the 7 recalls of this computer; the 5 from the clone are neither added nor
  // taken over.
  expect(memory.entry('tea')).toMatchObject({ content: 'Likes tea', state: 'pinned', recall_count: 7 });
});

test('what a person accepts from another computer holds; until then the memory stays as it is', async () => {
  const { memory, git, commit } = await openInGit();
  const attributes = join(memory.folder, '.gitattributes');
  const correct = (content: string) => () => ask(CHANNELS.MEMORY_UPDATE, 'tea', { content });
  await memory.close();
  const clone = await elsewhere(memory.vault, correct('Likes green tea'));
  await memory.reopen();
  await correct('Likes rum')();
  commit();
  writeFileSync(attributes, ''); // as an earlier version has left it
  // With the attributes emptied, git merges the two corrections of the same text as plain lines
  // and stops at a conflict. The note then contains conflict markers, and the memory must keep
  // "Likes rum" until somebody has decided.
  expect(() => git('pull', '-q', '--no-rebase', clone, 'main')).toThrow('Command failed');
  await memory.reopen();
  expect(await list()).toEqual(['Likes rum', 'Owes Ada money']);
  // Captures what stands between the middle and the end marker, which is the pulled side, so `$1`
  // accepts "Likes green tea". The lazy parts stop at the nearest marker, which keeps several
  // conflicts in one note apart.
  const conflict = /^<{7,} .*\n[^]*?^={7,}\n([^]*?)^>{7,} .*\n/gm;
  for (const name of memory.notes()) {
    const path = join(memory.folder, name);
    writeFileSync(path, readFileSync(path, 'utf8').replace(conflict, '$1'));
  }
  commit();
  await memory.reopen();
  expect(await list()).toEqual(['Likes green tea', 'Owes Ada money']);
});

test('all memories are still there after git has taken the whole folder of the program', async () => {
  const { git } = await openInGit();
  // With `-x` ignored files go as well, so only what is committed remains. The list is asked for
  // directly afterwards, without reopening or polling, so the request itself has to cope with the
  // loss.
  git('clean', '-fdxq');
  expect(await list()).toEqual(['Likes tea', 'Owes Ada money']);
  expect(git('status', '--porcelain')).toBe('');
});

test('the memories of another program are read but for emptied ones, and git sees no changed note', async () => {
  const { memory, git } = await openInGit();
  for (const id of ['tea', 'debt']) bumpRecall(memory.db, id, 2000);
  await memory.reopen(() => {
    const db = new Database(memoryPathOf(memory.vault));
    // Turns the closed database into one that knows nothing of notes. The index goes first, since
    // SQLite refuses to drop an indexed column.
    db.exec(`
      DROP INDEX idx_memory_entries_note;
      ALTER TABLE memory_entries DROP COLUMN note_path;
      INSERT INTO memory_entries (id, content, category, source, created_at, updated_at)
        VALUES ('emptied', '', 'general', 'user', 1, 1);
      DELETE FROM schema_version WHERE key = '${LIST}'`);
    db.close();
  });
  expect(await list()).toEqual(['Likes tea', 'Owes Ada money']);
  // The count of 1 shows that the old row was kept and not made anew from its note, and the path
  // shows that the two were joined again.
  expect(memory.entry('tea')).toMatchObject({
    recall_count: 1,
    note_path: expect.stringContaining(MEMORY_FOLDER),
  });
  expect(git('status', '--porcelain')).toBe('');
});
