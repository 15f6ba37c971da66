import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { setAside, writeFileAtomicSync } from '../../platform/files';
import type { SkillMeta } from '../../shared/types/skills';
import { isRecord, parseRecord } from '../../shared/values';
import { getUserAgentDir } from '../app-folders';
import { log } from '../logging/logger';

export const META_FILENAME = 'skill-meta.json';

type SkillMetaById = Record<string, SkillMeta>;

const logger = log.scope('skills');
const metaPath = () => join(getUserAgentDir(), META_FILENAME);

/** The person's settings for each skill, by its name. */
export function getAllSkillMeta(): SkillMetaById {
  try {
    return readStore();
  } catch (error) {
    logger.error('Skill settings cannot be read:', error);
    return {};
  }
}

/** Merges the given fields into the settings of one skill. Undefined removes a field. */
export const setSkillMeta = (skillId: string, meta: SkillMeta): void =>
  batchSetSkillMeta({ [skillId]: meta });

export function batchSetSkillMeta(updates: SkillMetaById): void {
  const stored = readStore(); // throws when the file cannot be read, or it would be overwritten
  const merged = Object.entries(updates).map(([id, meta]) => [id, { ...stored[id], ...meta }]);
  write({ ...stored, ...Object.fromEntries(merged) });
}

/** Removes the settings of a skill that is gone, or a new skill of the same name would be off from the start. */
export function removeSkillMeta(skillId: string): void {
  const { [skillId]: removed, ...others } = readStore();
  if (removed) write(others);
}

function write(stored: SkillMetaById): void {
  mkdirSync(getUserAgentDir(), { recursive: true });
  writeFileAtomicSync(metaPath(), JSON.stringify(stored, null, 2));
}

function readStore(): SkillMetaById {
  let text: string;
  try {
    text = readFileSync(metaPath(), 'utf8');
  } catch (error) {
    if (isRecord(error) && error.code === 'ENOENT') return {};
    throw error;
  }
  const stored = parseRecord(text);
  if (!stored) logger.error(`Skill settings are damaged, kept as ${setAside(metaPath())}`);
  const isEntry = (entry: [string, unknown]): entry is [string, SkillMeta] => isRecord(entry[1]);
  return Object.fromEntries(Object.entries(stored ?? {}).filter(isEntry));
}
