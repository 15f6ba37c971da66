/*
 * Runs the same expectations against the waiting and the synchronous atomic write, using real
 * files in fresh temporary folders. Failures that are hard to provoke, such as a busy file or a
 * lost temporary one, are injected by replacing a single call of the file system module.
 */
import { accessSync, renameSync, rmSync } from 'node:fs';
import { chmod, mkdtemp, readFile, readdir, stat, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { writeFileAtomic, writeFileAtomicSync } from './write-file-atomic';

// Calls still reach the real functions unless a test replaces one.
vi.mock('node:fs', { spy: true });

/**
 * The async wrapper turns a thrown error into a rejection, so one test body fits both forms.
 */
const forms: [string, typeof writeFileAtomic][] = [
  ['waiting', writeFileAtomic],
  ['synchronous', async (...args) => writeFileAtomicSync(...args)],
];

test.each(forms)(
  'on Windows the %s form waits until another program has let go of the file',
  async (_, write) => {
    const note = join(await mkdtemp(join(tmpdir(), 'atomic-')), 'note.md');
    await writeFile(note, 'old');
    const inUse = Object.assign(new Error('in use'), { code: 'EBUSY' });
    // Only the first rename fails; the retry after 10 ms reaches the real one.
    vi.mocked(renameSync).mockImplementationOnce(() => {
      throw inUse;
    });
    // On other platforms the list of delays is empty, and EBUSY would be thrown at once.
    vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
    await write(note, 'new').finally(() => vi.resetAllMocks().restoreAllMocks());
    expect(await readFile(note, 'utf8')).toBe('new');
  },
);

test.each(forms)(
  'the %s form replaces the content, keeps permissions and links, and leaves nothing behind',
  async (_, write) => {
    const folder = await mkdtemp(join(tmpdir(), 'atomic-'));
    const note = join(folder, 'note.md');
    await writeFile(note, 'old');
    // With a umask of 022 a new file would get 0o644, so 0o664 survives only if it is set again
    // after creation.
    await chmod(note, 0o664); // more than the umask of most people lets a new file have
    await symlink(note, join(folder, 'link.md'));

    await write(join(folder, 'link.md'), 'new');
    // This ENOENT comes from opening the temporary file, not from the rename, so it is passed on
    // without a second attempt.
    await expect(write(join(folder, 'missing', 'x'), 'lost')).rejects.toThrow('ENOENT');

    expect(await readFile(note, 'utf8')).toBe('new');
    expect((await stat(note)).mode & 0o777).toBe(0o664);
    expect((await readdir(folder)).sort()).toEqual(['link.md', 'note.md']);
  },
);

test.each(forms)('the %s form writes again when a sweep has taken its temporary file', async (_, write) => {
  const note = join(await mkdtemp(join(tmpdir(), 'atomic-')), 'note.md');
  const { renameSync: rename } = await vi.importActual<typeof import('node:fs')>('node:fs');
  // Renaming the deleted file gives a genuine ENOENT from "rename", which makes the writer start
  // over with a new temporary file.
  vi.mocked(renameSync).mockImplementationOnce((from, to) => {
    rmSync(from);
    rename(from, to);
  });
  await write(note, 'new');
  expect(await readFile(note, 'utf8')).toBe('new');
});

test.each(forms)('the %s form does not replace a write-protected file', async (_, write) => {
  const note = join(await mkdtemp(join(tmpdir(), 'atomic-')), 'note.md');
  await writeFile(note, 'old');
  vi.mocked(accessSync).mockImplementationOnce(() => {
    throw new Error('EACCES'); // the system allows everything to root, as which tests may run
  });
  await expect(write(note, 'new')).rejects.toThrow('EACCES');
  expect(await readFile(note, 'utf8')).toBe('old');
});

test('a name may be as long as names can be', async () => {
  // 84 characters of 3 bytes plus ".md" make 255 bytes, a common limit for names; a temporary name
  // with the whole of it would not fit.
  const note = join(await mkdtemp(join(tmpdir(), 'atomic-')), `${'字'.repeat(84)}.md`);
  await writeFileAtomic(note, 'a');
  writeFileAtomicSync(note, 'b');
  expect(await readFile(note, 'utf8')).toBe('b');
});
