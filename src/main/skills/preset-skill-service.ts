import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { cp, mkdir, readdir, readFile, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { flushTree, readUtf8, writeFileAtomic } from '../../platform/files';
import { createTaskQueue } from '../../shared/task-queue';
import type { PresetSyncResult } from '../../shared/types/skills';
import { messageOf } from '../../shared/values';
import { log } from '../logging/logger';
import { changeFile } from '../vault/files/change-file';
import { keepReplacedText } from '../vault/files/skill-versions';
import { readBody } from '../vault/notes/frontmatter';
import { editProperties } from '../vault/notes/note-properties';
import { readSkillFrontmatter } from './skill-frontmatter';
import { getUserSkillsDir, SKILL_FILE } from './skill-paths';

const logger = log.scope('preset-skills');
const PRESET_VERSION = '2026-04-26';
const SHIPPED = fileURLToPath(new URL('../../resources/preset-skills', import.meta.url)); // relative to dist/main

interface Options {
  /** Contains one folder for each skill. Defaults to the skills that ship with the program. */
  sourceDir?: string;
}

/** The names under which `install` prepares a folder, or keeps the replaced one until the end. */
const ASIDE = /^\.(.+)\.[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\.(new|old)$/;

const enqueue = createTaskQueue();

/** Installs the missing preset skills. Existing ones are not changed. */
export const syncPresetSkills = (vaultPath: string, options?: Options): Promise<PresetSyncResult> =>
  sync(vaultPath, false, options);

/**
 * Reinstalls all preset skills, except those that the person has made their own. Texts that the person or the agent changed
 * are kept as versions.
 */
export const forceSyncPresetSkills = (vaultPath: string, options?: Options): Promise<PresetSyncResult> =>
  sync(vaultPath, true, options);

/** Vault service: installs the missing preset skills when a vault is opened. */
export function startPresetSkills(vaultPath: string): () => Promise<unknown> {
  const synced = syncPresetSkills(vaultPath).catch((error) => logger.error('Sync failed:', error));
  return () => synced;
}

/** Queue: runs one sync at a time, because the one at start-up may still run when somebody resets the skills. */
const sync = (vaultPath: string, replace: boolean, { sourceDir = SHIPPED }: Options = {}) =>
  enqueue(() => copyPresets(vaultPath, replace, sourceDir));

async function copyPresets(vaultPath: string, replace: boolean, source: string): Promise<PresetSyncResult> {
  const sourceDir = existsSync(source) ? source : null;
  const result: PresetSyncResult = { installed: [], skipped: [], errors: [], sourceDir };
  if (!vaultPath || !sourceDir) return result;

  const presets = (await readdir(sourceDir, { withFileTypes: true }))
    .filter((entry) => entry.isDirectory() && existsSync(join(sourceDir, entry.name, SKILL_FILE)))
    .map(({ name }) => name);
  await mkdir(getUserSkillsDir(), { recursive: true });
  await finishInterrupted().catch((error) => logger.warn('Cannot tidy up after an interrupted reset', error));
  for (const name of presets) {
    if (!replace && existsSync(join(getUserSkillsDir(), name, SKILL_FILE))) {
      result.skipped.push(name);
      continue;
    }
    try {
      const file = join(getUserSkillsDir(), name, SKILL_FILE);
      await changeFile(file, async () => {
        const isOwn = await isMadeAnew(file, join(sourceDir, name, SKILL_FILE));
        if (!isOwn) await install(name, join(sourceDir, name), replace);
        result[isOwn ? 'skipped' : 'installed'].push(name);
      });
    } catch (error) {
      logger.warn('Cannot install', name, error); // at start-up nobody looks at the result
      result.errors.push({ skill: name, error: messageOf(error) });
    }
  }
  return result;
}

/** A preset skill that was renamed and rewritten is one of the person's own. */
async function isMadeAnew(file: string, shippedFile: string): Promise<boolean> {
  if (!existsSync(file)) return false;
  const [text, shipped] = await Promise.all([readFile(file, 'utf8'), readFile(shippedFile, 'utf8')]);
  const nameIn = (skill: string) => readSkillFrontmatter(skill, basename(dirname(file))).name;
  return nameIn(text) !== nameIn(shipped) && readBody(text).trim() !== readBody(shipped).trim();
}

/** Crash recovery: a killed program may have moved a skill aside without putting another in its place. */
async function finishInterrupted(): Promise<void> {
  for (const entry of await readdir(getUserSkillsDir())) {
    const [, name, kind] = ASIDE.exec(entry) ?? [];
    if (!name) continue;
    const [aside, target] = [join(getUserSkillsDir(), entry), join(getUserSkillsDir(), name)];
    if (kind === 'old' && !existsSync(target)) await rename(aside, target);
    else await rm(aside, { recursive: true, force: true });
  }
}

/**
 * Replaces the folder atomically: the new one is complete before it is renamed, so that a failure loses nothing. It
 * takes over the old versions and every file that the preset does not have, because those may be the person's own.
 */
async function install(name: string, preset: string, replace: boolean): Promise<void> {
  const target = join(getUserSkillsDir(), name);
  const aside = join(getUserSkillsDir(), `.${name}.${randomUUID()}`); // hidden, so that it is not loaded as a skill
  const [incoming, outgoing] = [`${aside}.new`, `${aside}.old`];
  try {
    await cp(preset, incoming, { recursive: true });
    await markCopiedPresetSkill(join(incoming, SKILL_FILE), name);
    const isThere = existsSync(target);
    if (isThere) {
      await copyOver(await realpath(target), incoming, replace);
      await keepChangedText(join(target, SKILL_FILE), incoming);
      await flushTree(incoming); // or a power cut could empty the person's own files, once the old folder is deleted
      await rename(target, outgoing);
    }
    await rename(incoming, target).catch(async (error) => {
      if (isThere) await rename(outgoing, target);
      throw error;
    });
  } finally {
    await rm(incoming, { recursive: true, force: true });
    if (existsSync(target)) await rm(outgoing, { recursive: true, force: true });
  }
}

/** Copies the files that `incoming` lacks. Files that both have may be lost only when the person wants a reset. */
async function copyOver(old: string, incoming: string, mayLose: boolean): Promise<void> {
  const check = async (from: string, to: string) => {
    if (mayLose || !existsSync(to) || (await stat(from)).isDirectory()) return true;
    throw new Error(`There is another file already: ${from}`);
  };
  await cp(old, incoming, { recursive: true, force: false, filter: check });
}

async function keepChangedText(oldFile: string, incoming: string): Promise<void> {
  if (!existsSync(oldFile)) return;
  const [old, shipped] = await Promise.all([readFile(oldFile), readFile(join(incoming, SKILL_FILE))]);
  if (!old.equals(shipped)) keepReplacedText(incoming, old);
}

async function markCopiedPresetSkill(file: string, name: string): Promise<void> {
  const marks = {
    isPreset: true,
    presetId: name,
    presetVersion: PRESET_VERSION,
    syncId: `marigrove:${name}`,
  };
  const text = editProperties(await readUtf8(file), marks);
  await writeFileAtomic(file, text, { mode: 0o644 }); // the installed program may be write-protected, this copy is not
}
