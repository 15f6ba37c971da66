import { homedir } from 'node:os';
import { join } from 'node:path';

/** Skills that belong to a vault. */
export const getMarigroveSkillsDir = (vaultPath: string): string => join(vaultPath, '.marigrove', 'skills');

/** What the program keeps for a person, whichever vault is open. The home folder is looked up at each call. */
export const getUserAgentDir = (): string => join(homedir(), '.marigrove');

/** Skills that follow a person from vault to vault, the preset ones among them. */
export const getUserSkillsDir = (): string => join(getUserAgentDir(), 'skills');
