import { existsSync, readdirSync, realpathSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';

import { tryTo } from '../../shared/values';
import { readPlainFileSync } from '../files';
import { readSkillProperty } from './read-skill-property';

export interface Skill {
  name: string;
  /** Never empty. */
  description: string;
  /** The path of its SKILL.md. */
  filePath: string;
  /** The folder that holds it, with whatever else the skill needs. */
  baseDir: string;
}

/** The skills below a folder, at any depth, each a folder of its own; a missing folder holds none. */
export const loadSkills = (skillsFolder: string): Skill[] => search(skillsFolder, new Set());

function search(folder: string, seen: Set<string>): Skill[] {
  return subfolders(folder).flatMap((path) => {
    const place = realpathSync(path);
    if (seen.has(place)) return []; // a symbolic link may form a loop
    seen.add(place);
    return existsSync(join(path, 'SKILL.md')) ? readSkill(path) : search(path, seen);
  });
}

/** An empty list when the file cannot be read or has no description. */
function readSkill(baseDir: string): Skill[] {
  const filePath = join(baseDir, 'SKILL.md');
  const text = tryTo(() => readPlainFileSync(filePath).toString('utf8')) ?? '';
  const name = readSkillProperty(text, 'name') || basename(baseDir);
  const description = readSkillProperty(text, 'description');
  return description ? [{ name, description, filePath, baseDir }] : [];
}

const subfolders = (folder: string): string[] =>
  (tryTo(() => readdirSync(folder)) ?? [])
    .filter((name) => !name.startsWith('.') && name !== 'node_modules')
    .toSorted()
    .map((name) => join(folder, name))
    .filter((path) => tryTo(() => statSync(path).isDirectory()));
