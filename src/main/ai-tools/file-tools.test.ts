/*
 * Tests the tools that write, edit, list and read files on real files in a temporary folder. The
 * vault is a folder inside that one, so what leaves the vault still lands where the test can look.
 * Calls go through execute, as those of an agent do, and both the answer and the state of the disk
 * afterwards are checked.
 */
import { execFileSync } from 'node:child_process';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { beforeEach, expect, test, vi } from 'vitest';

import { dayOf } from '../local-day';
import { limitResultsFor } from '../tool-results/limit-tool-result';
import { rememberVaultPath, setVaultPath } from '../vault/current-vault';
import * as backUps from '../vault/files/back-up';
import { readFileContent } from '../vault/notes/note-files';
import type { AgentTool } from './define-tool';
import { editFileTool } from './edit-file-tool';
import { listFilesTool } from './list-files-tool';
import { readNoteContentTool } from './read-note-tool';
import { writeFileTool } from './write-file-tool';

// With `spy` the real functions keep running, and a test can still replace a single call of them.
vi.mock('../vault/files/back-up', { spy: true });

let folder = '';
let vault = '';
// The current vault is shared by the whole process, so setting it here also undoes an empty path
// that an earlier test has left.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'files-'));
  vault = join(folder, 'vault');
  mkdirSync(vault);
  setVaultPath(vault);
});

const read = (path: string) => readFileSync(join(vault, path), 'utf8');
/**
 * Goes straight to the disk and past the tools, so it makes no backup. Missing folders are created
 * first.
 */
const write = (path: string, content: string | Buffer) => {
  mkdirSync(dirname(join(vault, path)), { recursive: true });
  writeFileSync(join(vault, path), content);
};
/**
 * "." sorts before the digits that backup names begin with, so ".gitignore" is the first entry,
 * and slice(1) drops it.
 */
const backups = () => readdirSync(join(vault, '.marigrove/backups')).sort().slice(1); // without ".gitignore"

/**
 * Works only for answers in JSON. A tool that fails the call instead rejects here, and the test
 * has to expect that.
 */
async function call(tool: AgentTool, params: Record<string, unknown>): Promise<unknown> {
  const { content } = await tool.execute('call_1', params);
  return JSON.parse(content[0]?.type === 'text' ? content[0].text : '');
}

test('write_file keeps what it replaces, however often', async () => {
  // The spaces around the path belong to the test: the answer and the file on disk must be without
  // them.
  const path = ' notes/inside.md ';
  // Six bytes for two characters, since each of them takes three in UTF-8; this holds for the
  // second text too, so both calls share this answer.
  const answer = { path: 'notes/inside.md', bytesWritten: 6 };
  expect(await call(writeFileTool, { path, content: '你好' })).toEqual({ ...answer, backedUp: false });
  const backup = expect.stringMatching(/^\.marigrove\/backups\/[\dT-]+_inside\.md$/);
  expect(await call(writeFileTool, { path, content: '再见' })).toEqual({ ...answer, backedUp: true, backup });
  expect(await call(writeFileTool, { path, content: 'the end' })).toMatchObject({ backedUp: true });
  expect(read('notes/inside.md')).toBe('the end');
  // Both replaced texts must still be there, so two backups of one file made in quick succession
  // must not overwrite each other.
  expect(backups().map((name) => read(`.marigrove/backups/${name}`))).toEqual(
    expect.arrayContaining(['你好', '再见']),
  );
  // The path is a folder by now, so the write itself fails.
  expect(await call(writeFileTool, { path: 'notes', content: 'x' })).toEqual({
    error: expect.stringMatching(/^Write failed: /),
  });
});

test('write_file says so when most of a file is gone afterwards', async () => {
  // 1100 bytes. The first rewrite leaves 600 of them, more than half, and gives no warning; the
  // second leaves 25 of 600 and does.
  write('diary.md', 'Rain. Tea. '.repeat(100));
  const rewrite = async (content: string) =>
    (await call(writeFileTool, { path: 'diary.md', content })) as Record<string, string>;
  expect(await rewrite('Rain. '.repeat(100))).not.toHaveProperty('warning');
  const { backup, warning } = await rewrite('Sun.\n… (the rest stays)');
  expect(warning).toBe(
    `The file had 600 bytes before. If this was not asked for, what is missing is in ${backup}`,
  );
});

test('write_file also keeps what another program saves right after the backup', async () => {
  write('a.md', 'first');
  // The function without the spy around it, so that the replacement below can make a true backup
  // before it plays the other program.
  const { backUp } = await vi.importActual<typeof backUps>('../vault/files/back-up');
  vi.mocked(backUps.backUp).mockImplementationOnce(async (path) => {
    const copy = await backUp(path);
    write('a.md', 'theirs');
    return copy;
  });
  expect(await call(writeFileTool, { path: 'a.md', content: 'ours' })).toMatchObject({ backedUp: true });
  const kept = backups().map((name) => read(`.marigrove/backups/${name}`));
  // "theirs" was written after the first backup had been made, so it survives only if the tool
  // notices the change and keeps that text as well.
  expect([read('a.md'), kept.sort()]).toEqual(['ours', ['first', 'theirs']]);
});

test('what cannot be backed up is not replaced', async () => {
  write('diary.md', 'years of it');
  write('.marigrove/backups', ''); // a file, so nothing can be stored there, as on a full disk
  // The "E" at the end begins the code of the system error, which need not be the same on all
  // systems.
  const refusal = /^(Write|Edit) failed: Nothing was changed, because no backup could be made: E/;
  const edit = { old_string: 'years', new_string: 'nothing' };
  expect(await call(writeFileTool, { path: 'diary.md', content: 'x' })).toEqual({
    error: expect.stringMatching(refusal),
  });
  expect(await call(editFileTool, { path: 'diary.md', ...edit })).toEqual({
    error: expect.stringMatching(refusal),
  });
  expect(read('diary.md')).toBe('years of it');
  // A new file replaces nothing, so it needs no backup and can be written even now.
  expect(await call(writeFileTool, { path: 'new.md', content: 'x' })).toMatchObject({ backedUp: false });
});

test('"~" is the home folder, for the file and for the preview that opens it', async () => {
  // Node takes the home folder from HOME, and on Windows from USERPROFILE, so both are set.
  vi.stubEnv('HOME', folder);
  vi.stubEnv('USERPROFILE', folder);
  const path = join(folder, 'Desktop/report.md');
  const sent = { path: '~/Desktop/report.md', content: 'one' };
  expect(await call(writeFileTool, sent)).toMatchObject({ path });
  const edit = { path: sent.path, old_string: 'one', new_string: 'two' };
  expect(await call(editFileTool, edit)).toMatchObject({ path });
  // The file lies outside the vault, and can be opened only because a tool has written it. Its
  // neighbour below, which no tool has touched, stays closed.
  expect(await readFileContent(path)).toEqual({ content: 'two' });
  writeFileSync(join(folder, 'Desktop/other.md'), '');
  await expect(readFileContent(join(folder, 'Desktop/other.md'))).rejects.toThrow('Path outside vault');
  // Otherwise the changed home folder would remain for the tests that follow.
  vi.unstubAllEnvs();
});

test('only an absolute path leads out of the vault, and only for writing', async () => {
  const outside = join(folder, 'outside.md');
  writeFileSync(outside, 'one');
  const refusal = { error: 'Path outside vault' };
  const edit = { old_string: 'one', new_string: 'two' };
  expect(await call(writeFileTool, { path: '../outside.md', content: 'x' })).toEqual(refusal);
  expect(await call(editFileTool, { path: 'a/../../outside.md', ...edit })).toEqual(refusal);
  const otherWay = { error: 'Path outside vault. Read it with bash.' };
  expect(await call(listFilesTool, { path: '~' })).toEqual(otherWay);
  expect(await call(readNoteContentTool, { path: outside })).toEqual(otherWay);
  // Other spellings of the way up: behind "./", with backslashes, percent-encoded, after a null
  // character, and to a file that does not exist yet.
  const hostile = [
    './../outside.md',
    '..\\outside.md',
    '%2e%2e/outside.md',
    '\0/../../outside.md',
    '../new.md',
  ];
  // The answers are not compared, since some of these may be valid names inside the vault. What
  // counts is that the file outside keeps its text, and that nothing new appears beside the vault.
  for (const path of hostile) {
    await call(writeFileTool, { path, content: 'x' });
    await call(editFileTool, { path, ...edit });
  }
  expect(readFileSync(outside, 'utf8')).toBe('one');
  expect(readdirSync(folder).sort()).toEqual(['outside.md', 'vault']);

  // The same file that the relative paths could not reach may be edited by its absolute path.
  expect(await call(editFileTool, { path: outside, ...edit })).toMatchObject({ replacements: 1 });
  expect(readFileSync(outside, 'utf8')).toBe('two');

  setVaultPath('');
  expect(await call(editFileTool, { path: outside, old_string: 'two', new_string: '' })).toEqual({
    error: 'Edit failed: Vault not configured', // without a folder for the backup nothing is changed
  });
  // Unlike edit_file, write_file goes on without a vault, and says that there is no backup.
  expect(await call(writeFileTool, { path: outside, content: 'new' })).toMatchObject({ backedUp: false });
  expect(readFileSync(outside, 'utf8')).toBe('new');
});

test('a "/" before a path of the vault is understood for reading, and named for writing', async () => {
  write('Notes/tea.md', 'Green');
  expect(await call(readNoteContentTool, { path: '/Notes/tea.md' })).toMatchObject({ content: 'Green' });
  // Only the folder Notes is counted: "/" stands for the vault here, not for the root of the disk.
  expect(await call(listFilesTool, { path: '/' })).toMatchObject({ total: 1 });
  // The first note exists in the vault and the second does not. Both are refused alike, and the
  // answer names the path to use instead.
  for (const path of ['/Notes/tea.md', '/Plan.md']) {
    const answer = { error: expect.stringMatching(`leave out the first "/": ${path.slice(1)}$`) };
    expect(await call(writeFileTool, { path, content: 'x' })).toEqual(answer);
    expect(await call(editFileTool, { path, old_string: 'Green', new_string: 'x' })).toEqual(answer);
  }
  // This tool fails the call for a missing note, so the promise rejects, while a path outside the
  // vault gives a normal `{ error }` answer.
  await expect(call(readNoteContentTool, { path: '/Nowhere/tea.md' })).rejects.toThrow('There is no note');
  expect(await call(readNoteContentTool, { path: '/etc/hostname' })).toEqual({
    error: 'Path outside vault. Read it with bash.',
  });
});

test('full paths from before the vault was moved lead into it, but not those of another vault', async () => {
  // Both are remembered as earlier vaults, but only "other" exists on the disk. Paths into the
  // folder that is gone lead to the current vault, while those into the existing one stay where
  // they are.
  const [earlier, other] = [join(folder, 'earlier'), join(folder, 'other')];
  [earlier, other].forEach(rememberVaultPath);
  mkdirSync(other);
  await call(writeFileTool, { path: join(earlier, 'a.md'), content: 'one' });
  // Not yet known as a vault at this point, so this edit must change nothing; the same path works
  // after the next line.
  await call(editFileTool, { path: 'C:\\Notes\\a.md', old_string: 'one', new_string: 'no' });
  rememberVaultPath('C:\\Notes');
  await call(editFileTool, { path: 'C:\\Notes\\a.md', old_string: 'one', new_string: 'two' });
  await call(writeFileTool, { path: join(other, 'b.md'), content: 'b' });
  // "earlier" is not in the list, so the write did not create the old folder again.
  expect([readdirSync(folder).sort(), read('a.md')]).toEqual([['other', 'vault'], 'two']);
  expect(readdirSync(other)).toEqual(['b.md']);
});

// Each row holds the text before, the edit, the text after and parts of the answer. "$&" must stay
// as it is, although String.replace would read it as the found text. In "aaa", "aa" is counted
// once but also fits one character further on, so it is refused without replace_all. The rows with
// "\r\n" show that a search text with "\n" finds both kinds of line ends, and that the new text
// takes over those of the place it replaces.
test.each([
  ['a $& b', { old_string: 'a', new_string: '$&' }, '$& $& b', { replacements: 1 }],
  ['x x x', { old_string: 'x', new_string: 'xx', replace_all: true }, 'xx xx xx', { replacements: 3 }],
  [
    'x x x',
    { old_string: 'x', new_string: 'y' },
    'x x x',
    { error: /\(3 occurrences\)/, hint: /replace_all/ },
  ],
  ['aaa', { old_string: 'aa', new_string: 'b' }, 'aaa', { error: /\(1 occurrences\)/ }],
  ['aaa', { old_string: 'aa', new_string: 'b', replace_all: true }, 'ba', { replacements: 1 }],
  [
    'a',
    { old_string: 'b', new_string: '' },
    'a',
    { error: /^old_string not found in file$/, hint: /Whitespace/i },
  ],
  ['a', { old_string: '', new_string: 'b' }, 'a', { error: /^old_string is empty$/ }],
  ['a\r\nb\r\n', { old_string: 'a\nb', new_string: 'c\nd' }, 'c\r\nd\r\n', { replacements: 1 }],
  ['a\r\nb\r\n', { old_string: 'a', new_string: 'c\nd' }, 'c\r\nd\r\nb\r\n', { replacements: 1 }],
  ['a\r\nb\nc\n', { old_string: 'b\nc', new_string: 'd\ne' }, 'a\r\nd\ne\n', { replacements: 1 }],
  ['a\r\n\r\nb\n', { old_string: '\n\nb', new_string: '\n\nc' }, 'a\r\n\r\nc\n', { replacements: 1 }],
  ['a\r\nb\n', { old_string: 'a\nb\n', new_string: 'c\nd\n' }, 'c\r\nd\n', { replacements: 1 }],
  [
    'a\nb\r\na\r\nb',
    { old_string: 'a\nb', new_string: 'c' },
    'a\nb\r\na\r\nb',
    { error: /\(2 occurrences\)/ },
  ],
  ['a\nb', { old_string: 'b\n', new_string: 'b\nc\n' }, 'a\nb\nc\n', { replacements: 1 }],
  ['a\nb', { old_string: 'a\r\nb', new_string: 'c\r\nd' }, 'c\nd', { replacements: 1 }],
  ['\uFEFFa', { old_string: 'a', new_string: 'b' }, '\uFEFFb', { replacements: 1 }],
])('edit_file on %j with %j leaves %j', async (before, edit, after, answer) => {
  write('a.md', before);
  // toMatchObject would not test a string against a regular expression, so those are wrapped in a
  // matcher first.
  const expected = Object.entries(answer).map(([key, value]) => [
    key,
    value instanceof RegExp ? expect.stringMatching(value) : value,
  ]);
  expect(await call(editFileTool, { path: 'a.md', ...edit })).toMatchObject(Object.fromEntries(expected));
  // Checked after refused edits as well, whose rows have the same text before and after.
  expect(read('a.md')).toBe(after);
});

test('edit_file shows what it may have meant, and each of several places so that it can be told from the others', async () => {
  const edit = (old_string: string, path = 'a.md') =>
    call(editFileTool, { path, old_string, new_string: 'x' });
  // "Water" stands under two headings in identical lines, so only the heading above tells the
  // places apart. The answer shows them with "\n", although the file has "\r\n".
  write('a.md', '## Monday\r\n- [ ] Water\r\n\r\n## Tuesday\r\n- [ ] Water\r\n- [ ] Buy brown bread');
  expect(await edit('Water')).toMatchObject({
    places: ['## Monday\n- [ ] Water', '## Tuesday\n- [ ] Water'],
  });
  // Differs from a line of the file in one word, which is near enough to be suggested; the text
  // after it resembles nothing, and gets no suggestion.
  expect(await edit('- [ ] Buy white bread')).toMatchObject({ nearest: '- [ ] Buy brown bread' });
  expect(await edit('Quite another thing')).not.toHaveProperty('nearest');
  expect(await edit('a', 'Nowhere/a.md')).toEqual({
    error: 'There is no note at Nowhere/a.md. Use glob to find it.',
  });
  const sentence = 'Nobody knew why the old gate stood open. ';
  // The sentence stands in the middle of a line of several thousand characters, and the answer
  // must give the sentence alone, not the line.
  write('long.md', `# Gate\n${'We had tea, and then some more of it. '.repeat(99)}${sentence}We went home.`);
  expect(await edit('Nobody knew why the old door stood open.', 'long.md')).toMatchObject({
    nearest: sentence,
  });
});

test('edit_file leaves a file in another encoding alone, and loses none of several concurrent edits', async () => {
  // The last byte is a plain "a", which could be found. The two before it are not valid UTF-8, so
  // writing the decoded text back would destroy them.
  const gbk = Buffer.from([0xc4, 0xe3, 0x61]);
  write('gbk.md', gbk);
  expect(await call(editFileTool, { path: 'gbk.md', old_string: 'a', new_string: 'b' })).toEqual({
    error: 'Edit failed: The file is not UTF-8 text',
  });
  expect(readFileSync(join(vault, 'gbk.md'))).toEqual(gbk);

  write('tasks.md', '1 2 3 4 5 6 7 8');
  const digits = '12345678'.split('');
  // Eight edits of one file, started together. Each writes the whole text, so if they did not wait
  // for one another, a later write would undo an earlier one.
  const edits = digits.map((digit) => ({ path: 'tasks.md', old_string: digit, new_string: 'x' }));
  await Promise.all(edits.map((edit) => call(editFileTool, edit)));
  expect(read('tasks.md')).toBe('x x x x x x x x');
  // One backup for each edit, so names made at almost the same time must differ.
  expect(backups()).toHaveLength(8);
});

test('edit_file sends the agent to another tool for a file that would take all memory', async () => {
  // About 8 million bytes, above the 5 million that edit_file takes.
  write('export.txt', `one ${'two '.repeat(2_000_000)}`);
  expect(await call(editFileTool, { path: 'export.txt', old_string: 'one', new_string: '1' })).toEqual({
    error: 'this file is too large for edit_file',
    hint: expect.stringContaining('bash'),
  });
  expect(read('export.txt')).toMatch(/^one/);
});

test('a call without its text changes nothing, but an empty text is a text', async () => {
  write('a.md', 'one two');
  // The answer must name the argument that is missing, so that the model can correct the call.
  const missing = { error: expect.stringContaining('content') };
  expect(await call(writeFileTool, { path: 'a.md', text: 'x' })).toEqual(missing);
  expect(await call(writeFileTool, { path: 'a.md', content: null })).toEqual(missing);
  const unclear = { error: expect.stringContaining('new_string') };
  // "replacement" is no argument of the tool. Without the refusal the missing new_string could be
  // taken for an empty one, and "one" would be deleted.
  expect(await call(editFileTool, { path: 'a.md', old_string: 'one', replacement: 'x' })).toEqual(unclear);
  expect(read('a.md')).toBe('one two');
  await call(editFileTool, { path: 'a.md', old_string: 'one ', new_string: '' });
  expect(read('a.md')).toBe('two');
  await call(writeFileTool, { path: 'a.md', content: '' });
  expect(read('a.md')).toBe('');
});

test('list_files skips hidden entries, does not follow a cycle of links, and counts all entries', async () => {
  write('a.md', '123');
  write('b.txt', '');
  write('.hidden/c.md', '');
  write('sub/d.md', '');
  // A link back to the vault itself: following it again and again would never end.
  symlinkSync(vault, join(vault, 'sub/circle'));
  // A link to nothing, which is missing from the lists below.
  symlinkSync('nowhere', join(vault, 'broken.md'));
  const modified = dayOf(new Date());
  const sub = { name: 'sub', type: 'dir', modified };
  const note = { name: 'a.md', type: 'file', size: 3, modified };
  const all = { total: 2, truncated: false };

  // The glob leaves out b.txt but not the folder, so that the agent can see where more notes may
  // be; the hint names the way to them.
  expect(await call(listFilesTool, { glob: '**/*.md' })).toEqual({
    path: '.',
    entries: [note, sub],
    ...all,
    hint: expect.stringContaining('Set recursive'),
  });
  // The link is listed as a folder but not entered, because it leads back to where the listing
  // began. The hidden folder, its note and the broken link are not counted.
  expect(await call(listFilesTool, { recursive: true })).toEqual({
    path: '.',
    entries: [
      { path: 'a.md', ...note },
      { path: 'b.txt', name: 'b.txt', type: 'file', size: 0, modified },
      { path: 'sub', ...sub },
      { path: 'sub/circle', name: 'circle', type: 'dir', modified },
      { path: 'sub/d.md', name: 'd.md', type: 'file', size: 0, modified },
    ],
    total: 5,
    truncated: false,
  });
  const filesFor = async (params: object) => {
    const { entries } = (await call(listFilesTool, { recursive: true, ...params })) as {
      entries: { path: string; type: string }[];
    };
    return entries.filter(({ type }) => type === 'file').map(({ path }) => path);
  };
  expect(await filesFor({ glob: 'sub/**/*.md' })).toEqual(['sub/d.md']);
  expect(await filesFor({ glob: '[ab].*' })).toEqual(['a.md', 'b.txt']);
  // From "sub" the link leads to a folder that is not yet on the way, so it is followed, and b.txt
  // is found through it.
  expect(await filesFor({ glob: 'b*', path: 'sub' })).toEqual(['sub/circle/b.txt']);
  expect(await call(listFilesTool, { path: 'a.md' })).toEqual({ error: 'Path is not a directory' });
  expect(await call(listFilesTool, { path: 'x' })).toEqual({
    error: expect.stringMatching(/^List failed: ENOENT/),
  });

  // More than the 200 entries that an answer holds; the total must still count all 250.
  for (let number = 0; number < 250; number++) write(`many/${number}`, '');
  const many = (await call(listFilesTool, { path: 'many' })) as { entries: unknown[] };
  expect(many).toMatchObject({
    total: 250,
    truncated: true,
    hint: expect.stringContaining('Only 200 of 250'),
  });
  expect(many.entries).toHaveLength(200);
});

test('list_files names days as people count them, and a glob that takes for ever does not stop the program', async () => {
  vi.stubEnv('TZ', 'Asia/Shanghai');
  write('a.md', '');
  // 20:00 UTC on January 1 is 04:00 on January 2 in Shanghai, so a date taken from UTC would be a
  // day early. utimesSync counts in seconds, hence the division.
  utimesSync(join(vault, 'a.md'), 0, Date.UTC(2026, 0, 1, 20) / 1000);
  expect(await call(listFilesTool, {})).toMatchObject({
    entries: [{ name: 'a.md', modified: '2026-01-02' }],
  });
  vi.unstubAllEnvs();

  // Together with the glob below this gives a huge number of ways to share out the letters among
  // the stars, none of which matches, as the name does not end in ".png".
  write(`${'a'.repeat(240)}.md`, '');
  const stop = new AbortController();
  const endless = listFilesTool.execute('1', { path: '.', glob: `${'*a'.repeat(9)}*.png` }, stop.signal);
  // The timer can fire only if the matching does not block the event loop, so the test also shows
  // that the program goes on meanwhile.
  setTimeout(() => stop.abort(), 100);
  expect((await endless).content).toEqual([{ type: 'text', text: expect.stringContaining('aborted') }]);
});

// The expected text is either part of the content or names a way to get it, such as pdftotext or
// iconv. UTF-16 is read directly, and one damaged byte at the end costs only that character, which
// becomes U+FFFD.
test.each([
  ['a.pdf', Buffer.from('%PDF-1.7\n'), 'pdftotext'],
  ['a.jpg', Buffer.from([0xff, 0xd8, 0xff, 0]), 'attached by the user'],
  ['GBK.csv', Buffer.from('c8d5c6da2cbdf0b6ee0a312c32', 'hex'), 'iconv'],
  ['windows-1252.csv', Buffer.from('Bäcker', 'latin1'), 'iconv'],
  ['UTF-16.txt', Buffer.from('\uFEFFMiete\r\n900 €', 'utf16le'), '900 €'],
  ['damaged.md', Buffer.concat([Buffer.from('日期，金额'), Buffer.from([0xe6])]), '日期，金额\uFFFD'],
])('read_note_content of %s gives its text, or the way to it', async (path, bytes, expected) => {
  writeFileSync(join(vault, path), bytes);
  // For the UTF-16 file the reading begins at the second line, so lines must be counted in the
  // decoded text.
  const answer = readNoteContentTool.execute('1', { path, firstLine: path.startsWith('UTF-16') ? 2 : 1 });
  // String turns a rejection into text too, so an answer and a failed call can be searched in the
  // same way.
  const text = await answer.then(({ content }) => JSON.stringify(content), String);
  expect(text).toContain(expected);
});

test('list_files names a file whose name is not UTF-8', async () => {
  // Built from bytes, because Node would encode a string as UTF-8, and the name would then be
  // valid.
  const name = Buffer.concat([Buffer.from(`${vault}/`), Buffer.from([0xc4, 0xe3]), Buffer.from('.md')]);
  writeFileSync(name, '');
  write('sub/a.md', '');
  const { entries } = (await call(listFilesTool, { recursive: true })) as { entries: object[] };
  // Each of the two bytes shows as U+FFFD. The name read this way no longer leads to the file, so
  // the entry has no size and no date.
  expect(entries).toContainEqual({ path: '\uFFFD\uFFFD.md', name: '\uFFFD\uFFFD.md', type: 'file' });
  expect(entries).toHaveLength(3);
});

test('read_note_content reads a note whole, and what is too long for the model can be read in the note itself', async () => {
  const path = 'long.md';
  write(path, '字'.repeat(12_000));
  expect(await call(readNoteContentTool, { path })).toEqual({ content: '字'.repeat(12_000) });
  // The tool itself returns the whole note; shortening it for a window of 32000 tokens is a
  // separate step, which is applied by hand here.
  const limit = limitResultsFor(32_000);
  const source = { toolName: 'read_note_content', toolCallId: '1', callCount: 1 };
  const { content } = limit(await readNoteContentTool.execute('1', { path }), source);
  expect(content[0]).toMatchObject({ text: expect.stringContaining('[文件: long.md]') });
  // The shortened answer points to the note, so no copy of the long text may have been stored in
  // the vault.
  expect(readdirSync(vault)).toEqual([path]);

  const lines = Array.from({ length: 2000 }, (_, index) => `${index + 1} line of a long note`);
  // The line in the middle has 14,000 characters, so a part can end inside it, and the next call
  // then needs firstCharacter as well as firstLine. "\r\n" is used so that a lost line end would
  // show.
  const whole = [...lines, '一段很长的话。'.repeat(2000), ...lines].join('\r\n');
  write(path, whole);
  let text = '';
  let next: { firstLine?: number; firstCharacter?: number } | undefined = {};
  // The limit of 50 ends the loop if a continuation makes no progress; the comparison of the texts
  // then fails.
  for (let calls = 0; next && calls < 50; calls++) {
    const result = limit(await readNoteContentTool.execute('1', { path, ...next }), source).content[0];
    const shown: string = JSON.parse(result?.type === 'text' ? result.text : '').content;
    // Splits the shown text into the part of the note and the place where the next call begins.
    // Without such a notice nothing matches: `part` becomes all that was shown, `line` stays
    // undefined, and the loop ends.
    const [, part = shown, line, character] =
      /^([^]*)\n\.\.\. \(.*从第 (\d+) 行第 (\d+) 个字符起/.exec(shown) ?? [];
    text += part;
    next = line ? { firstLine: Number(line), firstCharacter: Number(character) } : undefined;
  }
  // Holds only if no character was lost or repeated where two parts meet.
  expect(text).toBe(whole);

  // Each of these characters takes two units of a JavaScript string, so the 500,000 that remain
  // are 1,000,000 units, and the cut does not split a pair.
  write('book.md', '😀'.repeat(600_000));
  expect(await call(readNoteContentTool, { path: 'book.md' })).toEqual({
    content: `${'😀'.repeat(500_000)}\n...(truncated)`,
  });
  await expect(call(readNoteContentTool, { path: 'none.md' })).rejects.toThrow(
    'There is no note at none.md. Use glob to find it.',
  );
});

// Windows has no mkfifo.
test.runIf(process.platform !== 'win32')(
  'a named pipe, which may never answer, holds nothing up',
  async () => {
    // Opening a pipe for reading waits until somebody writes to it, so a tool that did not look at
    // the kind of file first would hang here.
    execFileSync('mkfifo', [join(vault, 'pipe.md')]);
    await expect(call(readNoteContentTool, { path: 'pipe.md' })).rejects.toThrow('Not a regular file');
    // The pipe has no content to keep, so there is no backup. Afterwards a regular file must stand
    // in its place, or the read below would wait for ever.
    expect(await call(writeFileTool, { path: 'pipe.md', content: 'x' })).toMatchObject({ backedUp: false });
    expect(read('pipe.md')).toBe('x');
  },
);
