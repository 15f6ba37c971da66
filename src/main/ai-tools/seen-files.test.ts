/*
 * Drives the real note and bash tools against a fresh vault on disk and checks when a write is
 * refused because the agent has not seen the text that stands there. The tests go through `call`,
 * which stores tool calls and results in the shared `session`, since later decisions draw on what
 * that session remembers. Who changes a file matters: `change` and `putFiles` stand for somebody
 * outside, `writeFileAtomic` for the program itself, and a bash call for the agent. Order and
 * short pauses count too, because file times are compared with the start of the conversation and
 * of each command.
 */
import { execSync } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { beforeEach, expect, test } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import type { CallingAnswer } from '../../platform/agent';
import { writeFileAtomic } from '../../platform/files';
import { buildPerTurnContext } from '../ai/context/per-turn-context';
import { ShellSession } from '../bash/bash-session';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { setVaultPath } from '../vault/current-vault';
import { createBashTool } from './bash-tool';
import { callFrom } from './calling-session';
import { editFileTool } from './edit-file-tool';
import { readNoteContentTool } from './read-note-tool';
import { writeFileTool } from './write-file-tool';

const REFUSAL = { error: expect.stringContaining('you have not seen all that stands in this file') };
/**
 * Differs from REFUSAL: the agent has read the current text by now, but only in the same answer,
 * so the write was composed without it.
 */
const TOO_LATE = { error: expect.stringContaining('If your text still fits, send it once more') };
/**
 * Also proves that a file stood there before, since a write that makes a new file answers
 * `backedUp: false`.
 */
const WRITTEN = { backedUp: true };
/**
 * The branch is named because later commands go back to `notes`. Name and email go into the
 * repository's own settings, so commits do not depend on the computer's git setup.
 */
const REPOSITORY = 'git init -qb notes && git config user.name Ada && git config user.email ada@example.org';
const COMMIT = 'git add . && git commit -qm Notes';

let vault = '';
let session: MarigroveSessionManager;
/**
 * Answers whose assistant message is already in the session. Calls that share one answer object
 * count as composed together, both here and in `seenFiles`, which keys what was newly read by that
 * object.
 */
const answers = new WeakSet<CallingAnswer>();
// The essay is written before the conversation exists. It therefore counts as older than that, and
// a first write needs no reading.
beforeEach(async () => {
  vault = makeVault();
  setVaultPath(vault);
  putFiles(vault, { 'essay.md': 'one' });
  session = await MarigroveSessionManager.create(vault);
});

const read = () => readFileSync(join(vault, 'essay.md'), 'utf8');
/**
 * Writes past the program's own file functions, so the change looks like one from outside. The
 * default text is built from what stands in the file at the time of the call.
 */
const change = (text = `${read()} and a line by hand`) => writeFileSync(join(vault, 'essay.md'), text);

/** Stores the answer and the result, as a run does. */
async function call(name: string, params: object, id = '1', answer: CallingAnswer = { callCount: 1 }) {
  // The default `answer` is a new object for each call, so a call without one is an answer of its
  // own. Tests that need several calls in one answer pass the same object.
  if (!answers.has(answer)) session.appendAssistantMessage([]);
  answers.add(answer);
  const window = { send() {}, sendGrowing() {}, isDestroyed: () => false };
  const bashTool = createBashTool(window, new ShellSession(vault));
  // `callFrom` ties the tools to the session of this moment, so a test may reopen or replace
  // `session` between two calls.
  const tools = [readNoteContentTool, writeFileTool, editFileTool, bashTool].map(callFrom(session));
  const tool = tools.find((one) => one.name === name)!;
  // The file tools fall back to the essay, and a `path` in `params` wins because it is spread
  // last.
  const input = name === 'bash' ? { ...params } : { path: 'essay.md', ...params };
  const { content } = await tool.execute(id, input, undefined, answer);
  // What a command printed can later prove that a note was seen without being named, so the result
  // must be stored. A tool that throws never gets here and leaves no result.
  session.appendToolResult(id, name, content);
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}
const write = (content = 'new') => call('write_file', { content });

test('write_file refuses until the conversation has seen what somebody has changed', async () => {
  expect(await write('first')).toMatchObject(WRITTEN); // it never touched the file
  expect(await write('second')).toMatchObject(WRITTEN);
  change();
  expect(await write()).toEqual(REFUSAL);
  // A refusal records nothing as seen, so merely repeating the call does not get through.
  expect(await write()).toEqual(REFUSAL);
  expect(read()).toBe('second and a line by hand');
  await call('read_note_content', {});
  expect(await write()).toMatchObject(WRITTEN);
});

test('that outlasts a restart, and a vault that lies elsewhere on the other computer', async () => {
  await call('read_note_content', {});
  session.appendUserMessage('hello');
  // Keeps only the part below the vault, because the session file moves along with the folder.
  const file = session.getSessionFile().slice(vault.length);
  const elsewhere = `${vault}-moved`;
  renameSync(vault, elsewhere);
  vault = elsewhere;
  setVaultPath(vault);
  change();
  // What was seen has to come back from the session file and still fit the essay, although its
  // absolute path is now another.
  session = await MarigroveSessionManager.open(join(vault, file), vault);
  expect(await write()).toEqual(REFUSAL);
  session = await MarigroveSessionManager.create(vault);
  expect(await write()).toMatchObject(WRITTEN); // another conversation
});

const EDIT = { old_string: 'one', new_string: '1' };
// Each row holds steps that run after a first reading, and the answer to a full write after them.
// With `head -c 3` only 3 of the 22 characters of "one and a line by hand" are shown, so the file
// is stored as seen in part and the write is refused. The checkout by git passes because the
// digest of "one" was already among those seen.
test.each<[string, [string, object][], object]>([
  ['an edit of its own', [['edit_file', EDIT]], WRITTEN],
  [
    'an edit beside an unseen line',
    [
      ['by hand', {}],
      ['edit_file', EDIT],
    ],
    REFUSAL,
  ],
  [
    'a command that shows the new text',
    [
      ['by hand', {}],
      ['bash', { command: 'cat essay.md' }],
    ],
    WRITTEN,
  ],
  [
    'a command that shows a part',
    [
      ['by hand', {}],
      ['bash', { command: 'head -c 3 "essay.md"' }],
    ],
    REFUSAL,
  ],
  [
    'reading on below an unseen line',
    [
      ['by hand', {}],
      ['read_note_content', { firstLine: 2 }],
    ],
    REFUSAL,
  ],
  ['a command that changes it', [['bash', { command: 'cd . && echo x >> essay.md' }]], WRITTEN],
  [
    'a command that changes it without its name',
    [['bash', { command: 'for note in *.md; do echo x >> "$note"; done' }]],
    WRITTEN,
  ],
  [
    'a command that brings back an earlier text of its own',
    [
      ['bash', { command: `${REPOSITORY} && ${COMMIT}` }],
      ['edit_file', EDIT],
      ['bash', { command: 'git checkout -q essay.md' }],
    ],
    WRITTEN,
  ],
  [
    'such a command that changes an unseen line',
    [
      ['by hand', {}],
      ['bash', { command: 'for note in *.md; do echo x >> "$note"; done' }],
    ],
    REFUSAL,
  ],
])('after %s', async (_, steps, answer) => {
  await call('read_note_content', {});
  for (const [name, params] of steps) {
    // No tool has this name; it stands for a person who edits between two calls.
    if (name === 'by hand') change();
    else await call(name, params);
  }
  expect(await write()).toMatchObject(answer);
});

test.each(['sleep 0.3; head -c 3 essay.md', 'sleep 0.3'])(
  'what the program writes during the command %j comes from somebody else',
  async (command) => {
    await call('read_note_content', {});
    const running = call('bash', { command });
    // Puts the write in the middle of the 300 ms sleep, after the state before the command was
    // taken and before the one after it.
    await wait(150);
    // The first command then prints 3 of these 11 characters, which is only a part; the second
    // shows nothing, so the digest of "one" no longer fits.
    await writeFileAtomic(join(vault, 'essay.md'), 'one and two');
    await running;
    expect(await write()).toEqual(REFUSAL);
  },
);

test('what the program writes during a command stays unseen when the command writes, too', async () => {
  await call('read_note_content', {});
  const running = call('bash', { command: 'sleep 0.3; echo three >> essay.md' });
  await wait(150);
  // The command appends to this text afterwards. The file's last state written by the program
  // differs from the one noted before the command, so the whole change is not credited to the
  // command.
  await writeFileAtomic(join(vault, 'essay.md'), 'one and two');
  await running;
  expect(await write()).toEqual(REFUSAL);
});

test.each([
  ['git checkout -q -'],
  ['git checkout -q - && head -c 3 essay.md && git log --oneline -- new.md'],
  ['./sync.sh && wc -l essay.md new.md'],
  ['sh -c "git checkout -q -"', 'Sub'],
])('what %j brings was written by others', async (command, cwd = '') => {
  // The script hides git from the words of the command, and the note in `Sub` makes git keep that
  // folder, which one row uses as its working folder.
  putFiles(vault, { 'sync.sh': '#!/bin/sh\ngit checkout -q -', 'Sub/a.md': 'a' });
  chmodSync(join(vault, 'sync.sh'), 0o755);
  const change = 'echo two >> essay.md && echo Fresh > new.md';
  // Leaves the work tree one commit back: the essay is "one" again and `new.md` is gone. `git
  // checkout -` then returns to the branch and brings both newer texts.
  await call('bash', {
    command: `${REPOSITORY} && ${COMMIT} && ${change} && ${COMMIT} && git checkout -q HEAD~1`,
  });
  await call('read_note_content', {});
  session.appendUserMessage('Bring the newest notes, and add a part');
  await call('bash', { command, cwd });
  expect(await write()).toEqual(REFUSAL);
  expect(await call('write_file', { path: 'new.md', content: 'Mine' })).toEqual(REFUSAL);
});

/** A colleague's repository and a clone of it in the folder "Team", where the agent knows the plan. */
async function shareTeam() {
  const hub = join(makeVault(), 'hub');
  const begin = `printf '1\\n2\\n3\\n4\\n5\\n' > Plan.md && ${COMMIT} && git clone -q --bare . ${hub}`;
  await call('bash', { command: `mkdir ../$(basename ${vault})-theirs` });
  const theirs = `${vault}-theirs`;
  await call('bash', { command: `cd ${theirs} && ${REPOSITORY} && ${begin} && cd ${vault}` });
  // In an existing clone `git init` overwrites nothing; what counts here is the name and email for
  // the commits that follow.
  await call('bash', { command: `git clone -q ${hub} Team && cd Team && ${REPOSITORY} && cd ..` });
  await call('read_note_content', { path: 'Team/Plan.md' });
  await call('write_file', { path: 'Team/Plan.md', content: '1\n2\n3\n4\n5\nmine\n' });
  const push = `${COMMIT} && git push -q ${hub} notes`;
  // Runs outside the bash tool, so the session learns nothing of it. The copy that `sed` leaves
  // must go before `git add .` would commit it.
  execSync(`echo Theirs > Log.md && sed -i.old 1s/1/theirs/ Plan.md && rm Plan.md.old && ${push}`, {
    cwd: theirs,
  });
}
const MINE = 'git add -A && git commit -qm Mine';

test.each([
  `cd Team && ${MINE} && git pull -q --no-rebase --no-edit`,
  `cd Team && ${MINE} && git pull -q --no-rebase --no-edit && echo "- done" >> Plan.md && echo x >> Log.md`,
  `cd Team && sh -c "${MINE} && git pull -q --no-rebase --no-edit"`,
  `git -C Team add -A && git -C Team commit -qm Mine && git -C Team pull -q --rebase`,
  `cd Team && ${MINE} && git fetch -q && git merge -q --squash origin/notes && git commit -qm Theirs`,
])('a line that %j brings into another repository is not replaced unseen', async (command) => {
  session.appendUserMessage('Extend our plan');
  await shareTeam();
  // A pull that failed would bring nothing, and the refusals below would then prove nothing about
  // merged lines.
  expect(await call('bash', { command })).toMatchObject({ exitCode: 0 });
  expect(readFileSync(join(vault, 'Team/Plan.md'), 'utf8')).toContain('theirs');
  // The plan was known before the pull and the log was not, so both a changed and a new file are
  // covered.
  for (const path of ['Team/Plan.md', 'Team/Log.md'])
    expect(await call('write_file', { path, content: 'x' })).toEqual(REFUSAL);
});

// A file counts as made by a command only if its change, modification and birth times all fall
// within it. `chmod` renews just the first, while `sed -i` makes a new file with new times, which
// is why `REPLACES` excludes it.
test.each([
  ['chmod -R u+rw .', 'Rent.md'],
  ['sed -i.old s/a/b/ *.md', 'Rent.md'],
  ['for note in R*.md; do echo more >> "$note"; done', 'Rent.md'],
  ['mv Inbox/*.md .', 'Mail.md'],
  ['mv Rent.md Flat.md', 'Flat.md'],
])('%j makes no note of a person the own text of the agent', async (command, path) => {
  session.appendUserMessage('Tidy up');
  await wait(10);
  putFiles(vault, { 'Rent.md': 'Flat: 900', 'Inbox/Mail.md': 'Call Ada back' });
  // The window of a command opens 10 ms before its start, as file clocks lag a little. Without
  // this pause the person's notes could fall into it and pass as the agent's own.
  await wait(20);
  expect(await call('bash', { command })).toMatchObject({ exitCode: 0 });
  expect(await call('write_file', { path, content: 'x' })).toEqual(REFUSAL);
});

test('a note is known once a command has shown all of it, also without its name, until somebody changes it', async () => {
  session.appendUserMessage('Read my diary');
  const cat = (answer?: CallingAnswer) =>
    call('bash', { command: 'for day in D*.md; do cat $day; done' }, '1', answer);
  const writeDay = (answer?: CallingAnswer) =>
    call('write_file', { path: 'Day.md', content: 'Rain' }, '1', answer);
  await wait(10);
  putFiles(vault, { 'Day.md': '# Monday\n\n"Sun"\n', 'Dear.md': 'Ada,' });
  await wait(20);
  // Shared by the command and the first write, so that write counts as composed before the output
  // was known.
  const answer = { callCount: 2 };
  await cat(answer);
  expect(await writeDay(answer)).toEqual(REFUSAL); // composed before
  // "Ada," has 4 characters, below the 10 from which a text in some output counts as proof.
  expect(await call('write_file', { path: 'Dear.md', content: 'Bob,' })).toEqual(REFUSAL); // such a word stands anywhere
  await wait(10);
  // With 13 characters this is long enough to count and is contained in the earlier output, so the
  // refusal must come from its having changed since.
  putFiles(vault, { 'Day.md': '# Monday\n\n"Su' }); // a part of what was shown
  await wait(20);
  expect(await writeDay()).toEqual(REFUSAL);
  putFiles(vault, { 'Day.md': '# Monday\n\nFog' });
  await wait(20);
  await cat();
  expect(await writeDay()).toMatchObject(WRITTEN);
});

test('an empty note may be filled in the answer that reads it', async () => {
  session.appendUserMessage('Fill my new note');
  await wait(10);
  putFiles(vault, { 'new.md': '' });
  // One answer for both calls would normally be too late, but an empty file is never added to the
  // newly read ones: there is nothing in it to lose.
  const answer = { callCount: 2 };
  await call('read_note_content', { path: 'new.md' }, '1', answer);
  expect(await call('write_file', { path: 'new.md', content: 'x' }, '1', answer)).toMatchObject(WRITTEN);
});

test.each([
  'git checkout -q -b fresh && echo a > k.md && git add . && git commit -qm merge',
  'echo a > k.md && git add k.md && git reset -q k.md',
  'git merge -q later && echo a > k.md',
  'echo a > k.md && git add -A && git restore --staged essay.md',
  'echo a > k.md && git checkout -q -- essay.md',
  'echo x >> essay.md; git stash -q; echo a > k.md; git stash pop -q',
  'echo a > k.md; rsync -a k.md backup/',
  'echo a > k.md; for file in *.md; do cp "$file" "$file.bak"; echo "patch it" >> "$file"; done',
  `echo a > k.md && ${COMMIT} && git pull -q --rebase . notes`,
])('what the agent writes itself is its own also in %j', async (command) => {
  // `new.md` lies only on the branch `later`, so it appears in the vault only if a command merges
  // that branch.
  const later = `git checkout -qb later && echo new > new.md && ${COMMIT} && git checkout -q notes`;
  await call('bash', { command: `${REPOSITORY} && ${COMMIT} && ${later}` });
  await call('read_note_content', {});
  session.appendUserMessage('Write a note');
  // The agent's own line goes to the essay in the same command, so words of git in it must not
  // make that line look like somebody else's.
  await call('bash', { command: `${command} && echo two >> essay.md` });
  expect(await write()).toMatchObject(WRITTEN);
  expect(await call('write_file', { path: 'k.md', content: 'b' })).toMatchObject(WRITTEN);
  // True for the row that merges `later`: the merged note stays unseen even though the agent's own
  // files beside it are known.
  if (existsSync(join(vault, 'new.md'))) {
    expect(await call('write_file', { path: 'new.md', content: 'b' })).toEqual(REFUSAL);
  }
});

test.each([
  'git merge later',
  'sh -c "git merge later"',
  'git checkout later essay.md',
  'git restore -s later -- "essay.md"',
  'git worktree add -q ../$$ later && cp ../$$/*.md .',
])('what %j puts into a note that the agent knows was written by others', async (command) => {
  const commit = (text: string) => `echo ${text} > essay.md && ${COMMIT}`;
  const begin = `${REPOSITORY} && ${COMMIT} && git checkout -qb later && ${commit('two')}`;
  // Both branches now change the same line: "one" became "two" on `later` and "three" on `notes`.
  await call('bash', { command: `${begin} && git checkout -q notes && ${commit('three')}` });
  await call('read_note_content', {});
  // The exit code is not checked, because `git merge later` stops with a conflict here and still
  // writes the other text into the essay.
  await call('bash', { command });
  expect(await write()).toEqual(REFUSAL);
});

test('a note that the agent has seen without its name is not replaced when a person has changed it since', async () => {
  session.appendUserMessage('Read my notes');
  await call('bash', { command: 'cat *.md' });
  await wait(10);
  change();
  await wait(10);
  // The change lies between the two questions. Were the conversation dated from this later one,
  // the file would seem older than it and the write would pass.
  session.appendUserMessage('Correct the typo');
  expect(await write()).toEqual(REFUSAL);
});

test('a note that a command of the agent has just made is its own', async () => {
  session.appendUserMessage('Begin two chapters');
  // The loop builds the names, so the command names neither chapter; they are known only by their
  // times falling within the command.
  const command = 'for number in 1 2; do echo "# Chapter" > "Chapter $number.md"; done';
  await call('bash', { command: `${command}; ${REPOSITORY} && ${COMMIT}` });
  // This may follow the command so closely that the times alone do not tell them apart, so a
  // change by the program itself is asked about separately.
  await writeFileAtomic(join(vault, 'Chapter 2.md'), 'Typed by a person');
  session.appendUserMessage('Go on');
  // Reopening shows that the writing times of commands are stored with the session, not just held
  // in memory.
  session = await MarigroveSessionManager.open(session.getSessionFile(), vault);
  expect(await call('write_file', { path: 'Chapter 1.md', content: 'Once' })).toMatchObject(WRITTEN);
  expect(await call('write_file', { path: 'Chapter 2.md', content: 'Then' })).toEqual(REFUSAL);
});

test('a note that has come into being since the question is not replaced unseen', async () => {
  session.appendUserMessage('Write my journal');
  expect(await write()).toMatchObject(WRITTEN); // it was there before
  putFiles(vault, { 'journal.md': 'Somebody else was quicker.', 'empty.md': '' });
  // Though newer than the question, an empty file counts as seen, because replacing it loses
  // nothing.
  expect(await call('write_file', { path: 'empty.md', content: 'Today' })).toMatchObject(WRITTEN);
  const writeJournal = () => call('write_file', { path: 'journal.md', content: 'Today' });
  expect(await writeJournal()).toEqual(REFUSAL);
  await call('read_note_content', { path: 'journal.md' });
  expect(await writeJournal()).toMatchObject(WRITTEN);
});

test('a note that somebody has deleted or moved is not made anew at once, but one that the agent has moved is', async () => {
  await call('read_note_content', {});
  await call('bash', { command: 'mkdir Old && mv *.md Old' });
  // The moved note has a new path but the same digest, and a digest seen at one path counts at
  // another.
  expect(await call('write_file', { path: 'Old/essay.md', content: 'two' })).toMatchObject(WRITTEN);
  // After its own move the agent is known to know that the old path is empty, so the note is made
  // anew without a warning.
  expect(await write('one')).toMatchObject({ backedUp: false });
  rmSync(join(vault, 'essay.md'));
  // This answer is given once: it marks the path as gone, which lets the same call through two
  // lines further on.
  expect(await write()).toEqual({ error: expect.stringContaining('deleted, renamed or moved') });
  expect(existsSync(join(vault, 'essay.md'))).toBe(false);
  expect(await write()).toMatchObject({ backedUp: false });
});

test('in a conversation of another program a note is known as it was when that began', async () => {
  session.appendUserMessage('Read my essay');
  // A tool that is not among those here leaves no digest, so only the time of the change against
  // the start of the conversation can decide.
  session.appendAssistantMessage([{ type: 'toolCall', name: 'open_note', arguments: { file: 'essay.md' } }]);
  await wait(10);
  change();
  await wait(10);
  session.appendUserMessage('Add a part');
  expect(await write()).toEqual(REFUSAL);
});

test('a note that the person attaches is known from then on, with all that stands in it', async () => {
  const attach = () => buildPerTurnContext({ vaultPath: vault, session, docRefs: ['essay.md'] });
  await attach();
  change();
  // Attaching again must replace the digest of the first time, or the text added in between would
  // still count as unseen.
  await attach();
  expect(await write()).toMatchObject(WRITTEN);
  change();
  expect(await write()).toEqual(REFUSAL);
});

test('outside the vault, where only commands read, the next answer writes', async () => {
  const path = join(makeVault(), 'report.md');
  const report = (answer?: CallingAnswer) => call('write_file', { path, content: 'new' }, '1', answer);
  await report();
  writeFileSync(path, 'by hand');
  const answer = { callCount: 2 };
  expect(await report(answer)).toEqual(REFUSAL);
  // No reading lies between these calls. After the first refusal the current text counts as read
  // in this answer, so only a call of a later answer may replace it.
  expect(await report(answer)).toEqual(TOO_LATE);
  expect(await report()).toMatchObject(WRITTEN);
});

test('of a long note that the person attaches, nothing is lost that the model was not shown', async () => {
  // Makes 14,000 characters, more than the attachment shows to the model, so the note is stored as
  // seen in part.
  change('A long diary. '.repeat(1000));
  await buildPerTurnContext({ vaultPath: vault, session, docRefs: ['essay.md'] });
  expect(await write('A long diary.')).toEqual(REFUSAL);
  // An edit names the text it replaces and keeps the rest, so it may run where a full write would
  // drop unseen lines.
  expect(
    await call('edit_file', { old_string: 'A long', new_string: 'My', replace_all: true }),
  ).toMatchObject(WRITTEN);
});

test('a long note that the person attaches is known once the model has read on, unless its beginning has changed', async () => {
  const readOn = () => call('read_note_content', { firstLine: 600 });
  // The second round uses another text, so nothing known from the first can help it.
  for (const diary of ['A long diary.\n', 'My long diary.\n']) {
    change(diary.repeat(1000));
    await buildPerTurnContext({ vaultPath: vault, session, docRefs: ['essay.md'] });
    // Names the note but shows one line only. Such a piece must not reset how far the beginning
    // has already been seen.
    await call('bash', { command: 'grep -m1 diary essay.md' });
    change(`By hand. ${read()}`);
    await readOn();
    expect(await write()).toEqual(REFUSAL);
    await buildPerTurnContext({ vaultPath: vault, session, docRefs: ['essay.md'] });
    await readOn();
    expect(await write()).toMatchObject(WRITTEN);
  }
});

test('what was composed together with the reading replaces nothing that was unseen then', async () => {
  const answer = { callCount: 2 };
  const callAtOnce = (name: string, params: object) => call(name, params, '1', answer);
  await callAtOnce('bash', { command: 'sed -n 1,200p essay.md' });
  expect(await callAtOnce('write_file', { content: 'new' })).toEqual(TOO_LATE);
  // Allowed in the same answer, because an edit carries the old text and fails to match if it is
  // wrong; the full write after it is still too late.
  expect(await callAtOnce('edit_file', EDIT)).toMatchObject(WRITTEN);
  expect(await callAtOnce('write_file', { content: 'new' })).toEqual(TOO_LATE);
  expect(await write()).toMatchObject(WRITTEN);

  await expect(callAtOnce('read_note_content', { path: 'tea.md' })).rejects.toThrow('There is no note');
  expect(await callAtOnce('write_file', { path: 'tea.md', content: 'green' })).toMatchObject({
    path: 'tea.md',
  });
  // The agent's own new file is not something it has read, so the same answer may replace it.
  expect(await callAtOnce('write_file', { path: 'tea.md', content: 'black' })).toMatchObject(WRITTEN);
  putFiles(vault, { 'tea.md': 'white' });
  await callAtOnce('bash', { command: 'cat tea.md' });
  expect(await callAtOnce('write_file', { path: 'tea.md', content: 'black' })).toEqual(TOO_LATE);
});

test('a reading that has failed is none', async () => {
  await call('read_note_content', {});
  writeFileSync(join(vault, 'essay.md'), Buffer.from('bdf1ccecccecc6f8badcbac3', 'hex')); // Chinese in GBK
  // The call throws after a glance at bytes that it cannot decode, and must not store their digest
  // as seen.
  await expect(call('read_note_content', {})).rejects.toThrow('UTF-8');
  expect(await write()).toEqual(REFUSAL);
  // The file is decoded before it is compared with the output, so the converted text matches
  // although the bytes differ.
  await call('bash', { command: 'iconv -f GBK -t UTF-8 essay.md' });
  expect(await write()).toMatchObject(WRITTEN);
});

test('a long note is known once the agent has read all of its parts, and not when it has left one out', async () => {
  const days = Array.from({ length: 200 }, (_, day) => `Day ${day}: nothing happened`);
  await write(days.join('\n'));
  change(days.with(100, 'By hand').join('\n'));
  await call('bash', { command: 'head -n 80 essay.md' });
  await call('read_note_content', { firstLine: 120 });
  expect(await write()).toEqual(REFUSAL);
  await call('bash', { command: 'sed -n 70,150p essay.md' });
  await call('read_note_content', { firstLine: 120 });
  expect(await write()).toMatchObject(WRITTEN);
});

test.each(['cat', 'cat -n', 'grep -n ""', 'nl'])(
  '%s shows a note with the line ends of Windows',
  async (command) => {
    await call('read_note_content', {});
    // "2: two" looks like a line number added by a command. The output is therefore searched both
    // as it is and with one number taken off each line, and carriage returns are dropped on both
    // sides.
    change('one\r\n\r\n2: two\r\n');
    await call('bash', { command: `${command} essay.md` });
    expect(await write()).toMatchObject(WRITTEN);
  },
);

test('a call that a model has only written as text changes no file that the conversation has not read', async () => {
  const written = (name: string, params: object) =>
    call(name, params, '1', { callCount: 1, isWritten: true });
  const edit = { old_string: 'one', new_string: 'two' };
  expect(await written('write_file', { content: 'new' })).toMatchObject({
    error: expect.stringContaining('Read it first'),
  });
  // Names the file but prints none of its text, so the file stays unknown.
  await call('bash', { command: 'ls -l essay.md' });
  expect(await written('edit_file', edit)).toMatchObject(REFUSAL);
  expect(read()).toBe('one');
  // Nothing stands at this path, so there is nothing to read first.
  expect(await written('write_file', { path: 'tea.md', content: 'green' })).toMatchObject({ path: 'tea.md' });
  await written('read_note_content', {});
  expect(await written('edit_file', edit)).toMatchObject(WRITTEN);
  expect(read()).toBe('two');
  // Has 5,000,003 bytes, just above the limit of 5,000,000 for a digest. The state of the file is
  // stored in its place, which is enough for it to count as read.
  putFiles(vault, { 'long.md': `one${' '.repeat(5_000_000)}` });
  await written('read_note_content', { path: 'long.md' });
  expect(await written('edit_file', { path: 'long.md', ...edit })).toMatchObject(WRITTEN);
});

test('a word of a command may be longer than any path', async () => {
  // Words of a command are tried as paths, and one this long makes the file system fail; that has
  // to mean "no such file" and not stop the command.
  expect(await call('bash', { command: `echo ${'x'.repeat(5000)} | wc -c` })).toMatchObject({ exitCode: 0 });
});

test('a file that was only read with a command is known as well', async () => {
  mkdirSync(join(vault, 'My notes'));
  writeFileSync(join(vault, 'My notes/a.md'), 'one');
  // The note is found only if the quoted folder name and the `cd` are both followed, since `a.md`
  // does not lie in the vault's top folder.
  await call('bash', { command: "cd 'My notes' && cat a.md" });
  writeFileSync(join(vault, 'My notes/a.md'), 'two');
  expect(await call('write_file', { path: 'My notes/a.md', content: 'x' })).toEqual(REFUSAL);
});
