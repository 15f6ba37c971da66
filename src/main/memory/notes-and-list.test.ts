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
import { expect, test, vi } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import {
  ask,
  MEMORY_FOLDER,
  memoryItem,
  openMemory,
  playEmbeddings,
} from '../../../tests/support/played-memory';
import { writeFileAtomicSync } from '../../platform/files';
import { IPC_CHANNELS as CHANNELS } from '../../shared/ipc-channels';
import { editFileTool } from '../ai-tools/edit-file-tool';
import { saveMemoryTool } from '../ai-tools/memory-tools';
import { writeFileTool } from '../ai-tools/write-file-tool';
import { memoryPinnedSection } from '../system-prompt/sections/memory-pinned';
import { refreshNotes } from './memories';
import { getMemoryDir, readEntryFile } from './notes/memory-notes';
import { isWatchingNotes } from './notes/watch-notes';
import {
  getMemorySummaries,
  listShownEntries,
  memoryPathOf,
  promoteMemoryToPinned,
  readLastSaid,
  upsertMemorySummary,
  writeLastSaid,
} from './store/memory-db';
import { computeContentHash, idForText } from './store/memory-entry-utils';
import { memoryThread, onMemoryDamage } from './store/memory-thread';

vi.mock('./store/memory-thread', { spy: true });

const list = async () =>
  (await ask(CHANNELS.MEMORY_LIST)).map(({ id, content, enabled }) => [id, content, enabled]);
const edit = (path: string, change: Change) => writeFileSync(path, change(readFileSync(path, 'utf8')));
type Change = (text: string) => string;
const nameOf = (content: string) =>
  `${content.slice(0, 24).replaceAll(' ', '-')}-${computeContentHash(content)}.md`;

test('the note of a memory can be edited, with the program open or closed; the list follows', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  const path = join(memory.folder, 'general', nameOf('Likes tea'));
  const row = memory.entry('a');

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
    edit(join(memory.folder, 'copy.md'), (text) => text.replace('Likes rain', 'Hates rain'));
  });
  const copy = expect.stringMatching(/^[\da-f-]{36}$/); // a copy that says something else is another memory
  expect(new Set(await list())).toEqual(
    new Set([
      [copy, 'Hates rain', true],
      ['a', 'Likes cocoa', false],
      ['b', 'Likes rain', true],
    ]),
  );

  await ask(CHANNELS.MEMORY_DELETE, 'b');
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect(memory.notes()).toEqual(['copy.md']);
});

test.each<[string, Change, string]>([
  ['another text, a second ago', (text) => text.replace('tea', 'rum'), 'Likes rum'],
  ['another text and no properties any more', () => 'Likes tea, says Ada', 'Likes tea, says Ada'],
  ['a later change by another computer', (text) => text.replace(/(updated_at: )1970/, '$12999'), 'Likes tea'],
])('a memory whose note has %s is switched off without harm to the note', async (_, change, text) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const path = join(memory.folder, 'general', nameOf('Likes tea'));
  edit(path, change);
  await ask(CHANNELS.MEMORY_TOGGLE, 'a');
  expect(await list()).toEqual([['a', text, false]]);
  expect(memory.notes()).toHaveLength(1);
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect(memory.notes()).toEqual([]);
});

test('a memory stays switched off when an editor saves the note again that it had open before', async () => {
  const { folder } = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await expect.poll(isWatchingNotes).toBe(true);
  await sleep(300); // its first scan
  const path = join(folder, 'general', nameOf('Likes tea'));
  const opened = readFileSync(path, 'utf8');
  await ask(CHANNELS.MEMORY_TOGGLE, 'a');
  writeFileSync(path, opened.replace('\n---\n', '\ntags: drinks\n---\n'));
  await sleep(900);
  expect(await list()).toEqual([['a', 'Likes tea', false]]);
});

test('a copy of a note stays with all that a person has added, whatever its name', async () => {
  const { folder, notes } = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await expect.poll(isWatchingNotes).toBe(true);
  await sleep(300); // its first scan
  const name = nameOf('Likes tea');
  copyFileSync(join(folder, 'general', name), join(folder, 'general', name.replace('tea', 'coffee')));
  await sleep(900);
  await ask(CHANNELS.MEMORY_TOGGLE, 'a');
  expect(notes()).toHaveLength(2);
});

test('an earlier text counts that a person brings back after an older version of the program has changed it', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const said = readLastSaid(memory.db, 'a') ?? '';
  const former = memory.read(`general/${nameOf('Likes tea')}`);
  await ask(CHANNELS.MEMORY_UPDATE, 'a', { content: 'Likes rum' });
  writeLastSaid(memory.db, 'a', said); // which the older version leaves as it is
  await memory.reopen();
  await expect.poll(isWatchingNotes).toBe(true);
  await sleep(300); // its first scan
  writeFileSync(join(memory.folder, 'general', nameOf('Likes rum')), former);
  await expect.poll(list).toEqual([['a', 'Likes tea', true]]);
});

test('a memory that is switched off in its closed note is off as soon as the note is saved again', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const path = join(memory.folder, 'general', nameOf('Likes tea'));
  await memory.reopen(() => edit(path, (text) => text.replace('enabled: true', 'enabled: false')));
  await expect.poll(isWatchingNotes).toBe(true);
  await sleep(300); // its first scan
  edit(path, (text) => text.replace('\n---\n', '\ntags: drinks\n---\n'));
  await expect.poll(list).toEqual([['a', 'Likes tea', false]]);
});

test('a deletion that is taken back brings the memory whole, with the newest text of its note', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea', { metadata: { from: 'Ada' } }));
  const [item] = await ask(CHANNELS.MEMORY_LIST);
  memory.db
    .exec(`UPDATE memory_entries SET state = 'pinned', layer = 'pinned', recall_count = 7, score = 0.64,
    updated_at = 2000`);
  edit(join(memory.folder, 'general', nameOf('Likes tea')), (text) =>
    text.replace('enabled: true', 'enabled: true\ntags: drinks').replace('Likes tea', 'Likes rum'),
  );
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect([memory.entry('a'), memory.notes()]).toEqual([null, []]);
  const { id } = await ask(CHANNELS.MEMORY_CREATE, item!); // another one: "a" stays deleted on every computer
  const whole = { content: 'Likes rum', state: 'pinned', layer: 'pinned', recall_count: 7, score: 0.64 };
  expect(memory.entry(id)).toMatchObject({ ...whole, metadata: { from: 'Ada' } });
  expect(memory.notes().map(memory.read)).toEqual([
    expect.stringContaining('tags: drinks\n---\n\nLikes rum'),
  ]);
  await memory.reopen();
  expect(await list()).toEqual([[id, 'Likes rum', true]]);
});

test.each<[state: string, what: string, (path: string) => void]>([
  ['open', 'text', (path) => edit(path, (text) => text.replace('Is pregnant', ''))],
  ['closed', 'text', (path) => edit(path, (text) => text.replace('Is pregnant', ''))],
  ['open', 'whole note', (path) => writeFileSync(path, '\n')],
  ['open', 'whole note by the agent', (path) => writeFileAtomicSync(path, '')],
])(
  'with the program %s, emptying the %s forgets a memory, and until the next start an "Undo" brings it back',
  async (state, what, emptyNote) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Is pregnant', { category: 'preference' }));
    const path = join(memory.folder, 'preference', nameOf('Is pregnant'));
    const change = async (edited: () => void) => {
      if (state === 'closed') return memory.reopen(edited);
      await expect.poll(isWatchingNotes).toBe(true); // and is perhaps still at its first scan
      if (what === 'whole note') await sleep(300); // would else be found like one that a power cut has left
      edited();
    };
    const told = async () => [
      await list(),
      await ask(CHANNELS.MEMORY_GET_CONTEXT),
      memoryPinnedSection.buildContent(),
    ];
    const before = readFileSync(path, 'utf8');
    const empty = () => emptyNote(path);
    await change(empty);
    await expect.poll(told).toEqual([[], '', '']);
    if (state === 'open') {
      memory.db.pragma('wal_checkpoint(TRUNCATE)');
      copyFileSync(memory.db.name, `${memory.db.name}.new`);
      renameSync(`${memory.db.name}.new`, memory.db.name); // by a sync service; the program opens it, and is not started
      expect(await list()).toEqual([]);
    }
    await change(() => writeFileSync(path, before));
    await expect.poll(list).toEqual([['a', 'Is pregnant', true]]);
    await change(empty);
    await expect.poll(told).toEqual([[], '', '']);
    await memory.reopen();
    expect([memory.entry('a'), memory.notes()]).toEqual([null, []]);
    expect(backups(memory)).toContain(before);
  },
);

test.each([
  ['write_file', writeFileTool, { content: '' }],
  ['edit_file', editFileTool, { old_string: 'Is pregnant', new_string: '' }],
])('what the agent forgets with %s is forgotten at once, and for good', async (_, tool, args) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Is pregnant'));
  const path = `${MEMORY_FOLDER}/general/${nameOf('Is pregnant')}`;
  await tool.execute('call', { path, ...args } as never);
  expect(await list()).toEqual([]);
  await memory.reopen();
  expect([memory.entry('a'), memory.notes()]).toEqual([null, []]);
});

const backups = ({ vault }: { vault: string }) => {
  const folder = join(vault, '.marigrove/backups');
  const names = readdirSync(folder).filter((name) => name.endsWith('.md'));
  return names.toSorted().map((name) => readFileSync(join(folder, name), 'utf8'));
};

test.each<[string, count: number, pauseMs: number]>([
  ['at once with the program open', 3, 0],
  ['one after the other with the program open', 3, 900],
  ['with the program closed', 3, 0],
  ['alone with the program closed', 1, 0],
])('notes that are emptied %s get their texts again', async (when, count, pauseMs) => {
  const memory = await openMemory();
  for (const text of ['Likes tea', 'Likes rain', 'Likes snow'])
    await ask(CHANNELS.MEMORY_CREATE, memoryItem(text, text));
  const names = memory.notes();
  const texts = async () => [new Set((await list()).map(([, text]) => text)), names.map(textOf)];
  const textOf = (name: string) => memory.read(name).split('---\n').at(-1);
  const before = await texts();
  const empty = async () => {
    for (const name of names.slice(0, count)) {
      writeFileSync(join(memory.folder, name), '');
      await sleep(pauseMs);
    }
  };
  if (when.endsWith('open')) {
    await expect.poll(isWatchingNotes).toBe(true);
    await sleep(300); // its first scan
    await empty();
  } else await memory.reopen(empty);
  await expect.poll(texts, { timeout: 5000 }).toEqual(before);
  for (let start = 0; start < 2; start++) await memory.reopen();
  expect([await texts(), memory.notes()]).toEqual([before, names]);
});

test('what goes for good lies among the backups: once, however often git brings the note back', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  const [rain = '', tea = ''] = memory.notes().map((name) => join(memory.folder, name));
  edit(tea, (text) => text.replace('enabled: true', 'enabled: true\ntags: drinks'));
  const texts = [rain, tea].map((path) => readFileSync(path, 'utf8'));
  rmSync(rain); // by hand, so that only the store has the text
  for (const id of ['a', 'b']) await ask(CHANNELS.MEMORY_DELETE, id);
  expect(backups(memory).toSorted()).toEqual(texts.toSorted());
  const other = texts[1]!.replace('drinks', 'hot drinks');
  for (const text of [texts[1]!, other, other]) {
    await memory.reopen(() => writeFileSync(tea, text));
    expect(memory.notes()).toEqual([]);
  }
  expect(backups(memory).toSorted()).toEqual([...texts, other].toSorted());
});

test.each(['open', 'closed'])(
  'with the program %s, another text in place of a whole note corrects its memory, here and on other computers',
  async (state) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Adores melons', { category: 'preference' }));
    const replace = () =>
      writeFileSync(join(memory.folder, 'preference', nameOf('Adores melons')), 'Likes rum\n');
    if (state === 'open') {
      await expect.poll(isWatchingNotes).toBe(true);
      await sleep(300); // its first scan
      replace();
      await expect.poll(list).toEqual([['a', 'Likes rum', true]]);
    }
    await memory.reopen(state === 'closed' ? replace : undefined);
    expect(await list()).toEqual([['a', 'Likes rum', true]]);
    expect(backups(memory)).toEqual([expect.stringContaining('Adores melons')]);
    await memory.reopen(() => rmSync(memoryPathOf(memory.vault))); // a computer that knows the notes alone
    expect(memory.entry('a')).toMatchObject({ content: 'Likes rum', category: 'preference' });
    expect(memory.notes().filter((name) => name.includes('/'))).toEqual([
      `preference/${nameOf('Likes rum')}`,
    ]);
  },
);

test.each<[string, (path: string, note: string) => unknown]>([
  ['cut off', (path, note) => writeFileSync(path, note.slice(0, 40))],
  [
    'left undecided by a merge',
    (path, note) => writeFileSync(path, `<<<<<<< HEAD\n${note}=======\n>>>>>>> b\n`),
  ],
  [
    'left half undecided',
    (path, note) =>
      writeFileSync(path, note.replace(/Likes tea$/m, '<<<<<<< HEAD\n$&\n=======\nLikes rum\n>>>>>>> b')),
  ],
  ['full of zeros', (path, note) => writeFileSync(path, '\0'.repeat(note.length))],
  [
    'moved, with a note of the person in its place',
    (path) => (renameSync(path, `${path}-2.md`), writeFileSync(path, 'Mine')),
  ],
  [
    'missing, beside a note of the person',
    (path) => (rmSync(path), writeFileSync(join(path, '../tea.md'), '')),
  ],
])('a memory whose note is %s keeps its text', async (_, change) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  const path = join(memory.folder, 'general', nameOf('Likes tea'));
  const note = readFileSync(path, 'utf8');
  await expect.poll(isWatchingNotes).toBe(true);
  await sleep(300); // its first scan
  change(path, note);
  edit(join(memory.folder, 'general', nameOf('Likes rain')), (text) => text.replace('rain', 'snow'));
  await expect.poll(() => memory.entry('b')?.content).toBe('Likes snow'); // so the other change is read in, too
  expect(memory.entry('a')?.content).toBe('Likes tea');
  await memory.reopen();
  expect(memory.entry('a')?.content).toBe('Likes tea');
  await memory.reopen(() => {
    for (const name of memory.notes()) rmSync(join(memory.folder, name));
    writeFileSync(path, note);
    change(path, note);
  });
  expect(memory.entry('a')?.content).toBe('Likes tea');
});

test('a change by a second computer comes whole, though its note is still empty when it is first read', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const path = join(memory.folder, 'general', nameOf('Likes tea'));
  const note = readFileSync(path, 'utf8');
  await expect.poll(isWatchingNotes).toBe(true);
  await sleep(300); // its first scan
  writeFileSync(path, '');
  await expect.poll(list).toEqual([]);
  writeFileSync(
    path,
    note.replace(/(\nupdated_at: )1970/, '$12020').replace('enabled: true', 'enabled: false'),
  );
  await expect.poll(list).toEqual([['a', 'Likes tea', false]]);
  expect(memory.notes()).toHaveLength(1);
});

test.each(['open', 'closed'])(
  'with the program %s, a copy that a person is just rewriting outlives the memory',
  async (state) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
    const note = memory.read(`general/${nameOf('Likes tea')}`);
    const copy = () => writeFileSync(join(memory.folder, 'copy.md'), note.replace('Likes tea', 'Likes rum'));
    if (state === 'open') copy();
    await ask(CHANNELS.MEMORY_DELETE, 'a');
    if (state === 'closed') await memory.reopen(copy);
    await expect.poll(list).toEqual([[expect.stringMatching(/^[\da-f-]{36}$/), 'Likes rum', true]]);
  },
);

test.each(['open', 'closed'])(
  'with the program %s, a note that is moved and its rewritten copy are two memories',
  async (state) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
    const path = join(memory.folder, 'general', nameOf('Likes tea'));
    const change = () => {
      writeFileSync(join(memory.folder, 'copy.md'), readFileSync(path, 'utf8').replace('tea', 'rum'));
      renameSync(path, join(memory.folder, 'moved.md'));
    };
    if (state === 'closed') await memory.reopen(change);
    else {
      await expect.poll(isWatchingNotes).toBe(true);
      await sleep(300); // its first scan
      change();
    }
    const texts = async () => new Set((await list()).map(([, text]) => text));
    await expect.poll(texts).toEqual(new Set(['Likes rum', 'Likes tea']));
    expect(memory.entry('a')?.content).toBe('Likes tea');
  },
);

test.each(['open', 'closed'])(
  'with the program %s, a change by a second computer is read in',
  async (state) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
    const note = memory.read(`general/${nameOf('Likes tea')}`);
    /** The sync service brings the new note first, and removes the old one later. */
    const sync = () =>
      writeFileSync(
        join(memory.folder, 'general', nameOf('Likes rum')),
        note
          .replaceAll('Likes tea', 'Likes rum')
          .replace(/content_hash: .*/, `content_hash: ${computeContentHash('Likes rum')}`)
          .replace(/updated_at: .*/, 'updated_at: 2020-01-01T00:00:00.000Z'),
      );
    if (state === 'open') sync();
    else await memory.reopen(sync);
    await expect.poll(list).toEqual([['a', 'Likes rum', true]]);
    await ask(CHANNELS.MEMORY_DELETE, 'a');
    expect(memory.notes()).toEqual([]);
  },
);

test.each(['open', 'closed'])(
  'with the program %s, a memory whose note gets another id from a second computer stands there once',
  async (state) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
    const path = join(memory.folder, 'general', nameOf('Likes tea'));
    const id = idForText('a', 'Likes tea');
    const sync = () => edit(path, (text) => text.replace('id: a\n', `id: ${id}\n`));
    if (state === 'open') sync();
    else await memory.reopen(sync);
    await expect.poll(list).toEqual([[id, 'Likes tea', true]]);
    expect(memory.notes()).toEqual([`general/${nameOf('Likes tea')}`]);
  },
);

test('the first notes of all that a sync service brings are read in while the program is open', async () => {
  const memory = await openMemory();
  mkdirSync(memory.folder);
  writeFileSync(join(memory.folder, 'tea.md'), '---\nid: a\n---\n\nLikes tea\n');
  await expect.poll(list).toEqual([['a', 'Likes tea', true]]);
});

test.each(['.sync-conflict-20270101-120000-ABC', '-DESKTOP-7Q2ABCD'])(
  'of a note that a sync service has put aside as "…%s" the corrected text counts, and the memory stays pinned',
  async (end) => {
    const memory = await openMemory();
    await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
    const note = memory.read(`general/${nameOf('Likes tea')}`);
    promoteMemoryToPinned(memory.db, 'a');
    await refreshNotes(memory.db, ['a']);
    await expect.poll(isWatchingNotes).toBe(true);
    await sleep(300); // its first scan
    const name = nameOf('Likes tea').replace('.md', `${end}.md`);
    writeFileSync(join(memory.folder, 'general', name), note.replace('\nLikes tea\n', '\nLikes rum\n'));
    await expect.poll(list).toEqual([['a', 'Likes rum', true]]);
    expect(memory.entry('a')).toMatchObject({ state: 'pinned', layer: 'pinned' });
    await expect.poll(memory.notes).toEqual([`general/${nameOf('Likes rum')}`]);
  },
);

test('a change counts as the newest, though the computer that made the last one has a clock that is ahead', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const note = `general/${nameOf('Likes tea')}`;
  edit(join(memory.folder, note), (text) =>
    text.replace(/(updated_at: )1970/, '$12999').replace('enabled: true', 'enabled: false'),
  );
  await ask(CHANNELS.MEMORY_TOGGLE, 'a');
  expect(memory.read(note)).toMatch(/^updated_at: 2999-[^]*^enabled: true/m);
});

test('while another program locks the database, changes wait in their order and hold up nothing else', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const other = new Database(memoryPathOf(memory.vault));
  other.exec('BEGIN IMMEDIATE');
  const started = performance.now();
  const changes = ['Likes rum', 'Likes rain'].map((content) => ask(CHANNELS.MEMORY_UPDATE, 'a', { content }));
  await sleep(200);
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
  const undo = ask(CHANNELS.MEMORY_CREATE, item!);
  await sleep(100);
  other.exec('COMMIT');
  other.close();
  await undo;
  await memory.reopen();
  expect([await list(), memory.notes()]).toEqual([
    [[expect.any(String), 'Likes tea', true]],
    [expect.stringContaining('tea')],
  ]);
});

test('an older database brings nothing back that was deleted, and everything that is in the notes', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('d', 'Owes Ada money'));
  const path = memoryPathOf(memory.vault);
  const note = join(memory.folder, 'general', nameOf('Owes Ada money'));
  const deleted = readFileSync(note);
  await memory.reopen(() => copyFileSync(path, `${path}.old`));
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  await ask(CHANNELS.MEMORY_UPDATE, 'a', { content: 'Likes coffee' });
  await ask(CHANNELS.MEMORY_DELETE, 'd');
  await memory.reopen(() => writeFileSync(note, deleted)); // as a sync service may
  expect([memory.entry('d'), existsSync(note)]).toEqual([null, false]);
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
  const stale = join(memory.folder, 'old.md');
  copyFileSync(join(memory.folder, 'general', nameOf('Likes tea')), stale);
  edit(stale, (text) => text.replace('1970-01-01T00:00:01', '1970-01-01T00:00:00').replace('tea', 'milk'));
  const before = ['a', 'b'].map((id) => ({ ...memory.entry(id), file_path: undefined }));
  await memory.reopen(() => damage(memoryPathOf(memory.vault)));
  expect(['a', 'b'].map((id) => ({ ...memory.entry(id), file_path: undefined }))).toEqual(before);
  const kept = readdirSync(join(memory.vault, '.marigrove')).filter((name) => name.includes('damaged'));
  expect(kept).toHaveLength(damage.toString().includes('rmSync') ? 0 : 1);
});

test('a store that is found damaged while it is open is replaced, too', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  memory.db.pragma('wal_checkpoint(TRUNCATE)');
  const path = memoryPathOf(memory.vault);
  const bytes = readFileSync(path);
  await memory.reopen(() => writeFileSync(path, bytes.fill(0, 8 * 4096)));
  await expect.poll(list).toEqual([['a', 'Likes tea', true]]);
});

test.each([
  ['the agent', () => saveMemoryTool.execute('call', { content: 'Likes rain' })],
  ['a person', () => ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain', { updatedAt: 2000 }))],
])('what %s saves after the disk of the vault was away is in the store of that disk', async (_, save) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  renameSync(memory.vault, `${memory.vault}-unplugged`);
  cpSync(`${memory.vault}-unplugged`, memory.vault, { recursive: true }); // other inodes, as after it came back
  await save();
  expect(await list()).toHaveLength(2);
  await memory.reopen();
  expect(listShownEntries(memory.db).map(({ content }) => content)).toEqual(['Likes rain', 'Likes tea']);
});

test.each([
  ['at its next use', () => list()],
  ['at the next start', (memory: Awaited<ReturnType<typeof openMemory>>) => memory.reopen()],
])('a memory that was saved while the vault was away gets its note %s', async (_, goOn) => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  renameSync(memory.vault, `${memory.vault}-unplugged`);
  await saveMemoryTool.execute('call', { content: 'Likes rain' });
  renameSync(`${memory.vault}-unplugged`, memory.vault);
  await goOn(memory);
  await expect.poll(memory.notes).toContain(`general/${nameOf('Likes rain')}`);
});

test('nothing is read from the store of a disk that is gone', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  renameSync(memory.vault, `${memory.vault}-unplugged`);
  expect(() => memoryThread(memory.db)).toThrow('cannot be found');
  await expect(ask(CHANNELS.MEMORY_LIST)).rejects.toThrow('cannot be found'); // not an empty list
  await expect(ask(CHANNELS.MEMORY_REINDEX)).rejects.toThrow('cannot be found');
  renameSync(`${memory.vault}-unplugged`, memory.vault);
  expect(await memoryThread(memory.db)('listItems')).toHaveLength(1);
});

test('what was added or deleted while the store could not be opened is so in it as soon as it can', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('c', 'Owes Ada money'));
  const path = memoryPathOf(memory.vault);
  await memory.reopen(() => {
    renameSync(path, `${path}.away`);
    mkdirSync(path);
  });
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain', { updatedAt: 2000 }));
  await ask(CHANNELS.MEMORY_DELETE, 'c');
  await memory.reopen(() => {
    rmSync(path, { recursive: true });
    renameSync(`${path}.away`, path);
  });
  await expect.poll(() => memory.entry('b')?.content).toBe('Likes rain');
  expect(memory.entry('c')).toBeNull();
  await expect.poll(memory.notes).toHaveLength(2);
});

test('a memory that is deleted while a damaged store is replaced does not come back', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  vi.mocked(onMemoryDamage).mock.lastCall?.[0](new Error('The file is damaged'));
  memory.db.close(); // a damaged store fails in the same way
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect(await list()).toEqual([]);
  expect(memory.notes()).toEqual([]);
});

test('what was deleted or corrected is told nowhere any more', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Owes Ada money', { category: 'preference' }));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain', { category: 'preference' }));
  const summary = { category: 'preference', summary: 'Owes money', tokenCount: 3, updatedAt: 1 };
  upsertMemorySummary(memory.db, { ...summary, entryIds: ['a', 'b'] });
  await memoryThread(memory.db)('writeAggregates', '🧠 Memory', false);
  expect([memory.read('USER.md'), memory.read('INDEX.md')]).toEqual([
    expect.stringContaining('Owes'),
    expect.stringContaining('## preference\n\n2 条记忆\n  - Owes Ada money\n  - Likes rain\n'),
  ]);
  await ask(CHANNELS.MEMORY_DELETE, 'a');
  expect(getMemorySummaries(memory.db)).toEqual([]);
  await memory.close();
  for (const name of memory.notes()) expect(memory.read(name)).not.toContain('Owes');
});

test('notes of a person that have the names of those about all memories are left alone, also behind a link', async () => {
  const vault = makeVault();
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
  await ask(CHANNELS.MEMORY_BULK_CREATE, [
    memoryItem('a', 'Likes tea'),
    memoryItem('b', 'Leads out', { category: '../../..' }),
    memoryItem('c', '.env lies in /srv'),
  ]);
  await memory.reopen(() => rmSync(memory.folder, { recursive: true }));
  await expect.poll(() => existsSync(join(memory.folder, 'INDEX.md'))).toBe(true);
  expect(memory.notes()).toEqual([
    'INDEX.md',
    'MEMORY.md',
    'USER.md',
    `general/${nameOf('Likes tea')}`,
    `general/env-lies-in-srv-${computeContentHash('.env lies in /srv')}.md`,
  ]);
});

test('when the folder is deleted while the program is open, the next start brings every note back', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  rmSync(memory.folder, { recursive: true });
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  await memory.reopen();
  await expect.poll(memory.notes).toContain(`general/${nameOf('Likes tea')}`);
});

test('a list that another program has changed is read again', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  edit(join(memory.vault, '.marigrove/memories/store.json'), (text) => text.replace('tea', 'rum'));
  expect(await list()).toEqual([['a', 'Likes rum', true]]);
});

test('a damaged list is kept aside before it is written over', async () => {
  const vault = makeVault({ '.marigrove/memories/store.json': '{"version": 1, "memories": [{"id": "a"' });
  await openMemory('', vault);
  expect(await list()).toEqual([]);
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  const names = readdirSync(join(vault, '.marigrove/memories'));
  expect(names).toEqual(['store.json', expect.stringContaining('store.json.damaged-')]);
  expect(await list()).toEqual([['b', 'Likes rain', true]]);
});

test('a corrected memory is found with its new text, though another one says the same', async () => {
  await playEmbeddings();
  const memory = await openMemory('words');
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('b', 'Likes rain'));
  await ask(CHANNELS.MEMORY_UPDATE, 'a', { content: 'Likes rain' });
  expect(memory.entry('a')?.content).toBe('Likes rain');
  expect(memory.notes()).toHaveLength(2);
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
  for (const id of ['a', 'b']) await ask(CHANNELS.MEMORY_CREATE, memoryItem(id, 'Likes tea'));
  await change(join(memory.folder, 'general', nameOf('Likes tea')));
  await expect.poll(() => memory.entry('b')).toMatchObject({ content: 'Likes tea', enabled: true });
});

test('the old list is taken over once, and what the notes have newer stays', async () => {
  const memories = [
    memoryItem('a', 'Likes tea', { source: 'manual' }),
    { id: 'broken' },
    memoryItem('c', 'Likes rain', { enabled: false, metadata: { note: 1 }, updatedAt: 2000 }),
  ];
  const vault = makeVault({ '.marigrove/memories/store.json': JSON.stringify({ version: 1, memories }) });
  const memory = await openMemory('', vault);
  expect((await list()).map(([id]) => id)).toEqual(['c', 'a', 'broken']);
  expect(await ask(CHANNELS.MEMORY_MIGRATE_FROM_JSON)).toEqual({ migrated: 2 });
  expect(memory.entry('a')).toMatchObject({ source: 'import', state: 'active', score: 0.5 });
  expect(memory.entry('c')).toMatchObject({ enabled: false, metadata: { note: 1 } });
  expect(await ask(CHANNELS.MEMORY_MIGRATE_FROM_JSON)).toEqual({ migrated: 2 });
  expect(await ask(CHANNELS.MEMORY_GET_CONTEXT)).toBe(
    '\n\n## Your Memory\nUse the following knowledge about the user naturally:\n\n### General\n- Likes tea',
  );
});

test('a full disk is told, changes nothing, and is forgotten once there is room', async () => {
  const memory = await openMemory();
  await ask(CHANNELS.MEMORY_CREATE, memoryItem('a', 'Likes tea'));
  const before = await list();
  memory.db.pragma(`max_page_count = ${Number(memory.db.pragma('page_count', { simple: true }))}`);
  const long = { content: 'x'.repeat(1e6) };
  await expect(ask(CHANNELS.MEMORY_UPDATE, 'a', long)).rejects.toThrow('database or disk is full');
  expect([await list(), memory.entry('a')?.content]).toEqual([before, 'Likes tea']);
  memory.db.pragma('max_page_count = 1000000');
  expect(await ask(CHANNELS.MEMORY_UPDATE, 'a', long)).toMatchObject(long);
  expect(memory.entry('a')?.content).toBe(long.content);
});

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
  for (const end of ['', '-wal', '-shm']) rmSync(`${path}${end}`);
  rmSync(memory.folder, { recursive: true });
  expect((await list()).map(([, content]) => content)).toEqual(['Likes rum', 'Likes tea']);
  expect(existsSync(path)).toBe(true); // also for a program that is killed
  await memory.reopen();
  expect((await list()).map(([, content]) => content)).toEqual(['Likes rum', 'Likes tea']);
  await expect.poll(() => memory.notes().length).toBeGreaterThan(1);
});

test('a note full of conflict markers without an end holds up nothing', () => {
  const path = join(makeVault({ 'a.md': '<<<<<<< a\n=======\n'.repeat(1500) }), 'a.md');
  const start = performance.now();
  readEntryFile(path);
  expect(performance.now() - start).toBeLessThan(1000);
});
