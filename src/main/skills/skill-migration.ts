import { existsSync, readdirSync } from 'node:fs';
import { cp, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

import { flushTree, readUtf8Sync } from '../../platform/files';
import { fileTimeToSecond } from '../../shared/file-time';
import type { SkillMigrationAnswer } from '../../shared/types/skills';
import { messageOf } from '../../shared/values';
import { log } from '../logging/logger';
import { readBody, replaceBody } from '../vault/notes/frontmatter';
import { editProperties } from '../vault/notes/note-properties';
import { readSkillFrontmatter } from './skill-frontmatter';
import { getMarigroveSkillsDir, normalizeSkillName } from './skill-paths';
import { writeNewSkill } from './skill-service';

const logger = log.scope('skill-migration');

/** Other programs keep a skill as one Markdown file, lying directly in the vault's skills folder. */
export function listLegacySkills(vaultPath: string): string[] {
  const folder = getMarigroveSkillsDir(vaultPath);
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.name.endsWith('.md') && !entry.isDirectory())
    .map((entry) => join(folder, entry.name));
}

/** Gives each old skill a folder of its own. The old files stay until `cleanUpLegacySkills`. */
export async function migrateSkills(vaultPath: string): Promise<SkillMigrationAnswer> {
  const files = listLegacySkills(vaultPath);
  const errors: string[] = [];
  let migratedCount = 0;
  if (files.length > 0) await backupSkills(vaultPath);
  for (const file of files) {
    try {
      if (migrateSkill(vaultPath, file)) migratedCount++;
    } catch (error) {
      logger.error('Migration failed:', file, error);
      errors.push(`${basename(file, '.md')}: ${messageOf(error)}`);
    }
  }
  return { success: errors.length === 0, migratedCount, errors };
}

/** Returns false for a skill whose folder exists already, probably from an earlier migration. */
function migrateSkill(vaultPath: string, file: string): boolean {
  const text = readUtf8Sync(file);
  const { name, description } = readSkillFrontmatter(text, basename(file, '.md'));
  const slug = normalizeSkillName(name);
  if (!slug) throw new Error('Could not generate valid skill name');
  if (existsSync(join(dirname(file), slug))) {
    logger.debug('Skipping', file, 'already exists');
    return false;
  }
  const head = editProperties(text, {
    name,
    ...(!description && { description: name }), // the loader skips skills without one
    'disable-model-invocation': false,
  });
  writeNewSkill(vaultPath, dirname(file), slug, replaceBody(head, `\n${readBody(text).trim()}\n`));
  logger.debug('Migrated:', file);
  return true;
}

/** Deletes the old files. Backs up all of them first, because some may not have been migrated. */
export async function cleanUpLegacySkills(vaultPath: string): Promise<{ deletedCount: number }> {
  const files = listLegacySkills(vaultPath);
  if (files.length > 0) await backupSkills(vaultPath);
  for (const file of files) await rm(file);
  return { deletedCount: files.length };
}

async function backupSkills(vaultPath: string): Promise<void> {
  const folder = getMarigroveSkillsDir(vaultPath);
  const backup = `${folder}.backup-${fileTimeToSecond()}`;
  try {
    await cp(folder, backup, { recursive: true, force: false });
    await flushTree(backup);
  } catch (error) {
    throw new Error(`Backup failed: ${messageOf(error)}`, { cause: error });
  }
  logger.debug('Backup:', backup);
}
