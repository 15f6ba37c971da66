import { basename } from 'node:path';

import { loadSkills, type Skill } from '../../platform/skills-loader';
import { log } from '../logging/logger';
import { getMarigroveSkillsDir, getUserSkillsDir, normalizeSkillName } from './skill-paths';

export const loadUserSkills = (): Skill[] => loadFrom(getUserSkillsDir());

export const loadVaultSkills = (vaultPath: string): Skill[] => loadFrom(getMarigroveSkillsDir(vaultPath));

/** Skills are loaded again and again, and the log needs to name a folder only once. */
const reported = new Set<string>();

function loadFrom(skillsFolder: string): Skill[] {
  const skipped: string[] = [];
  const skills = loadSkills(skillsFolder, (folder) => skipped.push(folder));
  if (skipped.length > 0 && !reported.has(skillsFolder)) {
    const others = skipped.length > 1 ? ` and ${skipped.length - 1} more` : '';
    log
      .scope('skills')
      .warn(`Not searched for skills, because there are too many folders: ${skipped[0]}${others}`);
    reported.add(skillsFolder);
  }
  return withoutCopies(skills);
}

/** A copied folder, "tea (copy)", holds a skill of the same name. The one in the folder that is called like it counts. */
function withoutCopies(skills: Skill[]): Skill[] {
  const byName = new Map<string, Skill>();
  const isOriginal = ({ name, baseDir }: Skill) =>
    [name, normalizeSkillName(name)].includes(basename(baseDir));
  for (const skill of skills) {
    const known = byName.get(skill.name);
    if (!known || (isOriginal(skill) && !isOriginal(known))) byName.set(skill.name, skill);
  }
  return [...byName.values()];
}

/** All skills. A skill of the vault overrides the person's own of the same name, at the same position in the list. */
export function loadMarigroveSkills(vaultPath: string): Skill[] {
  const skills = [...loadUserSkills(), ...loadVaultSkills(vaultPath)];
  return [...new Map(skills.map((skill) => [skill.name, skill])).values()];
}
