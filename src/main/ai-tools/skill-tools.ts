/*
 * Gives the agent its tools to list, load, create, update, snapshot and delete skills. Each looks
 * up the current vault at call time through withVault and leaves the file work to the skill
 * services. Loading and creating also record the text that the model now knows, and an update
 * relies on that record to notice changes made in between. An unknown skill or a missing vault is
 * answered with an error object rather than an exception.
 */
import { join, sep } from 'node:path';

import { Type } from 'typebox';

import { readUtf8Sync } from '../../platform/files';
import type { Skill } from '../../platform/skills-loader';
import { FAILURES, textOf } from '../../shared/failures';
import { withoutAbsent } from '../../shared/values';
import { log } from '../logging/logger';
import { applySkillUpdate } from '../skills/incubation-service';
import { loadMarigroveSkills } from '../skills/skill-loader';
import {
  getMarigroveSkillsDir,
  getUserSkillsDir,
  NAME_ADVICE,
  normalizeSkillName,
  SKILL_FILE,
} from '../skills/skill-paths';
import { deleteSkill, findSkill, writeNewSkill } from '../skills/skill-service';
import { snapshotSkill } from '../skills/skill-versioning';
import { getVaultPath } from '../vault/current-vault';
import { digestOf, rememberRead, rememberWritten } from '../vault/files/seen-files';
import { readBody } from '../vault/notes/frontmatter';
import { newNote } from '../vault/notes/note-properties';
import { callingSession } from './calling-session';
import { defineTool, textEnum } from './define-tool';

const logger = log.scope('ai-tools');
const notFound = (skillId: string) => ({ error: textOf(FAILURES.noSkill, { id: skillId }) });

/** Without a vault, returns an error as a normal result, so that the model can go on. */
function withVault(answer: (vaultPath: string) => object): object {
  // The result of answer is handed on untouched, so an async callback makes this return a promise
  // that the tool's caller has to await.
  const vaultPath = getVaultPath();
  return vaultPath ? answer(vaultPath) : { error: 'Vault path not configured' };
}

/** "project" skills are stored in the vault, "user" skills are available in every vault. */
const skillLevelFromPath = (vaultPath: string, path: string) =>
  path.startsWith(getMarigroveSkillsDir(vaultPath) + sep) ? 'project' : 'user';

/**
 * The id is the skill's name, and the level is worked out from where the file lies. The separator
 * appended for that comparison keeps a sibling folder whose name merely begins the same way from
 * counting as the vault's.
 */
const describe = (vaultPath: string, { name, description, filePath }: Skill) => ({
  id: name,
  name,
  description,
  level: skillLevelFromPath(vaultPath, filePath),
  filePath,
});

export const listSkillsTool = defineTool({
  name: 'list_skills',
  label: 'List Skills',
  description:
    'List all Marigrove skills, also those that are switched off or not meant for this chat. Where your instructions list skills, use only those, unless the user asks for another.',
  parameters: Type.Object({}),
  parallel: true,
  isHarmless: () => true,
  failure: FAILURES.skillListFailed,
  run: () =>
    withVault((vaultPath) => ({
      skills: loadMarigroveSkills(vaultPath).map((skill) => describe(vaultPath, skill)),
    })),
});

export const loadSkillTool = defineTool({
  name: 'load_skill',
  label: 'Load Skill',
  description: 'Load a skill by ID and return its content.',
  parameters: Type.Object({ skillId: Type.String({ description: 'Skill ID to load' }) }),
  parallel: true,
  isHarmless: () => true,
  run: ({ skillId }) =>
    withVault(async (vaultPath) => {
      // Covers the lookup and the reading alike: a file that cannot be read is logged, and the
      // model hears the same "not found" as for an unknown id.
      try {
        const skill = findSkill(vaultPath, skillId);
        if (!skill) return notFound(skillId);
        const text = readUtf8Sync(skill.filePath);
        // The digest is taken over the whole file, properties included, though the model gets the
        // trimmed body. After a person has edited the skill, this record is what lets update_skill
        // go through again.
        await rememberRead(skill.filePath, digestOf(text));
        return { ...describe(vaultPath, skill), content: readBody(text).trim() };
      } catch (error) {
        logger.warn('Failed to load directory-based skill:', error);
        return notFound(skillId);
      }
    }),
});

export const createSkillTool = defineTool({
  name: 'create_skill',
  label: 'Create Skill',
  description: 'Create a new skill.',
  parameters: Type.Object({
    name: Type.String({ description: 'Skill name' }),
    description: Type.String({ description: 'Skill description' }),
    content: Type.String({ description: 'Skill prompt template content' }),
    level: Type.Optional(textEnum(['user', 'project'], 'Where to create the skill. Defaults to user.')),
    category: Type.Optional(Type.String({ description: 'Optional skill category' })),
    stage: Type.Optional(Type.String({ description: 'Optional CODE stage' })),
    tags: Type.Optional(Type.Array(Type.String(), { description: 'Optional tags' })),
    scenario: Type.Optional(Type.String({ description: 'Optional usage scenario' })),
  }),
  failsCall: true,
  run: ({ name, description, content, level = 'user', category, stage, tags = [], scenario }) =>
    withVault(async (vaultPath) => {
      // The slug serves as folder name, stored name and id at once: 'Write Blog' gives
      // 'write-blog'. A name such as '写作' yields nothing usable, and the model gets advice on
      // naming instead.
      const slug = normalizeSkillName(name);
      if (!slug) return { error: NAME_ADVICE };
      const skillsFolder = level === 'project' ? getMarigroveSkillsDir(vaultPath) : getUserSkillsDir();
      // Empty strings and an empty tag list turn into undefined, so that they leave no line in the
      // properties. A blank description falls back to the name as it was sent, not to the slug.
      const values = {
        name: slug,
        description: description.trim() || name,
        category: category || undefined,
        stage: stage || undefined,
        tags: tags.length > 0 ? tags : undefined,
        scenario: scenario || undefined,
      };
      const text = newNote(values, content);
      // Throws when the name is already taken, so an existing skill is not overwritten and nothing
      // is recorded for it below.
      const folder = writeNewSkill(vaultPath, skillsFolder, slug, text);
      const filePath = join(folder, SKILL_FILE);
      // The model wrote this text itself, so it may update the skill later without loading it
      // first.
      await rememberWritten(filePath, text);
      return { id: slug, name: slug, level, filePath };
    }),
});

/** Updates only skills that the conversation's project incubates. */
export const updateSkillTool = defineTool({
  name: 'update_skill',
  label: 'Update Skill',
  description:
    '更新一个孵化中的 skill（自进化）。只有当前项目孵化中的 skill 允许更新；更新前自动存档历史版本。',
  parameters: Type.Object({
    skillId: Type.String({ description: 'Skill ID to update' }),
    name: Type.Optional(Type.String({ description: 'New skill name stored in frontmatter' })),
    description: Type.Optional(Type.String({ description: 'New description' })),
    content: Type.Optional(Type.String({ description: 'New content' })),
    category: Type.Optional(Type.String({ description: 'Optional skill category' })),
    stage: Type.Optional(Type.String({ description: 'Optional CODE stage' })),
    tags: Type.Optional(Type.Array(Type.String(), { description: 'Optional tags' })),
    scenario: Type.Optional(Type.String({ description: 'Optional usage scenario' })),
  }),
  run: ({ skillId, name, description, content, category, stage, tags, scenario }) => {
    // Keeps just the properties that were sent, so that an update of the content alone does not
    // touch the description or the tags.
    const patch = withoutAbsent({ name, description, content, category, stage, tags, scenario });
    // With a skillId and nothing else the patch is empty. Stopping here avoids an update that
    // would change nothing.
    if (Object.keys(patch).length === 0) {
      return { ok: false, skillId, error: 'Nothing to change: give a new content or another property' };
    }
    // The project comes from the conversation, not from the model's arguments. Without a session
    // or a project it is an empty string, for which the update is refused with "No active
    // project".
    const project = callingSession()?.getLastSessionMeta()?.projectId ?? '';
    return withVault((vaultPath) => applySkillUpdate(vaultPath, project, skillId, patch));
  },
});

export const snapshotSkillTool = defineTool({
  name: 'snapshot_skill',
  label: 'Snapshot Skill',
  description:
    '存档孵化中 skill 的当前内容为一个历史版本（供回滚）。update_skill 会自动调用，一般无需手动调用。',
  parameters: Type.Object({ skillId: Type.String({ description: 'Skill ID to snapshot' }) }),
  run: ({ skillId }) =>
    withVault((vaultPath) => {
      // A missing skill gives no version and becomes the "not found" error. Otherwise the
      // version's own fields are merged into the answer.
      const version = snapshotSkill(vaultPath, skillId);
      return version ? { ok: true, skillId, ...version } : notFound(skillId);
    }),
});

export const deleteSkillTool = defineTool({
  name: 'delete_skill',
  label: 'Delete Skill',
  description: 'Delete a Marigrove skill by ID from its user-level or project-level location.',
  parameters: Type.Object({ skillId: Type.String({ description: 'Skill ID to delete' }) }),
  failure: FAILURES.skillDeletionFailed,
  run: ({ skillId }) =>
    withVault(async (vaultPath) => {
      // The backup is requested here, and its location reaches the model as part of the spread
      // result, next to the deleted path.
      const deleted = await deleteSkill(vaultPath, skillId, { withBackup: true });
      if (!deleted) return notFound(skillId);
      // The folder is already gone, but the level needs nothing from disk: a path inside the
      // vault's skills folder gives 'project', any other gives 'user'.
      return { deleted: true, id: skillId, level: skillLevelFromPath(vaultPath, deleted.path), ...deleted };
    }),
});
