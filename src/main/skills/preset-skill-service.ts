import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { cp, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { readUtf8, writeFileAtomic } from '../../platform/files';
import type { PresetSyncResult } from '../../shared/types/skills';
import { messageOf } from '../../shared/values';
import { log } from '../logging/logger';
import { editFrontmatter } from '../vault/frontmatter';
import { getUserSkillsDir, SKILL_FILE } from './skill-paths';

const logger = log.scope('preset-skills');
const PRESET_VERSION = '2026-04-26';
const SHIPPED = fileURLToPath(new URL('../../resources/preset-skills', import.meta.url)); // seen from dist/main

interface Options {
  /** Holds a folder for each skill; those that ship with the program, unless given. */
  sourceDir?: string;
}

let lastSync: Promise<unknown> = Promise.resolve();

/** Gives the person every preset skill that they don't have; what they have stays as it is. */
export const syncPresetSkills = (vaultPath: string, options?: Options): Promise<PresetSyncResult> =>
  sync(vaultPath, false, options);

/** Gives the person all preset skills as they ship, in the place of what was made of them. */
export const forceSyncPresetSkills = (vaultPath: string, options?: Options): Promise<PresetSyncResult> =>
  sync(vaultPath, true, options);

/** One at a time, since the program may still be bringing the skills when somebody resets them. */
function sync(vaultPath: string, replace: boolean, { sourceDir = SHIPPED }: Options = {}) {
  const synced = lastSync.then(() => copyPresets(vaultPath, replace, sourceDir));
  lastSync = synced.catch(() => undefined);
  return synced;
}

async function copyPresets(vaultPath: string, replace: boolean, source: string): Promise<PresetSyncResult> {
  const sourceDir = existsSync(source) ? source : null;
  const result: PresetSyncResult = { installed: [], skipped: [], errors: [], sourceDir };
  if (!vaultPath || !sourceDir) return result;

  const presets = (await readdir(sourceDir, { withFileTypes: true }))
    .filter((entry) => entry.isDirectory() && existsSync(join(sourceDir, entry.name, SKILL_FILE)))
    .map(({ name }) => name);
  await mkdir(getUserSkillsDir(), { recursive: true });
  for (const name of presets) {
    if (!replace && existsSync(join(getUserSkillsDir(), name, SKILL_FILE))) {
      result.skipped.push(name);
      continue;
    }
    try {
      await install(name, join(sourceDir, name), replace);
      result.installed.push(name);
    } catch (error) {
      logger.warn('Cannot install', name, error); // at start-up nobody looks at the result
      result.errors.push({ skill: name, error: messageOf(error) });
    }
  }
  return result;
}

/** The new folder is made whole before it takes the place of the old one, so a failure on the way costs nothing. */
async function install(name: string, preset: string, replace: boolean): Promise<void> {
  const target = join(getUserSkillsDir(), name);
  const aside = join(getUserSkillsDir(), `.${name}.${randomUUID()}`); // hidden, so that it is no skill
  const [incoming, outgoing] = [`${aside}.new`, `${aside}.old`];
  try {
    await cp(preset, incoming, { recursive: true });
    await markCopiedPresetSkill(join(incoming, SKILL_FILE), name);
    const isThere = existsSync(target);
    if (isThere && !replace) {
      // Left over from a skill without its SKILL.md. What lies there may be the person's own.
      await cp(target, incoming, { recursive: true, force: false, errorOnExist: true });
    }
    if (isThere) await rename(target, outgoing);
    await rename(incoming, target).catch(async (error) => {
      if (isThere) await rename(outgoing, target);
      throw error;
    });
  } finally {
    await rm(incoming, { recursive: true, force: true });
    if (existsSync(target)) await rm(outgoing, { recursive: true, force: true });
  }
}

async function markCopiedPresetSkill(file: string, name: string): Promise<void> {
  const marks = {
    isPreset: true,
    presetId: name,
    presetVersion: PRESET_VERSION,
    syncId: `marigrove:${name}`,
  };
  await writeFileAtomic(file, editFrontmatter(await readUtf8(file), marks));
}
