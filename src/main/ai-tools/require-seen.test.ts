/*
 * Checks that the tools change an existing file only when the conversation knows what stands in it
 * now. Before each test a new vault gets an essay.md and a new session that has not read it. The
 * tests then read, write, edit or change the file behind the tools' back through call, which binds
 * the tools to the current session, and compare the answer with REFUSAL or WRITTEN. Several tests
 * put another vault or session into the shared variables, and the calls after that use those.
 */
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import type { CallingAnswer } from '../../platform/agent';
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
 * A true backedUp means that a file was there and has been replaced; a note made new answers with
 * false.
 */
const WRITTEN = { backedUp: true };
let vault = '';
let session: MarigroveSessionManager;
beforeEach(async () => {
  vault = makeVault();
  setVaultPath(vault);
  putFiles(vault, { 'essay.md': 'one' });
  session = await MarigroveSessionManager.create(vault);
});

/**
 * Goes past the tools, so looking at the file here does not count as reading it in the
 * conversation.
 */
const read = () => readFileSync(join(vault, 'essay.md'), 'utf8');
/**
 * The default is worked out at each call, so it adds to whatever the file holds at that moment.
 */
const change = (text = `${read()} and a line by hand`) => writeFileSync(join(vault, 'essay.md'), text);

/**
 * Each call without an answer gets a new object and so stands for an answer of its own. Tests that
 * pass one object to several calls mean calls that the model made together.
 */
async function call(name: string, params: object, answer: CallingAnswer = { callCount: 1 }) {
  const window = { send() {}, sendGrowing() {}, isDestroyed: () => false };
  const bashTool = createBashTool(window, new ShellSession(vault));
  const tools = [readNoteContentTool, writeFileTool, editFileTool, bashTool].map(callFrom(session));
  const tool = tools.find((one) => one.name === name)!;
  // The path comes first so that params can name another file; bash takes no path.
  const input = name === 'bash' ? { ...params } : { path: 'essay.md', ...params };
  const { content } = await tool.execute('1', input, undefined, answer);
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}
const write = (content = 'new') => call('write_file', { content });

test('write_file replaces only what the conversation has last read or written', async () => {
  expect(await write()).toEqual(REFUSAL);
  // The second try is refused too, because a refusal does not show the model what stands in the
  // file.
  expect(await write()).toEqual(REFUSAL);
  await call('read_note_content', {});
  expect(await write('first')).toMatchObject(WRITTEN);
  // No reading is needed in between: what the conversation wrote itself is known to it.
  expect(await write('second')).toMatchObject(WRITTEN);
  change();
  expect(await write()).toEqual(REFUSAL);
  expect(read()).toBe('second and a line by hand');
  await call('read_note_content', {});
  expect(await write()).toMatchObject(WRITTEN);
});

test('that outlasts a restart, and a vault that lies elsewhere on the other computer', async () => {
  await call('read_note_content', {});
  session.appendUserMessage('hello');
  // Kept relative to the vault, because the folder is renamed before the session is opened again.
  const file = session.getSessionFile().slice(vault.length);
  const elsewhere = `${vault}-moved`;
  renameSync(vault, elsewhere);
  vault = elsewhere;
  setVaultPath(vault);
  session = await MarigroveSessionManager.open(join(vault, file), vault);
  expect(await write()).toMatchObject(WRITTEN);
  session = await MarigroveSessionManager.create(vault);
  expect(await write()).toEqual(REFUSAL); // another conversation
});

test('what a summary has replaced has to be read again, but not what is still in the context', async () => {
  // Refused, since nothing has been read yet, so the essay still holds "one".
  await write('ignored');
  await call('read_note_content', {});
  session.appendAssistantMessage([{ type: 'text', text: 'I have read it.' }]);
  const evening = session.appendUserMessage('Write my diary');
  // The context now begins with the evening message. The reading came before that and is gone with
  // the summary.
  session.appendCompaction('They talked.', evening, 100);
  expect(await write()).toEqual(REFUSAL);
  await call('read_note_content', {});
  const answer = session.appendAssistantMessage([{ type: 'text', text: 'Now I know it.' }]);
  // This time the kept part begins with the very message that follows the reading, and the reading
  // still counts.
  session.appendCompaction('They talked.', answer, 100);
  expect(await write()).toMatchObject(WRITTEN);
});

const EDIT = { old_string: 'one', new_string: '1' };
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
    'reading on below an unseen line',
    [
      ['by hand', {}],
      ['read_note_content', { firstLine: 2 }],
    ],
    REFUSAL,
  ],
  ['a command that changes it', [['bash', { command: 'echo two >> essay.md && cat essay.md' }]], REFUSAL],
])('after %s', async (_, steps, answer) => {
  // Each case starts from a known file, so a refusal at the end comes from the steps in between.
  await call('read_note_content', {});
  for (const [name, params] of steps) {
    if (name === 'by hand') change();
    else await call(name, params);
  }
  expect(await write()).toMatchObject(answer);
});

test('an empty note may be filled at once', async () => {
  putFiles(vault, { 'new.md': '' });
  // An empty file holds nothing unseen that could be lost, so it needs no reading.
  expect(await call('write_file', { path: 'new.md', content: 'x' })).toMatchObject(WRITTEN);
});

test('what was composed together with the reading replaces nothing', async () => {
  const answer = { callCount: 3 };
  await call('read_note_content', {}, answer);
  // The model wrote this call before it could see the result of the reading beside it, so the
  // reading helps only from the next answer on.
  expect(await call('write_file', { content: 'new' }, answer)).toEqual(REFUSAL);
  expect(await write()).toMatchObject(WRITTEN);

  await expect(call('read_note_content', { path: 'tea.md' }, answer)).rejects.toThrow('There is no note');
  const tea = (content: string) => call('write_file', { path: 'tea.md', content }, answer);
  expect(await tea('green')).toMatchObject({ backedUp: false });
  // Reading the note in the same answer must not take away what the conversation knows from having
  // written it.
  await call('read_note_content', { path: 'tea.md' }, answer);
  expect(await tea('black')).toMatchObject(WRITTEN);
});

test('a note that somebody has deleted or moved is not made anew at once', async () => {
  await call('read_note_content', {});
  rmSync(join(vault, 'essay.md'));
  // The first try only reports that the note is gone and makes no file. The second one, below,
  // makes it.
  expect(await write()).toEqual({ error: expect.stringContaining('deleted, renamed or moved') });
  expect(existsSync(join(vault, 'essay.md'))).toBe(false);
  expect(await write()).toMatchObject({ backedUp: false });
});

test('a note that the person attaches is known, unless it is too long to be shown whole', async () => {
  // The message has to be there before the context is built, so that the attached note belongs to
  // this question.
  const askWithNote = (question: string) => {
    session.appendUserMessage(question);
    return buildPerTurnContext({ vaultPath: vault, session, docRefs: ['essay.md'] });
  };
  await askWithNote('What do you think of it?'); // stopped before there was an answer
  session.appendUserMessage('Make it shorter'); // with which the model gets only its name
  expect(await write()).toEqual(REFUSAL);
  await askWithNote('Shorter');
  // The note has not changed since the question before, yet it has to count as shown with this one
  // too, as the last test of a stopped question demands.
  await askWithNote('Longer');
  expect(await write()).toMatchObject(WRITTEN);
  change();
  expect(await write()).toEqual(REFUSAL);
  // These are 14,000 characters, too many to be shown whole, so attaching the note does not make
  // it known.
  change('A long diary. '.repeat(1000));
  await askWithNote('And now?');
  expect(await write('A long diary.')).toEqual(REFUSAL);
});

test.each([
  ['outside the vault', '../report.md', Buffer.from('by hand')],
  ['in an older encoding', 'essay.md', Buffer.from('bdf1ccecccecc6f8badcbac3', 'hex')],
  ['that is no text', 'essay.md', Buffer.from([1, 0, 2])],
])('a file %s, which no tool can read, is refused once in an answer', async (_, place, bytes) => {
  const path = join(vault, place);
  writeFileSync(path, bytes);
  const report = (answer?: CallingAnswer) => call('write_file', { path, content: 'new' }, answer);
  const answer = { callCount: 2 };
  // Both calls of the first answer are refused, so that the model learns of it before it decides.
  // As reading cannot help here, the next answer may replace the file.
  expect(await report(answer)).toEqual(REFUSAL);
  expect(await report(answer)).toEqual(REFUSAL);
  expect(await report()).toMatchObject(WRITTEN);
  writeFileSync(path, bytes);
  // Writing the bytes anew makes it a changed file, and the earlier refusal no longer opens the
  // way.
  expect(await report()).toEqual(REFUSAL);
});

test('a call that a model has only written as text changes no file that the conversation has not read', async () => {
  const written = (name: string, params: object) => call(name, params, { callCount: 1, isWritten: true });
  const edit = { old_string: 'one', new_string: 'two' };
  expect(await written('write_file', { content: 'new' })).toEqual(REFUSAL);
  expect(await written('edit_file', edit)).toEqual(REFUSAL);
  expect(read()).toBe('one');
  // A new note replaces nothing, so even a call written as text may make it.
  expect(await written('write_file', { path: 'tea.md', content: 'green' })).toMatchObject({ path: 'tea.md' });
  await written('read_note_content', {});
  expect(await written('edit_file', edit)).toMatchObject(WRITTEN);
  expect(read()).toBe('two');
});
