/*
 * Runs SQL as a window or a model might write it against the index of a small vault, and checks
 * what is refused, what is aborted and what is found. Queries go through the indexer, except those
 * that must be stopped, which use a runner of their own with a shorter time limit. The tests share
 * one index that is filled once and then only read.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, test } from 'vitest';

import { makeVault } from '../../../../tests/support/make-vault';
import { createQueryRunner } from './query-runner';
import { VaultIndexer } from './vault-indexer';

/**
 * Counts and ranks below rest on this set, so a new note can change what several tests expect. The
 * last name is stored decomposed, while some queries spell it composed.
 */
const NOTES: Record<string, string> = {
  'garden.md': '今天整理知识管理的笔记，还有花园计划。',
  'mixed.md': 'The plan: 知识库 and more',
  'english.md': 'A plan without any of that, 100% sure',
  'code.md': '用React写代码',
  'japanese.md': 'きょうはラーメン2はいをたべました',
  'thai.md': 'วันนี้ฉันกินมะเขือเทศในสวน',
  'korean.md': '토마토를 심었다',
  '观鸟.md': 'Cranes at the lake',
  'lake.md': '观鸟，观鸟。Lake, lake',
  [`${'ガラス'.normalize('NFD')}.md`]: '',
};
for (let n = 0; n < 300; n++) NOTES[`many/${n}.md`] = 'filler';

/**
 * Has no end condition, so only a LIMIT or an abort stops it. Counting its rows takes time but
 * hardly any memory, so the time limit is what ends it.
 */
const COUNT_FOREVER = 'WITH RECURSIVE c(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM c) SELECT x FROM c';
const TIME_LIMIT_MS = 3000;

const vault = makeVault(NOTES);
const indexer = new VaultIndexer(vault);
const shortTimeoutRunner = createQueryRunner(indexer.dbPath, TIME_LIMIT_MS);

beforeAll(async () => {
  await indexer.initSchema();
  await indexer.fullSync();
});
afterAll(() => Promise.all([shortTimeoutRunner.close(), indexer.close()]));

// The word limit turns the default of 200 rows off even inside a text, which gives all 10 + 300 =
// 310 notes. The nine million rows end early, because each costs 50: after 201 chunks of 1,000
// rows, the cost of 10,050,000 exceeds MAX_RESULT_SIZE.
test.each([
  ['select path from notes;;  ', 200],
  ['SELECT path FROM notes -- all of them', 200],
  ['SELECT path FROM notes LIMIT 250', 250],
  ["SELECT path FROM notes WHERE name <> 'limit'", Object.keys(NOTES).length],
  ['SELECT path FROM notes WHERE unlimited IS NULL', /no such column: unlimited/],
  ['WITH n AS (SELECT 1) SELECT * FROM n', 'Only SELECT queries are allowed'],
  ['selection', 'Only SELECT queries are allowed'],
  ['DELETE FROM notes', 'Only SELECT queries are allowed'],
  ['SELECT 1; DELETE FROM notes', /more than one statement/],
  ["SELECT load_extension('x')", /not authorized/],
  ["SELECT path FROM notes_fts WHERE notes_fts MATCH 'plan -sure'", /no such column: sure/],
  [`SELECT * FROM (${COUNT_FOREVER}) LIMIT 9000000`, /answer is too long/],
])('%j gives %s', async (sql, expected) => {
  const answer = indexer.query(sql);
  if (typeof expected === 'number') expect(await answer).toHaveLength(expected);
  else await expect(answer).rejects.toThrow(expected);
});

test.each([
  ['an endless recursion', `SELECT COUNT(*) FROM (${COUNT_FOREVER})`, 'The query took longer than 3 seconds'],
  ['all notes with all notes', 'SELECT COUNT(*) FROM notes a, notes b, notes c, notes d', 'took longer'],
  // Either limit may be hit first: usually the memory, the timeout when the machine is very busy.
  ['a huge value', 'SELECT hex(randomblob(400000000))', /too much memory|took longer/],
  ['a growing set', `SELECT COUNT(DISTINCT x) FROM (${COUNT_FOREVER})`, /too much memory|took longer/],
])('%s is aborted, and the next query works', async (_, sql, reason) => {
  await expect(shortTimeoutRunner.run(sql)).rejects.toThrow(reason);
  // Its process starts anew, which may take longer than the limit on a busy machine.
  const next = () => shortTimeoutRunner.run('SELECT ? AS x', ['next']).catch(() => undefined);
  await expect.poll(next, { timeout: 40_000 }).toEqual([{ x: 'next' }]);
});

test('a query can be aborted by its signal', async () => {
  const stopping = new AbortController();
  const endless = shortTimeoutRunner.run(`SELECT COUNT(*) FROM (${COUNT_FOREVER})`, [], stopping.signal);
  // Waits in the queue behind the endless query. It has no signal, so it must still be answered,
  // by a new process, after the abort has killed the first one.
  const waiting = shortTimeoutRunner.run('SELECT 1 AS x');
  setTimeout(() => stopping.abort(new Error('Stopped')), 50);
  await expect(endless).rejects.toThrow('Stopped');
  expect(await waiting).toEqual([{ x: 1 }]);
});

// The names are expected in the order of their rank. An empty text means an answer without rows,
// not an error: signs that FTS5 would reject, as in C++ or 100%, have to pass as ordinary text.
test.each([
  ['content', '知识', 'mixed garden'], // the shorter note has the better rank
  ['notes_fts', '管理 花园', 'garden'],
  ['notes_fts', '"知识库" plan', 'mixed'],
  ['f.notes_fts', '花园 OR 知识库', 'mixed garden'],
  ['notes_fts', 'content:花园 OR path:知识', 'garden'],
  ['f.content', '知识 NOT (库 OR 没有)', 'garden'],
  ['content', "知识'; DROP TABLE notes", ''],
  ['content', '知%库', ''],
  ['notes_fts', 'react', 'code'],
  ['notes_fts', 'React写代* NOT 笔记', 'code'],
  ['notes_fts', 'NEAR(整理 花园, 20)', 'garden'],
  ['notes_fts', 'ラーメン', 'japanese'],
  ['notes_fts', 'たべ', 'japanese'],
  ['notes_fts', 'ガラス', 'ガラス'],
  ['content', 'มะเขือเทศ', 'thai'],
  ['notes_fts', 'กัน', ''], // not "กิน", which differs in its vowel alone
  ['notes_fts', '토마토', 'korean'],
  ['notes_fts', 'plan', 'mixed english'],
  ['notes_fts', '观鸟', '观鸟 lake'], // a word in the name counts as ten
  ['notes_fts', 'lake', 'lake 观鸟'],
  ['f.name', '观鸟 OR 观', '观鸟'],
  ['notes_fts', 'pla* OR eng* OR 花园', 'english mixed garden'],
  ['notes_fts', 'plan OR out OR 没有', 'mixed english'], // as without the last word; "without" is another word
  ['notes_fts', 'lan OR ラーメン', 'japanese'],
  ['notes_fts', "100%-su* OR name:mother's OR C++", 'english'],
  ['notes_fts', 'any-* OR 花园', 'english garden'],
  ['notes_fts', '#plan* OR #wi-fi OR 5,500', 'mixed english'],
  ['notes_fts', 'plan, any? OR $1,250.50 OR Total: 3', 'english'],
  [
    'notes_fts',
    '(1.250,50 OR 100%) AND "a" + plan AND NEAR(plan without, 3) AND {name content} : sure',
    'english',
  ],
])('%s MATCH %j finds %j, as a parameter and as a text', async (operand, words, expected) => {
  const literal = `'${words.replaceAll("'", "''")}'`;
  // The parameters before and after MATCH make sure that rewriting the search leaves the others in
  // their places, whether the words are a parameter or a literal.
  const select = (value: string) => `
    SELECT n.name FROM notes_fts f JOIN notes n ON n.path = f.path
    WHERE n.name <> ? AND ${operand} MATCH ${value} AND n.name <> ? ORDER BY rank, n.name`;
  const names = async (sql: string, params: string[]) =>
    (await indexer.query(sql, params)).map(({ name }) => name).join(' ');

  expect(await names(select('?'), ['?', words, 'x'])).toBe(expected);
  expect(await names(select(literal), ['?', 'x'])).toBe(expected);
});

// The condition with 9 leaves out one of the ten notes at the top level: ガラス.md is excluded
// although its name is stored decomposed, and 観鳥.md is not among them.
test.each([
  ["path = 'ガラス.md'", 1],
  ["path LIKE 'ガ%' OR n.folder = 'ガ'", 1],
  ["n.path NOT IN ('観鳥.md', 'ガラス.md') AND name <> 'it''s' AND folder = 'root'", 9],
  [`path = '${'ガラス'.normalize('NFD')}.md'`, 1],
  ["path = 'garden.md'", 1],
])('names that macOS has written are found by %s', async (condition, count) => {
  expect(await indexer.query(`SELECT path FROM notes n WHERE ${condition}`)).toHaveLength(count);
});

test('the best notes come first, however many are asked for', async () => {
  const best = (limit: number) =>
    indexer.query(
      `SELECT path, rank FROM notes_fts WHERE notes_fts MATCH 'filler OR plan' ORDER BY rank LIMIT ${limit}`,
    );
  // SELECT_BEST_NOTES accepts limits of up to three digits, so SQLite itself sorts for 50 and the
  // text index for 1000. Notes of equal rank must come in the same order too.
  expect(await best(50)).toEqual((await best(1000)).slice(0, 50)); // the two limits use different ways of sorting
});

test.each([
  ["content LIKE '%知识库%'", ['mixed.md']],
  ["lower(f.content) LIKE '%react写%' AND content NOT LIKE '%笔记%'", ['code.md']],
  ["content GLOB '*토마토*'", ['korean.md']],
  [`content LIKE '%${'토마토'.normalize('NFD')}%'`, ['korean.md']],
  ["f.\"content\" LIKE '%' || '花园' || '%' AND length('content like it') = 15", ['garden.md']],
  ["coalesce(content, '') LIKE '%知识!库%' ESCAPE '!'", ['mixed.md']],
])('%s finds a part of a text', async (condition, paths) => {
  // The stored text has gaps around such characters, so SQLite's own LIKE would not find them side
  // by side. A statement that names notes_fts runs on the connection where hideGaps has replaced
  // these functions.
  const found = await indexer.query(`SELECT path FROM notes_fts f WHERE ${condition}`);
  expect(found.map(({ path }) => path)).toEqual(paths);
});

test('a text comes back as it was written', async () => {
  // Column 2 is the content, after path and name. The five tokens are 识, 管, 理, 的 and 笔, as each
  // character counts as one.
  const columns = "content, snippet(notes_fts, 2, '[', ']', '…', 5) AS part";
  expect(await indexer.query(`SELECT ${columns} FROM notes_fts WHERE content MATCH '管理'`)).toEqual([
    { content: NOTES['garden.md'], part: '…识[管理]的笔…' },
  ]);
});

test("SQLite's functions answer as for any other text", async () => {
  const answers = `
    length(content) / 2, instr(content, '花园'), replace(content, '笔记', 1.0), substr(content, -6, 3),
    substring(content, 3), substr(content, 2, NULL), upper(content), lower(x'41'), json_array(content)`;
  const asked = await indexer.query(`SELECT ${answers} FROM notes_fts WHERE path = 'garden.md'`);
  // This statement does not name notes_fts, so SQLite's own functions answer it. For the 19
  // characters, half the length must be 9 in both answers; if a float came back from length, it
  // would be 9.5.
  const expected = `SELECT ${answers} FROM (SELECT ? AS content)`;
  expect(asked).toEqual(await indexer.query(expected, [NOTES['garden.md']]));
});

test('a text is stored as in an index of an earlier version, so that equal notes are equal', async () => {
  // Each character has a mark on both sides. The comparison with = calls no replaced function and
  // sees this stored form, so withGaps has to go on producing exactly it.
  const stored = NOTES['korean.md']!.replace(/\S/g, '\x1a$&\x1a');
  const sql = 'SELECT path FROM notes_fts WHERE content = ?';
  expect(await indexer.query(sql, [stored])).toEqual([{ path: 'korean.md' }]);
});

test('nothing is written beside the index', () => {
  // Stands last, so that the queries above have had their chance to leave a file. The filter lets
  // through the database and files named after it, such as a write-ahead log.
  expect(readdirSync(join(vault, '.marigrove')).filter((name) => !name.startsWith('analytics.db'))).toEqual(
    [],
  );
});
