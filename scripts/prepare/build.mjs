import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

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
const builtFrom = join(root, 'dist/.built-from');

/** Builds into dist/ unless the sources have not changed since the last build. */
export async function buildWhenChanged() {
  const sources = fingerprint(); // taken first: what changes during the build belongs to the next one
  if (existsSync(builtFrom) && readFileSync(builtFrom, 'utf8') === sources) return;
  rmSync(builtFrom, { force: true });
  await step('Building', tool('vite', 'build'));
  mkdirSync(join(root, 'dist'), { recursive: true });
  writeFileSync(builtFrom, sources);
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
