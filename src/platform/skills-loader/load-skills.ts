import { type Dirent, existsSync, opendirSync, realpathSync, statSync } from 'node:fs';
import { basename, join, sep } from 'node:path';

import { tryTo } from '../../shared/values';
import { readPlainFileSync } from '../files';
import { readSkillProperties } from './read-skill-properties';

export interface Skill {
  name: string;
  /** Never empty. */
  description: string;
  /** The path of its SKILL.md. */
  filePath: string;
  /** The folder that holds it, with whatever else the skill needs. */
  baseDir: string;
}

/** Limits, because a symbolic link may lead to a whole disk, and the skills are loaded for every message. */
const MAX_DEPTH = 5;
const MAX_ENTRIES = 3000;
/** So that one large folder hides no skill in the others. */
const MAX_IN_FOLDER = 1000;

/**
 * The skills below a folder, each a folder of its own; a missing folder holds none. Folders that lie too deep, or behind
 * too many others, are left out and reported, the latter perhaps only in part.
 */
export function loadSkills(
  skillsFolder: string,
  reportSkipped: (folder: string) => void = () => {},
): Skill[] {
  const skills: Skill[] = [];
  const seen = new Set<string>();
  let entriesLeft = MAX_ENTRIES;
  let folders = [skillsFolder];
  for (let depth = 1; folders.length > 0; depth++) {
    const next: string[] = [];
    for (const folder of folders) {
      const limit = depth > MAX_DEPTH ? 0 : Math.min(entriesLeft, MAX_IN_FOLDER);
      const entries = entriesIn(folder, limit);
      entriesLeft -= entries.length;
      if (entries.length === limit) reportSkipped(folder);
      for (const { name } of entries.filter(mayHoldSkills)) {
        const path = join(folder, name);
        const place = tryTo(() => (statSync(path).isDirectory() ? realpathSync.native(path) : undefined));
        if (!place || seen.has(place)) continue; // a symbolic link may form a loop
        seen.add(place);
        if (existsSync(join(path, 'SKILL.md'))) skills.push(...readSkill(path));
        else next.push(path);
      }
    }
    folders = next;
  }
  return skills.toSorted((one, other) => (sortKeyOf(one) < sortKeyOf(other) ? -1 : 1));
}

/** Sorts by the names of all folders on the way. */
const sortKeyOf = ({ baseDir }: Skill): string => baseDir.replaceAll(sep, '\0');

const mayHoldSkills = (entry: Dirent): boolean =>
  !entry.isFile() && !entry.name.startsWith('.') && entry.name !== 'node_modules';

/** At most so many entries. An unreadable folder holds none. */
function entriesIn(path: string, limit: number): Dirent[] {
  const folder = limit > 0 ? tryTo(() => opendirSync(path)) : undefined;
  if (!folder) return [];
  try {
    const entries: Dirent[] = [];
    while (entries.length < limit) {
      const entry = folder.readSync();
      if (!entry) break;
      entries.push(entry);
    }
    return entries.toSorted((one, other) => (one.name < other.name ? -1 : 1));
  } finally {
    folder.closeSync();
  }
}

/** An empty list when the file cannot be read or has no description. */
function readSkill(baseDir: string): Skill[] {
  const filePath = join(baseDir, 'SKILL.md');
  const text = tryTo(() => readPlainFileSync(filePath).toString('utf8')) ?? '';
  const properties = readSkillProperties(text);
  const name = properties.get('name') || basename(baseDir);
  const description = properties.get('description');
  return description ? [{ name, description, filePath, baseDir }] : [];
}
