import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import { makeVault, putFiles } from '../../../tests/support/make-vault';
import { buildPerTurnContext } from '../ai/context/per-turn-context';
import { ShellSession } from '../bash/bash-session';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { setVaultPath } from '../vault/current-vault';
import { createBashTool } from './bash-tool';
import { callFrom } from './calling-session';
import { editFileTool } from './edit-file-tool';
import { readNoteContentTool } from './read-note-tool';
import { writeFileTool } from './write-file-tool';

const REFUSAL = { error: 'somebody has changed this file since you last saw it. Read it again' };
const WRITTEN = { backedUp: true };

let vault = '';
let session: MarigroveSessionManager;
beforeEach(async () => {
  vault = makeVault();
  setVaultPath(vault);
  putFiles(vault, { 'essay.md': 'one' });
  session = await MarigroveSessionManager.create(vault);
});

const read = () => readFileSync(join(vault, 'essay.md'), 'utf8');
const change = (text = `${read()} and a line by hand`) => writeFileSync(join(vault, 'essay.md'), text);

async function call(name: string, params: object) {
  const window = { send() {}, sendGrowing() {}, isDestroyed: () => false };
  const bashTool = createBashTool(window, new ShellSession(vault));
  const tools = [readNoteContentTool, writeFileTool, editFileTool, bashTool].map(callFrom(session));
  const tool = tools.find((one) => one.name === name)!;
  const { content } = await tool.execute('1', { path: 'essay.md', ...params });
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}
const write = (content = 'new') => call('write_file', { content });

test('write_file refuses once when somebody has changed what the conversation knows', async () => {
  expect(await write('first')).toMatchObject(WRITTEN); // it never touched the file
  expect(await write('second')).toMatchObject(WRITTEN);
  change();
  expect(await write()).toEqual(REFUSAL);
  expect(read()).toBe('second and a line by hand');
  expect(await write()).toMatchObject(WRITTEN);
});

test('that outlasts a restart, and a vault that lies elsewhere on the other computer', async () => {
  await call('read_note_content', {});
  session.appendUserMessage('hello');
  const file = session.getSessionFile().slice(vault.length);
  const elsewhere = `${vault}-moved`;
  renameSync(vault, elsewhere);
  vault = elsewhere;
  setVaultPath(vault);
  change();
  session = await MarigroveSessionManager.open(join(vault, file), vault);
  expect(await write()).toEqual(REFUSAL);
  session = await MarigroveSessionManager.create(vault);
  expect(await write()).toMatchObject(WRITTEN); // another conversation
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
])('after %s', async (_, steps, answer) => {
  await call('read_note_content', {});
  for (const [name, params] of steps) {
    if (name === 'by hand') change();
    else await call(name, params);
  }
  expect(await write()).toMatchObject(answer);
});

test('a note that the person attaches is known from then on, with all that stands in it', async () => {
  const attach = () => buildPerTurnContext({ vaultPath: vault, session, docRefs: ['essay.md'] });
  await attach();
  change();
  await attach();
  expect(await write()).toMatchObject(WRITTEN);
  change();
  expect(await write()).toEqual(REFUSAL);
});

test('a file that was only read with a command is known as well', async () => {
  mkdirSync(join(vault, 'My notes'));
  writeFileSync(join(vault, 'My notes/a.md'), 'one');
  await call('bash', { command: "cd 'My notes' && cat a.md" });
  writeFileSync(join(vault, 'My notes/a.md'), 'two');
  expect(await call('write_file', { path: 'My notes/a.md', content: 'x' })).toEqual(REFUSAL);
});
