/*
 * Drives the file channels from request to disk, against a real temporary vault that is made anew
 * for each test. Requests go through the same dispatcher as those of a window, so argument passing
 * and rejections are covered too, while opening a file is merely recorded in arrays. Tests prepare
 * files directly on disk, send requests, then compare the answers and what the disk holds. The
 * handlers are registered once, so the tests share the recorded calls and the index variable, and
 * the setup before each test resets the vault, the index and the list of opened files.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import type { DesktopWindow } from '../../platform/desktop/types';
import type { RequestChannel } from '../../shared/channel';
import { IPC_CHANNELS } from '../../shared/ipc-channels';
import type { NoteTreeNode } from '../../shared/types/notes';
import { answerRequest } from '../ipc/handle';
import { setVaultPath } from './current-vault';
import { registerFileHandlers } from './file-handlers';
import { validateVaultPath } from './files/path-validator';
import { runsAsProgram } from './files/runs-as-program';
import type { NoteLookup, NoteTreeRow } from './note-index/note-index-types';

const opened: string[] = [];
/**
 * Not emptied between tests, unlike the list above: a further test that has something shown in its
 * folder must allow for earlier entries.
 */
const shownInFolder: string[] = [];
/**
 * The handlers ask for this through a function at each request, so a test can set an index after
 * they have been registered.
 */
let indexer: NoteLookup | undefined;
registerFileHandlers({
  openPath: async (path) => void opened.push(path),
  showItemInFolder: async (path) => void shownInFolder.push(path),
  getIndexer: () => indexer,
});

const ask = <Args extends unknown[], Answer>(channel: RequestChannel<Args, Answer>, ...args: Args) =>
  answerRequest({} as DesktopWindow, channel, args) as Promise<Answer>;

let vault = '';
/**
 * Writes past the handlers, so a test can create what they would refuse or change, and makes the
 * folders on the way.
 */
const put = (path: string, content = '') => {
  mkdirSync(dirname(join(vault, path)), { recursive: true });
  writeFileSync(join(vault, path), content);
};
const read = (path: string) => readFileSync(join(vault, path), 'utf8');

beforeEach(() => {
  // The vault lies one level below the new temporary folder, so that a test can put files beside
  // it and list exactly what is outside.
  vault = join(mkdtempSync(join(tmpdir(), 'handlers-')), 'vault');
  mkdirSync(vault);
  setVaultPath(vault);
  indexer = undefined;
  opened.length = 0;
});

test('notes are written, read, moved and opened inside the vault', async () => {
  await ask(IPC_CHANNELS.WRITE_FILE, 'Inbox/idea.md', 'An idea');
  put('Inbox/picture.png');
  put('Inbox/deeper/other.md');
  // The picture and the note in the deeper folder are missing here: the inbox consists of the
  // notes directly in it.
  expect(await ask(IPC_CHANNELS.LOAD_INBOX_FILES, 'Inbox')).toEqual([
    { path: 'Inbox/idea.md', name: 'idea.md', content: 'An idea' },
  ]);

  await ask(IPC_CHANNELS.MOVE_FILE, 'Inbox/idea.md', 'Areas/New/idea.md');
  expect(await ask(IPC_CHANNELS.FS_READ_FILE_CONTENT, join(vault, 'Areas/New/idea.md'))).toEqual({
    content: 'An idea',
  });
  const gone = await ask(IPC_CHANNELS.FS_READ_FILE_CONTENT, 'Inbox/idea.md');
  // A failed read is answered with an error text beside empty content; the request itself does not
  // reject.
  expect(gone).toEqual({ content: '', error: expect.stringContaining('ENOENT') });

  await ask(IPC_CHANNELS.OPEN_FILE, 'Areas/New/idea.md');
  expect(opened).toEqual([join(vault, 'Areas/New/idea.md')]);

  await ask(IPC_CHANNELS.MOVE_FILE, 'Areas/New/idea.md', 'Inbox/idea.md'); // "Undo"
  // Moving the only note back leaves Areas/New empty, then Areas as well, and both are removed.
  expect(existsSync(join(vault, 'Areas'))).toBe(false);
});

test('an inbox that cannot be read is not empty, but one that does not exist yet is', async () => {
  expect(await ask(IPC_CHANNELS.LOAD_INBOX_FILES, 'Inbox')).toEqual([]);
  // Creates a file with the name of the folder, so listing it fails with ENOTDIR instead of
  // ENOENT.
  put('Inbox');
  await expect(ask(IPC_CHANNELS.LOAD_INBOX_FILES, 'Inbox')).rejects.toThrow('ENOTDIR');
});

test('a file that would run as a program is shown in its folder instead', async () => {
  put('report');
  // The name has no extension, so the executable bit is what marks this file as a program.
  chmodSync(join(vault, 'report'), 0o755);
  put('a.jar');
  // The link looks like a picture but leads to a .jar: the target decides, while the folder is
  // shown for the link's own path.
  symlinkSync('a.jar', join(vault, 'photo.jpg'));
  const before = opened.length;
  for (const path of ['report', 'photo.jpg']) await ask(IPC_CHANNELS.OPEN_FILE, path);
  expect(opened).toHaveLength(before);
  expect(shownInFolder).toEqual(['report', 'photo.jpg'].map((name) => join(vault, name)));

  const run = (names: string[], platform: NodeJS.Platform) =>
    Promise.all(names.map((name) => runsAsProgram(name, platform)));
  // Windows drops dots and spaces at the end of a name, so "a.lnk. " means a.lnk there. The
  // platform is an argument, which lets this be tested on any system.
  expect(await run(['a.BAT', 'a.lnk. '], 'win32')).toEqual([true, true]);
  expect(await run(['a.sh', 'a.md', 'a.py'], 'linux')).toEqual([false, false, false]);
  expect(await run(['a.exe', 'a.MSI', 'a.bat', 'a.lnk'], 'linux')).toEqual([true, true, true, true]);
});

test('of two notes moved to one place at the same time, neither is lost', async () => {
  put('a.md', 'a');
  put('b.md', 'b');
  // Uses allSettled because one of the two moves must reject, and Promise.all would hide the
  // result of the other.
  const moves = await Promise.allSettled([
    ask(IPC_CHANNELS.MOVE_FILE, 'a.md', 'Areas/x.md'),
    ask(IPC_CHANNELS.MOVE_FILE, 'b.md', 'Areas/x.md'),
  ]);
  const refused = moves.flatMap((move) => (move.status === 'rejected' ? [move.reason.message] : []));
  expect(refused).toEqual(['DUPLICATE_FILE:Areas/x.md']);
  // Either move may win, so the test finds the loser by what is still in the root and compares
  // both texts in sorted order.
  const left = readdirSync(vault).filter((name) => name.endsWith('.md'));
  expect([read('Areas/x.md'), read(left[0] ?? '')].sort()).toEqual(['a', 'b']);
});

// /dev/shm is a file system in memory on Linux. A rename cannot cross from one file system to
// another, so the move has to copy the note and delete the old one. Elsewhere the test is skipped.
test.runIf(existsSync('/dev/shm'))('a note can be moved to a folder on another disk', async () => {
  const otherDisk = mkdtempSync('/dev/shm/disk-');
  symlinkSync(otherDisk, join(vault, 'Archive'));
  put('a.md', 'a');
  // utimesSync takes seconds and mtimeMs gives milliseconds: 1e9 here must be 1e12 after the move,
  // which shows that copying keeps the time of the note.
  utimesSync(join(vault, 'a.md'), 1e9, 1e9);
  await ask(IPC_CHANNELS.MOVE_FILE, 'a.md', 'Archive/a.md');
  const { mtimeMs } = statSync(join(vault, 'Archive/a.md'));
  expect([read('Archive/a.md'), mtimeMs, existsSync(join(vault, 'a.md'))]).toEqual(['a', 1e12, false]);
  // This folder is outside the vault and is reached from it only by the link, so it is removed
  // separately.
  rmSync(otherDisk, { recursive: true });
});

test('concurrent changes of properties are queued and keep the rest of the frontmatter', async () => {
  // The first change adds "b" to the tags, removes status because of null and ignores the
  // undefined area. The second adds "c" and kind. If both read the file before either wrote, "b"
  // or "c" would be missing. The line with the link and its comment must stay as it is, character
  // for character.
  put('n.md', '---\ntags:\n  - a\nrelated: [[Home]] # dear\nstatus: new\n---\nBody');
  await Promise.all([
    ask(IPC_CHANNELS.UPDATE_FRONTMATTER, 'n.md', { tags: ['a', 'b'], status: null, area: undefined }),
    ask(IPC_CHANNELS.UPDATE_FRONTMATTER, 'n.md', { tags: 'c', kind: 'idea' }),
  ]);
  expect(read('n.md')).toBe('---\ntags: ["a", "b", "c"]\nrelated: [[Home]] # dear\nkind: idea\n---\nBody');

  const chinese = Buffer.from([0xc4, 0xe3, 0xba, 0xc3]); // GBK
  writeFileSync(join(vault, 'gbk.md'), chinese);
  // These bytes are no valid UTF-8. Decoding them and writing the text back would replace them for
  // good, so the change is refused.
  await expect(ask(IPC_CHANNELS.UPDATE_FRONTMATTER, 'gbk.md', { a: 1 })).rejects.toThrow('not UTF-8');
  // An empty tag list and an undefined value change nothing, so even this file is accepted, and
  // its bytes stay the same.
  await ask(IPC_CHANNELS.UPDATE_FRONTMATTER, 'gbk.md', { tags: [], reason: undefined }); // nothing to write
  expect(readFileSync(join(vault, 'gbk.md'))).toEqual(chinese);
});

test('a text that YAML cannot read as it stands is quoted, and a tag is the same with and without "#"', async () => {
  // The line ends are CRLF throughout, and the nested list has a comment: a change may touch
  // neither.
  const others = 'title: Mine\r\nrelated: [[Home]]\r\nsteps:\r\n  - one: 1 # first\r\n';
  put('n.md', `---\r\n${others}tags: [garden]\r\n---\r\nBody\r\n`);
  // "#garden" is the garden that is already there, and "new" and "#new" are one tag, so a single
  // tag is added. Without quotes, the colon and space in "Topic: AI" would make YAML see a key.
  await ask(IPC_CHANNELS.UPDATE_FRONTMATTER, 'n.md', {
    tags: ['#garden', 'new', '#new'],
    reason: 'Topic: AI',
  });
  expect(read('n.md')).toBe(
    `---\r\n${others}tags: ["garden", "new"]\r\nreason: "Topic: AI"\r\n---\r\nBody\r\n`,
  );
});

test('a tag that a list writes in another way is added once', async () => {
  const tags = ['say "hi"', 'C:\\Notes'];
  put('n.md', 'Body');
  // Double quotes are written as single ones and backslashes as slashes. The second round must
  // compare the tags in that written form, or it would add both again.
  for (let times = 0; times < 2; times++) await ask(IPC_CHANNELS.UPDATE_FRONTMATTER, 'n.md', { tags });
  expect(read('n.md')).toBe(`---\ntags: ["say 'hi'", "C:/Notes"]\n---\nBody`);
});

// Pairs of frontmatter before and after; undefined means that the change is refused and the file
// stays as it was. Rewriting the line with "&mine" would take away the anchor that "*mine" refers
// to. The escaped quote and the frontmatter written in braces are refused as well.
test.each([
  ['tags: [a, b]  # why\r\n', 'tags: ["a", "b", "new"]  # why\r\n'],
  ['tags:\r\n  - a # one\r\n  - b\r\n', 'tags: ["a", "b", "new"]  # one\r\n'],
  ['tags: &mine [a]\r\nalso: *mine\r\n', undefined],
  ['tags: ["say \\"hi\\""]\r\n', undefined],
  ['{"title": "A",\r\n"tags": ["a"]}\r\n', undefined],
])('a new tag beside %j keeps what stands there, or changes nothing', async (before, after) => {
  put('n.md', `---\r\n${before}---\r\nBody`);
  const change = ask(IPC_CHANNELS.UPDATE_FRONTMATTER, 'n.md', { tags: ['new'] });
  if (after) await change;
  else await expect(change).rejects.toThrow('cannot be changed here');
  expect(read('n.md')).toBe(`---\r\n${after ?? before}---\r\nBody`);
});

test('a folder from a Mac is the one that people and models name', async () => {
  // NFD splits "ü" into "u" and a combining mark, as in names that come from a Mac. A file system
  // that compares bytes sees another name than the composed "Bücher" used below, which must still
  // find this folder and not create a second one.
  const book = `${'Bücher'.normalize('NFD')}/Über.md`;
  put(book, 'old');
  put('Inbox/new.md', 'new');
  await ask(IPC_CHANNELS.MOVE_FILE, 'Inbox/new.md', 'Bücher/new.md');
  await ask(IPC_CHANNELS.WRITE_FILE, 'Bücher/Über.md', 'changed');
  expect([existsSync(join(vault, 'Bücher')), read(book)]).toEqual([false, 'changed']);
  expect(await ask(IPC_CHANNELS.FS_READ_FILE_CONTENT, 'Bücher/new.md')).toEqual({ content: 'new' });
  // The full path holds the spelling on the disk, not the one that was asked for.
  expect(await validateVaultPath('Bücher/Über.md')).toEqual({ valid: true, fullPath: join(vault, book) });
});

test('a huge note hides no other note of the inbox, and is not sent to the window', async () => {
  put('Inbox/a.md', 'A');
  put('Inbox/b.md');
  // Extends the file to 8 GiB without writing any data, which takes hardly any space where the
  // file system supports sparse files.
  truncateSync(join(vault, 'Inbox/b.md'), 2 ** 33); // too large for one text
  put('Inbox/c.md', 'C');
  const files = await ask(IPC_CHANNELS.LOAD_INBOX_FILES, 'Inbox');
  expect(files.map(({ name }) => name).sort()).toEqual(['a.md', 'b.md', 'c.md']);
  const error = 'This file is too large to be shown';
  expect(await ask(IPC_CHANNELS.FS_READ_FILE_CONTENT, 'Inbox/b.md')).toEqual({ content: '', error });
});

test('the notes come in slices, and changed ones by their paths', async () => {
  // The order is that of code points, with "G" before "g" and "（" (U+FF08) before "🌱" (U+1F331).
  // Plain JavaScript sorting compares UTF-16 units and would put the plant first, as its first
  // unit is D83C.
  for (const path of ['Garden/b.md', 'Garden/a.md', '🌱.md', '（1）.md', 'gone.md']) put(path, '# Text');
  const paths: string[] = [];
  // Five notes in slices of two give 2, 2 and 1. Each request continues after the last path
  // received, and the first one starts from an empty text.
  for (let round = 0; round < 3; round++) {
    const slice = await ask(IPC_CHANNELS.GET_NOTE_TREE, { after: paths.at(-1) ?? '', count: 2 });
    paths.push(...slice.map(({ path }) => path));
  }
  expect(paths).toEqual(['Garden/a.md', 'Garden/b.md', 'gone.md', '（1）.md', '🌱.md']);

  rmSync(join(vault, 'gone.md'));
  writeFileSync(join(vault, '../secret.md'), 'SECRET');
  // A deleted note and one outside the vault are left out without an error, so the answer can be
  // shorter than the question.
  const changed = await ask(IPC_CHANNELS.GET_NOTE_TREE, {
    paths: ['gone.md', '../secret.md', 'Garden/a.md'],
  });
  expect(changed).toEqual([
    { name: 'a.md', path: 'Garden/a.md', type: 'note', mtime: expect.any(Number), preview: 'Text' },
  ]);
});

test('lists and figures cover the notes and leave out what is hidden', async () => {
  put('z.md', '---\ntags: [b, a]\n---\n');
  put('A/x.md', '---\ntags: c\n---\n');
  // Differs from the next file only in case, so the test needs a file system that tells them
  // apart. The figures count one of the two as a note, while the file types put both under ".md".
  put('A/B/C/y.MD');
  put('A/B/C/y.md', '---\ntags:\n---\nText');
  put('.obsidian/hidden.md', '---\ntags: no\n---\n');
  put('node_modules/m.js', '123');
  put('.env', '12345');

  expect((await ask(IPC_CHANNELS.GET_ALL_TAGS)).sort()).toEqual(['a', 'b', 'c']);
  expect((await ask(IPC_CHANNELS.GET_ALL_FOLDERS)).sort()).toEqual(['A', 'A/B', 'A/B/C', 'node_modules']);
  expect(await ask(IPC_CHANNELS.GET_FOLDER_TREE)).toContain('A/\n  B/\n    C/\n');
  // A/B/C/y.md is counted under "A/B": the distribution goes two folders deep.
  expect(await ask(IPC_CHANNELS.GET_VAULT_STATS)).toMatchObject({
    totalFiles: 3,
    recentFiles: [{}, {}, {}],
    folderDistribution: { A: 1, 'A/B': 1 },
  });
  // The sizes are 21, 16, 18 and 0 bytes, 55 together. The .env file counts as one without
  // extension; what is in .obsidian and node_modules does not count.
  expect(await ask(IPC_CHANNELS.GET_FILE_TYPE_STATS)).toEqual([
    { ext: '.md', count: 4, size: 55 },
    { ext: '(no ext)', count: 1, size: 5 },
  ]);
});

test('the note tree comes from the index when there is one, else from the disk', async () => {
  const outline = (nodes: NoteTreeNode[]): unknown[] =>
    nodes.map((node) => (node.children ? [node.path, outline(node.children)] : node.path));
  // The numbers are seconds, so old.md must come back with an mtime of 1000 milliseconds.
  for (const [path, time] of Object.entries({ 'old.md': 1, 'new.md': 3, '项目/a.md': 2, 'a/b/c.md': 2 })) {
    put(path, '---\ntitle: T\n---\nText');
    utimesSync(join(vault, path), time, time);
  }
  mkdirSync(join(vault, 'empty'));
  const fromDisk = await ask(IPC_CHANNELS.GET_NOTE_TREE);
  // Folders stand before notes, an empty folder is kept, and the newer note comes first.
  expect(outline(fromDisk)).toEqual([
    ['项目', ['项目/a.md']],
    ['a', [['a/b', ['a/b/c.md']]]],
    ['empty', []],
    'new.md',
    'old.md',
  ]);
  expect(fromDisk.at(-1)).toEqual({
    name: 'old.md',
    path: 'old.md',
    type: 'note',
    mtime: 1000,
    title: 'T',
    preview: 'Text',
  });

  const row = (path: string, mtime_ms: number): NoteTreeRow => {
    // dirname gives "." for a note in the root, where the index has an empty text.
    const folder_full = dirname(path).replace('.', '');
    return { path, name: '', folder_full, mtime_ms, title: '', cover_ref: 'c.png', preview: '', tags: [] };
  };
  indexer = {
    getNotesForTree: () => [row('a/b/c.md', 1), row('x.md', 1), row('y.md', 2)],
    resolveNotePath: (target) => (target === 'c' ? 'a/b/c.md' : undefined),
  };
  const fromIndex = await ask(IPC_CHANNELS.GET_NOTE_TREE);
  // Neither new.md nor the empty folder appears: once the index has rows, nothing from the disk is
  // mixed in.
  expect(outline(fromIndex)).toEqual([['a', [['a/b', ['a/b/c.md']]]], 'y.md', 'x.md']);
  // The name is taken from the path, and the empty title, preview and tags are left out of the
  // node.
  expect(fromIndex.at(-1)).toEqual({ name: 'x.md', path: 'x.md', type: 'note', mtime: 1, coverRef: 'c.png' });
  expect(await ask(IPC_CHANNELS.RESOLVE_NOTE_PATH, 'c')).toBe('a/b/c.md');
  expect(await ask(IPC_CHANNELS.RESOLVE_NOTE_PATH, 'gone')).toBeNull();
});

/**
 * Paths that lead out of the vault, or would if a step decoded them, turned backslashes into
 * slashes or stopped at the null character.
 */
const HOSTILE_PATHS = [
  '../secret.md',
  'a/../../secret.md',
  '..',
  './/..//secret.md',
  '..\\secret.md',
  '%2e%2e/secret.md',
  'a.md\0/../../secret.md',
  '/etc/hostname',
  'file:///etc/hostname',
];

test.each(HOSTILE_PATHS)(
  'nothing outside the vault is read, written, moved or opened by %j',
  async (path) => {
    put('a.md', 'mine');
    const outside = dirname(vault);
    writeFileSync(join(outside, 'secret.md'), 'SECRET');
    // A request may reject, answer with an error or answer null. Which of these happens is left
    // open; the checks below look at what was revealed and what changed.
    const answers = await Promise.allSettled([
      ask(IPC_CHANNELS.LOAD_INBOX_FILES, path),
      ask(IPC_CHANNELS.FS_READ_FILE_CONTENT, path),
      ask(IPC_CHANNELS.WRITE_FILE, path, 'overwritten'),
      ask(IPC_CHANNELS.UPDATE_FRONTMATTER, path, { a: 1 }),
      ask(IPC_CHANNELS.MOVE_FILE, path, 'stolen.md'),
      ask(IPC_CHANNELS.MOVE_FILE, 'a.md', `${path}.new`),
      ask(IPC_CHANNELS.OPEN_FILE, path),
      ask(IPC_CHANNELS.RESOLVE_OBSIDIAN_IMAGE, 'a.md', path),
      ask(IPC_CHANNELS.RESOLVE_OBSIDIAN_IMAGE, path, 'secret.md'),
    ]);
    expect(JSON.stringify(answers)).not.toContain('SECRET');
    // An error message may not give away the full path of the outside file either.
    expect(JSON.stringify(answers)).not.toContain(join(outside, 'secret.md'));
    // The exact list also shows a file newly created by the move to a path ending in ".new".
    expect(readdirSync(outside).sort()).toEqual(['secret.md', 'vault']);
    expect(readFileSync(join(outside, 'secret.md'), 'utf8')).toBe('SECRET');
    // Opening something inside the vault is allowed, since "%2e%2e" taken literally is an ordinary
    // folder name.
    expect(opened.filter((file) => !file.startsWith(vault))).toEqual([]);
  },
);

test('without a vault there is nothing to see, and no path is right', async () => {
  // An empty path means that no vault is chosen. Lists are then empty, while a request for one
  // particular file rejects.
  setVaultPath('');
  expect(await ask(IPC_CHANNELS.GET_NOTE_TREE)).toEqual([]);
  expect(await ask(IPC_CHANNELS.GET_FILE_TYPE_STATS)).toEqual([]);
  await expect(ask(IPC_CHANNELS.FS_READ_FILE_CONTENT, 'a.md')).rejects.toThrow('Vault not configured');
});
