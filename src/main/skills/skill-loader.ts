import { existsSync, readdirSync } from 'node:fs';

import { loadSkills, type Skill } from '../../platform/skills-loader';
import { getMarigroveSkillsDir, getUserSkillsDir } from './skill-paths';

export const loadUserSkills = (): Skill[] => loadSkills(getUserSkillsDir());

export const loadVaultSkills = (vaultPath: string): Skill[] => loadSkills(getMarigroveSkillsDir(vaultPath));

/** Every skill there is. Of two with one name the vault's counts, in the place where the person's own stood. */
export function loadMarigroveSkills(vaultPath: string): Skill[] {
  const skills = [...loadUserSkills(), ...loadVaultSkills(vaultPath)];
  return [...new Map(skills.map((skill) => [skill.name, skill])).values()];
}

/** Older versions kept a skill as one Markdown file, lying directly in the vault's skills folder. */
export function needsMigration(vaultPath: string): boolean {
  const folder = getMarigroveSkillsDir(vaultPath);
  return existsSync(folder) && readdirSync(folder).some((name) => name.endsWith('.md'));
}
