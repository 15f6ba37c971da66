/*
 * Runs real shell commands, git and an MCP server on temporary vaults and checks what is left of
 * conversations, lists, canvases, skills and notes. Before each test a fresh vault is filled and
 * committed in part, and the note snapshot is started on it. Many commands write a marker file
 * "on", which tells the test that they have come that far, so that its own changes fall in the
 * middle of their run. The results are read back from disk or through the program's functions. The
 * variables vault and close are shared: a test that starts another snapshot has to put its stop
 * function into close, which is called after the test.
 */
import { execFileSync } from 'node:child_process';
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import type { DesktopWindow } from '../../platform/desktop/types';
import { writeFileAtomic } from '../../platform/files';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { MemoryItem } from '../../shared/types/memory';
import { tryTo } from '../../shared/values';
import { appFolders } from '../app-folders';
import { getShellSession, takeLateNotices } from '../bash/bash-session';
import { executeBashCommand } from '../bash/execute-bash-command';
import { killAllCommands } from '../bash/running-command';
import { createCanvas, readCanvas, updateCanvas } from '../canvas/canvas-service';
import { answerRequest } from '../ipc/handle';
import { McpClient } from '../mcp/mcp-client';
import { normalizeServerConfig } from '../mcp/mcp-config';
import { loadStore, saveStore } from '../memory/memory-list';
import { createFolder, readFolders } from '../sessions/conversation-folders';
import { listSessionsFromJsonl } from '../sessions/conversation-list';
import { sessionsDirOf } from '../sessions/data-folders';
import { deleteConversation } from '../sessions/delete-conversation';
import { registerConversationHandlers } from '../sessions/handlers';
import { forgetConversations, openConversation } from '../sessions/open-sessions';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { setVaultPath } from '../vault/current-vault';
import { keepFilesDuring } from './keep-files';
import { snapshotNotes, startNoteSnapshot } from './note-snapshot';

/**
 * The texts that have to be there in the end, by path. The commit holds "{}" for folders.json
 * instead, so a checkout or reset of that file shows. The other three texts contain "Anna", which
 * the replacing commands look for.
 */
const OWN = {
  '.marigrove/backups/2026-01-01T00-00-00_old.md': 'Anna, before',
  '.marigrove/folders.json': '{"folders":[]}',
  '.marigrove/memories/store.json': '{"Anna":1}',
  '.marigrove/canvas/plan.md': 'A plan for Anna',
};
/**
 * The first question is committed, the second stands only in the work tree, and the third is in a
 * file that git does not track. So each way in which git can take text shows up as a different
 * missing entry.
 */
const ALL = new Set(['Who is Anna?', 'And Bert?', 'Not committed']);

let vault = '';
let close: () => Promise<void>;
let talk: MarigroveSessionManager;
let uncommitted: MarigroveSessionManager;
/**
 * Runs past executeBashCommand, for the preparation of a test. The name and address come with the
 * call because the replaced home folder has no git settings.
 */
const git = (...args: string[]) =>
  execFileSync('git', ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.com', ...args], { cwd: vault });
const start = async (text: string) => {
  const session = await MarigroveSessionManager.create(vault);
  session.appendUserMessage(text);
  return session;
};

/** A vault in git with a conversation that went on after the last commit, and another one that is not committed. */
beforeEach(async () => {
  // With a home folder of its own, a test neither reads nor changes the skills and git settings of
  // whoever runs it.
  vi.stubEnv('HOME', makeVault());
  vault = makeVault({ 'a.md': 'Anna', 'Money/list.csv': 'Anna,1', ...OWN, '.marigrove/folders.json': '{}' });
  setVaultPath(vault);
  talk = await start('Who is Anna?');
  git('init', '-q');
  git('add', '-A');
  git('commit', '-qm', 'Notes');
  // Written only after the commit, like the next question, so that the work tree is ahead of what
  // git can bring back.
  writeFileSync(join(vault, '.marigrove/folders.json'), OWN['.marigrove/folders.json']);
  talk.appendUserMessage('And Bert?');
  uncommitted = await start('Not committed');
  const stop = startNoteSnapshot(vault);
  close = async () => {
    // Commands go before the snapshot ends, or one that is still running could change the vault
    // with nothing left to watch it.
    await killAllCommands();
    await stop();
  };
});
// The arrow function looks up close when the test is over, so a stop function that was put there
// meanwhile is the one that runs.
afterEach(() => close());

registerConversationHandlers();
/**
 * Takes the way of a request from a window, which includes a look at the files before the folder
 * is made. A direct call of createFolder leaves that look out.
 */
const addFolder = (name: string) => answerRequest({} as DesktopWindow, IPC_CHANNELS.FOLDER_CREATE, [name]);

const run = async (command: string, more: object = {}) =>
  executeBashCommand({ command, timeout: 20, ...more });

/**
 * Forgets the open conversations first, so the texts come from the files and not from memory. The
 * set leaves order and repetition aside: a message that stood twice in a file would not be noticed
 * here.
 */
async function questions() {
  forgetConversations();
  const rows = await listSessionsFromJsonl(sessionsDirOf(vault));
  const sessions = await Promise.all(rows.map(({ id }) => openConversation(id, vault)));
  return new Set(
    sessions.flatMap((session) => session.buildSessionContext().messages.map(({ content }) => content)),
  );
}
const read = (path: string) => readFileSync(join(vault, path), 'utf8');
/**
 * Throws if one of the files is missing, so a test that may look too early has to wrap the call.
 */
const ownFiles = () => Object.fromEntries(Object.keys(OWN).map((path) => [path, read(path)]));

// The commands take files in different ways: git goes back to the commit or removes what it does
// not track, sed and Python rewrite the texts, and find moves or deletes them. The Python one also
// turns each quotation mark into "_", after which the JSON files can no longer be parsed.
test.each([
  'git checkout .',
  'git reset -q --hard',
  'git stash -q -u',
  'git stash -q',
  'git clean -fdxq',
  'grep -rl Anna . | xargs sed -i s/Anna/Marianne/',
  `python3 -c "
from pathlib import Path
for path in Path('.').rglob('*'):
  if path.is_file() and '.git/' not in str(path): path.write_text(path.read_text().replace('\\"', '_').replace('Anna', 'M'))"`,
  "mkdir Archive; find . -name '*.md' -exec mv -t Archive {} + 2> /dev/null",
  'find . -type f -not -path "./.git/*" -delete',
])('after %j conversations, lists, canvases and backups are what they were', async (command) => {
  const before = statSync(talk.getSessionFile()).mtimeMs;
  const { exitCode, stderr } = await run(command);
  // A command may fail for reasons of its own, so its exit code only has to be a number. The empty
  // stderr shows that putting files back adds no messages there.
  expect([exitCode, stderr]).toEqual([expect.any(Number), '']);
  expect(await questions()).toEqual(ALL);
  expect(ownFiles()).toEqual(OWN);
  // A conversation that was put back also has its former modification time, not that of the
  // rescue. A difference below 2 milliseconds counts as none.
  expect(Math.abs(statSync(talk.getSessionFile()).mtimeMs - before)).toBeLessThan(2);
});

test('a stash can be taken back, also after a commit', async () => {
  // The command is also the text of a.md, and the space at the end of the third one makes its text
  // differ from the second.
  for (const [stash = '', next] of [['git stash'], ['git stash -u'], ['git stash -u ', 'commit']]) {
    writeFileSync(join(vault, 'a.md'), stash);
    await run(stash);
    expect(read('a.md')).toBe('Anna');
    if (next) {
      git('add', '-A');
      git('commit', '-qm', 'In between');
    }
    // Git refuses to unpack a stash over untracked files that exist, or over changed ones. The
    // files that were put back after the stash are just that, so exit code 0 shows that they do
    // not stand in the way.
    expect(await run('git stash pop')).toMatchObject({ exitCode: 0 });
    expect(read('a.md')).toBe(stash);
    expect(await questions()).toEqual(ALL);
    expect(ownFiles()).toEqual(OWN);
  }
});

test('what git only stashes, or puts into the own files, needs no backup, and descriptor 9 of a command is left alone', async () => {
  writeFileSync(join(vault, 'a.md'), 'stashed');
  // The shell opens "on" as descriptor 9 before the second stash. If anything else wrote to that
  // descriptor during the command, the file would not be empty at the end.
  const { stdout } = await run('git stash -q; git stash pop -q; exec 9> on; git stash -q; git stash pop -q');
  expect(stdout).toBe('');
  expect([read('a.md'), read('on')]).toEqual(['stashed', '']);
});

test('a conversation can be continued, and a folder made, while a command has stashed them for a moment', async () => {
  await addFolder('Trips');
  const later = await start('Later');
  // Without this, the conversation could come from memory and the missing file would not matter.
  forgetConversations();
  const running = run('git stash -u; sleep 1; git stash pop');
  // The short interval is there to catch the moment without the file. It was started after the
  // commit, so "stash -u" removes it as untracked.
  await expect.poll(() => existsSync(later.getSessionFile()), { interval: 5 }).toBe(false);
  expect(await openConversation(later.getSessionId(), vault)).toBeDefined();
  await addFolder('Recipes');
  expect(await running).toMatchObject({ exitCode: 0 });
  expect(readFolders().map(({ name }) => name)).toEqual(['Trips', 'Recipes']);
});

test('a conversation can be continued while a command holds it in a stash for long, which then can be taken back', async () => {
  writeFileSync(join(vault, 'a.md'), 'stashed');
  forgetConversations();
  // The last sleep begins only if the pop has worked, and the timeout then cuts it off. What is
  // polled below is therefore seen while the command is still running.
  const running = run('git stash -q -u; echo > on; sleep 6; git stash pop && sleep 60', { timeout: 9 });
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  const all = [...ALL];
  for (const { id } of await listSessionsFromJsonl(sessionsDirOf(vault))) {
    (await openConversation(id, vault)).appendUserMessage(id);
    all.push(id);
  }
  const missing = await openConversation(uncommitted.getSessionId(), vault);
  missing.appendUserMessage('Asked meanwhile');
  await expect.poll(() => read('a.md'), { timeout: 5000 }).toBe('stashed');
  await expect.poll(questions, { timeout: 5000 }).toEqual(new Set([...all, 'Asked meanwhile']));
  await running;
  // Git drops a stash only after it was applied without conflict, so an empty list shows that the
  // pop went through although the conversations had grown.
  expect(git('stash', 'list').toString()).toBe('');
});

test('a stash without a conversation can be taken back after that conversation was committed once more', async () => {
  const path = talk.getSessionFile().slice(vault.length + 1);
  // With the file moved aside, the stash records the conversation as deleted. The later commit
  // changes the same file, and git by itself would report a conflict between the two on pop.
  renameSync(join(vault, path), join(vault, 'aside'));
  writeFileSync(join(vault, 'a.md'), 'stashed');
  git('stash');
  renameSync(join(vault, 'aside'), join(vault, path));
  git('add', '-A');
  git('commit', '-qm', 'Goes on');
  expect(await run('git stash pop')).toMatchObject({ exitCode: 0 });
  expect(read('a.md')).toBe('stashed');
  expect(await questions()).toEqual(ALL);
});

test('what a command means by its name, or the program itself does meanwhile, stays done', async () => {
  // These folders are written out in the command, which counts as intent, so they are not put
  // back. Other tests write ".mari*" or join the name from pieces, so that the same loss counts as
  // an accident.
  await run('rm -r .marigrove/backups .marigrove/canvas');
  expect(existsSync(join(vault, '.marigrove/canvas'))).toBe(false);
  // The old backup went with its folder, as the command said. The one entry that is there now was
  // made for the canvas that the same command deleted.
  expect(readdirSync(join(vault, '.marigrove/backups'))).toEqual([expect.stringContaining('plan.md')]);

  const running = run('echo > on; sleep 2; git clean -fdxq');
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  // From here to the clean, the program itself changes the vault. What is put back afterwards has
  // to follow these changes and not the state in which the command began.
  await deleteConversation(talk.getSessionId());
  await writeFileAtomic(join(vault, '.marigrove/folders.json'), '{"folders":[1]}');
  const later = await start('Asked meanwhile');
  later.appendUserMessage('And this');
  await running;
  expect(await questions()).toEqual(new Set(['Not committed', 'Asked meanwhile', 'And this']));
  expect(read('.marigrove/folders.json')).toBe('{"folders":[1]}');
});

test('a conversation that is still in git stays deleted, unless it is named or goes on on another computer', async () => {
  const path = talk.getSessionFile().slice(vault.length + 1);
  const committed = read(path);
  await deleteConversation(talk.getSessionId());
  const others = new Set(['Not committed']);
  await close(); // it outlasts a restart
  close = startNoteSnapshot(vault);
  // The conversation is still in the commit, so checkout, stash and hard reset write its file
  // again. It has to be gone once more after each command.
  for (const command of ['git checkout .', 'git stash', 'git stash pop', 'git reset --hard']) {
    expect(await run(command)).toMatchObject({ exitCode: 0 });
    expect(await questions()).toEqual(others);
    expect(existsSync(join(vault, path))).toBe(false);
  }
  const backups = readdirSync(join(vault, '.marigrove/backups'), { recursive: true });
  expect(backups.filter((name) => String(name).endsWith('.jsonl'))).toEqual([]);
  // The entry is dated one second ahead, hence later than the deletion that was logged just
  // before. That tells a conversation which goes on elsewhere from an old copy that merely came
  // back.
  const goesOn = { type: 'custom', id: 'other', timestamp: new Date(Date.now() + 1000).toISOString() };
  const running = run('echo > on; sleep 1');
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  putFiles(vault, { [path]: `${committed}${JSON.stringify(goesOn)}\n` });
  await running;
  expect(existsSync(join(vault, path))).toBe(true);
  await deleteConversation(talk.getSessionId());
  // This command names the folder of the conversations, so here the return of the deleted one is
  // intended and it stays.
  await run('git checkout .marigrove/sessions');
  expect(existsSync(join(vault, path))).toBe(true);
});

test('what a command has written into files that were put back is no former text', async () => {
  // Joined from two pieces, the folder name does not appear in the command, so the change does not
  // count as intended.
  const { stdout } = await run(`python3 -c "open('.mari' + 'grove/canvas/plan.md', 'w').write('Other')"`);
  // The notice leads to the text that the command wrote, "Other", because the canvas itself has
  // its former text again.
  const [, place = ''] = /^\[Files in .marigrove .* lies in "(.*)"\]$/.exec(stdout.trim()) ?? [];
  expect(readFileSync(place, 'utf8')).toBe('Other');
  expect(ownFiles()).toEqual(OWN);
});

test('a person writes while a script holds the old text: both texts are kept, and no save makes a backup', async () => {
  // The script reads "Anna", gives its sign, and writes only when it sees "ten" in the file. So it
  // is certain to write over the last of the three saves.
  const script = `
import time
text = open('a.md').read()
open('on', 'w').close()
while True:
  time.sleep(.05)
  if 'ten' in open('a.md').read(): break
open('a.md', 'w').write(text + '!')`;
  const running = run(`python3 -c "${script}"`);
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  for (const text of ['Train', 'Train at', 'Train at ten']) await writeFileAtomic(join(vault, 'a.md'), text);
  await running;
  expect(read('a.md')).toBe('Anna!');
  const names = readdirSync(join(vault, '.marigrove/backups')).filter((name) => name.endsWith('_a.md'));
  // Only the text that the script wrote over is kept. "Train" and "Train at" were replaced by the
  // person's own saves, which make no backups.
  expect(names.map((name) => read(`.marigrove/backups/${name}`))).toEqual(['Train at ten']);
});

test('conversations are back while the command that deleted them still runs', async () => {
  const stop = new AbortController();
  // The long sleep keeps the command alive until the abort, so everything in between has to happen
  // without waiting for its end.
  const running = run('rm -r .mari*; sleep 60', { signal: stop.signal });
  forgetConversations();
  await expect.poll(() => existsSync(talk.getSessionFile()), { interval: 5 }).toBe(false);
  expect(await openConversation(talk.getSessionId(), vault)).toBeDefined(); // at once, for the next question
  await expect.poll(questions, { timeout: 5000 }).toEqual(ALL);
  stop.abort();
  await running;
});

test('a conversation that a running command has shortened is whole again before the command ends', async () => {
  const stop = new AbortController();
  const running = run('git reset -q --hard; sleep 60', { signal: stop.signal });
  const text = () => readFileSync(talk.getSessionFile(), 'utf8');
  // The shortened state may last only a moment, hence the interval of 2 milliseconds. The reset
  // leaves just the committed question, "Who is Anna?".
  await expect.poll(text, { interval: 2 }).not.toContain('And Bert?');
  await expect.poll(text, { timeout: 3000 }).toContain('And Bert?');
  stop.abort();
  await running;
});

test('a new folder stands beside those that a running command has taken from the list', async () => {
  await addFolder('Trips');
  // The checkout puts the committed "{}" in place of the list, so "Recipes" is added at a time
  // when the file no longer knows "Trips".
  const running = run('git checkout -q .; echo > on; sleep 1');
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  await addFolder('Recipes');
  await running;
  expect(readFolders().map(({ name }) => name)).toEqual(['Trips', 'Recipes']);
});

// The list is lost in three ways: the file is gone, its JSON is broken because the last character
// of each line became "_", or it is the committed "{}" and can be parsed.
test.each(['rm .mari*/folders.json', 'sed -i s/.$/_/ .mari*/folders.json', 'git checkout -q .'])(
  'a folder that is made in the moment in which %j takes the list stands beside the others',
  async (command) => {
    await addFolder('Trips');
    const running = run(`${command}; echo > on; sleep 2`);
    await expect.poll(() => existsSync(join(vault, 'on')), { interval: 5 }).toBe(true);
    createFolder('Recipes'); // without the look at the files that comes before it
    // This request brings the look at the files that createFolder left out, so both folders have
    // to be there while the command is still running, and again after its end.
    await answerRequest({} as DesktopWindow, IPC_CHANNELS.FOLDER_LIST, []);
    const names = () => new Set(readFolders().map(({ name }) => name));
    expect(names()).toEqual(new Set(['Trips', 'Recipes']));
    await running;
    expect(names()).toEqual(new Set(['Trips', 'Recipes']));
  },
);

test('what a command has left running takes none of the own files either', async () => {
  // The subshell goes to the background and deletes half a second later, when the command itself
  // has already returned. The files must therefore still be watched after that.
  await run('(sleep 0.5; rm -r .mari*; echo > on) &> /dev/null &');
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  await expect.poll(questions).toEqual(ALL);
  // As long as a file is missing, tryTo turns the error into undefined, and the poll goes on.
  await expect.poll(() => tryTo(ownFiles)).toEqual(OWN);
});

test('a memory that is saved in the moment in which a command damages their list stands beside the others', async () => {
  // Adds to whatever loadStore finds at that moment. The second call thus saves a list that was
  // read after sed had broken the file, and "one" has to be joined to it again.
  const save = (id: string) =>
    saveStore({ ...loadStore(), memories: [...loadStore().memories, { id, content: id } as MemoryItem] });
  save('one');
  const running = run('sed -i s/.$/_/ .mari*/memories/store.json; echo > on; sleep 1');
  await expect.poll(() => existsSync(join(vault, 'on')), { interval: 5 }).toBe(true);
  save('two');
  await running;
  expect(new Set(loadStore().memories.map(({ id }) => id))).toEqual(new Set(['one', 'two']));
});

test('a canvas can be changed while a running command has taken it', async () => {
  await createCanvas({ identifier: 'trip', title: 'Trip', content: 'Oslo', conversationId: 'a' });
  const running = run('rm -r .mari*/canvas; echo > on; sleep 1');
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  // The folder of the canvases is gone at this point, so the update needs the canvas to be back
  // before the command ends.
  expect(await updateCanvas('trip', 'Oslo and Bergen')).toMatchObject({ content: 'Oslo and Bergen' });
  await running;
  expect((await readCanvas('trip'))?.content.trim()).toBe('Oslo and Bergen');
});

test('conversations that a person deletes while all files are put back stay deleted, also one that was never opened', async () => {
  const opened = await openConversation((await start('Opened')).getSessionId(), vault);
  // A modification time of 1e9 seconds lies in 2001, which makes this conversation much older than
  // the other files.
  utimesSync(opened.getSessionFile(), 1e9, 1e9);
  // So many files make the rescue last long enough for the deletions to fall into it.
  const many = Array.from({ length: 300 }, (_, number) => [`.marigrove/backups/${number}.md`, `${number}`]);
  putFiles(vault, Object.fromEntries(many));
  const running = run('rm -r .mari*; sleep 3');
  const isThere = (path: string) => existsSync(join(vault, path));
  await expect.poll(() => isThere('.marigrove'), { interval: 5 }).toBe(false);
  // First everything is gone, then one backup is there again: the rescue has begun but has not yet
  // reached the old conversation.
  await expect.poll(() => isThere('.marigrove/backups/0.md'), { interval: 5, timeout: 3000 }).toBe(true);
  expect(existsSync(opened.getSessionFile())).toBe(false); // its turn comes later
  for (const session of [opened, talk]) await deleteConversation(session.getSessionId());
  await running;
  expect(await questions()).toEqual(new Set(['Not committed']));
});

test('conversations that a person deletes while a command runs leave no backups', async () => {
  await deleteConversation((await start('Deleted before')).getSessionId());
  const running = run('echo > on; sleep 1; sed -i s/Anna/Marianne/ a.md');
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  for (const session of [talk, uncommitted]) await deleteConversation(session.getSessionId());
  await running;
  // The next command must not report former texts either, which would reveal that the deleted
  // conversations had been taken for losses.
  expect((await run('ls')).stdout).not.toMatch(/former texts/);
  const backups = readdirSync(join(vault, '.marigrove/backups'));
  expect(backups.filter((name) => name.includes('jsonl'))).toEqual([]);
});

test('a command takes nothing because somebody pulls at the same time', async () => {
  const other = makeVault();
  execFileSync('git', ['clone', '-q', vault, other]);
  // The fetch renews FETCH_HEAD, but the clone has the same commit. Its difference from the
  // vault's history is empty, so no file counts as pulled and what the other two commands take has
  // to come back.
  await run(`git fetch -q ${other}; git clean -fdxq; git checkout -q .`);
  expect(await questions()).toEqual(ALL);
  expect(ownFiles()).toEqual(OWN);
});

test('what another computer has deleted or changed comes with a pull, and stays', async () => {
  const other = makeVault();
  // With everything committed, the clone has both conversations, and the pull brings exactly what
  // the other side then deletes and changes.
  git('add', '-A');
  git('commit', '-qm', 'More');
  execFileSync('git', ['clone', '-q', vault, other]);
  const inOther = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Bo', '-c', 'user.email=bo@example.com', ...args], { cwd: other });
  inOther('rm', '-q', talk.getSessionFile().slice(vault.length + 1));
  writeFileSync(join(other, '.marigrove/folders.json'), '{"folders":[2]}');
  inOther('commit', '-qam', 'Deleted');
  await run(`git pull -q ${other} HEAD`);
  expect(await questions()).toEqual(new Set(['Not committed']));
  expect(read('.marigrove/folders.json')).toBe('{"folders":[2]}');
});

test('a conversation that was deleted on another computer stays deleted while a command runs, and its text is in the backups', async () => {
  const other = await start('Deleted here');
  await deleteConversation(other.getSessionId());
  const logs = join(vault, '.marigrove/deletions');
  const [log = ''] = readdirSync(logs);
  const running = run('echo > on; sleep 1');
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  const line = readFileSync(join(logs, log), 'utf8');
  const path = talk.getSessionFile().slice(vault.length + 1);
  // Plays the log of another computer by taking a line of the own log and putting the path of a
  // different conversation into it.
  writeFileSync(join(logs, 'other.jsonl'), line.replace(/\.marigrove[^"]*/, path));
  // Both files vanish without the program's own deletion. Only the first is in a log, so it stays
  // away with its text in the backups, while the second has to come back.
  for (const session of [talk, uncommitted]) rmSync(session.getSessionFile());
  expect((await running).stdout).toMatch(/former texts .*jsonl"/);
  expect(await questions()).toEqual(new Set(['Not committed']));
});

test('what a sync service brings while a long command runs stays, though it was written since the command began', async () => {
  const writtenAt = Date.now() - 1000;
  const running = run('echo > on; sleep 4');
  // As writtenAt lies one second back, 3200 milliseconds after it are about 2.2 seconds into the
  // command, with time left in its sleep of 4.
  await expect.poll(() => existsSync(join(vault, 'on')) && Date.now() > writtenAt + 3200).toBe(true);
  putFiles(vault, { '.marigrove/folders.json': '{"folders":[3]}' });
  // The modification time is now earlier than the start of the command, so that time alone cannot
  // show that the file arrived during it.
  utimesSync(join(vault, '.marigrove/folders.json'), new Date(), new Date(writtenAt));
  await running;
  expect(read('.marigrove/folders.json')).toBe('{"folders":[3]}');
});

test('a rewritten skill has its former text as a version, and a deleted one comes back, also in the home folder', async () => {
  const home = join(homedir(), '.marigrove/skills');
  const text = '---\nname: tea\ndescription: Makes tea\n---\nFor Anna';
  putFiles(home, { 'tea/SKILL.md': text });
  putFiles(vault, { '.marigrove/skills/cake/SKILL.md': text });
  await run(`sed -i s/Anna/Bert/ ~/.marigrove/skills/*/SKILL.md $(grep -rl Anna .)`);
  for (const folder of [join(home, 'tea'), join(vault, '.marigrove/skills/cake')]) {
    // Unlike a canvas, a skill keeps what the command wrote. Its former text goes into ".versions"
    // beside it.
    expect(readFileSync(join(folder, 'SKILL.md'), 'utf8')).toContain('Bert');
    const [version = ''] = readdirSync(join(folder, '.versions'));
    expect(readFileSync(join(folder, '.versions', version), 'utf8')).toBe(text);
  }
  await run(
    `python3 -c "import shutil, os; shutil.rmtree(os.path.expanduser('~/.mari' + 'grove/skills/tea'))"`,
  );
  expect(existsSync(join(home, 'tea/SKILL.md'))).toBe(true);
});

// Both ways matter because mv puts another file in place of the photo, while cp writes into the
// existing one.
test.each(['mv', 'cp'])(
  'files of a person are kept like notes: a table, and a photo over which %s puts another',
  async (put) => {
    const photo = Buffer.alloc(300_000, 'one');
    mkdirSync(join(vault, 'Photos'));
    writeFileSync(join(vault, 'Photos/1.jpg'), photo);
    writeFileSync(join(vault, 'Photos/2.jpg'), Buffer.alloc(300_000, 'two'));
    const { stdout } = await run(`${put} Photos/2.jpg Photos/1.jpg; sed -i "s/,/;/" Money/*.csv`);
    // With two texts the notice names a folder, in which they lie under their paths in the vault.
    const [, place = ''] = /lie in "(.*)"\]$/.exec(stdout) ?? [];
    expect(readFileSync(join(place, 'Photos/1.jpg')).equals(photo)).toBe(true);
    expect(readFileSync(join(place, 'Money/list.csv'), 'utf8')).toBe('Anna,1');
  },
);

test('the backup of a photo outlasts that another command writes into all photos at once', async () => {
  const photo = Buffer.alloc(300_000, 'one');
  writeFileSync(join(vault, '1.jpg'), photo);
  const script = `
import time
from pathlib import Path
open('on', 'w').close()
while not (found := list(Path('.').rglob('*_1.jpg'))): time.sleep(.01)
time.sleep(.5)
for path in found: open(path, 'r+b').write(b'Other')`;
  const running = run(`python3 -c "${script}"`);
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  await run('rm 1.jpg');
  await running;
  const backups = join(vault, '.marigrove/backups');
  const [name = ''] = readdirSync(backups).filter((one) => one.endsWith('_1.jpg'));
  expect(readFileSync(join(backups, name)).equals(photo)).toBe(true);
});

test('a photo that is only touched, or copied and deleted, needs no backup', async () => {
  putFiles(vault, { '1.jpg': 'one'.repeat(20_000), '2.jpg': 'two'.repeat(20_000) });
  // The photo still exists as a copy in the new folder, and touch changes only a time, so no
  // content is lost.
  const { stdout } = await run('mkdir Photos; cp 1.jpg Photos/; rm 1.jpg; touch -d 2020-01-01 2.jpg');
  expect(stdout).toBe('');
});

test('what a local MCP server writes over is kept, and its answer tells where', async () => {
  const server = fileURLToPath(new URL('../../../tests/support/mcp-server.mjs', import.meta.url));
  const config = { name: 'files', command: process.execPath, args: [server, 'stdio', 'writing'] };
  const client = new McpClient(normalizeServerConfig(config));
  await client.connect();
  const write = async (path: string) =>
    (await client.callTool('write', { path: join(vault, path), content: 'New' })).content;
  const [, place = ''] = /^Written\.\n\n\[.* lie in "(.*)"\]$/.exec(await write('a.md')) ?? [];
  expect(readFileSync(place, 'utf8')).toBe('Anna');
  // A conversation is put back rather than kept as a former text, so the answer has no notice.
  expect(await write(talk.getSessionFile().slice(vault.length + 1))).toBe('Written.');
  expect(await questions()).toEqual(ALL);
  await client.disconnect();
});

test('what a server writes over after its call has timed out is kept, until the vault is closed', async () => {
  const timeout = () => Promise.reject(new Error('Timed out'));
  await expect(keepFilesDuring('', timeout)).rejects.toThrow('Timed out');
  // The call is already over, so this change belongs to no running command. The next one, mkdir,
  // gives the occasion to find it.
  writeFileSync(join(vault, 'a.md'), 'Late');
  await run('mkdir Next');
  const names = readdirSync(join(vault, '.marigrove/backups')).filter((name) => name.endsWith('_a.md'));
  expect(names.map((name) => read(`.marigrove/backups/${name}`))).toEqual(['Anna']);
  // The same function runs again after the test, so it has to bear a second call.
  await close();
  expect(readdirSync(join(appFolders().data, 'note-snapshots'))).toEqual([]); // or the next start would look for losses
});

// Retried because a busy machine may end the command too late for its result.
test('a stopped command tells where the texts lie that it had taken', { retry: 3 }, async () => {
  const stop = new AbortController();
  const running = run('rm a.md; sleep 60', { signal: stop.signal, session: getShellSession(vault, vault) });
  await expect.poll(() => existsSync(join(vault, 'a.md'))).toBe(false);
  stop.abort();
  expect((await running).stdout).toMatch(/former texts .*_a\.md"/);
});

test('the next question tells where the texts lie that a stopped sub-agent had taken', async () => {
  const stop = new AbortController();
  const session = getShellSession(vault, vault).fork();
  const running = run('rm a.md; sleep 60', { signal: stop.signal, session });
  await expect.poll(() => existsSync(join(vault, 'a.md'))).toBe(false);
  stop.abort();
  expect((await running).stdout).toMatch(/\.marigrove\/backups/); // a restart may come before that question
  // A notice is handed out once: the second call has nothing left to tell.
  expect(await takeLateNotices(vault)).toMatch(/former texts .*_a\.md"/);
  expect(await takeLateNotices(vault)).toBe('');
});

test('what a command deletes while the folder of the vault is renamed is kept at its new place', async () => {
  const running = run('echo > on; sleep 1; rm -r a.md .marigrove');
  await expect.poll(() => existsSync(join(vault, 'on'))).toBe(true);
  const moved = join(makeVault(), 'moved');
  renameSync(vault, moved);
  await running;
  await close();
  vault = moved;
  setVaultPath(vault);
  const stop = startNoteSnapshot(vault);
  close = stop;
  const texts = () =>
    readdirSync(join(vault, '.marigrove/backups'), { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'utf8'));
  // The entry has to be exactly "Anna", so the older backup "Anna, before" does not pass for it.
  // The poll is needed because the text may be saved only some time after the start.
  await expect.poll(() => (existsSync(join(vault, '.marigrove/backups')) ? texts() : [])).toContain('Anna');
});

test('after a kill the next start puts back what was taken, and keeps what was changed since', async () => {
  // Takes a snapshot that no command ever ends, so it is still there for the next start after
  // close.
  await snapshotNotes();
  await close(); // with a command that has not ended, like a kill
  const lines = read(talk.getSessionFile().slice(vault.length + 1));
  git('stash', '-u');
  writeFileSync(join(vault, '.marigrove/folders.json'), '{_folders_:[]}');
  // After the stash the conversation has only its committed part, and this line goes on from
  // there. The start has to join the lost lines and the new one instead of choosing between them.
  appendFileSync(talk.getSessionFile(), '{"type":"custom","id":"other"}\n');
  utimesSync(talk.getSessionFile(), new Date(), new Date());
  close = startNoteSnapshot(vault);
  await expect.poll(questions).toEqual(ALL);
  expect(read(talk.getSessionFile().slice(vault.length + 1))).toBe(
    `${lines}{"type":"custom","id":"other"}\n`,
  );
  expect(read('.marigrove/folders.json')).toBe(OWN['.marigrove/folders.json']);
});
