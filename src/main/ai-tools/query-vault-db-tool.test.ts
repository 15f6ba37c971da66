/*
 * Puts real SQL through the query tool against small vaults made on disk, and checks the JSON that
 * a model would get. The tests share one vault path and one open index, so their order matters:
 * the first needs an index that is not open yet, and some later ones go on with the vault of the
 * test before. Several take a query or a table list out of the tool's description, or out of a
 * hint, and run it, which ties the wording shown to the model to the real tables.
 */
import { readFileSync, renameSync, utimesSync } from 'node:fs';
import { join } from 'node:path';

import { Type } from 'typebox';
import { afterAll, expect, test } from 'vitest';

import { makeVault } from '../../../tests/support/make-vault';
import { DEFAULT_MEMORY_SYSTEM_CONFIG } from '../../shared/default-settings';
import { getVaultPath, setVaultPath } from '../vault/current-vault';
import { closeVaultIndexer, getIndexer, initVaultIndexer, refreshIndex } from '../vault/open-index';
import { callFrom } from './calling-session';
import { defineTool } from './define-tool';
import { grepTool } from './grep-tool';
import { queryVaultDbTool } from './query-vault-db-tool';

const MEMORIES = DEFAULT_MEMORY_SYSTEM_CONFIG.memoryDirName;

// Tests leave their index open for the next one, so it is closed once, at the end.
afterAll(closeVaultIndexer);

/**
 * Runs the tool as a model's call would and parses the answer. An answer without text fails in
 * JSON.parse, and a rejected call stays rejected, so callers can test for either.
 */
async function ask(params: Record<string, unknown>) {
  const { content } = await queryVaultDbTool.execute('call', params);
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}

test('a model reads the index with as many rows as it asks for, and no more than 200', async () => {
  // Has to come before initVaultIndexer: without an index the tool answers with an error object
  // and does not reject.
  expect(await ask({ sql: 'SELECT 1' })).toEqual({ error: 'Database not initialized' });
  // 250 notes are more than the highest limit of 200, so the cap shows in the counts below.
  setVaultPath(makeVault(Object.fromEntries(Array.from({ length: 250 }, (_, n) => [`${n}.md`, '']))));
  await initVaultIndexer();

  const sql = 'select path from notes;';
  // Number() makes 0 of null and NaN of 'all' and undefined, and -5 is below 1, so these get the
  // default of 50. The string '7' counts as 7, and 500 is cut to 200.
  const limits = [undefined, null, 0, -5, 'all', 3, '7', 500];
  const counts = await Promise.all(limits.map(async (limit) => (await ask({ sql, limit })).rowCount));
  expect(counts).toEqual([50, 50, 50, 50, 50, 3, 7, 200]);
  // A LIMIT in the query itself replaces the limit parameter. One row is far from 1000, so neither
  // a hint nor "truncated" appears.
  expect(await ask({ sql: 'SELECT COUNT(*) AS notes FROM notes LIMIT 1000' })).toEqual({
    rows: [{ notes: 250 }],
    rowCount: 1,
  });
  // Refused although it only reads, and as a rejection, not as an error object.
  await expect(ask({ sql: 'WITH a AS (SELECT 1) SELECT * FROM a' })).rejects.toThrow('Only SELECT queries');
});

// These run on the 250 notes of the test before. LIMIT 200 is filled and at least 50, so it counts
// as cut; LIMIT 10 is filled too, but small enough to be meant. LIMIT 250 OFFSET 1 gives 249 rows,
// so nothing is left. The last case finds nothing, yet ">=" is no comparison in which upper and
// lower case matter.
test.each([
  ['SELECT path FROM notes', 'OFFSET'],
  ['SELECT path FROM notes LIMIT 200', 'OFFSET'],
  ['SELECT path FROM notes LIMIT 10', undefined],
  ['SELECT path FROM notes LIMIT 250 OFFSET 1', undefined],
  ["SELECT path FROM notes_fts WHERE notes_fts MATCH 'md' ORDER BY rank LIMIT 20", 'newer ones'],
  ["SELECT path FROM notes_fts WHERE notes_fts MATCH 'boiler'", 'note_tags'],
  ["SELECT path FROM notes WHERE name LIKE '%boiler%'", 'synonyms'],
  ["SELECT path FROM notes WHERE folder = 'Recipes'", 'lower case'],
  ["SELECT path FROM note_tags WHERE tag = 'todo'", 'tags in the text'],
  ["SELECT path FROM notes WHERE modified_at >= '2999-01-01'", undefined],
])('%s: what the answer leaves out is told', async (sql, hint) => {
  const answer = await ask({ sql });
  expect(answer.hint).toEqual(hint && expect.stringContaining(hint));
  // Only the hint about more rows comes with the flag; the one about best matches does not set it.
  expect(answer.truncated).toBe(hint === 'OFFSET' ? true : undefined);
});

/**
 * Takes an example query out of the description by its label. The name is part of a regular
 * expression, so a label with an explanation behind it ends in ".*?", which runs on to the ": "
 * right before SELECT. The dot stops at the end of the line, so each example has to stay on one
 * line.
 */
const example = (name: string) => {
  const [, sql] = new RegExp(`${name}: (SELECT .*)`).exec(queryVaultDbTool.description) ?? [];
  return ask({ sql });
};

test('a note that was moved counts as linked by its old path, which still opens it', async () => {
  const text = 'Leeks, potatoes and a little cream';
  setVaultPath(makeVault({ 'a.md': '[[Recipes/Soup]] [[gone]]', 'Recipes/Soup.md': text }));
  await initVaultIndexer();
  renameSync(join(getVaultPath(), 'Recipes/Soup.md'), join(getVaultPath(), 'Leek.md'));
  await refreshIndex();
  // a.md is not listed either: nothing links to it, but it has links of its own.
  expect((await example('Notes linked nowhere.*?')).rows).toEqual([]);
  expect((await example('Broken links')).rows).toEqual([{ source: 'a.md', target: 'gone.md' }]);
});

test('a link leads to the note that was renamed, and not on to the one whose name it has got', async () => {
  const vault = makeVault({ 'a.md': '[[Draft]]', 'Draft.md': 'Beans', 'Plan.md': 'Peas' });
  setVaultPath(vault);
  await initVaultIndexer();
  // Plan.md has to make room first, or the second rename would overwrite it.
  renameSync(join(vault, 'Plan.md'), join(vault, 'Plan old.md'));
  renameSync(join(vault, 'Draft.md'), join(vault, 'Plan.md'));
  // The moves now read Draft to Plan and Plan to Plan old. Following them one after the other
  // would end at "Plan old.md", but the link meant the note that is now Plan.md.
  for (const path of ['Plan.md', 'Plan old.md']) await getIndexer()?.upsertNote(path); // noticed in this order
  expect((await ask({ sql: 'SELECT note FROM resolved_links' })).rows).toEqual([{ note: 'Plan.md' }]);
});

test('the search that the model is shown tells old notes from new ones', async () => {
  const vault = makeVault({ 'Heating.md': 'The boiler: 3 bar', 'House.md': 'New boiler: 2 bar' });
  // Without a zone this is local time. East of Greenwich, half past midnight is still the day
  // before in UTC, so the expected date holds only if the index uses the local day.
  const written = new Date('2021-02-03T00:30');
  // Set before the index is built, so that the first scan already reads the old time.
  utimesSync(join(vault, 'Heating.md'), written, written);
  setVaultPath(vault);
  await initVaultIndexer();
  const { rows } = await example('To find notes.*?');
  expect(rows).toContainEqual(expect.objectContaining({ path: 'Heating.md', modified_at: '2021-02-03' }));
  expect(rows).toHaveLength(2);
});

test('a name is found whichever apostrophe it has', async () => {
  setVaultPath(makeVault({ 'Anna’s birthday.md': '', "Anna's car.md": '' }));
  await initVaultIndexer();
  // The doubled quote is SQL's way to write one apostrophe in a string. Either form becomes the
  // wildcard "_" in the tool, so each query finds both notes.
  for (const name of ["Anna''s", 'Anna’s']) {
    expect(await ask({ sql: `SELECT name FROM notes WHERE name LIKE '${name}%'` })).toMatchObject({
      rowCount: 2,
    });
  }
});

test('where all files are of now, as after a copy, both searches find the last days of a diary', async () => {
  // The 22 days run from 2026-12-31 down to 2026-12-10, two more than the search's LIMIT 20, so a
  // search by rank may miss the newest.
  const days = Array.from({ length: 22 }, (_, index) => `Diary/2026-12-${31 - index}.md`);
  setVaultPath(makeVault(Object.fromEntries(days.map((path) => [path, 'Met Jonas']))));
  await initVaultIndexer();
  const search = "SELECT path FROM notes_fts WHERE notes_fts MATCH 'jonas' ORDER BY rank LIMIT 20";
  const { hint } = await ask({ sql: search });
  // Builds the query that the hint recommends: its FROM and ORDER BY are put into the search,
  // which keeps its own WHERE. A hint that no longer runs as SQL fails here.
  const [, from = '', order = ''] = /(FROM .*) WHERE … (ORDER BY .* DESC)/.exec(hint) ?? [];
  const newest = search.replace('FROM notes_fts', from).replace('ORDER BY rank', order);
  expect((await ask({ sql: newest })).rows[0]).toEqual({ path: days[0] });
  const { content } = await grepTool.execute('call', { pattern: 'Jonas', maxResults: 3 });
  expect(JSON.parse(content[0]?.type === 'text' ? content[0].text : '').result).toMatch(`${days[0]}:1`);
});

test('the tables that the model is shown have these columns', async () => {
  // Finds lines such as "- note_tags(path, tag)" and takes the columns up to the first closing
  // parenthesis. The view notes_enriched has no such list and is passed over.
  const tables = [...queryVaultDbTool.description.matchAll(/^- (\w+)\((.+?)\)/gm)];
  // Guards the loop below, which would pass without checking anything if the pattern matched no
  // line.
  expect(tables.map(([, table]) => table)).toContain('note_moves');
  for (const [, table, columns] of tables) {
    expect(await ask({ sql: `SELECT ${columns} FROM ${table}` })).toHaveProperty('rows');
  }
});

test('the queries that the model is shown find the notes linked nowhere, and the broken links', async () => {
  await closeVaultIndexer();
  // Each link tests one way of writing: [[beta]] differs in case from c/Beta.md, [[café]] in the
  // encoding of its accent from the file name, [[C/Plan#Next]] names a heading, and two links lead
  // to a picture. Only [[gone]] has no file. The memory has no links, yet it must not be listed as
  // linked nowhere.
  const files = {
    'a.md': '[[beta]] [[C/Gamma]] [[gone]] [[café]] ![[c/pic.png]] [p](c/pic.png)',
    'c/Beta.md': '[[A]] [[C/Plan#Next]]',
    'c/gamma.md': '',
    'c/Plan.md': '',
    [`c/${'Café'.normalize('NFD')}.md`]: '',
    'alone.md': '---\ntags: [Alone]\n---',
    [`${MEMORIES}/fact/Anna-likes-tea.md`]: 'Anna likes tea',
    'c/pic.png': '',
  };
  setVaultPath(makeVault(files));
  await initVaultIndexer();
  expect((await example('Notes linked nowhere.*?')).rows).toEqual([{ path: 'alone.md' }]);
  expect((await example('Broken links')).rows).toEqual([{ source: 'a.md', target: 'gone.md' }]);
  // The pair appears once, not in both directions, because the query asks for a.source < a.note.
  expect((await example('Notes that link each other')).rows).toEqual([{ source: 'a.md', note: 'c/Beta.md' }]);
  // All seven notes have just been written, the memory among them; the picture is not a note.
  expect((await example('Changed today.*?')).rowCount).toBe(7);
  const review = readFileSync(
    join(import.meta.dirname, '../../../resources/preset-skills/weekly-review/SKILL.md'),
    'utf8',
  );
  const [, changedThisWeek] = /`(SELECT .*modified_at.*)`/.exec(review) ?? [];
  // Six is the number of notes outside the memory folder.
  expect((await ask({ sql: changedThisWeek })).rowCount).toBe(6);
  // The property says "Alone", without "#" and with a capital, and the query has an alias and a
  // list: the tag is still found.
  const tagged = await ask({ sql: "SELECT path FROM note_tags t WHERE t.tag IN ('#alone', 'x')" });
  expect(tagged.rows).toEqual([{ path: 'alone.md' }]);
});

// Goes on with the vault of the test before. The folder is renamed on disk and nobody calls
// refreshIndex, so the query itself has to wait for the change.
test('a query after a change by the agent waits until the index knows it', async () => {
  const vault = getVaultPath();
  const move = defineTool({
    name: 'move',
    label: '',
    description: '',
    parameters: Type.Object({}),
    run: () => ({ done: renameSync(join(vault, 'c'), join(vault, 'moved')) }),
  });
  await callFrom(undefined)(move).execute('1', {});
  // Capitals sort before small letters, so Beta.md comes first, ahead of gamma.md.
  const { rows } = await ask({
    sql: "SELECT path FROM notes WHERE folder_full = 'moved' ORDER BY path LIMIT 1",
  });
  expect(rows).toEqual([{ path: 'moved/Beta.md' }]);
});
