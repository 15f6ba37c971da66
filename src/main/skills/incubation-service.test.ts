/*
 * Exercises incubation and skill versions together on real folders in a temporary vault. A project
 * lists the skills it incubates, only such a project may update them, and each update first saves
 * the old text as a version that can be restored. The tests also cover renaming, names and links
 * that lead out of the vault, and damaged records. Each test starts from one skill, "Write Blog",
 * in the folder "write-blog".
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import {
  applySkillUpdate,
  buildIncubationContext,
  getIncubating,
  getIncubationProgress,
  setIncubating,
} from './incubation-service';
import { getMarigroveSkillsDir } from './skill-paths';
import { listSkillVersions, restoreSkillVersion, snapshotSkill } from './skill-versioning';

let vault: string;
let file: string;
/**
 * The name differs from the folder "write-blog" on purpose: the tests address the skill by either.
 */
const TEXT = '---\nname: Write Blog\ndescription: d\ntags:\n  - a\n---\nOld.';
beforeEach(() => {
  vault = mkdtempSync(join(tmpdir(), 'incubation-'));
  file = join(getMarigroveSkillsDir(vault), 'write-blog', 'SKILL.md');
  mkdirSync(join(file, '..'), { recursive: true });
  writeFileSync(file, TEXT);
});
const read = () => readFileSync(file, 'utf8');

test('a skill is updated only by its incubating project, and every earlier version can be restored', async () => {
  const id = 'Write Blog';
  const update = (project: string, patch = {}) => applySkillUpdate(vault, project, id, patch);
  // The project is empty here, too, so this also shows that an unknown skill is reported first.
  expect((await applySkillUpdate(vault, '', 'none', {})).error).toBe('Skill not found: none');
  expect((await update('')).error).toMatch(/^No active project/);
  expect((await update('Garden')).error).toMatch(/"Write Blog" is not incubating in project "Garden"/);
  // Refused updates leave no version behind, as well as no change in the text.
  expect([read(), listSkillVersions(vault, id)]).toEqual([TEXT, []]);

  // "gone" belongs to no skill; it stays in the list and shows up below with no versions.
  setIncubating(vault, 'Garden', [id, 'gone']);
  const left = { content: 'New.', description: '', tags: [], name: id }; // how models send unchanged fields
  const { snapshotVersion, ...result } = await update('Garden', left);
  expect(result).toEqual({ ok: true, skillId: id, filePath: file });
  // Only the body has changed: the empty description and tags count as not sent and do not erase
  // the old ones.
  expect(read()).toBe(TEXT.replace('Old', 'New'));
  expect(readFileSync(snapshotVersion?.file ?? '', 'utf8')).toBe(TEXT);
  const stamp = snapshotVersion?.timestamp ?? '';
  // With a single version, the first and the last change carry the same stamp.
  const progress = { versionCount: 1, firstEvolvedAt: stamp, lastEvolvedAt: stamp };
  const none = { versionCount: 0, firstEvolvedAt: null, lastEvolvedAt: null };
  expect(getIncubationProgress(vault, 'Garden')).toEqual({ [id]: progress, gone: none });

  expect(await restoreSkillVersion(vault, id, stamp)).toBe(true);
  expect(read()).toBe(TEXT);
  const [newest] = listSkillVersions(vault, id); // the replaced text is saved as a version, too
  expect(readFileSync(newest?.file ?? '', 'utf8')).toBe(TEXT.replace('Old', 'New'));
  expect(await restoreSkillVersion(vault, id, newest?.timestamp ?? '')).toBe(true);
  // Two restores leave two versions, not three: the text replaced by the second one is what the
  // first version already holds.
  expect([read(), listSkillVersions(vault, id).length]).toEqual([TEXT.replace('Old', 'New'), 2]);
});

test('a skill that the agent renames goes on incubating, and an impossible name changes nothing', async () => {
  const other = join(getMarigroveSkillsDir(vault), 'taken');
  mkdirSync(other);
  writeFileSync(join(other, 'SKILL.md'), TEXT.replace('Write Blog', 'taken'));
  setIncubating(vault, 'Garden', ['a', 'Write Blog']);
  const rename = (name: string) => applySkillUpdate(vault, 'Garden', 'Write Blog', { name, content: 'New.' });
  // The Chinese name is refused with an example of a possible one.
  expect(await rename('写作')).toEqual({
    ok: false,
    skillId: 'Write Blog',
    error: expect.stringContaining('e.g. meeting-minutes'),
  });
  // "Taken" collides with the existing "taken", so names that differ only in case count as the
  // same.
  expect((await rename('Taken')).error).toMatch('There is already a skill named "taken"');
  // Both refused calls also carried new content, and neither this nor a version may have been
  // written.
  expect([read(), listSkillVersions(vault, 'write-blog')]).toEqual([TEXT, []]);
  expect(await rename('Write Essays')).toMatchObject({ ok: true, skillId: 'write-essays' });
  // The new name takes the place of the old one in the list, after "a".
  expect(getIncubating(vault, 'Garden')).toEqual(['a', 'write-essays']);
  // The version from before the rename is found under the new name, and `read` still uses the old
  // path: the folder has not moved.
  const [before] = listSkillVersions(vault, 'write-essays');
  expect(await restoreSkillVersion(vault, 'write-essays', before?.timestamp ?? '')).toBe(true);
  expect(read()).toBe(TEXT.replace('Write Blog', 'write-essays')); // the text is the old one, the name stays
});

test('versions of the same moment do not replace each other, and no name or stamp allows path traversal', async () => {
  // Taken in a tight loop, several snapshots can fall into the same millisecond, yet each needs a
  // stamp of its own.
  const stamps = Array.from({ length: 5 }, () => snapshotSkill(vault, 'write-blog')?.timestamp);
  expect(new Set(listSkillVersions(vault, 'write-blog').map(({ timestamp }) => timestamp))).toEqual(
    new Set(stamps),
  );
  expect(new Set(stamps).size).toBe(5);

  const secret = join(vault, 'secret.md');
  writeFileSync(secret, 'secret');
  // The link lies inside the versions folder under a harmless name, so checking the stamp's
  // characters alone would let it through.
  symlinkSync(secret, join(file, '..', '.versions', 'link.md'));
  for (const stamp of ['', '.', '../SKILL', '../../../../secret', 'link', 'x\0']) {
    expect([stamp, await restoreSkillVersion(vault, 'write-blog', stamp)]).toEqual([stamp, false]);
  }
  // "write-blog/" would lead to the existing folder, but is refused like the others: null for a
  // snapshot and an empty list of versions.
  for (const name of ['', '.', '..', '../skills/write-blog', 'write-blog/', 'write-blog\0']) {
    expect([name, snapshotSkill(vault, name), listSkillVersions(vault, name)]).toEqual([name, null, []]);
  }
  expect(read()).toBe(TEXT);
});

test('the incubating skills of a project are stored with it and listed for the model', () => {
  expect(buildIncubationContext(vault, undefined)).toBe('');
  expect(buildIncubationContext(vault, 'Garden')).toBe('');
  setIncubating(vault, 'Garden', ['b', 'a']);
  expect(getIncubating(vault, 'Garden')).toEqual(['b', 'a']);
  // The skills are listed in the order in which they were set, not sorted.
  expect(buildIncubationContext(vault, 'Garden')).toMatch(/孵化.*\n\n- b\n- a\n\n.*update_skill.*。$/);

  const record = join(vault, '1. Project/Garden/.marigrove/incubating.json');
  // A record that breaks off in the middle reads as an empty list and does not throw.
  writeFileSync(record, '{"incubating": ["a"');
  expect(getIncubating(vault, 'Garden')).toEqual([]);

  const outside = mkdtempSync(join(tmpdir(), 'outside-'));
  // The name "Linked" is harmless in itself; only following the link shows that the project lies
  // outside the vault.
  symlinkSync(outside, join(vault, '1. Project/Linked'));
  for (const name of ['', '.', '..', '../x', 'a\\b', 'a\0', 'Linked']) {
    setIncubating(vault, name, ['a']);
    expect([name, getIncubating(vault, name)]).toEqual([name, []]);
  }
  // "../x", taken from the projects folder, would have created "x" directly in the vault.
  expect([existsSync(join(outside, '.marigrove')), existsSync(join(vault, 'x'))]).toEqual([false, false]);
});

test('a damaged list of incubating skills is kept aside before it is written over', () => {
  setIncubating(vault, 'Garden', ['Write Blog']);
  const folder = join(vault, '1. Project', 'Garden', '.marigrove');
  // Reading alone gives an empty list, so the next write would wipe out what was still legible in
  // the record.
  writeFileSync(join(folder, 'incubating.json'), '{"incubating": ["Write');
  expect(getIncubating(vault, 'Garden')).toEqual([]);
  setIncubating(vault, 'Garden', ['a']);
  expect(getIncubating(vault, 'Garden')).toEqual(['a']);
  // The damaged copy stays in the same folder, recognizable by its name, with its text intact.
  const [kept = ''] = readdirSync(folder).filter((name) => name.includes('damaged'));
  expect(readFileSync(join(folder, kept), 'utf8')).toContain('Write');
});
