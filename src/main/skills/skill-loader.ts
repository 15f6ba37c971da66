import { loadSkills, type Skill } from '../../platform/skills-loader';
import { getMarigroveSkillsDir, getUserSkillsDir } from './skill-paths';

export const loadUserSkills = (): Skill[] => loadSkills(getUserSkillsDir());

export const loadVaultSkills = (vaultPath: string): Skill[] => loadSkills(getMarigroveSkillsDir(vaultPath));

/** Every skill there is. Of two with one name the vault's counts, in the place where the person's own stood. */
export function loadMarigroveSkills(vaultPath: string): Skill[] {
  const skills = [...loadUserSkills(), ...loadVaultSkills(vaultPath)];
  return [...new Map(skills.map((skill) => [skill.name, skill])).values()];
}
