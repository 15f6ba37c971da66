/*
 * Runs the backup functions on real files in temporary folders and compares what a copy holds
 * afterwards with what the original held. The flush functions are watched while they still do
 * their work, so a returned path can be matched with the path that was flushed.
 */
import { mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { flushFile, flushTree } from '../../../platform/files/flush-to-disk';
import { backUp, backUpTexts } from './back-up';

// With `spy` the real flushes still run and their calls are recorded.
vi.mock('../../../platform/files/flush-to-disk', { spy: true });

const makeVault = () => mkdtempSync(join(tmpdir(), 'vault-'));

test('a backup is on the disk before anything replaces the text', async () => {
  const vault = makeVault();
  const note = join(vault, 'a.md');
  writeFileSync(note, 'old');
  // The second copy usually falls in the same second and wants the same name, so it has to get a
  // number instead of replacing the first.
  const copies = [await backUp(note, vault), await backUp(note, vault)];
  expect(copies.map((copy) => readFileSync(copy, 'utf8'))).toEqual(['old', 'old']);
  expect(vi.mocked(flushFile).mock.calls).toEqual(copies.map((copy) => [copy]));
});

test('a folder is backed up with everything in it, and links stay links', async () => {
  const vault = makeVault();
  const skill = join(vault, 'skill');
  mkdirSync(join(skill, '.versions'), { recursive: true });
  writeFileSync(join(skill, 'SKILL.md'), 'new');
  writeFileSync(join(skill, '.versions/1.md'), 'old');
  symlinkSync('SKILL.md', join(skill, 'link'));
  const copy = await backUp(skill, vault);
  // The copied link has to lead to the copied SKILL.md: one that led back to the original would
  // now read "changed".
  writeFileSync(join(skill, 'SKILL.md'), 'changed');
  expect(
    ['SKILL.md', 'link', '.versions/1.md'].map((name) => readFileSync(join(copy, name), 'utf8')),
  ).toEqual(['new', 'new', 'old']);
  expect(vi.mocked(flushTree).mock.calls).toEqual([[copy]]);
});

test('two photos of the same name get a backup each, also in the same second', async () => {
  const vault = makeVault();
  const photos = ['one', 'two', 'three'].map((name) => join(vault, name));
  for (const photo of photos) writeFileSync(photo, photo);
  // Date alone stands still, so all three want one path, while real timers keep running.
  vi.useFakeTimers({ now: 0, toFake: ['Date'] });
  const backups = await Promise.all(
    photos.map((photo) => backUpTexts([{ path: 'a.jpg', mode: 0o600, read: () => photo }], vault)),
  );
  vi.useRealTimers();
  expect(backups.map((path) => readFileSync(path, 'utf8'))).toEqual(photos);
});
