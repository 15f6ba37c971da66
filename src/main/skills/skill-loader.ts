import { loadSkills, type Skill } from '../../platform/skills-loader';
import { getMarigroveSkillsDir, getUserSkillsDir } from './skill-paths';

export const loadUserSkills = (): Skill[] => loadSkills(getUserSkillsDir());

export const loadVaultSkills = (vaultPath: string): Skill[] => loadSkills(getMarigroveSkillsDir(vaultPath));

/** All skills. A skill of the vault overrides the person's own of the same name, at the same position in the list. */
export function loadMarigroveSkills(vaultPath: string): Skill[] {
  const skills = [...loadUserSkills(), ...loadVaultSkills(vaultPath)];
  return [...new Map(skills.map((skill) => [skill.name, skill])).values()];
}
