/*
 * Plays what can happen to memories that are kept twice, as rows of a SQLite store and as Markdown
 * notes in a vault, and checks that one side follows the other. The tests act through the requests
 * of the screen (`ask`), through the tools of the agent, or by changing files behind the program's
 * back; `memory.entry` then shows the row, and `memory.notes` and `memory.read` show the files. A
 * callback given to `memory.reopen` runs while the program is closed, so its change is met at the
 * next start. Changes made while the program is open are mostly polled for, because they arrive by
 * a later report. Backups, the JSON list of all memories and the aggregated notes are checked
 * along the way.
 */
import {
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

import Database from 'better-sqlite3';
import { expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import {
  ask,
  MEMORY_FOLDER,
  memoryItem,
  openMemory,
  playEmbeddings,
} from '../../../tests/support/played-memory';
import { IPC_CHANNELS as CHANNELS } from '../../shared/ipc-channels';
import { editFileTool } from '../ai-tools/edit-file-tool';
import { saveMemoryTool } from '../ai-tools/memory-tools';
import { writeFileTool } from '../ai-tools/write-file-tool';
import { buildPerTurnContext } from '../ai/context/per-turn-context';
import { memoryPinnedSection } from '../system-prompt/sections/memory-pinned';
import { markMemory } from './memories';
import type { MemoryStore } from './memory-list';
import { getMemoryDir, readEntryFile } from './notes/memory-notes';
import {
  bumpRecall,
  getMemorySummaries,
  listShownEntries,
  memoryPathOf,
  noticeDamage,
  upsertMemorySummary,
} from './store/memory-db';
import { computeContentHash } from './store/memory-entry-utils';
import { memoryThread } from './store/memory-thread';

/**
 * Cuts the reply down to tuples that `toEqual` can compare, in the order of the reply. Tests that
 * expect a change of a note here without polling also check that the request itself reads the
 * change in.
 */
const list = async () =>
  (await ask(CHANNELS.MEMORY_LIST)).map(({ id, content, enabled }) => [id, content, enabled]);
/**
 * Reads and writes the file whole. A `replace` whose pattern is not found writes the same text
 * back without any error, so the patterns in these tests must match the properties of a note
 * exactly.
 */
const edit = (path: string, change: Change) => writeFileSync(path, change(readFileSync(path, 'utf8')));
type Change = (text: string) => string;
/** Until a change of a note is reported and read in. */
const POLL = { timeout: 5000 };
/**
 * Builds the expected file name from the text alone: `Likes tea` gives `Likes-tea-`, the hash of
 * the content and `.md`. Just spaces are replaced here, so a text with dots or slashes needs its
 * name written out in the test.
 */
const nameOf = (content: string) =>
  `${content.slice(0, 24).replaceAll(' ', '-')}-${computeContentHash(content)}.md`;

test('the note of a memory can be edited, with the program open or closed; the list follows', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  const path = join(memory.folder, 'general', nameOf('Likes tea'));
  // Taken before the edits, so that `created_at` can be compared afterwards: an edit of the note
  // must not make the memory a new one.
  const row = memory.entry('a');

  // The inserted lines end in `\r\n`, as some editors write them, and add a property that the
  // person made up. Both must be read without loss; the note that the program writes later has
  // plain `\n` there.
  edit(path, (text) => text.replace('source: user', 'source: agent\r\ntags:\r\n  - drinks'));
  edit(path, (text) => text.replace('Likes tea', 'Likes coffee'));
  await expect.poll(() => memory.entry('a')?.content).toBe('Likes coffee');
  expect(memory.entry('a')).toMatchObject({ source: 'agent', created_at: row?.created_at });
  expect(await list()).toEqual([
    ['a', 'Likes coffee', true],
    ['b', 'Likes rain', true],
  ]);

  // The next change on the screen moves the note, and what a person added to it goes along.
  await ask(CHANNELS.MEMORY_TOGGLE, 'a');
  expect(existsSync(path)).toBe(false);
  const moved = `general/${nameOf('Likes coffee')}`;
  expect(memory.notes()).toEqual([moved, `general/${nameOf('Likes rain')}`]);
  expect(memory.read(moved)).toContain('enabled: false\ntags:\n  - drinks\n---\n\nLikes coffee\n');

  await memory.reopen(() => {
    edit(join(memory.folder, moved), (text) => `\uFEFF${text.replace('Likes coffee', 'Likes cocoa')}`);
    copyFileSync(join(memory.folder, `general/${nameOf('Likes rain')}`), join(memory.folder, 'copy.md'));
    // Until this edit the copy has the id and the text of `b`. The other text is what makes it a
    // memory with an id of its own, while `b` keeps its id.
    edit(join(memory.folder, 'copy.md'), (text) => text.replace('Likes rain', 'Hates rain'));
  });
  const copy = expect.stringMatching(/^[\da-f-]{36}$/); // a copy that says something else is another memory
  // Compared as sets, because the order of the three is not what is tested here.
  expect(new Set(await list())).toEqual(
    new Set([
      [copy, 'Hates rain', true],
      ['a', 'Likes cocoa', false],
      ['b', 'Likes rain', true],
    ]),
  );

  // The copy came from the note of `b`, so deleting `b` has to spare it: one note is left, and it
  // is `copy.md`.
  await ask(CHANNELS.MEMORY_DELETE, 'b');
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect(memory.notes()).toEqual(['copy.md']);
});

// In the last row `$12999` is the first group followed by `2999`, since the pattern has just one
// group: `updated_at: 1970` becomes `updated_at: 2999`. The note is then far newer than the row
// and than the clock, and the toggle must still win over its `enabled: true`.
test.each<[string, Change, string]>([
  ['another text, a second ago', (text) => text.replace('tea', 'rum'), 'Likes rum'],
  ['another text and no properties any more', () => 'Likes tea, says Ada', 'Likes tea, says Ada'],
  ['a later change by another computer', (text) => text.replace(/(updated_at: )1970/, '$12999'), 'Likes tea'],
])('a memory whose note has %s is switched off without harm to the note', async (_, change, text) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const path = join(memory.folder, 'general', nameOf('Likes tea'));
  edit(path, change);
  // Sent right after the edit, without waiting for a report. The row may still hold the old text
  // at this moment, so the change has to start from the note, or it would write the old text over
  // the new one.
  await ask(CHANNELS.MEMORY_TOGGLE, 'a');
  expect(await list()).toEqual([['a', text, false]]);
  // The text may have changed and with it the file name. A second file under the new name, with
  // the old one left behind, would be read as a copy.
  expect(memory.notes()).toHaveLength(1);
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect(memory.notes()).toEqual([]);
});

test('a copy that says something else is another memory, and one that says the same goes at the next start', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const name = `general/${nameOf('Likes tea')}`;
  // Writes the present text of the one note under another name, with the same id in it. Without
  // `change` the copy is identical and counts as surplus.
  const copyTo = (copy: string, change: Change = (text) => text) =>
    writeFileSync(join(memory.folder, copy), change(memory.read(name)));
  await memory.reopen(() => {
    copyTo('general/same.md.sync-conflict-20270101-120000-ABCDEF-and-the-longest-name.md');
    copyTo('tagged.md', (text) => text.replace('enabled: true', 'enabled: true\ntags: drinks'));
    copyTo('off.md', (text) => text.replace('enabled: true', 'enabled: false'));
  });
  // The identical copy is gone, in spite of its long name. The other two say the same text but
  // differ in a property, and that is enough to keep them, since removing them would lose the tag
  // or the switched off state.
  expect(memory.notes()).toEqual([name, 'off.md', 'tagged.md']);
  // Joins text and state, such as `Likes tea,true`, and the set folds equal pairs together. So
  // this checks which pairs exist, not how many memories there are.
  expect(new Set((await list()).map(([, ...rest]) => rest.join()))).toEqual(
    new Set(['Likes tea,true', 'Likes tea,false']),
  );
});

test.each(['open', 'closed'])('with the program %s, a memory is switched off in its note', async (state) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const path = join(memory.folder, 'general', nameOf('Likes tea'));
  const switchOff = () => edit(path, (text) => text.replace('enabled: true', 'enabled: false'));
  if (state === 'open') switchOff();
  else await memory.reopen(switchOff);
  // Polling serves both cases: after a restart the first answer may already be right, while with
  // the program open the report of the change may still be on its way.
  await expect.poll(list).toEqual([['a', 'Likes tea', false]]);
});

test('a deletion that is taken back brings the memory whole, with the newest text of its note', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea', { metadata: { from: 'Ada' } }));
  // The item is taken before the marks, the recalls and the edit of the note. Whatever comes back
  // of those later on cannot stem from the item that is sent again, so the deletion must have kept
  // it.
  const [item] = await ask(CHANNELS.MEMORY_LIST);
  await markMemory(memory.db, 'a', { state: 'pinned', layer: 'pinned' });
  for (let count = 1; count <= 7; count++) bumpRecall(memory.db, 'a', 2000);
  edit(join(memory.folder, 'general', nameOf('Likes tea')), (text) =>
    text.replace('enabled: true', 'enabled: true\ntags: drinks').replace('Likes tea', 'Likes rum'),
  );
  // Deletes without waiting until the edit is read in, so the deletion itself has to look at the
  // note for the newest text.
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect([memory.entry('a'), memory.notes()]).toEqual([null, []]);
  await ask(CHANNELS.MEMORY_CREATE, item!);
  // The item that is sent back still says `Likes tea`. That `Likes rum` is expected shows that the
  // kept memory wins over the item, and count and score stand as the seven recalls left them.
  const whole = { content: 'Likes rum', state: 'pinned', layer: 'pinned', recall_count: 7, score: 0.64 };
  expect(memory.entry('a')).toMatchObject({ ...whole, metadata: { from: 'Ada' } });
  expect(memory.notes().map(memory.read)).toEqual([
    expect.stringContaining('tags: drinks\n---\n\nLikes rum'),
  ]);
  // A new start compares notes and store afresh. A leftover mark of the deletion would take the
  // memory away again here.
  await memory.reopen();
  expect(await list()).toEqual([['a', 'Likes rum', true]]);
});

// Each way of forgetting appears twice, since the open program learns of it by a report and the
// closed one by comparing at the start.
test.each<[state: string, what: string, (path: string) => void]>([
  ['open', 'emptying the text', (path) => edit(path, (text) => text.replace('Is pregnant', ''))],
  ['closed', 'emptying the text', (path) => edit(path, (text) => text.replace('Is pregnant', ''))],
  ['open', 'emptying the note', (path) => writeFileSync(path, '')],
  ['closed', 'emptying the note', (path) => writeFileSync(path, '')],
  ['open', 'deleting the note', (path) => rmSync(path)],
  ['closed', 'deleting the note', (path) => rmSync(path)],
])(
  'with the program %s, %s forgets a memory, and an "Undo" in the editor brings it back',
  async (state, _, change) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Is pregnant', { category: 'preference' }));
    // This memory is switched off, so it belongs in the list but not in what the model is told.
    // That lets the test expect empty texts for both contexts once `a` is forgotten.
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Has no cat', { enabled: false }));
    const path = join(memory.folder, 'preference', nameOf('Is pregnant'));
    // Gathers the three places where a forgotten memory could still be told: the list, the context
    // and the pinned section of the system prompt.
    const told = async () => [
      (await list()).map(([id]) => id),
      await ask(CHANNELS.MEMORY_GET_CONTEXT),
      memoryPinnedSection.buildContent(),
    ];
    const before = readFileSync(path, 'utf8');
    if (state === 'open') change(path);
    else await memory.reopen(() => change(path));
    await expect.poll(told, POLL).toEqual([['b'], '', '']);
    // The file is emptied or gone by now, and still the backup has its former text in full,
    // properties included.
    expect(backups(memory)).toEqual([before]);
    // An editor's "Undo" simply writes the old text to the old path. The id in its properties ties
    // it to the memory `a` again, although that was forgotten a moment ago.
    writeFileSync(path, before);
    await expect.poll(list, POLL).toContainEqual(['a', 'Is pregnant', true]);
    // Forgets the memory a second time, after it was brought back. The emptied note has to be gone
    // as well, not just the row, so that no empty file stays behind.
    await memory.reopen(() => change(path));
    expect([await told(), existsSync(path)]).toEqual([[['b'], '', ''], false]);
  },
);

// One tool empties the whole file and the other takes out just the text and leaves the properties.
// Both count as forgetting.
test.each([
  ['write_file', writeFileTool, { content: '' }],
  ['edit_file', editFileTool, { old_string: 'Is pregnant', new_string: '' }],
])('what the agent forgets with %s is forgotten at once, and for good', async (_, tool, args) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Is pregnant'));
  const path = `${MEMORY_FOLDER}/general/${nameOf('Is pregnant')}`;
  // The arguments of the two tools have different types, and the cast lets one call serve both
  // rows.
  await tool.execute('call', { path, ...args } as never);
  // Asked without polling: the memory must be gone by the time the tool has answered, not when the
  // change of the file is reported.
  expect(await list()).toEqual([]);
  await memory.reopen();
  expect([memory.entry('a'), memory.notes()]).toEqual([null, []]);
});

/**
 * Gives the texts of the kept notes in the order of their file names. Kept JSON lists lie in the
 * same folder and are left out by the ending. The folder must exist, as `readdirSync` throws
 * otherwise, so this is called after something was kept.
 */
const backups = ({ vault }: { vault: string }) => {
  const folder = join(vault, '.marigrove/backups');
  const names = readdirSync(folder).filter((name) => name.endsWith('.md'));
  return names.toSorted().map((name) => readFileSync(join(folder, name), 'utf8'));
};

test('several memories are forgotten at once, and a command that moves the notes forgets none', async () => {
  const memory = await openMemory();
  for (const text of ['Knows Ada', 'Owes Ada money', 'Likes tea', 'Likes rain'])
    await ask(CHANNELS.MEMORY_CREATE, memoryItem(text, text));
  // `Number(true)` is 1, so names with `Ada` sort to the front and the other two follow in their
  // former order. Which of the first two comes first does not matter, as both are emptied.
  const [owes = '', knows = '', ...others] = memory
    .notes()
    .toSorted((a, b) => Number(b.includes('Ada')) - Number(a.includes('Ada')));
  for (const name of [owes, knows]) writeFileSync(join(memory.folder, name), '');
  // Renames the folder right after the notes were emptied, so the program may hear of both
  // together. From its view all four paths vanish, and it has to tell two forgotten memories from
  // two moved ones by what lies under `moved`.
  renameSync(join(memory.folder, 'general'), join(memory.folder, 'moved'));
  const left = async () => (await list()).map(([id]) => String(id)).toSorted();
  await expect.poll(left, POLL).toEqual(['Likes rain', 'Likes tea']);
  // One backup for each forgotten memory. A moved note that was taken for a deleted one would add
  // a third.
  expect(backups(memory)).toHaveLength(2);
  await memory.reopen();
  // The filter on `/` leaves out notes at the top of the folder, such as the aggregated ones. The
  // moved notes stay where the person put them and do not return to `general`.
  expect(memory.notes().filter((name) => name.includes('/'))).toEqual(
    others.map((name) => name.replace('general', 'moved')),
  );
});

test('what a person deletes or corrects lies among the backups, with all that was in its note', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  // Relies on `notes` giving the names in sorted order, in which `Likes-rain` comes before
  // `Likes-tea`.
  const [rain = '', tea = ''] = memory.notes().map((name) => join(memory.folder, name));
  // The tag is written to the file moments before the deletion, so the backup can match only if it
  // is made from the file as it is now, not from an earlier state.
  edit(tea, (text) => text.replace('enabled: true', 'enabled: true\ntags: drinks'));
  const texts = [rain, tea].map((path) => readFileSync(path, 'utf8'));
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  await ask(CHANNELS.MEMORY_UPDATE, 'b', { content: 'Likes snow' });
  // Both sides are sorted by text, because the file names of the backups do not tell which memory
  // came first.
  expect(backups(memory).toSorted()).toEqual(texts.toSorted());
});

test.each(['open', 'closed'])(
  'with the program %s, another text in place of a whole note corrects its memory, here and on other computers',
  async (state) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Adores melons', { category: 'preference' }));
    // The new text has no properties at all, hence no id. Only the path is left to tell which
    // memory is corrected.
    const replace = () =>
      writeFileSync(join(memory.folder, 'preference', nameOf('Adores melons')), 'Likes rum\n');
    if (state === 'open') {
      replace();
      await expect.poll(list).toEqual([['a', 'Likes rum', true]]);
    }
    // With the program open the change has been read in already, and this is a plain restart that
    // must not alter the result.
    await memory.reopen(state === 'closed' ? replace : undefined);
    expect(await list()).toEqual([['a', 'Likes rum', true]]);
    await memory.reopen(() => rmSync(memoryPathOf(memory.vault))); // a computer that knows the notes alone
    // The store is gone, so the category can only come from the vault. It must have outlived the
    // overwriting of the properties. The id is not compared.
    expect(await ask(CHANNELS.MEMORY_LIST)).toMatchObject([{ content: 'Likes rum', category: 'preference' }]);
  },
);

// In the third row `$&` puts the matched line back in, so the text becomes a conflict between
// `Likes tea` and `Likes rum` while the properties stay whole. The row with zeros keeps the length
// of the note, as files can look after a power failure.
test.each<[string, (note: string) => string]>([
  ['cut off', (note) => note.slice(0, 40)],
  ['left undecided by a merge', (note) => `<<<<<<< HEAD\n${note}=======\n>>>>>>> b\n`],
  [
    'left half undecided',
    (note) => note.replace(/Likes tea$/m, '<<<<<<< HEAD\n$&\n=======\nLikes rum\n>>>>>>> b'),
  ],
  ['full of zeros', (note) => '\0'.repeat(note.length)],
])('a memory whose note is %s stays as it is until somebody has mended the note', async (_, damage) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  const path = join(memory.folder, 'general', nameOf('Likes tea'));
  const note = readFileSync(path, 'utf8');
  const damaged = damage(note);
  writeFileSync(path, damaged);
  edit(join(memory.folder, 'general', nameOf('Likes rain')), (text) => text.replace('rain', 'snow'));
  await expect.poll(() => memory.entry('b')?.content, POLL).toBe('Likes snow'); // so the other change is read in, too
  // Meets the damaged note once more at a start, where all notes are compared. The memory must
  // neither be forgotten nor take over a piece of the damaged text.
  await memory.reopen();
  // A toggle would write the note anew and destroy what somebody could still mend, so it is
  // refused. The same goes for marks that the program sets by itself.
  await expect(ask(CHANNELS.MEMORY_TOGGLE, 'a')).rejects.toThrow('cannot be read whole');
  await expect(markMemory(memory.db, 'a', { state: 'stale' })).rejects.toThrow('cannot be read whole');
  // After both refusals the row and the file must be just as before, so neither half of a change
  // may have gone through.
  expect([memory.entry('a'), readFileSync(path, 'utf8')]).toMatchObject([
    { content: 'Likes tea', enabled: true, state: 'active' },
    damaged,
  ]);
  writeFileSync(path, note.replace('tea', 'cocoa'));
  await expect.poll(() => memory.entry('a')?.content, POLL).toBe('Likes cocoa');
  writeFileSync(path, damaged);
  // Deleting is allowed even with a damaged note, since nothing has to be read from it. The
  // damaged text goes to the backups as it is.
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect([existsSync(path), backups(memory)]).toEqual([false, expect.arrayContaining([damaged])]);
});

// The first row names `state` twice, as a merge of two changes can leave it. Marking must write
// one clear value in its place, and must also add the property where it is missing.
test.each([
  ['has other marks from two computers', 'state: pinned\nlayer: semantic\nstate: stale\n'],
  ['names no state', ''],
])('a memory whose note %s can be marked', async (_, marks) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await memory.reopen(() =>
    edit(join(memory.folder, 'general', nameOf('Likes tea')), (text) =>
      text.replace('state: active\n', marks),
    ),
  );
  await markMemory(memory.db, 'a', { state: 'pinned', layer: 'pinned' });
  // The restart reads the note again, so a mark that reached the row but not the file, or stood
  // there beside an old one, would show up here.
  await memory.reopen();
  expect(memory.entry('a')).toMatchObject({ state: 'pinned', layer: 'pinned' });
});

test.each(['open', 'closed'])(
  'with the program %s, a copy that a person is just rewriting outlives the memory',
  async (state) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
    const note = memory.read(`general/${nameOf('Likes tea')}`);
    // The copy carries the id of `a` but another text. With the program open it appears just
    // before the deletion, and with the program closed just after it; in neither case may the
    // deletion of that id take the copy along.
    const copy = () => writeFileSync(join(memory.folder, 'copy.md'), note.replace('Likes tea', 'Likes rum'));
    if (state === 'open') copy();
    await ask(CHANNELS.MEMORY_DELETE, 'a');
    if (state === 'closed') await memory.reopen(copy);
    // Any id will do: what counts is that the rewritten text is there and is the only memory left.
    await expect.poll(list).toEqual([[expect.any(String), 'Likes rum', true]]);
  },
);

test.each(['open', 'closed'])(
  'with the program %s, a note that is moved and its rewritten copy are two memories',
  async (state) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
    const path = join(memory.folder, 'general', nameOf('Likes tea'));
    const change = () => {
      // Copies before the rename, as the old path is gone afterwards. Then two new files claim the
      // same id and no file is left at the known path.
      writeFileSync(join(memory.folder, 'copy.md'), readFileSync(path, 'utf8').replace('tea', 'rum'));
      renameSync(path, join(memory.folder, 'moved.md'));
    };
    if (state === 'closed') await memory.reopen(change);
    else {
      change();
    }
    const texts = async () => new Set((await list()).map(([, text]) => text));
    // Which of the two keeps the id `a` is left open; the texts alone are compared.
    await expect.poll(texts).toEqual(new Set(['Likes rum', 'Likes tea']));
  },
);

test.each(['open', 'closed'])(
  'with the program %s, a correction by a second computer is read in, of which the new note comes first',
  async (state) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
    const path = join(memory.folder, 'general', nameOf('Likes tea'));
    // Stands for the other computer's note: same id, new text, and a name that follows from the
    // new text. A sync service may bring this file before it removes the old one.
    const note = readFileSync(path, 'utf8').replaceAll('Likes tea', 'Likes rum');
    const bringNew = () => writeFileSync(join(memory.folder, 'general', nameOf('Likes rum')), note);
    if (state === 'open') bringNew();
    else await memory.reopen(bringNew);
    // Between the two steps both files exist and say different things, so for now they are two
    // memories. Once the old file goes, one must remain, and it must be the one with the new text.
    await expect.poll(list, POLL).toHaveLength(2);
    if (state === 'open') rmSync(path);
    else await memory.reopen(() => rmSync(path));
    await expect.poll(list, POLL).toEqual([[expect.any(String), 'Likes rum', true]]);
  },
);

test('whatever a memory says, its note says the same, and is not read in again', async () => {
  const memory = await openMemory();
  // Each text looks like something with a meaning in a note or to the code that writes it: blank
  // ends, foreign line ends, a block of properties, a merge conflict, and `$&`, which a
  // replacement string would expand. The `e` with a separate accent must not be merged into the
  // single character.
  const texts = [
    'Likes tea\n\n',
    '  a\r\nb\r\n',
    '---\nid: x\n---\n',
    '<<<<<<< HEAD\na\n=======\nb\n>>>>>>> other',
    'e\u0301 é "quoted": yes # $&',
  ];
  for (const text of texts)
    await ask(
      CHANNELS.MEMORY_CREATE,
      memoryItem(text, text, { category: 'work: "big"', metadata: { a: 1 } }),
    );
  const before = await ask(CHANNELS.MEMORY_LIST);
  // The first round looks at the notes as just written, the second after a restart. `changed` and
  // `surplus` must be empty both times: a text that does not survive the way to the file and back
  // would be taken for a person's edit at every start.
  for (let start = 0; start < 2; start++) {
    const found = await memoryThread(memory.db)('findChangedNotes', MEMORY_FOLDER);
    expect([found, await ask(CHANNELS.MEMORY_LIST)]).toEqual([{ changed: [], surplus: [] }, before]);
    await memory.reopen();
  }
});

test('the first notes of all that a sync service brings are read in while the program is open', async () => {
  const memory = await openMemory();
  // Fails if the folder already exists, so the program must not have made it while there was no
  // memory. It therefore starts without a folder to watch.
  mkdirSync(memory.folder);
  writeFileSync(join(memory.folder, 'tea.md'), '---\nid: a\n---\n\nLikes tea\n');
  expect(await list()).toEqual([['a', 'Likes tea', true]]);
});

test('while another program locks the database, changes wait in their order and hold up nothing else', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const other = new Database(memoryPathOf(memory.vault));
  // `BEGIN IMMEDIATE` takes the write lock at once, without writing anything. Other connections
  // can still read but have to wait with their changes.
  other.exec('BEGIN IMMEDIATE');
  const started = performance.now();
  // Both updates are sent without awaiting the first, so they queue up behind the lock. The last
  // text wins only if they are carried out in the order in which they were sent.
  const changes = ['Likes rum', 'Likes rain'].map((content) => ask(CHANNELS.MEMORY_UPDATE, 'a', { content }));
  await sleep(200);
  // A wait for the lock on this thread would hold up the timer too, and the 200 ms would grow well
  // beyond the limit.
  expect(performance.now() - started).toBeLessThan(1000);
  expect(memory.entry('a')?.content).toBe('Likes tea');
  other.exec('COMMIT');
  other.close();
  await Promise.all(changes);
  expect(memory.entry('a')?.content).toBe('Likes rain');
});

test('a deletion that is taken back while another program locks the database brings the memory back once', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const [item] = await ask(CHANNELS.MEMORY_LIST);
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect(await list()).toEqual([]);
  const other = new Database(memoryPathOf(memory.vault));
  other.exec('BEGIN IMMEDIATE');
  // Not awaited, as it cannot finish before the lock is released below. The pause gives it time to
  // run into the lock, where a second attempt could create the memory twice.
  const undo = ask(CHANNELS.MEMORY_CREATE, item!);
  await sleep(100);
  other.exec('COMMIT');
  other.close();
  await undo;
  await memory.reopen();
  expect([await list(), memory.notes()]).toEqual([
    [['a', 'Likes tea', true]],
    [expect.stringContaining('tea')],
  ]);
});

test('an older database brings nothing back that was deleted, and everything that is in the notes', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('d', 'Owes Ada money'));
  const path = memoryPathOf(memory.vault);
  // Copied while the program is closed. The copy knows `Likes tea` and `Owes Ada money`, but
  // neither `Likes rain` nor the later correction and deletion.
  await memory.reopen(() => copyFileSync(path, `${path}.old`));
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  await ask(CHANNELS.MEMORY_UPDATE, 'a', { content: 'Likes coffee' });
  await ask(CHANNELS.MEMORY_DELETE, 'd');
  // Puts the older state back, as a restored backup or a sync service might. The notes decide now:
  // `a` has its corrected text, `Likes rain` is added from its note, and `d` has no note any more
  // and must not be written anew.
  await memory.reopen(() => renameSync(`${path}.old`, path));
  expect(new Set((await list()).map(([, content]) => content))).toEqual(
    new Set(['Likes coffee', 'Likes rain']),
  );
});

test.each([
  ['missing', (path: string) => rmSync(path)],
  ['no database', (path: string) => writeFileSync(path, 'x'.repeat(5000))],
])('a memory store that is %s comes back from its notes', async (_, damage) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(
    CHANNELS.MEMORY_CREATE,
    memoryItem('b', 'Likes rain', { enabled: false, category: 'preference' }),
  );
  // `file_path` is set to undefined on both sides and so does not count; everything else in the
  // row must be recoverable from the note.
  const before = ['a', 'b'].map((id) => ({ ...memory.entry(id), file_path: undefined }));
  await memory.reopen(() => damage(memoryPathOf(memory.vault)));
  expect(['a', 'b'].map((id) => ({ ...memory.entry(id), file_path: undefined }))).toEqual(before);
  const kept = readdirSync(join(memory.vault, '.marigrove')).filter((name) => name.includes('damaged'));
  // The source text of the function tells the two rows apart. A file that is missing leaves
  // nothing to keep, while an unreadable one is set aside under a name with `damaged`.
  expect(kept).toHaveLength(damage.toString().includes('rmSync') ? 0 : 1);
});

test('a store that is found damaged while it is open is replaced, too', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  // Moves everything from the write-ahead log into the main file, so that `bytes` is the whole
  // database and no log can heal the damage.
  memory.db.pragma('wal_checkpoint(TRUNCATE)');
  const path = memoryPathOf(memory.vault);
  const bytes = readFileSync(path);
  // Zeroes everything from byte 32768 on. The start of the file stays valid, so the store can
  // still be opened and the damage shows only when a later page is read.
  await memory.reopen(() => writeFileSync(path, bytes.fill(0, 8 * 4096)));
  await expect.poll(list).toEqual([['a', 'Likes tea', true]]);
});

test.each([
  ['the agent', () => saveMemoryTool.execute('call', { content: 'Likes rain' })],
  ['a person', () => ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain', { updatedAt: 2000 }))],
])('what %s saves after the disk of the vault was away is in the store of that disk', async (_, save) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  // After the move and the copy the paths are the same but the files are others. An open
  // connection still points to the files in the `-unplugged` folder, and a save through it would
  // succeed and yet be missing from the vault.
  renameSync(memory.vault, `${memory.vault}-unplugged`);
  cpSync(`${memory.vault}-unplugged`, memory.vault, { recursive: true }); // other inodes, as after it came back
  await save();
  expect(await list()).toHaveLength(2);
  // Opens the file at the path anew. This is what shows where the save really went, as the list
  // before could still have been answered by the old connection.
  await memory.reopen();
  expect(listShownEntries(memory.db).map(({ content }) => content)).toEqual(['Likes rain', 'Likes tea']);
});

test.each([
  ['with the next memory', () => ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes snow'))],
  ['at the next start', (memory: Awaited<ReturnType<typeof openMemory>>) => memory.reopen()],
])('a memory that was saved while the vault was away gets its note %s', async (_, goOn) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  renameSync(memory.vault, `${memory.vault}-unplugged`);
  // The save must succeed though its note cannot be written now. It must also leave nothing at the
  // place of the vault, as the rename back fails on a folder that has files in it.
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  renameSync(`${memory.vault}-unplugged`, memory.vault);
  await goOn(memory);
  await expect.poll(memory.notes).toContain(`general/${nameOf('Likes rain')}`);
});

test('nothing is read from the store of a disk that is gone', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  renameSync(memory.vault, `${memory.vault}-unplugged`);
  // `memoryThread` throws right away and not through a promise, hence the wrapping function; the
  // requests below reject instead.
  expect(() => memoryThread(memory.db)).toThrow('cannot be found');
  await expect(ask(CHANNELS.MEMORY_LIST)).rejects.toThrow('cannot be found'); // not an empty list
  await expect(ask(CHANNELS.MEMORY_REINDEX)).rejects.toThrow('cannot be found');
  renameSync(`${memory.vault}-unplugged`, memory.vault);
  // The same connection works again once the folder is back, without a restart.
  expect(await memoryThread(memory.db)('listItems')).toHaveLength(1);
});

test('while the store cannot be opened, the list is shown, and changes are refused; the next question opens it', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const path = memoryPathOf(memory.vault);
  await memory.reopen(() => {
    renameSync(path, `${path}.away`);
    // A folder in the place of the file makes opening fail, while the real store lies untouched
    // beside it.
    mkdirSync(path);
  });
  await expect(ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'))).rejects.toThrow('not initialized');
  // Refused like the creation: a deletion that seemed to work would be undone as soon as the store
  // opens again.
  await expect(ask(CHANNELS.MEMORY_DELETE, 'a')).rejects.toThrow('not initialized');
  expect(await list()).toEqual([['a', 'Likes tea', true]]);
  rmSync(path, { recursive: true });
  renameSync(`${path}.away`, path);
  // Building the context for a question tries to open the store again, so no restart is needed
  // once the file is back.
  await buildPerTurnContext({ vaultPath: memory.vault, userText: 'tea?' });
  expect(memory.entry('a')?.content).toBe('Likes tea');
});

test('a memory that is deleted while a damaged store is replaced does not come back', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  // Reports damage by the error code that SQLite uses for a malformed file. Closing the connection
  // afterwards makes every use of the old handle fail, so the deletion has to reach the
  // replacement, which is rebuilt from what the vault holds.
  noticeDamage(Object.assign(new Error('The file is damaged'), { code: 'SQLITE_CORRUPT' }));
  memory.db.close(); // a damaged store fails in the same way
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect(await list()).toEqual([]);
  expect(memory.notes()).toEqual([]);
});

test('a memory that was deleted right before the store was damaged does not come back from the list', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  // The list is written some time after the request has been answered. Waiting for it makes sure
  // that it names `a` when the deletion comes, and the damage follows before the list need have
  // been written again.
  await expect.poll(() => existsSync(join(memory.vault, '.marigrove/memories/store.json'))).toBe(true);
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  noticeDamage(Object.assign(new Error('The file is damaged'), { code: 'SQLITE_CORRUPT' }));
  memory.db.close();
  expect(await list()).toEqual([]);
});

test('what was deleted or corrected is told nowhere any more', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Owes Ada money', { category: 'preference' }));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain', { category: 'preference' }));
  const summary = { category: 'preference', summary: 'Owes money', tokenCount: 3, updatedAt: 1 };
  // The summary rests on both memories, so its text may contain what `a` said. Deleting one of its
  // sources has to remove it whole, as it cannot be cut apart.
  upsertMemorySummary(memory.db, { ...summary, entryIds: ['a', 'b'] });
  await memoryThread(memory.db)('writeAggregates', '🧠 Memory', false);
  expect([memory.read('USER.md'), memory.read('INDEX.md')]).toEqual([
    expect.stringContaining('Owes'),
    expect.stringContaining('## preference\n\n2 条记忆\n  - Owes Ada money\n  - Likes rain\n'),
  ]);
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect(getMemorySummaries(memory.db)).toEqual([]);
  // Closing first lets the aggregated notes be written to their final state, so that they are not
  // read while still old.
  await memory.close();
  for (const name of memory.notes()) expect(memory.read(name)).not.toContain('Owes');
});

test('notes of a person that have the names of those about all memories are left alone, also behind a link', async () => {
  const vault = makeVault();
  // `INDEX.md` holds a person's words and must stay. `USER.md` exists but is empty, so there is
  // nothing to lose, and the program may fill it.
  const elsewhere = makeVault({ 'INDEX.md': '# My index', 'USER.md': '' });
  symlinkSync(elsewhere, join(vault, MEMORY_FOLDER));
  const memory = await openMemory('', vault);
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea', { category: 'preference' }));
  await memory.close();
  expect([memory.read('INDEX.md'), memory.read('USER.md')]).toEqual([
    '# My index',
    expect.stringContaining('- Likes tea'),
  ]);
});

test('a missing folder is written anew, and one note that cannot be written keeps back no other', async () => {
  const memory = await openMemory();
  // The category `../../..` would lead out of the memory folder, so `b` gets no note, yet it stays
  // in the store. The text of `c` starts with a dot and has slashes, which must not end up in a
  // file name.
  await ask(CHANNELS.MEMORY_BULK_CREATE, [
    memoryItem('a', 'Likes tea'),
    memoryItem('b', 'Leads out', { category: '../../..' }),
    memoryItem('c', '.env lies in /srv'),
  ]);
  await memory.reopen(() => rmSync(memory.folder, { recursive: true }));
  await expect.poll(() => existsSync(join(memory.folder, 'INDEX.md'))).toBe(true);
  // All three are still listed although `b` has no note. A missing note counts as a deletion only
  // where there was one before, and not when the whole folder is gone.
  expect(await list()).toHaveLength(3);
  expect(memory.notes()).toEqual([
    'INDEX.md',
    'MEMORY.md',
    'USER.md',
    `general/${nameOf('Likes tea')}`,
    `general/env-lies-in-srv-${computeContentHash('.env lies in /srv')}.md`,
  ]);
});

test('when the folder is deleted while the program is open, the next memory brings every note back', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('c', 'Likes snow'));
  rmSync(memory.folder, { recursive: true });
  await sleep(1500); // until it would be reported
  // The vanished folder has been noticed by now and must not be read as the wish to forget every
  // memory in it.
  expect(await list()).toHaveLength(2);
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  await memory.reopen(); // at once
  expect(await list()).toHaveLength(3);
  await expect
    .poll(memory.notes)
    .toEqual(
      expect.arrayContaining(
        ['Likes tea', 'Likes snow', 'Likes rain'].map((text) => `general/${nameOf(text)}`),
      ),
    );
});

test('the list has all memories for other programs; what one of them writes there is taken over when a person asks', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  const path = join(memory.vault, '.marigrove/memories/store.json');
  // Gives `false` until the file exists, which keeps the poll going instead of failing on a
  // missing file.
  const listed = () =>
    existsSync(path) &&
    (JSON.parse(readFileSync(path, 'utf8')) as MemoryStore).memories.map(({ content }) => content);
  await expect.poll(listed).toEqual(['Likes tea', 'Likes rain']);
  await sleep(200); // until the program knows what it has written
  edit(path, (text) => text.replace('tea', 'rum'));
  // The foreign edit is not taken over by itself: the list still says `Likes tea` until a person
  // asks for the import.
  expect((await list()).map(([, content]) => content)).toEqual(['Likes rain', 'Likes tea']);
  // Counts the items that were read from the list, so it says 2 although one text alone has
  // changed.
  expect(await ask(CHANNELS.MEMORY_MIGRATE_FROM_JSON)).toEqual({ migrated: 2 });
  expect(memory.entry('a')?.content).toBe('Likes rum');

  await expect.poll(listed).toEqual(['Likes rum', 'Likes rain']);
  await sleep(200);
  edit(path, (text) => text.replace('rum', 'gin'));
  // This time nobody asks for the import. The toggle makes the program write the list from its
  // store, which puts `rum` in place of `gin`, so the foreign version has to be kept as a backup
  // first.
  await ask(CHANNELS.MEMORY_TOGGLE, 'a');
  await expect.poll(listed).toEqual(['Likes rum', 'Likes rain']);
  const [kept = ''] = readdirSync(join(memory.vault, '.marigrove/backups')).filter((name) =>
    name.endsWith('.json'),
  );
  expect(readFileSync(join(memory.vault, '.marigrove/backups', kept), 'utf8')).toContain('Likes gin');
});

test('a damaged list is kept among the backups before it is written over', async () => {
  // JSON that breaks off in the middle. It cannot be parsed, so it is shown as an empty list, but
  // it may hold the only trace of older memories and is kept to the letter.
  const damaged = '{"version": 1, "memories": [{"id": "a"';
  const vault = makeVault({ '.marigrove/memories/store.json': damaged });
  const memory = await openMemory('', vault);
  expect(await list()).toEqual([]);
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  await memory.close();
  const [kept = ''] = readdirSync(join(vault, '.marigrove/backups')).filter((name) => name.endsWith('.json'));
  expect(readFileSync(join(vault, '.marigrove/backups', kept), 'utf8')).toBe(damaged);
  expect(readFileSync(join(vault, '.marigrove/memories/store.json'), 'utf8')).toContain('Likes rain');
});

test('a corrected memory is found with its new text, though another one says the same', async () => {
  await playEmbeddings();
  const memory = await openMemory('words');
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  await ask(CHANNELS.MEMORY_UPDATE, 'a', { content: 'Likes rain' });
  expect(memory.entry('a')?.content).toBe('Likes rain');
  // Both texts are now equal and so are the names that follow from them, and still neither note
  // may be written over the other.
  expect(memory.notes()).toHaveLength(2);
  // Asks with exactly the old text. An index entry left over from before the correction would be
  // the best match.
  expect(await ask(CHANNELS.MEMORY_RECALL, 'Likes tea')).not.toContainEqual(
    expect.objectContaining({ content: 'Likes tea' }),
  );
});

test.each([
  ['deleted', () => ask(CHANNELS.MEMORY_DELETE, 'a')],
  ['corrected', () => ask(CHANNELS.MEMORY_UPDATE, 'a', { content: 'Likes rain' })],
  ['switched off', () => ask(CHANNELS.MEMORY_TOGGLE, 'a')],
  ['edited as a note', async (note: string) => edit(note, (text) => text.replace('Likes tea', 'Likes rain'))],
])('of two memories that say the same, one is %s and the other is still recalled', async (_, change) => {
  const memory = await openMemory();
  // Equal texts give equal hashes, so the second note cannot use the plain name. That name belongs
  // to `a`, which was saved first, and the last row relies on it when it edits that file.
  for (const id of ['a', 'b']) await ask(CHANNELS.MEMORY_CREATE, memoryItem(id, 'Likes tea'));
  await change(join(memory.folder, 'general', nameOf('Likes tea')));
  await expect.poll(() => memory.entry('b')).toMatchObject({ content: 'Likes tea', enabled: true });
});

test('the old list is taken over once, however often', async () => {
  // `broken` has nothing but an id and is passed over, which is why 2 and not 3 are reported. The
  // source `manual` from the old list is turned into `import`.
  const memories = [
    memoryItem('a', 'Likes tea', { source: 'manual' }),
    { id: 'broken' },
    memoryItem('c', 'Likes rain', { enabled: false, metadata: { note: 1 }, updatedAt: 2000 }),
  ];
  const vault = makeVault({ '.marigrove/memories/store.json': JSON.stringify({ version: 1, memories }) });
  const memory = await openMemory('', vault);
  // The later `updatedAt` of 2000 puts `c` first. The list was taken over at the start already,
  // before anybody asked for it.
  expect((await list()).map(([id]) => id)).toEqual(['c', 'a']);
  expect(await ask(CHANNELS.MEMORY_MIGRATE_FROM_JSON)).toEqual({ migrated: 2 });
  expect(memory.entry('a')).toMatchObject({ source: 'import', state: 'active', score: 0.5 });
  expect(memory.entry('c')).toMatchObject({ enabled: false, metadata: { note: 1 } });
  expect(await ask(CHANNELS.MEMORY_MIGRATE_FROM_JSON)).toEqual({ migrated: 2 });
  // Asked after repeated imports: a single line for `Likes tea` shows that nothing was doubled,
  // and `c` is missing because it is switched off.
  expect(await ask(CHANNELS.MEMORY_GET_CONTEXT)).toBe(
    '\n\n## Your Memory\nUse the following knowledge about the user naturally:\n\n### General\n- Likes tea',
  );
});

test('a full disk is told, changes nothing, and is forgotten once there is room', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const before = await list();
  // Sets the limit to the present size, so the database cannot grow by a single page. A text of a
  // million characters needs many new pages and fails just as on a full disk.
  memory.db.pragma(`max_page_count = ${Number(memory.db.pragma('page_count', { simple: true }))}`);
  const long = { content: 'x'.repeat(1e6) };
  await expect(ask(CHANNELS.MEMORY_UPDATE, 'a', long)).rejects.toThrow('database or disk is full');
  // The failed update must be rolled back whole, in the list as well as in the row.
  expect([await list(), memory.entry('a')?.content]).toEqual([before, 'Likes tea']);
  memory.db.pragma('max_page_count = 1000000');
  expect(await ask(CHANNELS.MEMORY_UPDATE, 'a', long)).toMatchObject(long);
  expect(memory.entry('a')?.content).toBe(long.content);
});

// An empty name or `.` would make the whole vault the memory folder, and `../outside` and `/etc`
// lead out of it. All of them fall back to the default, while a nested folder such as `a/b` is
// allowed.
test.each([
  ['Remembered', 'Remembered'],
  ['a/b', 'a/b'],
  ['', MEMORY_FOLDER],
  ['.', MEMORY_FOLDER],
  ['../outside', MEMORY_FOLDER],
  ['/etc', MEMORY_FOLDER],
])('the folder setting %j leads to %j', (name, folder) =>
  expect(getMemoryDir('/vault', name)).toBe(`/vault/${folder}`),
);

test('a store whose file git deletes while it is open comes back whole', async () => {
  const memory = await openMemory();
  await saveMemoryTool.execute('call', { content: 'Likes rum' });
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const path = memoryPathOf(memory.vault);
  // Removes the database with its log and shared memory file under the open connection. With the
  // folder of the notes gone as well, the notes cannot be the source of what comes back.
  for (const end of ['', '-wal', '-shm']) rmSync(`${path}${end}`);
  rmSync(memory.folder, { recursive: true });
  // The memory of the agent comes first although it was saved first: it bears the present time,
  // while the items of `memoryItem` are dated 1970.
  expect((await list()).map(([, content]) => content)).toEqual(['Likes rum', 'Likes tea']);
  expect(existsSync(path)).toBe(true); // also for a program that is killed
  await memory.reopen();
  expect((await list()).map(([, content]) => content)).toEqual(['Likes rum', 'Likes tea']);
  await expect.poll(() => memory.notes().length).toBeGreaterThan(1);
});

test('a note full of conflict markers without an end holds up nothing', () => {
  // 1500 openings and no end, 27,000 characters in all. A search that runs to the end of the text
  // from each opening multiplies its work with every further one, and the time limit catches that.
  const path = join(makeVault({ 'a.md': '<<<<<<< a\n=======\n'.repeat(1500) }), 'a.md');
  const start = performance.now();
  readEntryFile(path);
  expect(performance.now() - start).toBeLessThan(1000);
});
