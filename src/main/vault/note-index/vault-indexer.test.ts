/*
 * Drives `VaultIndexer` from the outside: a test lays out a vault, opens its index, syncs it, and
 * compares what queries and lookups return. The index is a file inside the vault, so opening the
 * same vault a second time continues with the stored one. The tests for migration, new rules and
 * damage rely on this: they close the indexer, alter the file directly, and open it again. Notes
 * are changed on disk first and reported to the indexer afterwards.
 */
import {
  linkSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

import Database from 'better-sqlite3';
import { expect, onTestFinished, test, vi } from 'vitest';

import { makeVault, putFiles } from '../../../../tests/support/make-vault';
import { VaultIndexer } from './vault-indexer';

/**
 * Prepares the schema without syncing, for tests that start the sync themselves. Closing is
 * registered before `initSchema`, so it also happens when that fails. A test may close the indexer
 * earlier, so `close` has to bear a second call.
 */
async function openIndex(vault: string): Promise<VaultIndexer> {
  const indexer = new VaultIndexer(vault);
  onTestFinished(() => indexer.close());
  await indexer.initSchema();
  return indexer;
}

async function indexOf(vault: string): Promise<VaultIndexer> {
  const indexer = await openIndex(vault);
  await indexer.fullSync();
  return indexer;
}

/**
 * SQLite compares text by bytes here, so capitals sort before small letters: "Projects/…" comes
 * before "readme.md".
 */
const pathsOf = async (indexer: VaultIndexer, table = 'notes') =>
  (await indexer.query(`SELECT path FROM ${table} ORDER BY path`)).map(({ path }) => path);

test('a vault is indexed as it stands on disk', async () => {
  const vault = makeVault({
    'readme.md': '# Home\n[[Projects/Alpha/plan]] [[Beta]] ![[pic.png]]',
    'Projects/Alpha/plan.md': [
      '---\ntitle: The plan\ntags: [work, " work", home]\ntype: [a, b]\ncover: c.png\n---',
      '你好 world https://example.org\n- [x] done\n- [ ] open\n[[readme]] [[readme|again]]',
    ].join('\n'),
    'Other/Beta.md': '',
    'UPPER.MD': 'no',
    '.hidden.md': 'no',
    '.trash/gone.md': 'no',
  });
  // Without a "Z" this is local time. Half an hour before midnight, a date taken in UTC would be 5
  // March in zones west of Greenwich, and `modified_at` would not match.
  const time = new Date('2025-03-04T23:30:00.750');
  utimesSync(join(vault, 'Projects/Alpha/plan.md'), time, time);
  const indexer = await indexOf(vault);

  const notes = await indexer.query('SELECT * FROM notes_enriched ORDER BY path');
  expect(notes.map(({ path }) => path)).toEqual(['Other/Beta.md', 'Projects/Alpha/plan.md', 'readme.md']);
  // Compares the whole row, so a column added to `notes_enriched` has to be added here too.
  // `[[readme]]` and `[[readme|again]]` count as one outgoing link, and the list `[a, b]` becomes
  // "a,b".
  expect(notes[1]).toEqual({
    path: 'Projects/Alpha/plan.md',
    name: 'plan',
    folder: 'Projects',
    folder_full: 'Projects/Alpha',
    word_count: 11,
    file_size: statSync(join(vault, 'Projects/Alpha/plan.md')).size,
    created_at: expect.stringMatching(/^\d{4}-\d\d-\d\d$/),
    modified_at: '2025-03-04',
    mtime_ms: time.getTime(),
    outlink_count: 1,
    external_link_count: 1,
    task_count: 2,
    task_done_count: 1,
    note_type: 'a,b',
    title: 'The plan',
    cover_ref: 'c.png',
    preview: expect.stringMatching(/^你好 world/),
    file_id: expect.any(String),
    backlink_count: 1,
    broken_link_count: 0,
  });
  // The link to Beta counts as broken, because the note is in a folder and the link has only its name.
  expect(notes[2]).toMatchObject({ folder: 'root', folder_full: '', outlink_count: 3, broken_link_count: 2 });
  expect(notes[0]).toMatchObject({ backlink_count: 0 });
  // The tags "work" and " work" are one tag once trimmed, which leaves two of the three.
  expect(await indexer.getNotesForTree()).toContainEqual(
    expect.objectContaining({ path: 'Projects/Alpha/plan.md', cover_ref: 'c.png', tags: ['home', 'work'] }),
  );
  expect(indexer.getStatus()).toEqual({
    ready: true,
    noteCount: 3,
    lastFullSync: expect.stringMatching(/^\d{4}-.*Z$/),
    dbPath: join(vault, '.marigrove', 'analytics.db'),
  });
});

test('a sync reads only what has changed, and forgets what is gone', async () => {
  const vault = makeVault({ 'a.md': 'first', 'b.md': 'first [[a]]', 'c.md': 'first', 'copy.md': 'first' });
  const time = new Date('2025-01-01');
  // Needed again after the notes are rewritten, because writing gives a file a new time. With the
  // old time back, a.md still has 5 characters and counts as unchanged, while copy.md grows from 5
  // to 7 and is read.
  const setTimes = () => ['a.md', 'copy.md'].forEach((path) => utimesSync(join(vault, path), time, time));
  setTimes();
  const indexer = await indexOf(vault);
  // Of the two notes with the same time as before, the one with the same size is not read again.
  putFiles(vault, { 'a.md': 'other', 'b.md': 'second', 'copy.md': 'another', 'new/e.md': 'second' });
  setTimes();
  rmSync(join(vault, 'c.md'));
  await indexer.fullSync();
  const texts = () => indexer.query('SELECT path, content FROM notes_fts ORDER BY path');
  expect(await texts()).toEqual([
    { path: 'a.md', content: 'first' },
    { path: 'b.md', content: 'second' },
    { path: 'copy.md', content: 'another' },
    { path: 'new/e.md', content: 'second' },
  ]);

  // The version of a.md still equals the indexed one, so its old text stays. A note that is not on
  // disk is passed over without an error, and a leading slash in a path is ignored.
  await indexer.upsertNote('a.md');
  await indexer.upsertNote('missing.md');
  await indexer.deleteNote('/b.md');
  expect(await texts()).toEqual([
    { path: 'a.md', content: 'first' },
    { path: 'copy.md', content: 'another' },
    { path: 'new/e.md', content: 'second' },
  ]);
  // The second argument forces a reading even though time and size are the same.
  await indexer.upsertNote('/a.md', true);
  expect((await texts())[0]).toEqual({ path: 'a.md', content: 'other' });
});

test('a wiki link finds its note', async () => {
  const indexer = await indexOf(
    makeVault({
      'Beta.md': '',
      'Archive/Beta.md': '',
      'A/B/Gamma.md': '',
      'C/Gamma.md': '',
      'C/a_b.md': '',
      'aXb.md': '',
      'C/C# notes.md': '',
      [`Mac/Übersicht.md`.normalize('NFD')]: '',
      'C/Café Москва.md': '',
    }),
  );
  // Each link with the note it opens, or null. "Gamma" fits two notes and takes the shorter path,
  // "C/Gamma.md". "_" and "%" must not act as wildcards, or "C_Gamma" would find "C/Gamma.md".
  // "eta" is only the end of a name and finds nothing. Accents count, but not whether "Ü" is
  // stored as one character or two. The last link is longer than the 50,000 bytes that SQLite by
  // default accepts as a LIKE pattern, and still has to give null instead of an error.
  const links = {
    'beta#Part|alias': 'Beta.md',
    'archive/beta.MD': 'Archive/Beta.md',
    Gamma: 'C/Gamma.md',
    'B\\Gamma': 'A/B/Gamma.md',
    a_b: 'C/a_b.md',
    C_Gamma: null,
    'G%': null,
    'Gamma\\|in a table': 'C/Gamma.md',
    Übersicht: 'Mac/Übersicht.md'.normalize('NFD'),
    'mac/ÜBERSICHT': 'Mac/Übersicht.md'.normalize('NFD'),
    'CAFÉ МОСКВА': 'C/Café Москва.md',
    'Cafe Москва': null,
    eta: null,
    '#Part': null,
    'C# notes': 'C/C# notes.md',
    'c/C# notes#Part|alias': 'C/C# notes.md',
    'Beta#C# notes': 'Beta.md',
    "'; DROP TABLE notes": null,
    ['%'.repeat(60_000)]: null,
  };
  const found = Object.keys(links).map((link) => [link, indexer.resolveNotePath(link)]);
  expect(Object.fromEntries(found)).toEqual(links);
});

test('an index from before new rules reads all notes once more, and keeps their texts', async () => {
  const vault = makeVault({ 'a.md': '---\ntags:\n  - one\n  - two\n---\n| [[Beans\\|the beans]] |' });
  // Local time again, now just after midnight: in zones east of Greenwich the UTC date would be 2
  // February.
  const written = new Date('2024-02-03T00:30');
  utimesSync(join(vault, 'a.md'), written, written); // a copied file: created today, last changed long ago
  await (await indexOf(vault)).close();
  // The file itself stays untouched, so its version alone would not have it read again; the
  // missing `reading_rules` does that. Since time and size match, the sync restores tags, links
  // and dates but leaves the text 'kept'.
  const db = new Database(join(vault, '.marigrove', 'analytics.db'));
  db.exec(`
    DELETE FROM note_tags; DELETE FROM note_links; DELETE FROM meta WHERE key = 'reading_rules';
    UPDATE notes SET created_at = '2026-01-01'; UPDATE notes_fts SET content = 'kept';
  `);
  db.close();

  const indexer = await indexOf(vault);
  const found = `SELECT created_at, target, (SELECT group_concat(tag) FROM note_tags) AS tags, content
    FROM notes JOIN note_links ON source = notes.path JOIN notes_fts ON notes_fts.path = notes.path`;
  const note = { created_at: '2024-02-03', target: 'Beans.md', tags: 'one,two', content: 'kept' };
  expect(await indexer.query(found)).toEqual([note]);
});

test('a paper is found by its title in the properties', async () => {
  const vault = makeVault({
    '@brandt2011.md': '---\ntitle: "Sleep and the memory of bees"\n---\nSee page 4.',
    'bees.md': '---\ntitle: Bees\n---\n# Bees\nBees',
  });
  const indexer = await indexOf(vault);
  // The first note has the word only in its title, which is put before the body because the body
  // lacks it. The second body already contains "Bees", so nothing is added.
  const texts = "SELECT content FROM notes_fts WHERE notes_fts MATCH 'bees' ORDER BY path";
  expect((await indexer.query(texts)).map(({ content }) => content)).toEqual([
    'Sleep and the memory of bees\n\nSee page 4.',
    '# Bees\nBees',
  ]);
});

test('an index with an older schema is migrated', async () => {
  const vault = makeVault({ 'a.md': '---\ntitle: A\n---\nText', 'b.md': '花园计划' });
  await (await indexOf(vault)).close();
  const db = new Database(join(vault, '.marigrove', 'analytics.db'));
  // SQLite refuses to drop a column that a view or an index still uses, so those have to go before
  // the columns.
  db.exec(`
    DROP VIEW notes_enriched;
    DROP INDEX idx_notes_file; ALTER TABLE notes DROP COLUMN file_id; ALTER TABLE note_moves DROP COLUMN left_after;
    INSERT INTO note_moves (old_path, new_path, moved_at) VALUES ('x.md', 'y.md', 1), ('y.md', 'b.md', 2);
    ALTER TABLE notes DROP COLUMN title; ALTER TABLE notes DROP COLUMN cover_ref; ALTER TABLE notes DROP COLUMN preview;
    DROP TABLE notes_fts;
    CREATE VIRTUAL TABLE notes_fts USING fts5(path, name, content, tokenize='unicode61');
    INSERT INTO notes_fts VALUES ('b.md', 'b', '花园计划');
    UPDATE meta SET value = 'by note' WHERE key = 'text_rows';
  `);
  db.close();

  const indexer = await indexOf(vault);
  expect(await indexer.query('SELECT path, title FROM notes_enriched ORDER BY path')).toEqual([
    { path: 'a.md', title: 'A' },
    { path: 'b.md', title: '' },
  ]);
  // The two moves from before the migration are followed as a chain, from x.md over y.md to b.md.
  expect(await indexer.findMovedNote('x.md')).toBe('b.md');
  await indexer.deleteNote('a.md');
  // "计划" stands inside a sentence without blanks, which the old text index held as one word. It is
  // found only if the texts were indexed anew.
  expect(await indexer.query("SELECT path FROM notes_fts WHERE notes_fts MATCH '计划'")).toEqual([
    { path: 'b.md' },
  ]);
  expect(await pathsOf(indexer, 'notes_fts')).toEqual(['b.md']);
  // `syncNotes` sets this to '0' only after the last batch, so an interrupted rescan would be
  // repeated.
  expect(await indexer.query("SELECT value FROM meta WHERE key = 'need_meta_rescan'")).toEqual([
    { value: '0' },
  ]);
});

test.each([
  ['is no database', (file: string) => writeFileSync(file, 'x'.repeat(5000))],
  ['holds a page of zeros', zeroTextPages],
])('an index that %s is kept aside and built anew', async (_, damage) => {
  // Each note repeats a word of its own, so 'word7' can match 7.md alone, and there is enough text
  // to damage.
  const notes = Object.fromEntries(
    Array.from({ length: 40 }, (_, n) => [`${n}.md`, `word${n} `.repeat(500)]),
  );
  const vault = makeVault(notes);
  await (await indexOf(vault)).close();
  damage(join(vault, '.marigrove', 'analytics.db'));

  const indexer = await indexOf(vault);
  const search = () =>
    indexer.query("SELECT path FROM notes_fts WHERE notes_fts MATCH 'word7' AND content LIKE '%word7%'");
  // Zeroed pages come to light only when something reads them, possibly this very search, so it is
  // repeated while the index is rebuilt.
  await vi.waitFor(async () => expect(await search()).toEqual([{ path: '7.md' }]), 30_000);
  expect(await pathsOf(indexer)).toHaveLength(40);
  const kept = readdirSync(join(vault, '.marigrove')).filter((name) => /\.damaged-[^.]*Z$/.test(name));
  // Exactly one, so the repeated searches must not set a rebuilt index aside as well.
  expect(kept).toHaveLength(1);
});

/** Damages pages that only a full-text search reads. */
function zeroTextPages(file: string): void {
  const db = new Database(file);
  // `dbstat` lists the pages of each table, and `notes_fts_data` is where FTS5 keeps its word
  // lists. Pages are numbered from 1, so with 4096 bytes each, page 3 covers the bytes from 8192
  // up to 12288.
  const pages = db
    .prepare<[], number>("SELECT pageno FROM dbstat WHERE name = 'notes_fts_data'")
    .pluck()
    .all();
  db.close();
  const bytes = readFileSync(file);
  for (const page of pages) bytes.fill(0, (page - 1) * 4096, page * 4096);
  writeFileSync(file, bytes);
}

test('closing does not wait for the first sync, and later calls are refused', async () => {
  // Six batches of 500, so that there is still work left when the first notes appear.
  const notes = Object.fromEntries(Array.from({ length: 3000 }, (_, n) => [`${n}.md`, `word `.repeat(200)]));
  const indexer = await openIndex(makeVault(notes));
  const sync = indexer.fullSync();
  // Attached before `close` is called, because a rejection that nobody handles yet would be
  // reported as an error of its own.
  const refused = expect(sync).rejects.toThrow();
  await vi.waitFor(() => expect(indexer.getStatus().noteCount).toBeGreaterThan(0), {
    interval: 5,
    timeout: 30_000,
  });
  expect(await indexer.getNotesForTree()).toEqual([]); // an incomplete tree would look as if notes were lost
  await indexer.close();
  await refused;

  // Once closed, writing and querying throw, while the status and the lookups below answer as for
  // an empty index.
  await expect(indexer.upsertNote('1.md')).rejects.toThrow('The note index has been closed');
  await expect(indexer.query('SELECT 1')).rejects.toThrow('Database not initialized');
  expect(indexer.getStatus()).toMatchObject({ ready: false, noteCount: 0, lastFullSync: null });
  expect([
    await indexer.getNotesForTree(),
    indexer.resolveNotePath('1'),
    await indexer.findNotes('', 9),
  ]).toEqual([[], null, []]);
});

// Hard links share one inode, so the indexer sees the same file under each name. The row of
// "Tea.md" has to give way although that path still exists. Creating the links needs a disk that
// tells upper and lower case apart.
test('a note renamed in upper and lower case alone is listed once, on disks that ignore it', async () => {
  const vault = makeVault({ 'Tea.md': 'leaves' });
  const indexer = await indexOf(vault);
  // Links play such a disk: each spelling leads to the same file.
  for (const name of ['TEA.md', 'tea.MD']) linkSync(join(vault, 'Tea.md'), join(vault, name));
  await indexer.upsertNote('TEA.md');
  expect(await pathsOf(indexer)).toEqual(['TEA.md']);
});

test('a renamed note is found that an agent replaces before its removal is reported', async () => {
  const vault = makeVault({ 'Trip.md': 'To Rome' });
  const indexer = await indexOf(vault);
  // A rename keeps the inode, so Rome.md is first indexed with the identity of Trip.md.
  renameSync(join(vault, 'Trip.md'), join(vault, 'Rome.md'));
  await indexer.upsertNote('Rome.md');
  putFiles(vault, { 'new.tmp': 'By train' });
  // This puts another file, with an identity of its own, in the place of Rome.md. When Trip.md is
  // removed, nothing on disk has its identity any more, so the move can only be known from what
  // the earlier calls recorded.
  renameSync(join(vault, 'new.tmp'), join(vault, 'Rome.md'));
  await indexer.upsertNote('Rome.md');
  await indexer.deleteNote('Trip.md');
  expect(await indexer.findMovedNote('Trip.md')).toBe('Rome.md');
});
