import { chmod, mkdtemp, readFile, readdir, stat, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { writeFileAtomic, writeFileAtomicSync } from './write-file-atomic';

test.each([
  ['waiting', writeFileAtomic],
  ['synchronous', async (...args: Parameters<typeof writeFileAtomicSync>) => writeFileAtomicSync(...args)],
])(
  'the %s form replaces the content, keeps permissions and links, and leaves nothing behind',
  async (_, write) => {
    const folder = await mkdtemp(join(tmpdir(), 'atomic-'));
    const note = join(folder, 'note.md');
    await writeFile(note, 'old');
    await chmod(note, 0o664); // more than the umask of most people lets a new file have
    await symlink(note, join(folder, 'link.md'));

    await write(join(folder, 'link.md'), 'new');
    await expect(write(join(folder, 'missing', 'x'), 'lost')).rejects.toThrow('ENOENT');

    expect(await readFile(note, 'utf8')).toBe('new');
    expect((await stat(note)).mode & 0o777).toBe(0o664);
    expect((await readdir(folder)).sort()).toEqual(['link.md', 'note.md']);
  },
);

test('a name may be as long as names can be', async () => {
  const note = join(await mkdtemp(join(tmpdir(), 'atomic-')), `${'字'.repeat(84)}.md`);
  await writeFileAtomic(note, 'a');
  writeFileAtomicSync(note, 'b');
  expect(await readFile(note, 'utf8')).toBe('b');
});
