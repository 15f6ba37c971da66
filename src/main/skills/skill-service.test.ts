/*
 * Runs the skill service against real files, with a fresh vault for each test and the person's own
 * folder emptied before it. Skills made by `createSkill` land in the person's folder, while
 * `addSkill` writes a raw SKILL.md wherever a test needs one. Results are checked through the
 * service and often in the files too, because a skill's name, its folder and its stored settings
 * are separate things that a rename can pull apart.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import { getUserAgentDir } from '../app-folders';
import { getAllSkillMeta, setSkillMeta } from './skill-meta-store';
import { getMarigroveSkillsDir, getUserSkillsDir, normalizeSkillName } from './skill-paths';
import { createSkill, deleteSkill, listSkills, loadSkill, updateSkill } from './skill-service';
import { listSkillVersions, saveEditedSkill } from './skill-versioning';

let vault: string;
beforeEach(() => {
  vault = mkdtempSync(join(tmpdir(), 'skills-'));
  // The settings of skills are stored here too, so without this the names and settings of one test
  // would reach the next.
  rmSync(getUserAgentDir(), { recursive: true, force: true });
});

function addSkill(root: string, folder: string, text: string): string {
  mkdirSync(join(root, folder), { recursive: true });
  writeFileSync(join(root, folder, 'SKILL.md'), text);
  return join(root, folder, 'SKILL.md');
}

// Each run of other characters becomes one hyphen before the ends are trimmed: `  --a--b! ` turns
// into `-a-b-` and then `a-b`. Dots and slashes go the same way, which leaves `../../etc` as a
// plain folder name.
test.each([
  ['Write Blog', 'write-blog'],
  ['  --a--b! ', 'a-b'],
  ['写作', ''],
  ['../../etc', 'etc'],
  ['x'.repeat(70), 'x'.repeat(64)],
])('%j is called %j on disk', (name, slug) => expect(normalizeSkillName(name)).toBe(slug));

/**
 * Comments, a folded description, two styles of list and a property that the service does not
 * edit: all of this would be lost or reshaped if the frontmatter were written anew from parsed
 * values.
 */
const HAND_WRITTEN = `---
# from my old notes
name: "Tea: all of it"
description: >-
  When somebody
  asks for tea
stage: draft
tags:
  - tea # the best
  - "green"
allowed-tools: [bash, grep]
scenario: mornings
---

Boil water.
`;

test('a SKILL.md written by hand is parsed correctly and survives every change', async () => {
  const file = addSkill(getMarigroveSkillsDir(vault), 'tea', HAND_WRITTEN);
  const id = 'Tea: all of it';
  // Stored by name, not by folder. The skill's own scenario wins over this one, while `enabled`
  // comes from here alone.
  setSkillMeta(id, { enabled: false, scenario: 'evenings' });
  const own = { description: 'When somebody asks for tea', tags: ['tea', 'green'], scenario: 'mornings' };
  expect(listSkills(vault)).toEqual([
    { id, name: id, source: 'vault', isPreset: false, enabled: false, ...own },
  ]);
  expect(loadSkill(vault, id)).toMatchObject({
    id,
    meta: { name: id, ...own },
    promptTemplate: 'Boil water.',
  });

  // An empty scenario removes the property. As no `content` is given, the body comes back as it
  // stands in the file, blank line included, whereas `loadSkill` trims it.
  expect((await updateSkill(vault, id, { scenario: '', stage: 'distill' }))?.promptTemplate).toBe(
    '\nBoil water.\n',
  );
  const time = /updatedAt: \d{4}-.*Z\n/;
  // `scenario` was the last property, so once it is removed the added `isPreset` stands in its
  // place.
  expect(readFileSync(file, 'utf8').replace(time, '')).toBe(
    HAND_WRITTEN.replace('scenario: mornings', 'isPreset: false').replace('draft', 'distill'),
  );

  // Empty values differ by field: the description is kept, because the loader skips a skill
  // without one, but the tags are removed. The answer still has the old name as its `id`; the next
  // list has the new one.
  const renamed = await updateSkill(vault, id, { name: 'Tee', description: '', tags: [], content: 'Hot.' });
  expect(renamed).toMatchObject({ id, meta: { name: 'Tee', description: own.description } });
  expect(listSkills(vault)).toMatchObject([{ id: 'Tee', enabled: false }]);
  expect(readFileSync(file, 'utf8')).toMatch(/^---\n# from my old notes\nname: Tee\n[^]*\n---\nHot\.$/);
});

test('a new skill is listed at once, and never takes the place of another', () => {
  const made = createSkill(vault, { name: 'Write Blog', stage: 'express', tags: ['a'], content: 'Write.' });
  expect(made).toMatchObject({
    id: 'write-blog',
    relativePath: 'write-blog/SKILL.md',
    promptTemplate: 'Write.',
  });
  const name = 'Write Blog';
  // In a list the `id` is the name, while `createSkill` returned the name of the folder. The
  // missing description was filled with the name.
  expect(listSkills(vault)).toEqual([
    { id: name, name, description: name, source: 'vault', stage: 'express', tags: ['a'], isPreset: false },
  ]);
  expect(() => createSkill(vault, { name: 'write blog!' })).toThrow('already a skill named "Write Blog"');
  // Both names shorten to the slug `ai`, but their letters differ, so neither counts as taken and
  // the second gets a numbered folder.
  expect(['AI 写作', 'AI 翻译'].map((name) => createSkill(vault, { name }).id)).toEqual(['ai', 'ai-2']);
  expect(() => createSkill(vault, { name: '写作' })).toThrow('Invalid skill name');
  expect(loadSkill(vault, made.id)?.promptTemplate).toBe('Write.'); // also found by the id that `createSkill` returned
});

// These signs have a meaning in YAML and must be quoted when written. `>` and `|` also contain no
// letters or digits, so the check for taken names compares them as they are.
test.each(['>', '|', '"Tea" for two', "'Tea'"])('a skill can be named %s and described so', async (name) => {
  createSkill(vault, { name: 'tea' });
  await updateSkill(vault, 'tea', { name, description: name, scenario: name });
  expect(listSkills(vault)).toMatchObject([{ name, description: name, scenario: name }]);
});

test('no two skills get one name, and the settings of a skill follow it and end with it', async () => {
  const root = getMarigroveSkillsDir(vault);
  addSkill(root, 'of-vault', '---\ndescription: d\n---\n');
  createSkill(vault, { name: 'tea' });
  createSkill(vault, { name: 'soup' });
  // A skill in the person's folder is compared with those of the vault as well as with its
  // neighbours, so both names are refused.
  for (const name of ['of-vault', 'soup']) {
    await expect(updateSkill(vault, 'tea', { name })).rejects.toThrow(`already a skill named "${name}"`);
  }
  await updateSkill(vault, 'of-vault', { name: 'soup' }); // overrides the person's own
  expect(() => createSkill(vault, { name: 'Tea' })).toThrow('already a skill named "tea"');

  // No skill has this name yet. Creating one below must drop these settings, or the new skill
  // would start switched off.
  setSkillMeta('gone', { enabled: false });
  setSkillMeta('tea', { enabled: false });
  await updateSkill(vault, 'tea', { name: '茶' });
  expect(getAllSkillMeta()).toMatchObject({ 茶: { enabled: false } });
  expect(getAllSkillMeta()).not.toHaveProperty('tea');
  createSkill(vault, { name: 'gone' });
  await deleteSkill(vault, '茶');
  setSkillMeta('soup', { enabled: false });
  await deleteSkill(vault, 'soup'); // the vault's: now the person's own is found
  addSkill(getUserSkillsDir(), 'shipped', '---\ndescription: d\nisPreset: true\n---\n');
  // Unlike those of `茶`, these settings outlive the skill, because a preset one is installed again
  // and must then still be off.
  setSkillMeta('shipped', { enabled: false });
  await deleteSkill(vault, 'shipped');
  expect(getAllSkillMeta()).toEqual({ soup: { enabled: false }, shipped: { enabled: false } });
});

test('nothing outside the skills folders is changed or deleted', async () => {
  const root = getMarigroveSkillsDir(vault);
  const outside = mkdtempSync(join(tmpdir(), 'outside-'));
  const text = '---\ndescription: d\n---\n';
  const linked = addSkill(outside, 'direct', text);
  const deep = addSkill(outside, 'more/deep', text);
  addSkill(root, 'mine', text);
  // This must not count as a skill: its folder is the root itself, and deleting that would take
  // every skill of the vault along.
  writeFileSync(join(root, 'SKILL.md'), '---\nname: root\ndescription: d\n---\n');
  symlinkSync(join(outside, 'direct'), join(root, 'direct'));
  symlinkSync(join(outside, 'more'), join(root, 'more'));

  // An id is only compared with the names of loaded skills and never joined to a path, so each of
  // these finds nothing.
  for (const id of ['', '.', '..', '../..', 'root', 'skills', vault, 'mine\0']) {
    expect([id, await deleteSkill(vault, id)]).toEqual([id, undefined]);
  }
  await expect(updateSkill(vault, 'direct', { content: 'x' })).rejects.toThrow('only linked');
  // `deep` is a real folder behind a linked parent, and that parent resolves to a place outside.
  // `direct` is itself the link and its parent is the skills folder, so the next call may remove
  // it, without a backup.
  await expect(deleteSkill(vault, 'deep')).rejects.toThrow('only linked');
  expect(await deleteSkill(vault, 'direct', { withBackup: true })).toEqual({ path: join(root, 'direct') }); // the link
  expect([linked, deep].map((path) => readFileSync(path, 'utf8'))).toEqual([text, text]);
  expect(await deleteSkill(vault, 'mine')).toEqual({ path: join(root, 'mine') });
  expect([existsSync(join(root, 'direct')), existsSync(join(root, 'mine')), existsSync(root)]).toEqual([
    false,
    false,
    true,
  ]);
});

test('a renamed skill stays when another takes its old name or is deleted by it', async () => {
  createSkill(vault, { name: 'Draft', content: 'Mine.' });
  await updateSkill(vault, 'Draft', { name: 'blog' });
  expect(await deleteSkill(vault, 'draft')).toBeUndefined(); // still the name of its folder
  // The folder `draft` still belongs to `blog`, so the new skill goes to `draft-2`. Deleting
  // `draft` below must remove that folder and not the one with the matching name.
  expect(createSkill(vault, { name: 'draft', content: 'Another.' })).toMatchObject({ id: 'draft-2' });
  expect(() => createSkill(vault, { name: 'Draft!' })).toThrow('already a skill named "draft"');
  await deleteSkill(vault, 'draft');
  expect(loadSkill(vault, 'blog')?.promptTemplate).toBe('Mine.');
});

test('a prompt that the agent writes while a person edits the same one is kept as a version', async () => {
  const { id } = createSkill(vault, { name: 'Tea', content: 'Boil water.' });
  // `replaces` is the prompt the person started from. It equals the text on disk, so nothing
  // unseen is overwritten and no version is kept.
  await saveEditedSkill(vault, id, { content: 'Boil fresh water.', replaces: 'Boil water.' });
  expect(listSkillVersions(vault, id)).toEqual([]);
  await updateSkill(vault, id, { content: 'By the agent.' });
  // The disk now has the agent's text instead of the expected one, so that text is kept before the
  // person's replaces it.
  await saveEditedSkill(vault, id, { content: 'By the person.', replaces: 'Boil fresh water.' });
  expect(loadSkill(vault, id)?.promptTemplate).toBe('By the person.');
  expect(listSkillVersions(vault, id).map(({ file }) => readFileSync(file, 'utf8'))).toEqual([
    expect.stringContaining('By the agent.'),
  ]);

  // Both at the same moment: the agent is first in the queue.
  const agent = updateSkill(vault, id, { name: 'Green tea', content: 'Just now.' });
  // Stored under the old name while the rename is still waiting, so the rename has to read the
  // settings when it writes, not when it was called.
  setSkillMeta('Tea', { enabled: false });
  await saveEditedSkill(vault, id, { content: 'Typed.', replaces: 'By the person.' });
  await agent;
  // The person's save compares `replaces` with the text it finds when its turn comes, which by
  // then is the agent's. It gives no name, so the rename stays.
  expect(readFileSync(listSkillVersions(vault, id)[0]?.file ?? '', 'utf8')).toContain('Just now.');
  expect(listSkills(vault)).toMatchObject([{ name: 'Green tea', enabled: false }]);
});
