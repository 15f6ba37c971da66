import { lstatSync, mkdirSync, rmSync } from 'node:fs';
import { basename, dirname, join, sep } from 'node:path';

import { numberedPath, readUtf8Sync, rememberOwnChange, writeFileAtomicSync } from '../../platform/files';
import type { Skill } from '../../platform/skills-loader';
import { FAILURES, errorOf } from '../../shared/failures';
import type {
  SkillCreateParams,
  SkillDocument,
  SkillListItem,
  SkillMeta,
  SkillNameProblem,
  SkillUpdateParams,
} from '../../shared/types/skills';
import { tryTo, withoutAbsent } from '../../shared/values';
import { log } from '../logging/logger';
import { backUp } from '../vault/files/back-up';
import { changeFile } from '../vault/files/change-file';
import { readBody, replaceBody } from '../vault/notes/frontmatter';
import { editProperties, newNote } from '../vault/notes/note-properties';
import { readSkillFrontmatter } from './skill-frontmatter';
import { loadMarigroveSkills, loadVaultSkills } from './skill-loader';
import { getAllSkillMeta, removeSkillMeta, setSkillMeta } from './skill-meta-store';
import {
  getMarigroveSkillsDir,
  getUserSkillsDir,
  liesInSkillsFolders,
  normalizeSkillName,
  SKILL_FILE,
} from './skill-paths';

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

/** The window explains this error to the person by its code. */
export class SkillNameError extends Error {
  code: SkillNameProblem;
  constructor(code: SkillNameProblem, message: string) {
    super(message);
    this.code = code;
  }
}

/** Creates a skill of the person. The name replaces a missing description, without which the loader would skip it. */
export function createSkill(vaultPath: string, params: SkillCreateParams): SkillDocument {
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
  const text = newNote(values, content);
  const id = basename(writeNewSkill(vaultPath, getUserSkillsDir(), normalizeSkillName(name), text));
  return {
    id,
    relativePath: `${id}/${SKILL_FILE}`,
    meta: { ...readSkillFrontmatter(text, id), syncId: null },
    promptTemplate: content,
  };
}

/** Returns the new folder. Throws when there is already a skill of this name. */
export function writeNewSkill(vaultPath: string, skillsFolder: string, slug: string, text: string): string {
  if (!slug) throw new SkillNameError('SKILL_NAME_INVALID', 'Invalid skill name');
  const { name } = readSkillFrontmatter(text, slug);
  const folder = findFreeFolder(skillsFolder, slug);
  const file = join(folder, SKILL_FILE);
  refuseTakenName(vaultPath, { filePath: file }, name);
  removeUnusedSettings(vaultPath, name);
  mkdirSync(folder, { recursive: true });
  writeFileAtomicSync(file, text);
  return folder;
}

/** "AI 写作" and "AI 翻译" have the same slug, and a skill that was renamed stays in its folder. */
function findFreeFolder(skillsFolder: string, slug: string): string {
  const nameOf = (number: number) => numberedPath(join(skillsFolder, slug), number);
  let number = 1;
  while (lstatSync(nameOf(number), { throwIfNoEntry: false })) number++;
  return nameOf(number);
}

/** Names that differ only in case, blanks and signs count as the same. */
const lettersOf = (name: string): string => name.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]+/gu, '') || name;

/** Skills are found by name: of two with the same name, one would disappear from every list. */
export function refuseTakenName(
  vaultPath: string,
  { name: oldName, filePath }: { name?: string; filePath: string },
  name: string,
): void {
  if (name === oldName) return;
  // A skill of the vault may override the person's own of the same name, but not the other way round.
  const isInVault = filePath.startsWith(getMarigroveSkillsDir(vaultPath) + sep);
  const others = isInVault ? loadVaultSkills(vaultPath) : loadMarigroveSkills(vaultPath);
  const taken = others.find((other) => other.name !== oldName && lettersOf(other.name) === lettersOf(name));
  if (taken) throw new SkillNameError('SKILL_NAME_TAKEN', `There is already a skill named "${taken.name}"`);
}

/**
 * Changes only the given fields; the rest of the file stays as its author wrote it. `keepReplaced` gets the old text right
 * before it is replaced.
 */
export async function updateSkill(
  vaultPath: string,
  id: string,
  params: SkillUpdateParams,
  keepReplaced: (text: string, folder: string) => void = () => {},
): Promise<SkillDocument | null> {
  const skill = findSkill(vaultPath, id);
  if (!skill) return null;
  const { name, filePath, baseDir } = skill;
  requireInSkillsFolders(vaultPath, filePath);
  const edited = await changeFile(filePath, () => {
    const text = readUtf8Sync(filePath);
    const current = readSkillFrontmatter(text, name); // the agent may have renamed it while this waited
    const changed = editProperties(editSkill(text, params), {
      isPreset: current.isPreset,
      updatedAt: new Date().toISOString(),
    });
    refuseTakenName(vaultPath, { name: current.name, filePath }, readSkillFrontmatter(changed, name).name);
    keepReplaced(text, baseDir);
    writeEditedSkill(vaultPath, { name: current.name, filePath }, changed);
    return changed;
  });
  const meta = readSkillFrontmatter(edited, name);
  return { id: name, relativePath: `${name}/${SKILL_FILE}`, meta, promptTemplate: readBody(edited) };
}

const renameListeners = new Set<(oldName: string, newName: string) => void>();

/** For areas that store names of skills and that `skills` must not import. */
export function onSkillRenamed(listener: (oldName: string, newName: string) => void): void {
  renameListeners.add(listener);
}

/** Writes a changed text, which may rename the skill. Its settings follow, because they are stored by its name. */
export function writeEditedSkill(
  vaultPath: string,
  { name, filePath }: Pick<Skill, 'name' | 'filePath'>,
  text: string,
): void {
  writeSkillFile(vaultPath, filePath, text);
  const edited = readSkillFrontmatter(text, name);
  if (edited.name === name) return;
  for (const listener of renameListeners) listener(name, edited.name);
  try {
    const { [name]: meta } = getAllSkillMeta();
    removeSkillMeta(edited.name); // left by an earlier skill of that name
    if (meta) setSkillMeta(edited.name, meta);
    if (!edited.isPreset) removeUnusedSettings(vaultPath, name);
  } catch (error) {
    logger.error('The settings of a renamed skill are lost:', name, error);
  }
}

/** Keeps the settings while another skill has the name, as a vault's skill and the person's own may. */
function removeUnusedSettings(vaultPath: string, name: string): void {
  if (!loadMarigroveSkills(vaultPath).some((skill) => skill.name === name)) removeSkillMeta(name);
}

const EDITABLE = ['name', 'description', 'category', 'stage', 'tags', 'scenario'] as const;

/** An empty value removes a property, except name and description, without which the skill could not be found. */
export function editSkill(text: string, params: SkillUpdateParams & { category?: string }): string {
  const changes = EDITABLE.filter((key) => params[key] !== undefined)
    .map((key) => [key, params[key]?.length ? params[key] : null])
    .filter(([key, value]) => value !== null || (key !== 'name' && key !== 'description'));
  const edited = editProperties(text, Object.fromEntries(changes));
  return params.content === undefined ? edited : replaceBody(edited, params.content);
}

export function writeSkillFile(vaultPath: string, path: string, text: string | Uint8Array): void {
  requireInSkillsFolders(vaultPath, path);
  writeFileAtomicSync(path, text);
}

function requireInSkillsFolders(vaultPath: string, path: string): void {
  if (!liesInSkillsFolders(vaultPath, path)) {
    throw errorOf(FAILURES.linkedSkill);
  }
}

/**
 * Deletes the folder with all versions; of a symbolic link only the link. Returns the folder, if there was one, and its
 * backup, if there is to be one. Only the name counts: the folder may have the name of a skill that is gone.
 */
export async function deleteSkill(
  vaultPath: string,
  name: string,
  { withBackup = false } = {},
): Promise<{ path: string; backup?: string } | undefined> {
  const skill = loadMarigroveSkills(vaultPath).find((one) => one.name === name);
  if (!skill) return undefined;
  const { baseDir: path, filePath } = skill;
  requireInSkillsFolders(vaultPath, dirname(path));
  return changeFile(filePath, async () => {
    const { isPreset } = readSkillFrontmatter(tryTo(() => readUtf8Sync(filePath)) ?? '', name);
    const isLink = lstatSync(path).isSymbolicLink();
    const backup = withBackup && !isLink ? await backUp(path, vaultPath) : undefined;
    rmSync(path, { recursive: true }); // synchronous, or a snapshot could put the skill back before it learns of this
    rememberOwnChange(path);
    // A preset skill is installed again at the next start, and must then still be off if it was.
    if (!isPreset) tryTo(() => removeUnusedSettings(vaultPath, name));
    return { path, backup };
  });
}
