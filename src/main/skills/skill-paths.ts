import { existsSync, realpathSync } from 'node:fs';
import { join } from 'node:path';

import { getUserAgentDir } from '../app-folders';
import { safeJoinVault } from '../vault/files/vault-path';

export const SKILL_FILE = 'SKILL.md';

/** Skills that belong to a vault. */
export const getMarigroveSkillsDir = (vaultPath: string): string => join(vaultPath, '.marigrove', 'skills');

/** Skills that follow a person from vault to vault, the preset ones among them. */
export const getUserSkillsDir = (): string => join(getUserAgentDir(), 'skills');

/**
 * Whether an existing path really lies in a skills folder, with symbolic links resolved. A link there may lead
 * anywhere: its target can be used as a skill, but must not be changed through the link.
 */
export function liesInSkillsFolders(vaultPath: string, path: string): boolean {
  const place = realpathSync(path);
  return [getMarigroveSkillsDir(vaultPath), getUserSkillsDir()]
    .filter((folder) => existsSync(folder))
    .some((folder) => safeJoinVault(realpathSync(folder), place) !== undefined);
}

/** For a model that names a skill in Chinese. */
export const NAME_ADVICE = 'The name needs English letters or digits, e.g. meeting-minutes';

/** The slug of a skill's name, used as the name of its folder; empty when no valid character is left. */
export const normalizeSkillName = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 64);
