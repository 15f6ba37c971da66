import { existsSync, lstatSync, mkdirSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

import { readUtf8Sync, writeFileAtomicSync } from '../../platform/files';
import type { Skill } from '../../platform/skills-loader';
import type {
  SkillCreateParams,
  SkillDocument,
  SkillListItem,
  SkillMeta,
  SkillUpdateParams,
} from '../../shared/types/skills';
import { withoutAbsent } from '../../shared/values';
import { log } from '../logging/logger';
import { changeFile } from '../vault/change-file';
import { editFrontmatter, readBody, replaceBody, serializeFrontmatter } from '../vault/frontmatter';
import { normalizeSkillFrontmatter, readSkillFrontmatter } from './skill-frontmatter';
import { loadMarigroveSkills } from './skill-loader';
import { getAllSkillMeta, setSkillMeta } from './skill-meta-store';
import { getUserSkillsDir, liesInSkillsFolders, normalizeSkillName, SKILL_FILE } from './skill-paths';

const logger = log.scope('skills');

/** Finds a skill by its name, or else by the name of its folder, which is the id that `createSkill` returns. */
export function findSkill(
  vaultPath: string,
  id: string,
  skills = loadMarigroveSkills(vaultPath),
): Skill | undefined {
  return skills.find(({ name }) => name === id) ?? skills.find(({ baseDir }) => basename(baseDir) === id);
}

export function listSkills(vaultPath: string): SkillListItem[] {
  const metaById = getAllSkillMeta();
  return loadMarigroveSkills(vaultPath).map((skill) => describeSkill(skill, metaById[skill.name]));
}

/** The person's category overrides the skill's own; their scenario is only used when the skill has none. */
function describeSkill({ name, description, filePath }: Skill, meta: SkillMeta = {}): SkillListItem {
  const { enabled, category, scenario } = meta;
  const item = { id: name, name, description, source: 'vault' as const, enabled };
  try {
    const own = readSkillFrontmatter(readUtf8Sync(filePath), name);
    return withoutAbsent({
      ...item,
      stage: own.stage,
      category: category || own.category,
      scenario: own.scenario ?? scenario,
      tags: own.tags,
      isPreset: own.isPreset,
    });
  } catch (error) {
    logger.warn('Failed to parse frontmatter for skill', name, error);
    return withoutAbsent({ ...item, category: category || undefined, scenario });
  }
}

export function loadSkill(vaultPath: string, id: string): SkillDocument | null {
  const skill = findSkill(vaultPath, id);
  if (!skill) return null;
  const { name, description } = skill;
  const text = readUtf8Sync(skill.filePath);
  const { category: _category, parentId: _parentId, ...meta } = readSkillFrontmatter(text, name);
  return {
    id: name,
    relativePath: `${name}/${SKILL_FILE}`,
    meta: { ...meta, name, description, updatedAt: meta.updatedAt ?? new Date().toISOString() },
    promptTemplate: readBody(text).trim(),
  };
}

/** Creates a skill of the person. The name replaces a missing description, without which the loader would skip it. */
export function createSkill(params: SkillCreateParams): SkillDocument {
  const { name, description, stage, tags = [], scenario, content = '' } = params;
  const values = {
    name,
    description: description?.trim() || name,
    isPreset: false,
    updatedAt: new Date().toISOString(),
    stage: stage || undefined,
    tags: tags.length > 0 ? tags : undefined,
    scenario: scenario || undefined,
  };
  const id = normalizeSkillName(name);
  writeNewSkill(getUserSkillsDir(), id, serializeFrontmatter(values, content));
  return {
    id,
    relativePath: `${id}/${SKILL_FILE}`,
    meta: { ...normalizeSkillFrontmatter(values, name), syncId: null },
    promptTemplate: content,
  };
}

/** Returns the new folder. Throws when it already contains a skill. */
export function writeNewSkill(skillsFolder: string, slug: string, text: string): string {
  if (!slug) throw new Error('Invalid skill name');
  const folder = join(skillsFolder, slug);
  const file = join(folder, SKILL_FILE);
  const isLink = lstatSync(folder, { throwIfNoEntry: false })?.isSymbolicLink();
  if (isLink || existsSync(file)) throw new Error(`There is already a skill in the folder "${slug}"`);
  mkdirSync(folder, { recursive: true });
  writeFileAtomicSync(file, text);
  return folder;
}

/** Changes only the given fields; the rest of the file stays as its author wrote it. */
export async function updateSkill(
  vaultPath: string,
  id: string,
  params: SkillUpdateParams,
): Promise<SkillDocument | null> {
  const skill = findSkill(vaultPath, id);
  if (!skill) return null;
  const { name, filePath } = skill;
  const edited = await changeFile(filePath, () => {
    const text = readUtf8Sync(filePath);
    const { isPreset } = readSkillFrontmatter(text, name);
    const changed = editFrontmatter(editSkill(text, params), {
      isPreset,
      updatedAt: new Date().toISOString(),
    });
    writeSkillFile(vaultPath, filePath, changed);
    return changed;
  });

  const meta = readSkillFrontmatter(edited, name);
  if (meta.name !== name) copySettings(name, meta.name);
  return { id: name, relativePath: `${name}/${SKILL_FILE}`, meta, promptTemplate: readBody(edited) };
}

const EDITABLE = ['name', 'description', 'category', 'stage', 'tags', 'scenario'] as const;

/** An empty value removes a property, except name and description, without which the skill could not be found. */
export function editSkill(text: string, params: SkillUpdateParams & { category?: string }): string {
  const changes = EDITABLE.filter((key) => params[key] !== undefined)
    .map((key) => [key, params[key]?.length ? params[key] : null])
    .filter(([key, value]) => value !== null || (key !== 'name' && key !== 'description'));
  const edited = editFrontmatter(text, Object.fromEntries(changes));
  return params.content === undefined ? edited : replaceBody(edited, params.content);
}

export function writeSkillFile(vaultPath: string, path: string, text: string | Uint8Array): void {
  if (!liesInSkillsFolders(vaultPath, path))
    throw new Error('The skill is only linked from the skills folder');
  writeFileAtomicSync(path, text);
}

/** Copies the person's settings of a renamed skill, because they are stored by its name. */
function copySettings(oldName: string, newName: string): void {
  const meta = getAllSkillMeta()[oldName];
  if (meta) setSkillMeta(newName, meta);
}

/** Deletes the folder with all versions; of a symbolic link only the link. Returns the folder, if there was one. */
export function deleteSkill(vaultPath: string, id: string): string | undefined {
  const folder = findSkill(vaultPath, id)?.baseDir;
  if (!folder) return undefined;
  if (!liesInSkillsFolders(vaultPath, dirname(folder))) {
    throw new Error('The skill is only linked from the skills folder');
  }
  rmSync(folder, { recursive: true });
  return folder;
}
