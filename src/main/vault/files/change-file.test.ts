/*
 * Lets several changes of one file overlap in a temporary vault, through the agent's tools, the
 * note functions and the lock itself. What the file holds at the end shows the order in which they
 * ran and whether one undid another. Later tests block the queue on purpose, with a promise that
 * is released by hand, a named pipe and a change that never ends, to see who has to wait and who
 * goes on.
 */
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';

import { beforeEach, expect, test } from 'vitest';

import type { AgentTool } from '../../ai-tools/define-tool';
import { editFileTool } from '../../ai-tools/edit-file-tool';
import { writeFileTool } from '../../ai-tools/write-file-tool';
import { setVaultPath } from '../current-vault';
import { moveFile, writeVaultFile } from '../notes/note-files';
import { readNotes } from '../notes/note-tree';
import { updateFrontmatter } from '../notes/update-frontmatter';
import { changeFile } from './change-file';

let vault = '';
beforeEach(() => {
  vault = mkdtempSync(join(tmpdir(), 'changes-'));
  setVaultPath(vault);
  mkdirSync(join(vault, 'notes'));
  // A second way to the same folder: changes through "linked" and through "notes" have to share
  // one lock.
  symlinkSync('notes', join(vault, 'linked'));
});
const read = (path: string) => readFileSync(join(vault, path), 'utf8');
const call = (tool: AgentTool, params: Record<string, unknown>, signal?: AbortSignal) =>
  tool.execute('id', params, signal);
const edit = (path: string, old_string: string, new_string: string, signal?: AbortSignal) =>
  call(editFileTool, { path, old_string, new_string }, signal);

test('an edit by the agent and a change of tags at the same moment both arrive', async () => {
  // A lost update depends on timing, so one good round would prove little.
  for (let round = 0; round < 20; round++) {
    writeFileSync(join(vault, 'notes/a.md'), 'one two');
    // The same note is named in four ways: plainly, through the link, through the link and back,
    // and by its full path.
    await Promise.all([
      updateFrontmatter('notes/a.md', { tags: 'first' }),
      edit('linked/a.md', 'one', '1'),
      updateFrontmatter('linked/../notes/a.md', { tags: 'second' }),
      edit(join(vault, 'notes/a.md'), 'two', '2'),
    ]);
    // "first" stands before "second" because the queue keeps the order of the calls, and both
    // edits of the body survive beside the tags.
    expect(read('notes/a.md')).toBe('---\ntags: ["first", "second"]\n---\n1 2');
  }
});

test('a note that is moved takes a running change along, and is not replaced by one that waits', async () => {
  writeFileSync(join(vault, 'a.md'), 'one');
  // The move waits for the new tags at "a.md", and the write waits for the move at "new/b.md".
  await Promise.all([
    updateFrontmatter('a.md', { tags: 'new' }),
    moveFile('a.md', 'new/b.md'),
    call(writeFileTool, { path: 'new/b.md', content: 'three' }),
  ]);
  expect([existsSync(join(vault, 'a.md')), read('new/b.md')]).toEqual([false, 'three']);
  const backups = readdirSync(join(vault, '.marigrove/backups')).filter((name) => name.endsWith('.md'));
  // The backup made before "three" was written holds the tags too, which proves that the tags
  // arrived before the move and travelled with the note.
  expect(backups.map((name) => read(`.marigrove/backups/${name}`))).toEqual(['---\ntags: ["new"]\n---\none']);
});

test('changes of one file wait for each other, also after a failed or a stopped one; other files do not', async () => {
  writeFileSync(join(vault, 'a.md'), 'one');
  // The first change stays open until `release` is called, so the three after it have to queue.
  let release = () => {};
  const held = changeFile(join(vault, 'a.md'), () => new Promise<void>((resolve) => (release = resolve)));
  const stop = new AbortController();
  const stopped = edit('a.md', 'one', 'stopped', stop.signal);
  const failed = changeFile(join(vault, 'a.md'), () => Promise.reject(new Error('full disk')));
  const last = writeVaultFile('a.md', 'last');
  // Waiting for this write while "a.md" is still held would never end if both files shared one
  // queue.
  await writeVaultFile('b.md', 'at once');
  stop.abort();
  // Gives waiting callbacks a turn, so that a change that wrongly jumps the queue would show in
  // the next line.
  await setImmediate();
  expect(read('a.md')).toBe('one');

  release();
  await expect(failed).rejects.toThrow('full disk');
  // The stopped edit answers with a text about the abort instead of rejecting, and its replacement
  // is never written.
  expect(await stopped).toMatchObject({ content: [{ text: expect.stringContaining('aborted') }] });
  await Promise.all([held, last]);
  expect(read('a.md')).toBe('last');
});

test.skipIf(process.platform === 'win32')('a file that never answers keeps nobody waiting', async () => {
  execFileSync('mkfifo', [join(vault, 'pipe.md')]); // reading a named pipe blocks until somebody writes to it
  await expect(updateFrontmatter('pipe.md', { tags: 'a' })).rejects.toThrow('Not a regular file');
  expect(await readNotes(vault, ['pipe.md'])).toEqual([]);

  const stop = new AbortController();
  await new Promise<void>((start) => {
    // `start` is called from inside the change, so the abort below comes when it is already
    // running. Aborted earlier, it would merely be skipped and never hang.
    const hang = () => new Promise(() => start());
    void changeFile(join(vault, 'notes/a.md'), hang, stop.signal);
  });
  // This write has no signal of its own. It gets its turn because the abort limits how long the
  // queue waits for the hanging change.
  const next = writeVaultFile('notes/a.md', 'new');
  stop.abort();
  await next;
  expect(read('notes/a.md')).toBe('new');
});
