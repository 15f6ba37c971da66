/*
 * Tests how a session lives in a file of JSON lines: when the file appears, what is read back
 * after damage, duplicated lines or a lost folder, and how copies of one session are joined. The
 * tests work on real temporary folders. Most append through `say` and compare the texts of the
 * context. What has reached the disk is checked by opening the file anew, because a session in
 * memory may hold entries that its file lacks.
 */
import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { createSession, finishMovedSessions, joinCopies, openSession } from '.';
import { textOr } from '../../shared/values';
import { SessionFile } from './session-file';

const newFolder = () => mkdtempSync(join(tmpdir(), 'sessions-'));
/**
 * When `persist` throws, the message has already been appended in memory. The test with the
 * renamed folder relies on that: its answer is written later.
 */
const say = (session: SessionFile, content: string) => {
  const id = session.appendMessage({ role: 'user', content });
  session.persist();
  return id;
};
/** Reads the file again, as after a restart of the program. */
const reopen = (session: SessionFile) => SessionFile.open(session.path, session.cwd);
/**
 * Messages in the context that have no content are represented by their summary.
 */
const textsOf = (session: SessionFile) =>
  session.buildContext().map((message) => message.content ?? message.summary);

test('a session becomes a file with its first persist, and every entry hangs under the one before', async () => {
  const folder = newFolder();
  const session = createSession(folder, folder);
  expect(existsSync(session.path)).toBe(false);
  session.appendName('Plans');
  session.persist();
  const firstId = say(session, 'hello');
  // JSON drops keys that are undefined, so `goal` is missing from the line on disk.
  session.appendCustom('note', { tags: ['a'], goal: undefined });
  session.persist();

  const { id, timestamp } = session.header;
  // Colons and dots become hyphens, since Windows allows no colon in a file name: 03:04:05.678Z
  // turns into 03-04-05-678Z.
  expect(basename(session.path)).toBe(`${timestamp.replace(/[:.]/g, '-')}_${id}.jsonl`);
  expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-7[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
  // A version 7 UUID starts with 48 bits of Unix time in milliseconds, which are 12 hex digits.
  // They end before the second hyphen, so removing the first one is enough.
  expect(parseInt(id.replace('-', '').slice(0, 12), 16)).toBe(Date.parse(timestamp));
  const lines = readFileSync(session.path, 'utf8').trimEnd().split('\n');
  const written = lines.map((line) => JSON.parse(line));
  expect(written).toEqual([session.header, ...session.getEntries()]);
  // The name is an entry like the others: it has no parent itself, and "hello" hangs under it.
  expect(written.slice(1).map((entry) => entry.parentId)).toEqual([null, written[1].id, firstId]);
  expect(written[3].data).toEqual({ tags: ['a'] });
  expect((await reopen(session)).getEntries()).toEqual(session.getEntries());
});

test('damage costs no more than the damaged lines', async () => {
  const folder = newFolder();
  const session = createSession(folder, folder);
  say(session, 'one');
  // Three kinds of damage: a line cut off inside a string, a whole line of an unknown type, and
  // zero bytes without a line end.
  appendFileSync(session.path, '{"type":"message","id":"broken\n{"type":"future","id":"f"}\n\0\0\0');
  say(session, 'two'); // ends the line that was cut short
  // This line follows zero bytes and has neither an id nor a parent nor a line end, yet its
  // message has to come after "two".
  appendFileSync(
    session.path,
    `\0\0${JSON.stringify({ type: 'message', message: { role: 'user', content: 'three' } })}`,
  );

  const reopened = await reopen(session);
  expect(textsOf(reopened)).toEqual(['one', 'two', 'three']);

  // A lost file is written again, with the lines that nobody here understands.
  rmSync(session.path);
  // The folder still exists, so `persist` may create the file again. Where the folder is gone too,
  // it throws instead.
  say(reopened, 'four');
  expect(readFileSync(session.path, 'utf8')).toContain('{"type":"future","id":"f"}\n');
  expect(textsOf(await reopen(session))).toEqual(['one', 'two', 'three', 'four']);
});

test('a line that a merge has written twice counts once', async () => {
  const session = createSession(newFolder(), '');
  say(session, 'one');
  say(session, 'two');
  // Without the header. The empty text after the last line end stays in the list, so the joined
  // text ends with a line end again.
  const lines = readFileSync(session.path, 'utf8').split('\n').slice(1);
  appendFileSync(session.path, lines.join('\n'));
  expect(textsOf(await reopen(session))).toEqual(['one', 'two']);
});

test('nothing is written to the empty mount point of a disk that is away', () => {
  const disk = newFolder();
  const session = createSession(join(disk, 'sessions'), disk);
  mkdirSync(join(disk, 'sessions'));
  say(session, 'one');
  // `disk` itself remains, as a mount point does. Creating missing folders on the way would put
  // the session on the wrong disk.
  rmSync(join(disk, 'sessions'), { recursive: true });
  expect(() => say(session, 'two')).toThrow('cannot be found');
  expect(readdirSync(disk)).toEqual([]);
});

test('an answer that ended while its folder was being renamed reaches the file there, but no other copy', async () => {
  const vault = newFolder();
  const folder = join(vault, 'sessions');
  mkdirSync(folder);
  const session = createSession(folder, vault);
  say(session, 'hello');
  const [renamed, older] = [`${vault}-renamed`, `${vault}-older`];
  // Copied before "again", so this folder lacks the entry that the later answer hangs under and
  // must not receive it.
  cpSync(vault, older, { recursive: true });
  say(session, 'again');
  renameSync(vault, renamed);
  expect(await openSession(session.path, vault)).toBe(session);
  expect(() => say(session, 'answer 花')).toThrow('cannot be found');

  // The second call for the renamed folder shows that the answer is not appended twice.
  for (const place of [older, renamed, renamed]) await finishMovedSessions(join(place, 'sessions'));
  const textsIn = async (place: string) =>
    textsOf(await SessionFile.open(join(place, 'sessions', basename(session.path)), place));
  expect(await textsIn(older)).toEqual(['hello']);
  expect(await textsIn(renamed)).toEqual(['hello', 'again', 'answer 花']);
});

test('whoever opens a file gets the same session, even after it was unloaded from memory', async () => {
  const folder = newFolder();
  const session = createSession(folder, folder);
  say(session, 'one');
  // Enough other sessions to push the first one out of memory. The line appended next is therefore
  // unknown to the object until it reads its file again.
  for (let n = 0; n < 30; n++) say(createSession(folder, folder), 'another');
  appendFileSync(
    session.path,
    `${JSON.stringify({ type: 'message', message: { role: 'user', content: 'two' } })}\n`,
  );
  say(session, 'three');
  expect(textsOf(session)).toEqual(['one', 'two', 'three']); // it was read again

  // Both calls start before either has finished, so they must share one result.
  const opened = await Promise.all([openSession(session.path, folder), openSession(session.path, folder)]);
  expect(opened).toEqual([session, session]);
  // `toEqual` would accept an equal copy; this checks that it is the same object.
  expect(opened[0]).toBe(session);
});

test('a branch that is left on purpose is not in the context', () => {
  const session = createSession(newFolder(), '');
  const first = say(session, 'one');
  say(session, 'two');
  // The next entry hangs under the leaf, so "three" becomes a second child of "one" and "two" is
  // on a side branch.
  session.moveLeaf(first);
  expect(textsOf(session)).toEqual(['one']);
  say(session, 'three');
  expect(textsOf(session)).toEqual(['one', 'three']);
  session.moveLeaf(null);
  expect(textsOf(session)).toEqual([]);
});

/** Versions of one session, by the letters that each adds to it, said in their order. The first is its own file. */
async function makeVersions(...versions: string[]) {
  const folder = newFolder();
  const session = createSession(folder, folder);
  say(session, 'start');
  const paths = versions.map((_, index) =>
    index === 0 ? session.path : join(folder, `copy ${index}.jsonl`),
  );
  // Copied after "start", so all versions share the header and the first entry.
  for (const path of paths.slice(1)) cpSync(session.path, path);
  // Fakes the date alone, so real timers still run while files are read. The steps of a second
  // give each letter its own timestamp.
  vi.useFakeTimers({ now: Date.now(), toFake: ['Date'] });
  for (const letter of versions.join('').split('').toSorted()) {
    vi.advanceTimersByTime(1000);
    // A letter goes to the first version that contains it, so no two versions may share one. For
    // "ac", "b" and "d", the first file gets a, the next b, the first again c, and the last d.
    const path = paths[versions.findIndex((version) => version.includes(letter))] ?? '';
    say(await SessionFile.open(path, folder), letter);
  }
  vi.useRealTimers();
  const [own = '', ...copies] = paths;
  const read = async () =>
    (await SessionFile.open(own, folder))
      .buildContext()
      .map(({ content }) => textOr(content, ''))
      .join(' ');
  return { own, copies, read };
}

test.each([
  [['a', 'b'], 'start a b'],
  [['b', 'a'], 'start a b'],
  [['ac', 'b', 'd'], 'start b a c d'],
  [['ab', ''], 'start a b'],
])(
  'the versions %j are joined with the newest one last, and the copies deleted',
  async (versions, joined) => {
    // Versions are ordered by their newest entry, and each stays in one piece: "b" ends before
    // "ac", which ends before "d", hence b, a c, d.
    const { own, copies, read } = await makeVersions(...versions);
    appendFileSync(own, readFileSync(own)); // holds each line twice
    joinCopies(own, copies);
    expect(await read()).toBe(joined);
    expect(copies.filter(existsSync)).toEqual([]);
  },
);

test('of a copy that is still on its way the whole lines are joined, and it stays until it has ended', async () => {
  const { own, copies, read } = await makeVersions('a', 'b花');
  const [copy = ''] = copies;
  const whole = readFileSync(copy);
  // Five bytes less leave the last line incomplete, so "b" can be joined but "花" cannot yet.
  writeFileSync(copy, whole.subarray(0, -5));
  joinCopies(own, copies);
  expect(await read()).toBe('start a b');
  writeFileSync(copy, whole);
  // "b" is already in the file from the first join and must not appear again.
  joinCopies(own, copies);
  expect([await read(), existsSync(copy)]).toEqual(['start a b 花', false]);
});

test('messages that an earlier version has joined with references to several entries are all there', async () => {
  const { own, read } = await makeVersions('a');
  const timestamp = new Date().toISOString();
  // "b" has no parent, so following the parents back from the newest entry would not lead to
  // "start" and "a".
  const lines = [
    { type: 'message', id: 'b', parentId: null, timestamp, message: { role: 'user', content: 'b' } },
    { type: 'session_info', id: 't', parentId: 'b', timestamp, joinedIds: ['x', 'y'], name: 'Bees' },
  ];
  appendFileSync(own, lines.map((line) => `${JSON.stringify(line)}\n`).join(''));
  const session = await SessionFile.open(own, '');
  say(session, 'c');
  expect([await read(), session.getName()]).toEqual(['start a b c', 'Bees']);
});
