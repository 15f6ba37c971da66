/*
 * Runs both kinds of sync against small made-up presets and compares the skills folder afterwards.
 * The plain sync has to leave existing files alone, while the forced one replaces them, keeps
 * replaced texts under .versions and spares skills that are both renamed and rewritten. The first
 * test lists the whole target folder, so it needs to start with nothing in it.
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
import { dirname, join } from 'node:path';

import { expect, test } from 'vitest';

import { forceSyncPresetSkills, syncPresetSkills } from './preset-skill-service';
import { getUserSkillsDir } from './skill-paths';

function write(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
}

test('preset skills are installed once, overwrite nothing, and a reset keeps what was made of them', async () => {
  const sourceDir = mkdtempSync(join(tmpdir(), 'presets-'));
  const target = getUserSkillsDir();
  const own = (path: string) => readFileSync(join(target, path), 'utf8');
  for (const name of ['a', 'b', 'clash']) {
    write(
      join(sourceDir, name, 'SKILL.md'),
      `---\nname: ${name}\ndescription: d\ntags: ["x"]\n---\nShipped.`,
    );
    write(join(sourceDir, name, 'more/help.md'), 'help');
  }
  write(join(sourceDir, 'no-skill/README.md'), '');
  // A directory entry that is a link does not count as a directory, so this preset is passed over,
  // as is the folder without a SKILL.md.
  symlinkSync(join(sourceDir, 'a'), join(sourceDir, 'link'));
  write(join(target, 'b/SKILL.md'), 'mine');
  write(join(target, 'a/.versions/old.md'), 'old'); // its SKILL.md is gone
  // Without a SKILL.md this skill counts as missing, so the plain sync tries to install it. The
  // copy then stops at the existing help.md, before any SKILL.md is written.
  write(join(target, 'clash/more/help.md'), 'mine');

  const nothing = { installed: [], skipped: [], errors: [] };
  // An empty vault path ends the sync early, but the source folder exists and is still reported. A
  // missing source is reported as null.
  expect(await syncPresetSkills('', { sourceDir })).toEqual({ ...nothing, sourceDir });
  expect(await syncPresetSkills('/vault', { sourceDir: '/missing' })).toEqual({
    ...nothing,
    sourceDir: null,
  });

  const { errors, ...result } = await syncPresetSkills('/vault', { sourceDir });
  expect(result).toEqual({ installed: ['a'], skipped: ['b'], sourceDir });
  expect(errors.map(({ skill }) => skill)).toEqual(['clash']);
  expect([own('b/SKILL.md'), own('clash/more/help.md'), own('a/.versions/old.md')]).toEqual([
    'mine',
    'mine',
    'old',
  ]);
  expect(own('a/SKILL.md').replace(/presetVersion: .*/, 'V')).toBe(
    '---\nname: a\ndescription: d\ntags: ["x"]\nisPreset: true\npresetId: a\nV\nsyncId: marigrove:a\n---\nShipped.',
  );

  writeFileSync(join(sourceDir, 'a/SKILL.md'), Buffer.from([0xff, 0xfe])); // cannot be copied: the old one stays
  write(join(target, 'b/.versions/older.md'), 'older');
  write(join(target, 'b/notes.md'), 'my notes');
  const forced = await forceSyncPresetSkills('/vault', { sourceDir });
  // The text "mine" holds no name, so the folder name b stands in and equals the shipped name.
  // That makes b a preset to reinstall, although its body differs.
  expect([forced.installed, forced.skipped, forced.errors.length]).toEqual([['b', 'clash'], [], 1]);
  expect(own('b/SKILL.md')).toMatch(/isPreset: true\n[^]*Shipped\.$/);
  expect(own('clash/more/help.md')).toBe('help');
  expect(own('b/notes.md')).toBe('my notes');
  const versions = () => readdirSync(join(target, 'b/.versions')).map((name) => own(`b/.versions/${name}`));
  // The replaced text joins the version that was already there.
  expect(versions().sort()).toEqual(['mine', 'older']);
  await forceSyncPresetSkills('/vault', { sourceDir });
  expect(versions().length).toBe(2); // an unchanged text is not kept again
  expect(existsSync(join(target, 'a/.versions/old.md'))).toBe(true);
  expect(readdirSync(target).sort()).toEqual(['a', 'b', 'clash']);
});

// Both the name and the body must differ from the shipped skill for a reset to skip it. A change
// to just one of them still leads to a reinstall.
test('a reset leaves alone what was renamed and rewritten', async () => {
  const sourceDir = mkdtempSync(join(tmpdir(), 'presets-'));
  const target = getUserSkillsDir();
  const skill = (name: string, text: string) => `---\nname: ${name}\ndescription: d\n---\n${text}`;
  for (const name of ['renamed', 'rewritten', 'own'])
    write(join(sourceDir, name, 'SKILL.md'), skill(name, 'Shipped.'));
  write(join(target, 'renamed/SKILL.md'), skill('x', 'Shipped.'));
  write(join(target, 'rewritten/SKILL.md'), skill('rewritten', 'Mine.'));
  write(join(target, 'own/SKILL.md'), skill('y', 'Mine.'));
  const { installed, skipped } = await forceSyncPresetSkills('/vault', { sourceDir });
  expect([installed.sort(), skipped]).toEqual([['renamed', 'rewritten'], ['own']]);
  expect(readFileSync(join(target, 'own/SKILL.md'), 'utf8')).toBe(skill('y', 'Mine.'));
});

test('a reset changes nothing through a link that leads out of the skills', async () => {
  const sourceDir = mkdtempSync(join(tmpdir(), 'presets-'));
  write(join(sourceDir, 'tea/SKILL.md'), '---\nname: tea\ndescription: d\n---\nShipped.');
  const elsewhere = mkdtempSync(join(tmpdir(), 'own-'));
  // This text has no name either, so it is not taken for the person's own skill and the reset gets
  // as far as the check for links in install.
  write(join(elsewhere, 'SKILL.md'), 'mine');
  mkdirSync(getUserSkillsDir(), { recursive: true });
  symlinkSync(elsewhere, join(getUserSkillsDir(), 'tea'));
  const { installed, errors } = await forceSyncPresetSkills('/vault', { sourceDir });
  expect([installed, errors.map(({ skill }) => skill)]).toEqual([[], ['tea']]);
  // The refusal comes before copying and before versions are kept, so no .versions folder may turn
  // up here.
  expect(readdirSync(elsewhere)).toEqual(['SKILL.md']);
  expect(readFileSync(join(elsewhere, 'SKILL.md'), 'utf8')).toBe('mine');
});
