import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import { ask, MEMORY_FOLDER, memoryItem, openMemory } from '../../../tests/support/played-memory';
import { IPC_CHANNELS as CHANNELS } from '../../shared/ipc-channels';
import { tryTo } from '../../shared/values';
import { saveMemoryTool } from '../ai-tools/memory-tools';
import { setVaultPath } from '../vault/current-vault';
import { prepareForGit } from '../vault/files/git-files';
import { refreshNotes } from './memories';
import { refreshAggregatesNow } from './notes/aggregate-notes';
import { isWatchingNotes } from './notes/watch-notes';
import { bumpRecall, getMemoryDb, promoteMemoryToPinned } from './store/memory-db';
import { memoryThread } from './store/memory-thread';

const list = async () => (await ask(CHANNELS.MEMORY_LIST)).map(({ content }) => content).toSorted();
/** The texts of memories among the backups. */
const backups = (vault: string) => {
  const folder = join(vault, '.marigrove/backups');
  const texts = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
  return [...new Set(texts.flatMap((text) => text.split('---\n\n')[1] ?? []))].toSorted();
};
/** Until the changes of git have been reported and read in. */
const pause = () => sleep(900);

/** A vault in git, in which somebody drinks tea, owes Ada money and has a note "a.md". */
async function openInGit() {
  const vault = makeVault({ 'a.md': 'One\n' });
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.org', ...args], {
      cwd: vault,
      env: { ...process.env, GIT_EDITOR: 'true' },
      stdio: ['ignore', 'pipe', 'pipe'],
    }).toString();
  const commit = () => {
    git('add', '-A');
    git('commit', '-qm', 'Notes');
  };
  git('init', '-qb', 'main');
  commit();
  const memory = await openMemory('', vault);
  prepareForGit(vault);
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('tea', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('debt', 'Owes Ada money'));
  await expect.poll(isWatchingNotes).toBe(true);
  await sleep(300); // its first scan
  commit();
  const notes = () => memory.notes().filter((name) => name.includes('/')); // not those about all memories
  const write = (text: string) => writeFileSync(join(vault, 'a.md'), text);
  /** Changes the same line on the branches "main" and "other". */
  const disagree = () => {
    git('checkout', '-qb', 'other');
    write('Two\n');
    commit();
    git('checkout', '-q', 'main');
    write('Three\n');
    commit();
  };
  return { memory, notes, git, commit, write, disagree };
}

const forgetAndCorrect = async () => {
  await ask(CHANNELS.MEMORY_UPDATE, 'tea', { content: 'Likes rum' });
  await ask(CHANNELS.MEMORY_DELETE, 'debt');
};

test('a stopped rebase goes on, though git has brought back the note of a forgotten memory', async () => {
  const { notes, git, commit, write } = await openInGit();
  git('branch', 'other');
  write('Two\n');
  commit();
  await forgetAndCorrect();
  commit();
  git('checkout', '-q', 'other');
  write('Three\n');
  commit();
  git('checkout', '-q', 'main');
  await pause();
  expect(() => git('rebase', 'other')).toThrow('could not apply');
  await pause();
  expect(await list()).toEqual(['Likes rum']);
  expect(git('status', '--porcelain')).toBe('UU a.md\n');
  write('Two and three\n');
  git('add', 'a.md');
  git('rebase', '--continue');
  await pause();
  expect(await list()).toEqual(['Likes rum']);
  expect([git('status', '--porcelain'), notes()]).toEqual(['', [expect.stringContaining('rum')]]);
});

/** Git has stopped at "a.md", and the person has written another text into the note of the first memory. */
async function correctInMerge() {
  const opened = await openInGit();
  const { memory, notes, git, disagree } = opened;
  disagree();
  expect(() => git('merge', 'other')).toThrow('Command failed');
  const [tea = ''] = notes().filter((name) => name.includes('tea'));
  const path = join(memory.folder, tea);
  const correct = (text: string) => writeFileSync(path, memory.read(tea).replace(/\n.*\n$/, `\n${text}\n`));
  correct('Likes green tea');
  return { ...opened, correct };
}

test('a text that a person corrects while a merge is undecided is told at once', async () => {
  await correctInMerge();
  await expect.poll(list).toEqual(['Likes green tea', 'Owes Ada money']);
});

test.each(['open', 'closed'])(
  'what was corrected last stays so after a merge that ends with the program %s',
  async (state) => {
    const { memory, notes, commit } = await correctInMerge();
    await pause();
    await ask(CHANNELS.MEMORY_UPDATE, 'tea', { content: 'Likes rum' });
    if (state === 'open') commit();
    else await memory.reopen(commit);
    for (let start = 0; start < 2; start++) {
      expect(await list()).toEqual(['Likes rum', 'Owes Ada money']);
      await expect.poll(notes).toEqual([expect.stringContaining('rum'), expect.stringContaining('Ada')]);
      await memory.reopen();
    }
  },
);

test('a text that has no note yet is kept among the backups when the person corrects the note once more', async () => {
  const { memory, commit, correct } = await correctInMerge();
  await pause();
  await ask(CHANNELS.MEMORY_UPDATE, 'tea', { content: 'Likes rum' });
  correct('Likes gin');
  await expect.poll(list).toEqual(['Likes gin', 'Owes Ada money']);
  commit();
  expect(await list()).toEqual(['Likes gin', 'Owes Ada money']);
  expect(backups(memory.vault)).toContain('Likes rum\n');
});

test('a text that was corrected by hand and then on the screen does not come back with an older commit', async () => {
  const { memory, notes, git, commit } = await openInGit();
  const [tea = ''] = notes().filter((name) => name.includes('tea'));
  writeFileSync(join(memory.folder, tea), memory.read(tea).replace('Likes tea', 'Likes green tea'));
  await expect.poll(list).toContain('Likes green tea');
  commit();
  await ask(CHANNELS.MEMORY_UPDATE, 'tea', { content: 'Likes rum' });
  commit();
  git('checkout', '-q', 'HEAD~1');
  await pause();
  expect(await list()).toEqual(['Likes rum', 'Owes Ada money']);
  await memory.reopen();
  expect(await list()).toEqual(['Likes rum', 'Owes Ada money']);
  git('checkout', '-q', 'main');
  await pause();
  expect(await list()).toEqual(['Likes rum', 'Owes Ada money']);
});

test.each([
  ['stash', 'stash pop'],
  ['checkout -B old HEAD~1', 'checkout main'],
])(
  'what was corrected or forgotten after a correction by hand stays so after "git %s" and "git %s"',
  async (away, back) => {
    const { memory, notes, git, commit } = await openInGit();
    for (const name of notes())
      writeFileSync(join(memory.folder, name), memory.read(name).replace(/\n(.*)\n$/, '\n$1!\n'));
    await expect.poll(list).toEqual(['Likes tea!', 'Owes Ada money!']);
    commit();
    await forgetAndCorrect();
    if (away !== 'stash') commit();
    git(...away.split(' '));
    await pause();
    expect(await list()).not.toContain('Owes Ada money!');
    await memory.reopen(() => git(...back.split(' ')));
    expect(await list()).toEqual(['Likes rum']);
  },
);

test('a memory stays forgotten after a merge for which its corrected note was already staged', async () => {
  const { memory, notes, git, commit } = await correctInMerge();
  git('add', '-A');
  await pause();
  await ask(CHANNELS.MEMORY_DELETE, 'tea');
  commit();
  for (let start = 0; start < 2; start++) {
    expect(await list()).toEqual(['Owes Ada money']);
    await expect.poll(notes).toEqual([expect.stringContaining('Ada')]);
    await memory.reopen();
  }
});

test('a stopped rebase goes on after a memory was forgotten in the middle of it', async () => {
  const { memory, notes, git, disagree } = await openInGit();
  await memoryThread(memory.db)('writeAggregates', MEMORY_FOLDER, false);
  git('add', '-f', join(MEMORY_FOLDER, 'INDEX.md')); // as older versions have left it
  disagree();
  expect(() => git('rebase', 'other')).toThrow('could not apply');
  await ask(CHANNELS.MEMORY_DELETE, 'tea');
  await refreshAggregatesNow();
  git('add', 'a.md');
  git('rebase', '--continue');
  expect(await list()).toEqual(['Owes Ada money']);
  await expect.poll(notes).toEqual([expect.stringContaining('Ada')]);
  await refreshAggregatesNow();
  expect(memory.read('INDEX.md')).not.toContain('tea');
});

test('an older commit is looked at and left again, and what is remembered meanwhile is kept', async () => {
  const { memory, notes, git, commit } = await openInGit();
  await forgetAndCorrect();
  commit();
  await pause();
  git('checkout', '-q', 'HEAD~1');
  await pause();
  expect(await list()).toEqual(['Likes rum']);
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  await ask(CHANNELS.MEMORY_UPDATE, 'tea', { content: 'Likes gin' });
  await pause();
  expect(git('diff', '--name-only')).toBe('');
  git('checkout', '-q', 'main');
  await pause();
  for (let start = 0; start < 2; start++) {
    expect(await list()).toEqual(['Likes gin', 'Likes rain']);
    await expect.poll(notes).toEqual([expect.stringContaining('gin'), expect.stringContaining('rain')]);
    await memory.reopen();
  }
  expect(backups(memory.vault)).toEqual(['Likes rum\n', 'Likes tea\n', 'Owes Ada money\n']);
});

test('a commit without any memory can be looked at, also when the program is started meanwhile', async () => {
  const { memory, git } = await openInGit();
  await memory.reopen(() => git('checkout', '-q', 'HEAD~1'));
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  await memory.reopen();
  await pause();
  git('checkout', '-q', 'main');
  await memory.reopen();
  expect(await list()).toEqual(['Likes rain', 'Likes tea', 'Owes Ada money']);
  await expect.poll(() => git('status', '--porcelain')).toMatch(/^\?\? .*rain.*\n$/);
});

test('a note that was corrected on another computer counts after a look at a commit without any memory', async () => {
  const { memory, notes, git } = await openInGit();
  const elsewhere = makeVault();
  git('clone', '-q', memory.vault, elsewhere);
  const [tea = ''] = notes().filter((name) => name.includes('tea'));
  writeFileSync(
    join(elsewhere, MEMORY_FOLDER, tea),
    memory.read(tea).replace('Likes tea', 'Likes green tea'),
  );
  git('-C', elsewhere, 'commit', '-qam', 'Corrected');
  await memory.reopen(() => git('checkout', '-q', 'HEAD~1'));
  await ask(CHANNELS.MEMORY_TOGGLE, 'tea');
  await pause();
  git('checkout', '-q', 'main');
  git('pull', '-q', elsewhere, 'main');
  for (let start = 0; start < 2; start++) {
    expect(await list()).toEqual(['Likes green tea', 'Owes Ada money']);
    expect(notes()).toHaveLength(2);
    await memory.reopen();
  }
});

test('a branch without any memory can be left again after the program was started there', async () => {
  const { memory, git } = await openInGit();
  await memory.reopen(() => git('checkout', '-qb', 'older', 'HEAD~1'));
  await pause();
  expect(git('status', '--porcelain')).toBe('');
  git('checkout', '-q', 'main');
  expect(await list()).toEqual(['Likes tea', 'Owes Ada money']);
});

test('what was put into a stash comes out of it, though something was remembered in between', async () => {
  const { memory, notes, git } = await openInGit();
  await forgetAndCorrect();
  await pause();
  git('stash', '-qu');
  await pause();
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  await memory.reopen(() => git('stash', 'pop', '-q'));
  expect(await list()).toEqual(['Likes rain', 'Likes rum']);
  await ask(CHANNELS.MEMORY_TOGGLE, 'tea');
  expect(notes()).toEqual([expect.stringContaining('rain'), expect.stringContaining('rum')]);
});

test('a memory that another computer has forgotten stays so, also while an older commit is looked at', async () => {
  const { memory, notes, git } = await openInGit();
  const elsewhere = makeVault();
  git('clone', '-q', memory.vault, elsewhere);
  const [debt = ''] = notes().filter((name) => name.includes('Ada'));
  rmSync(join(elsewhere, MEMORY_FOLDER, debt));
  putFiles(elsewhere, { [`.marigrove/memories/deleted/debt ${Date.now()}`]: '' });
  git('-C', elsewhere, 'add', '-A');
  git('-C', elsewhere, 'commit', '-qm', 'Forgotten');
  git('pull', '-q', elsewhere, 'main');
  expect(await list()).toEqual(['Likes tea']);
  await pause();
  git('checkout', '-q', 'HEAD~1');
  await pause();
  expect(await list()).toEqual(['Likes tea']);
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  git('checkout', '-q', 'main');
  await pause();
  expect(await list()).toEqual(['Likes rain', 'Likes tea']);
  expect(notes()).toHaveLength(2);
});

test('other computers learn that a memory was forgotten, though a command has cleaned the vault', async () => {
  const { memory, git, commit } = await openInGit();
  const deletions = () => git('ls-files', '--others', '.marigrove/memories/deleted');
  await ask(CHANNELS.MEMORY_DELETE, 'debt');
  const told = deletions();
  await memory.reopen(() => git('clean', '-fdq'));
  expect(deletions()).toBe(told);
  await memory.reopen(() => git('stash', '-qu'));
  expect(deletions()).toBe('');
  git('stash', 'pop', '-q');
  expect(deletions()).toBe(told);
  await memory.reopen(() => {
    git('stash', '-qu');
    git('stash', 'drop', '-q');
  });
  expect(deletions()).toBe(told);
  commit();
  await memory.reopen(() => git('checkout', '-qb', 'older', 'HEAD~1'));
  expect(deletions()).toBe('');
});

test('all memories are still there after git has taken the whole folder of the program', async () => {
  const { memory, git } = await openInGit();
  git('clean', '-fdxq');
  expect(existsSync(join(memory.vault, '.marigrove'))).toBe(false);
  expect(await list()).toEqual(['Likes tea', 'Owes Ada money']);
  expect(git('status', '--porcelain')).toBe('');
});

test('what another computer has corrected stays so when a merge ends right after the start of the program', async () => {
  const { memory, notes, git, commit, write } = await openInGit();
  git('checkout', '-qb', 'other');
  const [tea = ''] = notes().filter((name) => name.includes('tea'));
  write('Two\n');
  await memory.reopen(() => {
    writeFileSync(join(memory.folder, tea), memory.read(tea).replace('Likes tea', 'Likes green tea'));
    commit();
    git('checkout', '-q', 'main');
  });
  write('Three\n');
  commit();
  expect(() => git('merge', 'other')).toThrow('Command failed');
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  await memory.reopen();
  commit();
  await pause();
  expect(await list()).toEqual(['Likes green tea', 'Likes rain', 'Owes Ada money']);
  expect(memory.read(tea)).toContain('Likes green tea');
});

test('a note that a person has corrected keeps its name when others are written after a merge', async () => {
  const { memory, git, commit } = await correctInMerge();
  await pause();
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  await memory.reopen(commit);
  await expect.poll(() => git('status', '--porcelain')).toMatch(/rain/);
  await pause();
  expect(git('status', '--porcelain')).toMatch(/^\?\? .*rain.*\n$/);
});

test('a stash comes out again after the next start, though something was remembered in a merge before', async () => {
  const { memory, git, commit } = await correctInMerge();
  await pause();
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  commit();
  expect(await list()).toContain('Likes rain');
  commit();
  await saveMemoryTool.execute('call', { content: 'Likes snow' });
  await memory.reopen(() => git('stash', '-qu'));
  await pause();
  expect(git('status', '--porcelain')).toBe('');
  git('stash', 'pop', '-q');
  expect(git('status', '--porcelain')).toMatch(/^\?\? .*snow.*\n$/);
});

test('git joins a memory that two computers have pinned, however often each has recalled it', async () => {
  const { memory, git } = await openInGit();
  const elsewhere = makeVault();
  git('clone', '-q', memory.vault, elsewhere);
  const pin = async (recalls: number, vault: string) => {
    const db = getMemoryDb()!;
    for (let recall = 0; recall < recalls; recall++) bumpRecall(db, 'tea', Date.now());
    promoteMemoryToPinned(db, 'tea');
    await refreshNotes(db, ['tea']);
    git('-C', vault, 'commit', '-qam', 'Pinned');
  };
  await pin(5, memory.vault);
  await memory.close();
  const other = await openMemory('', elsewhere);
  await pin(7, elsewhere);
  git('-C', elsewhere, 'pull', '-q', '--no-rebase');
  expect(other.notes().map(other.read)).toContainEqual(expect.stringContaining('state: pinned'));
});

/** Takes the text of one side in all notes for which git asks, or in those with this name. */
function accept(
  { notes, read, folder }: Awaited<ReturnType<typeof openMemory>>,
  side: '$<ours>' | '$<theirs>',
  name = '',
): void {
  const conflict = /^<{7,} .*\n(?<ours>[^]*?)^={7,}\n(?<theirs>[^]*?)^>{7,} .*\n/gm;
  for (const note of notes().filter((path) => path.includes(name)))
    writeFileSync(join(folder, note), read(note).replace(conflict, side));
}

const listAll = async () =>
  (await ask(CHANNELS.MEMORY_LIST))
    .map(({ content, enabled }) => `${enabled ? '' : 'off: '}${content}`)
    .toSorted();
const correctTo = (content: string) => () => ask(CHANNELS.MEMORY_UPDATE, 'tea', { content });
const switchOff = () => ask(CHANNELS.MEMORY_TOGGLE, 'tea');
const nothing = () => Promise.resolve();

/** Another computer has changed the first memory, this one has corrected it after that, and git asks what shall stay. */
async function pullChange(change: () => Promise<unknown>) {
  const opened = await openInGit();
  const { memory, git, commit } = opened;
  const elsewhere = makeVault();
  git('clone', '-q', memory.vault, elsewhere);
  await memory.reopen(async () => {
    const other = await openMemory('', elsewhere);
    await change();
    await other.close();
    setVaultPath(memory.vault);
  });
  git('-C', elsewhere, 'add', '-A');
  git('-C', elsewhere, 'commit', '-qm', 'Changed');
  await correctTo('Likes rum')();
  commit();
  expect(() => git('pull', '-q', '--no-rebase', elsewhere, 'main')).toThrow('Command failed');
  await pause();
  expect(await listAll()).toEqual(['Likes rum', 'Owes Ada money']);
  return opened;
}

const correctThere = correctTo('Likes green tea');

test.each([
  ['Likes green tea', 'open', correctThere, nothing],
  ['Likes green tea', 'closed', correctThere, nothing],
  ['off: Likes green tea', 'open', correctThere, switchOff],
  ['off: Likes green tea', 'closed', correctThere, switchOff],
  ['Likes gin', 'closed', correctThere, correctTo('Likes gin')],
  ['off: Likes rum', 'open', switchOff, nothing],
  ['off: Likes rum', 'closed', switchOff, nothing],
])(
  'what a person accepts from another computer holds: %s, with the program %s',
  async (expected, state, there, inMerge) => {
    const { memory, notes, commit } = await pullChange(there);
    await inMerge();
    const decide = () => {
      accept(memory, '$<theirs>');
      commit();
    };
    if (state === 'closed') await memory.reopen(decide);
    else decide();
    for (let start = 0; start < 2; start++) {
      await expect.poll(listAll).toEqual([expected, 'Owes Ada money'].toSorted());
      await expect.poll(notes).toHaveLength(2);
      await memory.reopen();
    }
  },
);

test('of two notes that git has left undecided, the one that is committed as it was tells nothing', async () => {
  const { memory, commit } = await pullChange(correctThere);
  accept(memory, '$<theirs>', 'rum');
  commit();
  for (let start = 0; start < 2; start++) {
    await expect.poll(listAll).toEqual(['Likes green tea', 'Owes Ada money']);
    await memory.reopen();
  }
});

test.each([
  ['open', switchOff, 'off: Likes green tea'],
  ['closed', switchOff, 'off: Likes green tea'],
  ['open', () => saveMemoryTool.execute('call', { content: 'Likes black tea' }), 'Likes green tea'],
  ['closed', correctTo('Likes gin'), 'Likes green tea'], // decided last
  ['open', () => ask(CHANNELS.MEMORY_DELETE, 'tea'), undefined],
])(
  'a note that a stash has left undecided stays the only one of its memory, program %s, case %#',
  async (state, change, expected) => {
    const { memory, notes, git, commit } = await openInGit();
    const correct = async (text: string) => {
      const [tea = ''] = notes().filter((name) => name.includes('tea'));
      writeFileSync(join(memory.folder, tea), memory.read(tea).replace('Likes tea', text));
      await expect.poll(list).toContain(text);
    };
    await correct('Likes green tea');
    git('stash', '-q');
    await expect.poll(list).toContain('Likes tea');
    await correct('Likes black tea');
    commit();
    expect(() => git('stash', 'pop')).toThrow('Command failed');
    commit(); // with the marks of the conflict
    await pause();
    if (state === 'closed') await memory.reopen();
    await change();
    accept(memory, '$<theirs>');
    const memories = [...(expected ? [expected] : []), 'Owes Ada money'];
    for (let start = 0; start < 2; start++) {
      await expect.poll(listAll).toEqual(memories.toSorted());
      await expect.poll(notes).toHaveLength(memories.length);
      await memory.reopen();
    }
  },
);

test('a corrected text stays when git takes the new note of another memory for a version of it', async () => {
  const { memory, git, commit } = await openInGit();
  const elsewhere = makeVault();
  git('clone', '-q', memory.vault, elsewhere);
  await memory.reopen(async () => {
    const other = await openMemory('', elsewhere);
    await ask(CHANNELS.MEMORY_UPDATE, 'debt', { category: 'todo' });
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('new', 'Owes Bob money'));
    await other.close();
    setVaultPath(memory.vault);
  });
  git('-C', elsewhere, 'add', '-A');
  git('-C', elsewhere, 'commit', '-qm', 'Changed');
  await ask(CHANNELS.MEMORY_UPDATE, 'debt', { content: 'Owes Ada 5 euros' });
  commit();
  expect(() => git('pull', '-q', '--no-rebase', elsewhere, 'main')).toThrow('Command failed');
  await pause();
  await memory.reopen(() => {
    accept(memory, '$<ours>');
    commit();
  });
  for (let start = 0; start < 2; start++) {
    expect(memory.entry('debt')?.content).toBe('Owes Ada 5 euros');
    await memory.reopen();
  }
});

test.each([
  ['stash', 'stash pop'],
  ['checkout older', 'checkout main'],
])('a memory stays switched off after "git %s" and "git %s"', async (away, back) => {
  const { memory, git, commit } = await openInGit();
  git('branch', 'older');
  await switchOff();
  if (away !== 'stash') commit();
  for (const command of [away, back]) {
    git(...command.split(' '));
    await pause();
    expect(await listAll()).toEqual(['Owes Ada money', 'off: Likes tea']);
    await memory.reopen();
    expect(await listAll()).toEqual(['Owes Ada money', 'off: Likes tea']);
  }
});

test('a memory about the marks of a conflict has one note, which goes with it', async () => {
  const { notes } = await openInGit();
  const text = 'Git asks like this:\n<<<<<<< HEAD\nOne\n=======\nTwo\n>>>>>>> other';
  for (const end of ['', '.', '!']) await correctTo(text + end)();
  expect(notes()).toHaveLength(2);
  await ask(CHANNELS.MEMORY_DELETE, 'tea');
  expect(notes()).toEqual([expect.stringContaining('Ada')]);
});

test('a memory that a person switches off in its note while the program is closed stays off', async () => {
  const { memory, notes } = await openInGit();
  await memory.reopen(() => {
    const note = notes().find((name) => name.includes('tea')) ?? '';
    writeFileSync(join(memory.folder, note), memory.read(note).replace('enabled: true', 'enabled: false'));
  });
  await expect.poll(listAll).toEqual(['Owes Ada money', 'off: Likes tea']);
});

test.each(['ours', 'theirs'])(
  'a correction is written after a person has taken the whole files of "%s", in which git leaves both texts',
  async (side) => {
    const { memory, notes, git, commit } = await pullChange(correctThere);
    const undecided = git('diff', '--name-only', '--diff-filter=U', '-z').split('\0').filter(Boolean);
    for (const path of undecided) tryTo(() => git('checkout', `--${side}`, '--', path));
    commit();
    await pause();
    await correctTo('Likes water')();
    await expect.poll(notes).toHaveLength(2);
    const texts = notes().map((name) => memory.read(name).split('---\n').at(-1)?.trim() ?? '');
    expect(texts.toSorted()).toEqual(['Likes water', 'Owes Ada money']);
    expect(backups(memory.vault).join('\n')).toContain('Likes green tea');
  },
);
