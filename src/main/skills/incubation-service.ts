import { existsSync, realpathSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

import {
  isFileStem,
  readPlainFileSync,
  readUtf8Sync,
  setAside,
  writeFileAtomicSync,
} from '../../platform/files';
import { FAILURES, textOf } from '../../shared/failures';
import type { IncubationProgress, SkillVersion } from '../../shared/types/skills';
import { messageOf, parseRecord, textList, tryTo } from '../../shared/values';
import { log } from '../logging/logger';
import { projectService } from '../projects/project-service';
import { changeFile } from '../vault/files/change-file';
import { hasSeen, rememberWritten } from '../vault/files/seen-files';
import { makeFolder } from '../vault/files/vault-folder';
import { safeJoinVault } from '../vault/files/vault-path';
import { readSkillFrontmatter } from './skill-frontmatter';
import { loadMarigroveSkills } from './skill-loader';
import { NAME_ADVICE, normalizeSkillName, SKILL_FILE } from './skill-paths';
import { editSkill, refuseTakenName, writeEditedSkill } from './skill-service';
import { findSkillDir, listSkillVersions, snapshotSkill } from './skill-versioning';

export const INCUBATING_FILE = 'incubating.json';

/** Undefined for an invalid project name, and for a project that is a symbolic link out of the vault. */
function incubatingFileOf(vaultPath: string, project: string): string | undefined {
  if (!isFileStem(project)) return undefined;
  const folder = projectService.resolveProjectPath(vaultPath, project);
  const leadsOut = existsSync(folder) && !safeJoinVault(realpathSync(vaultPath), realpathSync(folder));
  return leadsOut ? undefined : join(folder, '.marigrove', INCUBATING_FILE);
}

/** The ids of the skills that a project incubates. */
export function getIncubating(vaultPath: string, project: string): string[] {
  const file = incubatingFileOf(vaultPath, project);
  return textList(file && readRecord(file)?.incubating);
}

const readRecord = (file: string) => parseRecord(tryTo(() => readPlainFileSync(file).toString('utf8')) ?? '');

export function setIncubating(vaultPath: string, project: string, ids: string[]): void {
  const file = incubatingFileOf(vaultPath, project);
  if (!file) return;
  makeFolder(dirname(file), vaultPath);
  if (existsSync(file) && !readRecord(file)) {
    log.scope('skills').error(`The incubating skills cannot be read, kept as ${setAside(file)}`);
  }
  const record = { incubating: ids, updatedAt: new Date().toISOString() };
  writeFileAtomicSync(file, JSON.stringify(record, null, 2));
}

/** Lets the lists of all projects follow a skill that was renamed, because they store its name. */
export function renameIncubating(vaultPath: string, oldName: string, newName: string): void {
  for (const project of projectService.listProjects(vaultPath)) {
    const ids = getIncubating(vaultPath, project);
    if (!ids.includes(oldName)) continue;
    const renamed = ids.map((id) => (id === oldName ? newName : id));
    setIncubating(vaultPath, project, renamed);
  }
}

export const isIncubating = (vaultPath: string, project: string, id: string): boolean =>
  getIncubating(vaultPath, project).includes(id);

/** The text about the incubating skills, which is added to every message of the project. */
export function buildIncubationContext(vaultPath: string, project: string | undefined): string {
  const ids = project ? getIncubating(vaultPath, project) : [];
  if (ids.length === 0) return '';
  return [
    '# 当前项目正在孵化以下 skill（自进化目标）',
    '',
    ...ids.map((id) => `- ${id}`),
    '',
    '若本轮对话产生了可沉淀进其中某个 skill 的【可复用认知 / 流程 / 纠正】，请用 update_skill 改写对应 skill（改写会自动存档历史版本，事后可回滚）。若没有值得沉淀的内容，什么都不做。',
  ].join('\n');
}

export function getIncubationProgress(
  vaultPath: string,
  project: string,
): Record<string, IncubationProgress> {
  const skills = loadMarigroveSkills(vaultPath);
  const progressOf = (id: string): IncubationProgress => {
    const newestFirst = listSkillVersions(vaultPath, id, skills);
    return {
      versionCount: newestFirst.length,
      firstEvolvedAt: newestFirst.at(-1)?.timestamp ?? null,
      lastEvolvedAt: newestFirst[0]?.timestamp ?? null,
    };
  };
  return Object.fromEntries(getIncubating(vaultPath, project).map((id) => [id, progressOf(id)]));
}

export interface SkillPatch {
  name?: string;
  description?: string;
  content?: string;
  category?: string;
  stage?: string;
  tags?: string[];
  scenario?: string;
}

export interface SkillUpdateResult {
  ok: boolean;
  skillId: string;
  /** The text before the change. */
  snapshotVersion?: SkillVersion;
  filePath?: string;
  error?: string;
}

/**
 * The model may rewrite a skill only while the conversation's project incubates it, and the old text is kept. It has to have
 * seen what a person has added by hand.
 */
export async function applySkillUpdate(
  vaultPath: string,
  project: string,
  skillId: string,
  patch: SkillPatch,
): Promise<SkillUpdateResult> {
  const refuse = (error: string) => ({ ok: false, skillId, error });
  try {
    const folder = findSkillDir(vaultPath, skillId);
    if (!folder) return refuse(`Skill not found: ${skillId}`);
    if (!project) {
      return refuse(
        'No active project: skill self-evolution requires an active project with the skill incubating.',
      );
    }
    if (!isIncubating(vaultPath, project, skillId)) {
      return refuse(
        `Skill "${skillId}" is not incubating in project "${project}". Only incubating skills can self-evolve.`,
      );
    }
    const tidy = tidyPatch(patch, skillId);
    if (!tidy) return refuse(NAME_ADVICE);
    const filePath = join(folder, SKILL_FILE);
    return await changeFile(filePath, async () => {
      const isSeen = await hasSeen(filePath);
      if (tidy.content && !isSeen) return refuse(textOf(FAILURES.notSeen, { how: ' with load_skill' }));
      const text = readUtf8Sync(filePath);
      const { name } = readSkillFrontmatter(text, basename(folder));
      refuseTakenName(vaultPath, { name, filePath }, tidy.name ?? name);
      const snapshotVersion = snapshotSkill(vaultPath, skillId) ?? undefined;
      const edited = editSkill(text, tidy);
      writeEditedSkill(vaultPath, { name, filePath }, edited);
      if (isSeen) await rememberWritten(filePath, edited);
      if (tidy.name) renameIncubating(vaultPath, skillId, tidy.name);
      return { ok: true, skillId: tidy.name ?? skillId, snapshotVersion, filePath };
    });
  } catch (error) {
    return refuse(`Failed to update skill: ${messageOf(error)}`);
  }
}

/**
 * Drops empty values and an unchanged name, which models send for fields that they do not want to change. Applied
 * literally, these would empty the skill, or rename it so that its project no longer finds it. Undefined for a new name
 * without Latin letters and digits.
 */
function tidyPatch({ name = '', ...patch }: SkillPatch, skillId: string): SkillPatch | undefined {
  const given = Object.fromEntries(Object.entries(patch).filter(([, value]) => value?.length));
  const slug = normalizeSkillName(name);
  if (name.trim() === '' || name === skillId || (slug && slug === normalizeSkillName(skillId))) return given;
  return slug ? { ...given, name: slug } : undefined;
}
