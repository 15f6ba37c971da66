/*
 * Reads the non-test TypeScript sources under `src` into one map and runs three text searches over
 * it. Each search returns a list of messages; they go to stderr, and a single one is enough for
 * exit code 1. The searches use regular expressions instead of a parser, so they depend on how the
 * sources are formatted. The map must be filled before the searches are called, because they all
 * read it.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, posix, relative } from 'node:path';

import { root } from './project.mjs';

/**
 * Checks three things that neither compiler nor linter sees: the areas of the main process (the folders in `src/main`) do
 * not import each other in a circle, each request of a window has a handler, and no duration is measured with
 * `Date.now()`, which jumps when the clock is set.
 */
const files = new Map(
  readdirSync(join(root, 'src'), { recursive: true })
    .map((path) => `src/${path.replaceAll('\\', '/')}`)
    .filter((path) => /\.tsx?$/.test(path))
    .filter((path) => !/\.test\.tsx?$|\.d\.ts$/.test(path))
    .map((path) => [path, readFileSync(join(root, path), 'utf8')]),
);
const problems = [...findCircles(), ...findUnhandled(), ...findClockSums()];
for (const problem of problems) console.error(problem);
process.exitCode = problems.length > 0 ? 1 : 0;

function findCircles() {
  const imports = new Map();
  for (const [path, text] of files) {
    // Matches relative paths in single quotes, and stops at a `?` so that a query is not part of
    // the path.
    for (const [, target] of text.matchAll(/(?: from |\bimport\s*\(?\s*)'(\.[^'?]+)/g)) {
      const [from, to] = [path, posix.join(dirname(path).replaceAll('\\', '/'), target)].map(areaOf);
      if (!from || !to || from === to) continue;
      if (!imports.has(from)) imports.set(from, new Map());
      imports.get(from).set(to, path);
    }
  }
  // `seen` ends the search in a circle that does not contain `to`; without it the recursion would
  // not stop.
  const reaches = (from, to, seen = new Set()) =>
    [...(imports.get(from)?.keys() ?? [])].some(
      (next) => next === to || (!seen.has(next) && reaches(next, to, seen.add(next))),
    );
  // A circle gives one message for each of its imports: with a → b and b → a, both are reported.
  return [...imports].flatMap(([from, targets]) =>
    [...targets]
      .filter(([to]) => reaches(to, from))
      .map(([to, path]) => `${path} imports from "${to}", which itself needs "${from}": a circle`),
  );
}

/**
 * `src/main/a/x.ts` gives `a`. A file directly in `src/main` and a path outside of it give
 * undefined, and the caller skips them.
 */
function areaOf(path) {
  const [area, ...rest] = relative('src/main', path).replaceAll('\\', '/').split('/');
  return area !== '..' && rest.length > 0 ? area : undefined;
}

function findUnhandled() {
  const texts = [...files];
  const main = texts
    .filter(([path]) => path.startsWith('src/main/'))
    .map(([, text]) => text)
    .join('\n');
  // No slash or asterisk may stand before `handle` on its line, so a call that is commented out
  // does not count.
  const isHandled = (name) =>
    new RegExp(`^[^/*\\n]*\\bhandle(From)?\\(\\s*(\\w+\\.)?${name}\\b`, 'm').test(main);
  return texts
    .filter(([path]) => path.startsWith('src/shared/'))
    .flatMap(([path, text]) =>
      [...text.matchAll(/^(?:export const|\s)\s*(\w+)(?::| =) request\b/gm)]
        .filter(([, name]) => !isHandled(name))
        .map(([, name]) => `${path}: no handler answers ${name}`),
    );
}

function findClockSums() {
  // Finds `Date.now() - start` and `end <= Date.now()`. The lookbehind lets the arrow in `() =>
  // Date.now()` pass.
  const sum = /Date\.now\(\) [-+<>]|(?<!=)[-+<>]=? Date\.now\(\)/;
  return [...files]
    .filter(([path, text]) => path !== 'src/shared/stopwatch.ts' && sum.test(text))
    .map(([path]) => `${path} measures time with Date.now(): use src/shared/stopwatch.ts`);
}
