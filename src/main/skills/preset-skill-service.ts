import { existsSync } from 'node:fs';
import { cp, mkdir, readdir, readFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { readUtf8, writeFileAtomic } from '../../platform/files';
import { errorOf, FAILURES } from '../../shared/failures';
import { createTaskQueue } from '../../shared/task-queue';
import type { PresetSyncResult } from '../../shared/types/skills';
import { messageOf } from '../../shared/values';
import { log } from '../logging/logger';
import { changeFile } from '../vault/files/change-file';
import { keepReplacedText } from '../vault/files/skill-versions';
import { readBody } from '../vault/notes/frontmatter';
import { editProperties } from '../vault/notes/note-properties';
import { readSkillFrontmatter } from './skill-frontmatter';
import { getUserSkillsDir, liesInSkillsFolders, SKILL_FILE } from './skill-paths';

const logger = log.scope('preset-skills');
const PRESET_VERSION = '2026-04-26';
const SHIPPED = fileURLToPath(new URL('../../resources/preset-skills', import.meta.url)); // relative to dist/main

interface Options {
  /** Contains one folder for each skill. Defaults to the skills that ship with the program. */
  sourceDir?: string;
}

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
  for (const name of presets) {
    if (!replace && existsSync(join(getUserSkillsDir(), name, SKILL_FILE))) {
      result.skipped.push(name);
      continue;
    }
    try {
      const file = join(getUserSkillsDir(), name, SKILL_FILE);
      await changeFile(file, async () => {
        const isOwn = await isMadeAnew(file, join(sourceDir, name, SKILL_FILE));
        if (!isOwn) await install(name, join(sourceDir, name), vaultPath, replace);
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

/**
 * Writes the text last: a folder without it is no skill yet. Nothing of the person's own is deleted, and a text that is
 * replaced is kept as a version.
 */
async function install(name: string, preset: string, vaultPath: string, replace: boolean): Promise<void> {
  const target = join(getUserSkillsDir(), name);
  const file = join(target, SKILL_FILE);
  if (existsSync(file) && !liesInSkillsFolders(vaultPath, file)) throw errorOf(FAILURES.linkedSkill);
  const shipped = join(preset, SKILL_FILE);
  const text = editProperties(await readUtf8(shipped), {
    isPreset: true,
    presetId: name,
    presetVersion: PRESET_VERSION,
    syncId: `marigrove:${name}`,
  });
  const filter = (path: string) => path !== shipped;
  await cp(preset, target, { recursive: true, force: replace, errorOnExist: true, filter });
  const old = existsSync(file) ? await readFile(file) : undefined;
  if (old && !old.equals(Buffer.from(text))) keepReplacedText(target, old);
  await writeFileAtomic(file, text, { mode: 0o644 }); // the installed program may be write-protected, this copy is not
}
