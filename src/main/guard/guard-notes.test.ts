/*
 * Runs shell commands in a small vault under guard and compares what they took from its notes with
 * what lies in the backups afterwards. Each test gets a new vault with its guard started; `run`
 * executes a command as the program does, and `backups` reads the result as a map from name to
 * text. Tests that need the state after closing call `close` themselves, and it runs again after
 * the test, so stopping commands and guard has to bear a second call.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import { checkTaskTool } from '../ai-tools/check-task-tool';
import { appFolders } from '../app-folders';
import { executeBashCommand } from '../bash/execute-bash-command';
import { killAllCommands } from '../bash/running-command';
import { setVaultPath } from '../vault/current-vault';
import { beginWork, startGuard } from './guard';

/**
 * The byte e9 followed by a carriage return is not valid UTF-8, so a backup that had gone through
 * a decoded string would differ from this one.
 */
const LATIN_1 = Buffer.from('caf\xe9\r\n', 'latin1');

let vault = '';
let close: () => Promise<void>;
const open = () => {
  const stop = startGuard(vault);
  close = async () => {
    await killAllCommands();
    await stop();
  };
};
beforeEach(() => {
  vault = makeVault({
    'Inbox/a.md': 'A',
    'Archive/a.md': 'old A',
    'Archive/it\'s "b".md': 'B',
    'empty.md': '',
  });
  writeFileSync(join(vault, 'old.md'), LATIN_1);
  setVaultPath(vault);
  open();
});
afterEach(() => close());

const run = async (command: string, more: object = {}) =>
  executeBashCommand({ command, timeout: 20, ...more });

/** The files below the folder of backups, without the time in their names. */
function backups(): Record<string, string> {
  const folder = join(vault, '.marigrove/backups');
  if (!existsSync(folder)) return {};
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(
    (entry) => entry.isFile() && entry.name !== '.gitignore',
  );
  return Object.fromEntries(
    files.map(({ parentPath, name }) => {
      const path = join(parentPath, name);
      // The time at the front goes: `2026-01-01T00-00-00_a.md` becomes `a.md`, and what lies in a
      // folder for several files becomes `notes/Inbox/a.md`. Latin-1 gives one character per byte,
      // so bytes are compared whatever their encoding.
      return [path.slice(folder.length + 1).replace(/^[\d-]+T[\d-]+_/, ''), readFileSync(path, 'latin1')];
    }),
  );
}

// A text counts as kept while some note still holds it: in the first row `A` only moves to
// Archive, and just the `old A` that it replaces needs a backup. An empty note has no text to
// lose.
test.each<[command: string, kept: Record<string, string>]>([
  ['mv Inbox/*.md Archive/', { 'a.md': 'old A' }],
  ['mv Archive Old; mkdir Archive; cp Old/a.md Archive/copy.md', {}],
  ['rm empty.md', {}],
  ['echo new | tee old.md', { 'old.md': LATIN_1.toString('latin1') }],
  ["sed -i 's/A/a/' Inbox/a.md Archive/a.md", { 'notes/Inbox/a.md': 'A', 'notes/Archive/a.md': 'old A' }],
  [
    `python3 -c "import shutil; shutil.rmtree('Archive')"`,
    { 'notes/Archive/a.md': 'old A', 'notes/Archive/it\'s "b".md': 'B' },
  ],
  [
    'rm -rf ./* .marigrove',
    {
      'notes/Inbox/a.md': 'A',
      'notes/Archive/a.md': 'old A',
      'notes/Archive/it\'s "b".md': 'B',
      'notes/old.md': LATIN_1.toString('latin1'),
    },
  ],
  ['printf Z | dd of=Inbox/a.md conv=notrunc', { 'a.md': 'A' }],
  ['echo new > new.md', {}],
])('after %s every text is in a note or in the backups', async (command, kept) => {
  const { stdout } = await run(command);
  expect(backups()).toEqual(kept);
  const [, place = ''] = /lie in "(.*)"\]$/.exec(stdout) ?? [];
  expect(existsSync(place)).toBe(Object.keys(kept).length > 0);
});

test('a single `cp -r` brings back several notes', async () => {
  const { stdout } = await run('rm -r Archive Inbox');
  const [, place = ''] = /lie in "(.*)"\]$/.exec(stdout) ?? [];
  await run(`cp -r '${place}/.' .`);
  expect(readFileSync(join(vault, 'Archive/it\'s "b".md'), 'utf8')).toBe('B');
});

test.each([
  ['a note', 1],
  ['a photo', 10_000],
])(
  'who takes back two changes of %s gets the first content from the newest backup both times',
  async (_, times) => {
    const content = 'Call her Anne.'.repeat(times);
    const path = join(vault, 'a.jpg');
    writeFileSync(path, content);
    // Each round makes two backups, one of `Anne` when sed changes the file and one of the changed
    // text when cp writes over it. The second round needs its own backup of `Anne`, though an
    // older one has the same text, or the newest would be that of `Anna`. Two rounds thus leave
    // four.
    for (const name of ['Anna', 'Annette']) {
      await run(`sed -i s/Anne/${name}/g a.jpg`);
      await run('cp "$(ls -t .marigrove/backups/* | head -n 1)" a.jpg');
      await run('echo Other > new.md');
      expect(readFileSync(path, 'utf8') === content).toBe(true);
    }
    const kept = readdirSync(join(vault, '.marigrove/backups')).filter((name) => name.endsWith('.jpg'));
    expect(kept).toHaveLength(4);
  },
);

test('what a person changes between two commands is not backed up', async () => {
  // This command gives the guard a state with `A` in it; the next has to take `A by hand` as its
  // starting point instead of reporting `A` as lost.
  await run('true');
  writeFileSync(join(vault, 'Inbox/a.md'), 'A by hand');
  await run('true');
  expect(backups()).toEqual({});
  await run('echo new > Inbox/a.md');
  expect(backups()).toEqual({ 'a.md': 'A by hand' });
});

test('a stopped command, one whose time is up, and two at once', async () => {
  const stop = new AbortController();
  const stopped = run('echo 1 > old.md; sleep 60', { signal: stop.signal });
  await expect.poll(() => readFileSync(join(vault, 'old.md'), 'utf8')).toBe('1\n');
  const [late] = await Promise.all([run('rm Inbox/a.md; sleep 60', { timeout: 1 }), run('rm -r Archive')]);
  expect(late.stdout).toContain('former texts');
  stop.abort();
  await stopped;
  await close();
  const kept = Object.values(backups()).sort();
  expect(kept).toEqual(['A', 'B', LATIN_1.toString('latin1'), 'old A']);
});

test('a process that a command has left running', async () => {
  // With its output sent elsewhere the process does not hold the pipes, so the command ends at
  // once with nothing to tell, and the losses come about one and two seconds later.
  const { stdout } = await run('(sleep 1; echo 1 > old.md; sleep 1; echo 2 > Inbox/a.md) > /dev/null 2>&1 &');
  expect(stdout).toBe('');
  await expect.poll(() => Object.keys(backups()), { timeout: 10_000 }).toHaveLength(2);

  await run('(sleep 1; rm -r Archive; sleep 60) > /dev/null 2>&1 &');
  await expect.poll(() => existsSync(join(vault, 'Archive'))).toBe(false);
  await close();
  expect(Object.values(backups())).toContain('old A');
});

test('a process that goes on after its vault was closed, and after it was opened again', async () => {
  // The folder `on` is made after the signal is ignored, so closing the vault cannot end the
  // process before it writes.
  const write = `import os, signal, time; signal.signal(15, signal.SIG_IGN); os.mkdir('on'); time.sleep(1.5); open('old.md', 'w').write('1')`;
  await run(`python3 -c "${write}" > /dev/null 2>&1 &`);
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true); // is killed only after two seconds
  await close();
  open();
  await expect.poll(() => readFileSync(join(vault, 'old.md'), 'utf8')).toBe('1');
  await close();
  expect(backups()).toEqual({ 'old.md': LATIN_1.toString('latin1') });
  expect(readdirSync(join(appFolders().data, 'note-snapshots'))).toEqual([]);
});

test('a command that has moved to the background tells at its end what notes have lost', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const running = run('echo 1 > old.md; sleep 1; rm Inbox/a.md', { timeout: 600 });
  await vi.waitFor(() => expect(readFileSync(join(vault, 'old.md'), 'utf8')).toBe('1\n'), 10_000);
  // The program sees two minutes pass, while the shell's own sleep of one second goes on in real
  // time. The command must still be running then to be moved to the background.
  await vi.advanceTimersByTimeAsync(120_000);
  vi.useRealTimers();
  const { taskId } = await running;
  const { content } = await checkTaskTool.execute('call_1', { task_id: taskId });
  expect(content).toEqual([
    { type: 'text', text: expect.stringMatching(/"output": ".*former texts.*_notes/) },
  ]);
});

test('the copy of the notes is for this user alone, and is gone when the vault is closed', async () => {
  const root = join(appFolders().data, 'note-snapshots');
  await run('true');
  const files = readdirSync(root, { recursive: true, withFileTypes: true });
  // Only the bits of group and others stay: mode 600 gives 0, while 644 would give 44.
  const modes = files.map((entry) => (statSync(join(entry.parentPath, entry.name)).mode & 0o77).toString(8));
  expect(new Set([(statSync(root).mode & 0o77).toString(8), ...modes])).toEqual(new Set(['0']));
  await close();
  expect(readdirSync(root)).toEqual([]);
});

test('ten minutes after the last command the copy is gone, too, and the next command makes another one', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const beginning = beginWork({ named: [], mayDeleteBackups: false });
  // The inner await yields the function that ends the work, and the outer one waits for that end,
  // from which the ten minutes count.
  await (
    await beginning
  )?.();
  await vi.advanceTimersByTimeAsync(600_000);
  vi.useRealTimers();
  await expect.poll(() => readdirSync(join(appFolders().data, 'note-snapshots'))).toEqual([]);
  await run('rm Inbox/a.md');
  expect(backups()).toEqual({ 'a.md': 'A' });
});

test('without a copy of the notes only commands run that write nothing, or that delete backups', async () => {
  putFiles(vault, { '.marigrove/backups/2026-01-01T00-00-00_old.md': 'Old' });
  const root = join(appFolders().data, 'note-snapshots');
  rmSync(root, { recursive: true, force: true });
  mkdirSync(appFolders().data, { recursive: true });
  writeFileSync(root, ''); // a file, so nothing can be stored there, as on a full disk
  onTestFinished(() => rmSync(root));
  const { exitCode, stderr } = await run('echo new > Inbox/a.md');
  expect([exitCode, stderr]).toEqual([
    -1,
    expect.stringMatching(/^The command was not run, .*(?:EEXIST|ENOTDIR)/),
  ]);
  expect(await run('cat Inbox/a.md')).toMatchObject({ exitCode: 0, stdout: 'A' });
  expect(await run('rm -r .marigrove/backups/2*')).toMatchObject({ exitCode: 0 });
  expect(backups()).toEqual({});
});

test('a text that cannot be backed up yet is backed up later, and no command runs before', async () => {
  // A file stands where the folder of backups has to be, so the first command runs but its loss
  // cannot be stored. The second command is refused, as the final `new` shows, and the lost text
  // waits across closing and reopening.
  putFiles(vault, { '.marigrove/backups': '' });
  expect((await run('echo new > Inbox/a.md')).stdout).toContain('not backed up yet');
  expect(await run('echo newer > Inbox/a.md')).toMatchObject({ exitCode: -1 });
  await close();
  rmSync(join(vault, '.marigrove/backups'));
  open();
  await run('true');
  expect([backups(), readFileSync(join(vault, 'Inbox/a.md'), 'utf8')]).toEqual([{ 'a.md': 'A' }, 'new\n']);
});
