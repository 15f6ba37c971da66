/*
 * Runs the glob and grep tools on real files in a temporary vault and checks the JSON answer that
 * a model would get. Each test starts with a new, empty vault, held in `vault`; `write` fills it
 * and `call` runs a tool and parses its answer. The tools learn of the vault through
 * `setVaultPath`, so that setting and the variable have to change together. A tool that fails or
 * refuses still answers, with a field `error`, so failures are compared like other results.
 */
import { mkdirSync, mkdtempSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { beforeEach, expect, test, vi } from 'vitest';

import { APP_NAME, appFolders } from '../app-folders';
import { MarigroveSessionManager } from '../sessions/session-manager';
import { setVaultPath } from '../vault/current-vault';
import { globTool } from './glob-tool';
import { grepTool } from './grep-tool';
import { NOTHING_FOUND } from './search-hints';

const MORE =
  'More lines match but for upper and lower case, accents, marks or Markdown: set caseInsensitive.';

let vault = '';
/**
 * `changedAt` is in seconds. Files written without it share one time, so sorting by time leaves
 * them in the order in which they were listed.
 */
const write = (path: string, text: string | Buffer, changedAt = 1_700_000_000) => {
  const file = join(vault, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
  utimesSync(file, changedAt, changedAt);
};

beforeEach(() => {
  vault = mkdtempSync(join(tmpdir(), 'vault-'));
  setVaultPath(vault);
});

async function call(tool: typeof globTool, params: Record<string, unknown>, signal?: AbortSignal) {
  const { content } = await tool.execute('call_1', params, signal);
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}

test('glob finds files by their path from the vault root, the newest first', async () => {
  write('old.md', '');
  write('1. Project/a/new.md', '', 1_800_000_000);
  write('1. Project/b.md', '', 1_750_000_000);
  write('1. Project/b.txt', '');
  write('1. Project/node_modules/x.md', '');
  write('.obsidian/y.md', '');
  symlinkSync(join(vault, 'old.md'), join(vault, 'link.md'));

  expect(await call(globTool, { pattern: ' **/*.md ' })).toEqual({
    pattern: '**/*.md',
    path: '.',
    matches: ['1. Project/a/new.md', '1. Project/b.md', 'old.md'],
    total: 3,
    truncated: false,
  });
  write('.marigrove/backups/2026-06-03T12-00-00_old.md', 'yesterday');
  // A folder that begins with a dot is skipped unless a part of the glob between slashes is its
  // exact name. Both patterns have `.marigrove` as such a part.
  for (const pattern of ['.marigrove/backups/*old*', '**/.marigrove/**/*.md']) {
    expect(await call(globTool, { pattern })).toMatchObject({
      matches: ['.marigrove/backups/2026-06-03T12-00-00_old.md'],
    });
    expect(await call(grepTool, { pattern: 'yesterday', glob: pattern })).toMatchObject({ matchCount: 1 });
  }
  // The glob is tried on the path within the searched folder and on the path from the vault root:
  // `b.md` fails, `1. Project/b.md` matches. `a/new.md` fails both ways, because `*` does not
  // cross a slash.
  const inProject = { path: './1. Project/', total: 1, truncated: false };
  expect(await call(globTool, { pattern: '1. Project/*.md', path: './1. Project/' })).toEqual({
    ...inProject,
    pattern: '1. Project/*.md',
    matches: ['1. Project/b.md'],
  });
  for (let number = 0; number < 201; number++) write(`many/${number}.md`, '');
  const { matches, total, truncated } = await call(globTool, { pattern: 'many/*' });
  expect([matches.length, total, truncated]).toEqual([200, 201, true]);
});

test('grep answers the matching lines file by file', async () => {
  write('a.md', '# One\n  TODO: read \r\ndone\nTODO');
  write('sub/b.md', 'todo');
  write('sub/.env', 'TODO=1');
  write('build/c.md', 'TODO');

  const answer = { pattern: 'TODO', path: '.', glob: null, truncated: false };
  expect(await call(grepTool, { pattern: 'TODO' })).toEqual({
    ...answer,
    filesWithMatches: 2,
    matchCount: 3,
    hint: MORE,
    result: 'a.md:2: TODO: read\na.md:4: TODO\nsub/.env:1: TODO=1',
  });
  expect(
    await call(grepTool, { pattern: 'TODO', path: 'sub', glob: '**/*.md', caseInsensitive: true }),
  ).toEqual({
    ...answer,
    path: 'sub',
    glob: '**/*.md',
    filesWithMatches: 1,
    matchCount: 1,
    result: 'sub/b.md:1: todo',
  });
  // An invalid glob is ignored, and `maxResults` is at least 1.
  expect(await call(grepTool, { pattern: 'TODO', glob: '[z-a]', maxResults: 0 })).toMatchObject({
    matchCount: 1,
    truncated: true,
    result: 'a.md:2: TODO: read',
  });
});

test('the pattern that the model is shown finds what was said in an old conversation', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 15) });
  const session = await MarigroveSessionManager.create(vault);
  session.appendUserMessage('What does a new roof cost?');
  session.appendAssistantMessage([{ type: 'text', text: 'A roof of slate: 30,000' }]);
  vi.setSystemTime(new Date(2026, 3, 15));
  session.appendUserMessage('And a red roof?');
  vi.useRealTimers();
  // Takes the example out of the tool's own description, so the two cannot drift apart. If the
  // description loses this wording, `path` and `pattern` are undefined.
  const [, path, pattern] = /path `(.+?)`, pattern `(.+?)`/.exec(grepTool.description) ?? [];
  expect(await call(grepTool, { path, pattern })).toMatchObject({
    matchCount: 2,
    result: expect.stringMatching(/new roof[^]*slate/),
  });
});

test('a glob without a folder is answered with a hint, because it leaves out the notes in folders', async () => {
  write('sub/a.md', 'TODO');
  const hint = expect.stringContaining('use "**/*.md"');
  expect(await call(globTool, { pattern: '*.md' })).toMatchObject({ total: 0, hint });
  expect(await call(grepTool, { pattern: 'TODO', glob: '*.md' })).toMatchObject({ matchCount: 0, hint });
  // None of these may bring the hint: a backslash counts as a slash, and `**.md` reaches into
  // folders without one.
  for (const glob of [undefined, '**/*.md', 'sub/*', 'sub\\*', '**.md']) {
    const answer = await call(grepTool, { pattern: 'TODO', glob });
    expect([answer.matchCount, answer.hint], glob).toEqual([1, undefined]);
  }
});

test('both find names that macOS has written, and tell of files in another case', async () => {
  // The names are stored decomposed. Glob and path are normalized for the comparison only, so the
  // answer has to give the name as it stands on disk.
  const names = ['Café.md', '제주도 여행.md'].map((name) => name.normalize('NFD'));
  for (const name of names) write(`sub/${name}`, 'trip');
  write('sub/IMG_1.JPG', '');
  for (const [index, pattern] of ['**/Café*', '**/*{제주도}*'].entries()) {
    expect(await call(globTool, { pattern })).toMatchObject({ matches: [`sub/${names[index]}`] });
    expect(await call(grepTool, { pattern: 'trip', glob: pattern })).toMatchObject({ matchCount: 1 });
  }
  expect(await call(globTool, { pattern: '**/*.jpg' })).toMatchObject({
    total: 0,
    hint: '1 more match in another case, such as "sub/IMG_1.JPG".',
  });
  expect(await call(globTool, { pattern: '**/*.png' })).toMatchObject({ hint: NOTHING_FOUND });
});

test('grep begins with the newest files when it finds too much, and also lists the files that are called so', async () => {
  // Each day is one second newer than the one before, so day 39 is the newest. The limit of 2 is
  // reached in the first pass, which makes the search run again with the newest files first.
  for (let day = 10; day < 40; day++) write(`diary/${day}.md`, 'Met Jonas', 1_700_000_000 + day);
  write('People/Jonas.pdf', 'BT /F1');
  write('People/old JONAS.md', '', 1_600_000_000);
  const found = await call(grepTool, { pattern: 'Jonas', maxResults: 2 });
  expect(found).toMatchObject({
    truncated: true,
    hint: 'Only the first 2 lines, of the newest files.',
    filesWithMatchingName: ['People/Jonas.pdf', 'People/old JONAS.md'],
    result: 'diary/39.md:1: Met Jonas\ndiary/38.md:1: Met Jonas',
  });
  for (let day = 10; day < 70; day++)
    write(`essays/${day} ${'x'.repeat(200)}.md`, 'Ida', 1_700_000_000 + day);
  const long = await call(grepTool, { pattern: 'Ida' });
  expect(long).toMatchObject({ truncated: false, result: expect.stringMatching(/^essays\/69/) });

  // Lower case finds no line as written, so the 30 diary lines come from the loose search. Names
  // are matched without `.md` but with other endings: `old JONAS` fits `jonas$`, `Jonas.pdf` does
  // not.
  const named = await call(grepTool, { pattern: 'jonas$' });
  expect(named).toMatchObject({ matchCount: 30, filesWithMatchingName: ['People/old JONAS.md'] });
  expect(named.hint).toMatch(/^Nothing matches as written/);
  for (let number = 0; number < 30; number++) write(`trips/Trip ${number}.md`, '');
  expect(await call(grepTool, { pattern: 'trip', path: 'trips' })).toMatchObject({
    filesWithMatchingName: { length: 20 },
    hint: expect.stringContaining('30 files have'),
  });
  write('choir.md', 'Ada: alto\nFay: Alto 2\nZoë: **al**to');
  expect(await call(grepTool, { pattern: 'alto' })).toMatchObject({ matchCount: 1, hint: MORE });
  expect(await call(grepTool, { pattern: 'alto', caseInsensitive: true })).toMatchObject({ matchCount: 3 });
  expect(await call(grepTool, { pattern: 'plumber', path: 'choir.md' })).toMatchObject({
    matchCount: 0,
    hint: NOTHING_FOUND,
  });
  expect(await call(grepTool, { pattern: 'plumber', glob: 'SUB/**' })).toMatchObject({
    hint: expect.stringMatching(/^No file was searched.*lower case\.$/),
  });
});

test('grep tells of documents that it cannot read when it finds nothing, also when one of them is its path', async () => {
  write('Home/Lease 2026.pdf', '%PDF-1.7 deposit');
  for (const name of ['Home/a.docx', 'Home/b.docx', 'scan.png']) write(name, 'PK\0deposit');
  write('tea.md', 'Green tea');
  const search = async (params: object): Promise<string> =>
    (await call(grepTool, { pattern: 'deposit', ...params })).hint;
  // The PDF and both .docx files make 3, with one example of each kind; `\w` leaves open which
  // .docx is named. The picture does not count, because its ending is not that of a document.
  const documents =
    /3 documents were not searched: Home\/\w+ 2026.pdf, Home\/\w.docx. .+ find \. .+ deposit \\;$/;
  expect(await search({})).toMatch(documents);
  expect(await search({ glob: '**/*.md' })).toMatch(documents);
  expect(await search({ glob: '*.md' })).not.toContain('documents');
  expect(await search({ path: 'scan.png' })).toMatch(/^1 document was not searched: scan.png/);
  expect(await search({ pattern: 'tea' })).toBe(undefined);
});

test('grep reads the tables and texts of older programs', async () => {
  const table = 'Müller;Café;9,50 €\r\nBäcker;Brötchen;3,20 €\r\n';
  // `latin1` writes each character as one byte, and byte 0x80 is the euro sign in Windows-1252.
  // Read as UTF-8 or as true Latin-1, the line would not match `€$`.
  write('bank.csv', Buffer.from(table.replaceAll('€', '\x80'), 'latin1'));
  write('gbk.csv', Buffer.from('bad0c2ed2c31320ad3ead2c2', 'hex'));
  write('utf-16.txt', Buffer.from(`\uFEFF${table}`, 'utf16le'));
  expect(await call(grepTool, { pattern: '盒马|^Bäcker.*€$' })).toMatchObject({
    result: 'bank.csv:2: Bäcker;Brötchen;3,20 €\ngbk.csv:1: 盒马,12\nutf-16.txt:2: Bäcker;Brötchen;3,20 €',
  });
});

test('grep knows Unicode classes, and finds nothing in pictures', async () => {
  write('a.md', 'p{L}\n42 苗');
  write('b.png', '\x89PNG\0\n42\n');
  expect(await call(grepTool, { pattern: '\\b42\\b' })).toMatchObject({ result: 'a.md:2: 42 苗' });
  expect(await call(grepTool, { pattern: '\\d \\p{Script=Han}$' })).toMatchObject({
    result: 'a.md:2: 42 苗',
  });
});

// In JavaScript `\b` knows ASCII letters only, so it sees no boundary between a space and `ä`, nor
// before an `Ä` that begins a line. Taken literally, both patterns would find nothing.
test.each([
  ['\\bÄrger\\b', 'a.md:1: Ärger 5'],
  ['\\bärgern?\\b', 'a.md:2: sich ärgern'],
])('grep reads %j as other tools do', async (pattern, result) => {
  write('a.md', 'Ärger 5\nsich ärgern');
  expect(await call(grepTool, { pattern })).toMatchObject({ result });
});

// Each row has a pattern and the number of the one line that it has to find. Quotes, dashes,
// spaces, composed letters, commas or Markdown may differ between the two. `\'` would be a syntax
// error in a Unicode expression if it were passed on unchanged.
test.each([
  ["Anna's", 1],
  ['birthday - bring "tea", 20 €$', 1],
  ["^\\d\\. (?:Bob|Anna)\\'s.{2,90}$", 1],
  ['\\bMüller\\b', 2],
  ['Müller'.normalize('NFD'), 2],
  ['(?<=, )제주도', 2],
  ['你好,世界', 3],
  ['Budget: 5', 4],
  ['the quick\\s+brown fox', 4],
  ['清水寺看\\p{L}花', 5],
])('grep finds %j however marks and accents are written', async (pattern, line) => {
  const lines = [
    '1. Anna’s birthday – bring “tea”, 20\u00a0€',
    'Müller, 제주도'.normalize('NFD'),
    '你好，世界',
    '**Budget**: 5.000, the ==quick== [brown](a.md) fox',
    '去**清水寺**看樱花',
  ];
  write('a.md', lines.join('\n'));
  expect(await call(grepTool, { pattern })).toMatchObject({ result: `a.md:${line}: ${lines[line - 1]}` });
});

test('grep finds a dash that is asked for alone, and no hyphens', async () => {
  // A hyphen in a pattern also finds longer dashes, but not the other way round: the first line
  // holds three hyphens and must not match.
  write('a.md', '- 2026-12-23\nTea — hot');
  expect(await call(grepTool, { pattern: '—' })).toMatchObject({
    result: 'a.md:2: Tea — hot',
    matchCount: 1,
  });
  expect(await call(grepTool, { pattern: '\\s—\\s' })).toMatchObject({ matchCount: 1 });
});

test('both search a single file and the full path of the vault, and say when there is nothing to search', async () => {
  write('sub/b.md', 'first\r\nTODO: read\r\n');
  const hit = { result: 'sub/b.md:2: TODO: read', matchCount: 1 };
  expect(await call(grepTool, { pattern: 'read$', path: 'sub/b.md' })).toMatchObject(hit);
  expect(await call(grepTool, { pattern: 'read$', path: vault, glob: 'sub/*' })).toMatchObject(hit);
  for (const path of [join(vault, 'sub'), 'sub/b.md']) {
    // `*.md` fits `b.md` in the searched folder; the others fit `sub/b.md` from the vault root,
    // once a beginning of `./`, `/` or the full vault path is cut off.
    for (const pattern of ['sub/*', '*.md', './sub/*', '/sub/*', `${vault}/**/*.md`]) {
      expect(await call(globTool, { pattern, path }), pattern).toMatchObject({ matches: ['sub/b.md'] });
      expect(await call(grepTool, { pattern: 'read$', path, glob: pattern }), pattern).toMatchObject(hit);
    }
  }
  expect(await call(globTool, { pattern: '*.md' })).toMatchObject({ total: 0 });
  expect(await call(grepTool, { pattern: 'x', path: 'gone' })).toEqual({
    error: expect.stringMatching(/^grep failed: ENOENT/),
  });
  expect(await call(globTool, { pattern: '*', path: 'gone' })).toEqual({
    error: expect.stringMatching(/^glob failed: ENOENT/),
  });
});

test('grep keeps the order and the count over many files and long ones', async () => {
  // 600 files make three batches of at most 256, which several threads read at once. Their lines
  // must be joined by batch, not in the order in which the threads finish. Numbers of three digits
  // sort alike as text and as numbers.
  for (let number = 100; number < 700; number++) write(`many/${number}.md`, `no\nhit ${number}`);
  const found = await call(grepTool, { pattern: '^hit', maxResults: 1000 });
  const lines = Array.from({ length: 500 }, (_, index) => `many/${index + 100}.md:2: hit ${index + 100}`);
  expect(found).toMatchObject({ filesWithMatches: 500, matchCount: 500, truncated: true });
  expect(found.result).toBe(lines.join('\n'));

  // These lines take about 4 MB, so the file is read in several chunks of 1 MB and the line
  // numbers have to run on across them. The line of 3,000,000 characters does not fit into one
  // chunk: the buffer doubles twice, to 4 MB, before `last` is reached.
  const numbered = Array.from({ length: 400_000 }, (_, index) => `${index + 1} 字`).join('\n');
  write('long.txt', `${numbered}\n${'x'.repeat(3_000_000)} end\nlast`);
  expect(await call(grepTool, { pattern: '^(399999|77777) 字$|^last$', glob: 'long.txt' })).toMatchObject({
    result: 'long.txt:77777: 77777 字\nlong.txt:399999: 399999 字\nlong.txt:400002: last',
  });
  // The match is at index 3,000,001 of 3,000,004 characters, so the 5000 that are shown are the
  // last ones: 4996 times `x` and the 4 of ` end`. Nothing is cut behind them, hence no second
  // ellipsis.
  const drawing = await call(grepTool, { pattern: 'end$', glob: 'long.txt' });
  expect(drawing.matchCount).toBe(1);
  expect(drawing.result).toMatch(/^long\.txt:400001: …x{4996} end$/);
  write('long.txt', `${'看'.repeat(60_000)}in the middle${'看'.repeat(60_000)}`);
  const { result } = await call(grepTool, { pattern: 'the middle', glob: 'long.txt' });
  expect(result).toMatch(/^long\.txt:1: …看+in the middle看+…$/);
});

test.each([
  [globTool, { pattern: ' ' }, 'pattern is empty'],
  [globTool, { pattern: '[z-a]' }, /^invalid glob pattern: Invalid regular expression/],
  [globTool, { pattern: '*', path: '../' }, 'Path outside vault. Read it with bash.'],
  [grepTool, { pattern: '' }, 'pattern is empty'],
  [grepTool, { pattern: '(' }, /^invalid regex: Invalid regular expression/],
  [grepTool, { pattern: '[[:upper:]]' }, /^invalid regex: .* \\p\{L\}$/],
  [grepTool, { pattern: 'x', path: ' ' }, 'Path is empty'],
  [grepTool, { pattern: 'x', path: '/etc' }, 'Path outside vault. Read it with bash.'],
])('$name refuses %j', async (tool, params, error) => {
  expect(await call(tool, params)).toEqual({ error: expect.stringMatching(error) });
});

test('a regular expression that backtracks for ever hits the timeout, and blocks neither the program nor the next search', async () => {
  // `(a+)+` can split 40 letters in 2^39 ways, and the mark at the end makes each of them fail.
  write('trap.md', `${'a'.repeat(40)}!`);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const endless = call(grepTool, { pattern: '^(a+)+$' });
  const next = call(grepTool, { pattern: '!$' });
  await delay(300); // would never end if the expression ran in this thread
  // The pause before this gives the search time to set its timer; the jump covers the whole limit
  // of 30 s and would miss a timer that is set later.
  vi.advanceTimersByTime(30_000);
  // Has to come before `endless` is awaited: the queue starts the second search after that
  // failure, on new threads, and its timer then runs in real time.
  vi.useRealTimers();

  expect(await endless).toEqual({ error: 'grep failed: The search timed out after 30s' });
  expect(await next).toMatchObject({ matchCount: 1 });

  const stop = new AbortController();
  const stopped = call(grepTool, { pattern: '^(a+)+$' }, stop.signal);
  setTimeout(() => stop.abort(), 100);
  expect(await stopped).toEqual({ error: 'grep failed: This operation was aborted' });
});

test('grep does not show what the program itself keeps, in a vault that is the home folder', async () => {
  // The parent of the program's data folder becomes the vault, so that the program's own files lie
  // inside it.
  vault = dirname(appFolders().data);
  setVaultPath(vault);
  write('note.md', 'my key');
  write(`${APP_NAME}/settings.key`, 'the key');
  expect(await call(grepTool, { pattern: 'key' })).toMatchObject({
    matchCount: 1,
    result: 'note.md:1: my key',
  });
});
