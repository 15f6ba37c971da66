/*
 * Exercises the skill tools together on real files in temporary vaults, comparing their JSON
 * answers with what lies on disk. The first test follows skills from creation to deletion, the
 * second shows when an update is refused because the file changed, and the third reads the written
 * properties with a separate YAML parser. The vault path is state shared by the whole module, so
 * the check for a missing vault has to run before any test sets one.
 */
import { appendFileSync, existsSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import type { TObject } from 'typebox';
import { expect, test } from 'vitest';
import { parse } from 'yaml';

import { MarigroveSessionManager } from '../sessions/session-manager';
import { setIncubating } from '../skills/incubation-service';
import { getMarigroveSkillsDir, getUserSkillsDir } from '../skills/skill-paths';
import { setVaultPath } from '../vault/current-vault';
import { callFrom } from './calling-session';
import type { AgentTool } from './define-tool';
import {
  createSkillTool,
  deleteSkillTool,
  listSkillsTool,
  loadSkillTool,
  snapshotSkillTool,
  updateSkillTool,
} from './skill-tools';

/**
 * Unpacks the JSON from the first content part. A part that is not text makes JSON.parse throw on
 * the empty string, which fails the test.
 */
async function call(tool: AgentTool, args = {}) {
  const [part] = (await tool.execute('call', args)).content;
  return JSON.parse(part?.type === 'text' ? part.text : '');
}

test('the agent makes, reads and deletes skills, each at its level', async () => {
  const all = [
    listSkillsTool,
    loadSkillTool,
    createSkillTool,
    updateSkillTool,
    snapshotSkillTool,
    deleteSkillTool,
  ];
  const args = { skillId: 'x', name: 'x', description: 'x', content: 'x' };
  // Passes on just the arguments that a tool's schema names, so one set serves all six:
  // list_skills gets none of them, load_skill gets skillId alone.
  const callWithOwn = (tool: AgentTool, sent: object) => {
    const { properties } = tool.parameters as TObject;
    return call(tool, Object.fromEntries(Object.entries(sent).filter(([name]) => name in properties)));
  };
  for (const tool of all)
    expect(await callWithOwn(tool, args)).toEqual({ error: 'Vault path not configured' });

  const vault = mkdtempSync(join(tmpdir(), 'tools-'));
  setVaultPath(vault);
  const make = (more: object) => call(createSkillTool, { description: 'd', content: ' Text. ', ...more });
  const mine = join(getUserSkillsDir(), 'write-blog');
  const ofVault = join(getMarigroveSkillsDir(vault), 'tidy');
  const id = 'write-blog';
  // 'Write Blog' becomes the id 'write-blog', and without a level the skill goes to the user's
  // folder.
  expect(await make({ name: 'Write Blog', tags: ['a'], stage: '' })).toEqual({
    id,
    name: id,
    level: 'user',
    filePath: join(mine, 'SKILL.md'),
  });
  // The empty stage leaves no line in the file, and the blanks around the content are kept. They
  // disappear on loading, which is why 'Text.' is expected further down.
  expect(readFileSync(join(mine, 'SKILL.md'), 'utf8')).toBe(
    '---\nname: write-blog\ndescription: d\ntags: ["a"]\n---\n Text. ',
  );
  expect(await make({ name: 'tidy', level: 'project' })).toMatchObject({ level: 'project' });
  expect(await make({ name: '写作' })).toEqual({ error: expect.stringContaining('e.g. meeting-minutes') });
  // 'write blog' leads to the same id as 'Write Blog'. The clash rejects the call, whereas a name
  // without a usable id gives an error as a normal result.
  await expect(make({ name: 'write blog' })).rejects.toThrow('already a skill');

  const { skills } = await call(listSkillsTool);
  expect(skills.map((skill: { id: string; level: string }) => [skill.id, skill.level])).toEqual([
    ['write-blog', 'user'],
    ['tidy', 'project'],
  ]);
  expect(await call(loadSkillTool, { skillId: id })).toMatchObject({ id, level: 'user', content: 'Text.' });
  // This call comes from no session, so there is no project that could incubate the skill, and the
  // update is refused although the skill exists.
  expect((await call(updateSkillTool, { skillId: id, content: 'New' })).error).toMatch(/^No active project/);
  expect(await call(snapshotSkillTool, { skillId: id })).toMatchObject({ ok: true, skillId: id });

  // Makes a version first, so that the backup checked below has a .versions folder to contain.
  await call(snapshotSkillTool, { skillId: 'tidy' });
  const { backup, ...gone } = await call(deleteSkillTool, { skillId: 'tidy' });
  expect(gone).toEqual({ deleted: true, id: 'tidy', level: 'project', path: ofVault });
  expect([existsSync(ofVault), dirname(backup)]).toEqual([false, join(vault, '.marigrove/backups')]);
  expect(readdirSync(backup).sort()).toEqual(['.versions', 'SKILL.md']);
  // For an unknown skill update_skill also answers "not found", even without a project: existence
  // is checked before the project is.
  for (const tool of [deleteSkillTool, loadSkillTool, snapshotSkillTool, updateSkillTool]) {
    expect((await callWithOwn(tool, { skillId: 'tidy', content: 'x' })).error).toBe('Skill not found: tidy');
  }
});

test('what a person has written into a skill is not replaced unseen', async () => {
  const vault = mkdtempSync(join(tmpdir(), 'tools-'));
  setVaultPath(vault);
  const session = await MarigroveSessionManager.create(vault);
  session.appendSessionMeta({ projectId: 'Garden' });
  const tools = [createSkillTool, loadSkillTool, updateSkillTool];
  // All three tools act for the same session, whose project is Garden. The update depends on that
  // project.
  const [create, load, update] = tools.map(callFrom(session));
  const skill = { name: 'roses', description: 'd', content: 'Water them.', level: 'project' };
  const { filePath } = await call(create!, skill);
  // Without this the updates below would be refused, since a project may only update skills it
  // incubates.
  setIncubating(vault, 'Garden', ['roses']);
  const improve = (content: string) => call(update!, { skillId: 'roses', content });
  // Passes without a load, because creating the skill already recorded the text as known.
  expect(await improve('Water them at night.')).toMatchObject({ ok: true });
  // Changes the file behind the tools' back, as a person with an editor would. The recorded digest
  // no longer fits, so the next update is refused.
  appendFileSync(filePath, ' Never in winter.');
  expect((await improve('Water and cut them.')).error).toMatch('you have not seen all');
  // Shows that the refused update left the file alone. This load also records the new text, which
  // is why the same kind of update succeeds afterwards.
  expect((await call(load!, { skillId: 'roses' })).content).toBe('Water them at night. Never in winter.');
  expect(await improve('Water and cut them, never in winter.')).toMatchObject({ ok: true });
});

test('every other program can read the properties of a skill, whatever its description holds', async () => {
  // The colon, the quotes and the # all have a meaning in YAML and would spoil an unquoted value.
  const description = 'Use when: "notes" grow, #work piles up';
  const skill = { name: 'colon', description, scenario: 'a: b', content: '' };
  const { filePath } = await call(createSkillTool, skill);
  // The text starts with the separator, so the first piece is empty and the second holds the
  // properties.
  const [, head = ''] = readFileSync(filePath, 'utf8').split('---\n');
  expect(parse(head)).toMatchObject({ description, scenario: 'a: b' });
  expect(await call(loadSkillTool, { skillId: 'colon' })).toMatchObject({ description });
});
