import { existsSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';

import { isFileStem } from '../../platform/files';
import type { Skill } from '../../platform/skills-loader';
import type { SkillDocument, SkillUpdateParams, SkillVersion } from '../../shared/types/skills';
import { changeFile } from '../vault/files/change-file';
import { keepReplacedText, listVersions, saveVersion } from '../vault/files/skill-versions';
import { readBody } from '../vault/notes/frontmatter';
import { editProperties } from '../vault/notes/note-properties';
import { readSkillFrontmatter } from './skill-frontmatter';
import { getMarigroveSkillsDir, getUserSkillsDir, liesInSkillsFolders, SKILL_FILE } from './skill-paths';
import { findSkill, updateSkill, writeSkillFile } from './skill-service';

/**
 * Also finds a skill without a description, which the loader skips. Pass `skills` to look up several: otherwise all
 * skills are read from the disk each time.
 */
export function findSkillDir(vaultPath: string, name: string, skills?: Skill[]): string | undefined {
  const folders = isFileStem(name)
    ? [getMarigroveSkillsDir(vaultPath), getUserSkillsDir()].map((root) => join(root, name))
    : [];
  return [findSkill(vaultPath, name, skills)?.baseDir, ...folders]
    .filter((folder) => folder !== undefined)
    .find((folder) => existsSync(join(folder, SKILL_FILE)) && liesInSkillsFolders(vaultPath, folder));
}

/** Saves the current text of a skill as a version. Returns null when there is no such skill. */
export function snapshotSkill(vaultPath: string, name: string): SkillVersion | null {
  const folder = findSkillDir(vaultPath, name);
  return folder ? saveVersion(folder, readFileSync(join(folder, SKILL_FILE))) : null;
}

/** Saves what a person has typed. Meanwhile the agent may have rewritten the prompt that they were editing. */
export const saveEditedSkill = (
  vaultPath: string,
  name: string,
  { replaces, ...params }: SkillUpdateParams,
): Promise<SkillDocument | null> =>
  updateSkill(vaultPath, name, params, (text, folder) => {
    const isExpected = params.content === undefined || replaces === undefined;
    if (isExpected || readBody(text).trim() === replaces.trim()) return;
    keepReplacedText(folder, Buffer.from(text));
  });

/** Newest first. */
export function listSkillVersions(vaultPath: string, name: string, skills?: Skill[]): SkillVersion[] {
  const folder = findSkillDir(vaultPath, name, skills);
  return folder ? listVersions(folder) : [];
}

/** Returns false when there is no such version. The replaced text is first saved as a version, unless it is one. */
export async function restoreSkillVersion(vaultPath: string, name: string, stamp: string): Promise<boolean> {
  const folder = findSkillDir(vaultPath, name);
  const version = folder && listVersions(folder).find(({ timestamp }) => timestamp === stamp);
  if (!version || !liesInSkillsFolders(vaultPath, version.file)) return false;
  const file = join(folder, SKILL_FILE);
  await changeFile(file, () => {
    const current = readFileSync(file);
    const old = readFileSync(version.file);
    const nameIn = (text: Buffer) => readSkillFrontmatter(text.toString(), basename(folder)).name;
    keepReplacedText(folder, current);
    // A renamed skill keeps its new name, by which projects, settings and the open window know it.
    const isRenamed = nameIn(old) !== nameIn(current);
    const restored = isRenamed ? editProperties(old.toString(), { name: nameIn(current) }) : old;
    writeSkillFile(vaultPath, file, restored);
  });
  return true;
}
