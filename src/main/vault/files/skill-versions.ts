import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';

import { numberedPath, writeFileAtomicSync } from '../../../platform/files';
import { fileTime } from '../../../shared/file-time';
import type { SkillVersion } from '../../../shared/types/skills';

/** A hidden folder, so that old versions are not loaded as skills. */
const versionsDir = (skillDir: string): string => join(skillDir, '.versions');

export function saveVersion(skillDir: string, text: Uint8Array): SkillVersion {
  mkdirSync(versionsDir(skillDir), { recursive: true });
  const nameOf = (number: number) => numberedPath(join(versionsDir(skillDir), `${fileTime()}.md`), number);
  let file = nameOf(1);
  for (let number = 2; existsSync(file); number++) file = nameOf(number);
  writeFileAtomicSync(file, text);
  return toVersion(file);
}

/** Saves a text that is replaced, unless one of the versions is equal to it. Returns the version that holds it. */
export const keepReplacedText = (skillDir: string, text: Uint8Array): SkillVersion =>
  listVersions(skillDir).find(({ file }) => readFileSync(file).equals(text)) ?? saveVersion(skillDir, text);

const toVersion = (file: string): SkillVersion => ({ timestamp: basename(file, '.md'), file });

/** Newest first. Sorted by file name, because a copy of the vault may lose the modification times. */
export function listVersions(skillDir: string): SkillVersion[] {
  const folder = versionsDir(skillDir);
  if (!existsSync(folder)) return [];
  const names = readdirSync(folder).filter((name) => name.endsWith('.md'));
  return names
    .toSorted()
    .toReversed()
    .map((name) => toVersion(join(folder, name)));
}
