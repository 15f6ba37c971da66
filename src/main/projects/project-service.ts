import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';

import { isFileStem, readPlainFileSync } from '../../platform/files';
import { tryTo } from '../../shared/values';

/** Every folder directly inside this one is a project. */
export const PROJECT_PARA_DIR = '1. Project';

function listProjects(vaultPath: string): string[] {
  const folder = join(vaultPath, PROJECT_PARA_DIR);
  if (!existsSync(folder)) return [];
  const entries = readdirSync(folder, { withFileTypes: true });
  return entries
    .filter((entry) => entry.isDirectory())
    .map((entry) => entry.name)
    .sort();
}

/** Joins the path without validation: only for names that have been checked against path traversal. */
const resolveProjectPath = (vaultPath: string, name: string): string =>
  join(vaultPath, PROJECT_PARA_DIR, name);

const projectExists = (vaultPath: string, name: string): boolean =>
  isFileStem(name) && existsSync(resolveProjectPath(vaultPath, name));

/** The project's index note, whole; undefined when there is none. */
function readProjectMoc(vaultPath: string, name: string): string | undefined {
  if (!isFileStem(name)) return undefined;
  return tryTo(() => readPlainFileSync(join(resolveProjectPath(vaultPath, name), 'MOC.md')).toString('utf8'));
}

export const projectService = { listProjects, projectExists, resolveProjectPath, readProjectMoc };
