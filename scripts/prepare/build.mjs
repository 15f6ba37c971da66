import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';

import { root, tool } from '../project.mjs';
import { step } from './step.mjs';

const SOURCES = [
  'src',
  'resources',
  'scripts/worker-files.ts',
  'vite.config.ts',
  'package.json',
  'package-lock.json',
];
const BUILT_FROM = '.built-from';
const [current, next, last] = ['dist', 'dist.next', 'dist.last'].map((name) => join(root, name));

/**
 * Builds into dist/ unless the sources have not changed since the last build. The folder is replaced when the new one is
 * complete: a running program reads its window from there, and a build may be interrupted.
 */
export async function buildWhenChanged() {
  const sources = fingerprint(); // taken first: what changes during the build belongs to the next one
  const builtFrom = join(current, BUILT_FROM);
  if (existsSync(builtFrom) && readFileSync(builtFrom, 'utf8') === sources) return;
  await step('Building', tool('vite', 'build'), { MARIGROVE_BUILD_FOLDER: basename(next) });
  writeFileSync(join(next, BUILT_FROM), sources);
  rmSync(last, { recursive: true, force: true });
  if (existsSync(current)) renameSync(current, last);
  renameSync(next, current);
  rmSync(last, { recursive: true, force: true });
}

/** A hash of names, sizes and modification times, which is much faster than a hash of the files' contents. */
function fingerprint() {
  const hash = createHash('sha256');
  for (const path of SOURCES.flatMap(filesIn)) {
    const { size, mtimeMs } = statSync(join(root, path));
    hash.update(`${path}\0${size}\0${mtimeMs}\n`);
  }
  return hash.digest('hex');
}

function filesIn(path) {
  const stat = statSync(join(root, path), { throwIfNoEntry: false });
  if (!stat?.isDirectory()) return stat && !/\.test\.tsx?$/.test(path) ? [path] : [];
  return readdirSync(join(root, path))
    .sort()
    .flatMap((name) => filesIn(`${path}/${name}`));
}
