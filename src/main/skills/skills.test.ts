/*
 * Checks which skills the loader lists when folders compete for a name, and how their settings are
 * merged and stored. The vaults are new for each test, but the person's folder is shared and not
 * cleared, so skills added there by the first test are still present in the second.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { getUserAgentDir } from '../app-folders';
import { loadMarigroveSkills } from './skill-loader';
import { batchSetSkillMeta, getAllSkillMeta, setSkillMeta } from './skill-meta-store';
import { getMarigroveSkillsDir, getUserSkillsDir } from './skill-paths';

/**
 * The description is inserted unquoted, so a caller can add further properties after a line break.
 */
function addSkill(root: string, name: string, description: string) {
  mkdirSync(join(root, name), { recursive: true });
  writeFileSync(join(root, name, 'SKILL.md'), `---\ndescription: ${description}\n---\n`);
}

test("the vault's copy of a skill overrides the person's own", () => {
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  expect(loadMarigroveSkills(vault)).toEqual([]);

  for (const name of ['a', 'b', 'c']) addSkill(getUserSkillsDir(), name, 'mine');
  for (const name of ['0', 'b']) addSkill(getMarigroveSkillsDir(vault), name, 'vault');
  // The vault's `b` takes the position of the person's `b`, while `0`, which only the vault has,
  // comes after all of the person's.
  expect(loadMarigroveSkills(vault).map(({ name, description }) => [name, description])).toEqual([
    ['a', 'mine'],
    ['b', 'vault'],
    ['c', 'mine'],
    ['0', 'vault'],
  ]);
});

test('a copy of a folder does not take the place of its skill', () => {
  const vault = mkdtempSync(join(tmpdir(), 'vault-'));
  // The folder `tea` matches its skill's name and wins over both copies. Neither folder of `X`
  // does, yet one of them must still be listed.
  const skills = { tea: 'Tea', 'tea (copy)': 'Tea', 'a copy of tea': 'Tea', 'x (copy)': 'X', 'x (old)': 'X' };
  for (const [folder, name] of Object.entries(skills)) {
    addSkill(getMarigroveSkillsDir(vault), folder, `${folder}\nname: ${name}`);
  }
  // Leaves out the person's skills from the test above.
  const own = loadMarigroveSkills(vault).filter(({ baseDir }) => baseDir.startsWith(vault));
  expect(own.map(({ description }) => description)).toEqual(['tea', 'x (copy)']);
});

test('skill settings are merged field by field, and a damaged file is kept', () => {
  batchSetSkillMeta({ a: { category: 'writing' }, b: { scenario: 'daily' } });
  setSkillMeta('a', { enabled: false });
  // An undefined value clears the stored field instead of being ignored.
  setSkillMeta('b', { scenario: undefined });
  expect(getAllSkillMeta()).toEqual({ a: { category: 'writing', enabled: false }, b: {} });

  const file = join(getUserAgentDir(), 'skill-meta.json');
  // Cut off after 20 characters, the JSON can no longer be parsed and reads as no settings at all.
  // The next change must not destroy what is left of it, so the half is expected in a file beside
  // the new one.
  const half = readFileSync(file, 'utf8').slice(0, 20);
  writeFileSync(file, half);
  expect(getAllSkillMeta()).toEqual({});
  setSkillMeta('c', { enabled: true });
  expect(getAllSkillMeta()).toEqual({ c: { enabled: true } });
  const kept = readdirSync(getUserAgentDir()).find((name) => name.startsWith('skill-meta.json.damaged-'));
  expect(readFileSync(join(getUserAgentDir(), kept ?? ''), 'utf8')).toBe(half);
});
