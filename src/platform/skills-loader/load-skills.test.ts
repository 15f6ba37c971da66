/*
 * Tests which folders count as skills, how their descriptions are read and how the catalogue for
 * the prompt is limited. Most tests build a folder tree with `makeSkills` and run `loadSkills` on
 * it; the last one passes plain objects to `formatSkillsForPrompt`.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { cpuTime } from '../../../tests/support/cpu-time';
import { formatSkillsForPrompt } from './format-skills';
import { loadSkills } from './load-skills';

function makeSkills(files: Record<string, string>): string {
  const root = mkdtempSync(join(tmpdir(), 'skills-'));
  for (const [folder, head] of Object.entries(files)) {
    mkdirSync(join(root, folder), { recursive: true });
    writeFileSync(join(root, folder, 'SKILL.md'), `---\n${head}\n---\nBody`);
  }
  return root;
}

test('a skill is a folder with a SKILL.md that says what it is for, at any depth', () => {
  // Two of these are skills. The root itself is not examined, the search does not go below a
  // folder that has a SKILL.md, and "blank" has no description.
  const root = makeSkills({
    '.': 'description: lies directly in the root',
    'b/deep': 'name: deep one\ndescription: d',
    'b/deep/inner': 'description: part of another skill',
    a: 'description: a',
    blank: 'name: blank\ndescription:',
    '.versions/a': 'description: old',
    'node_modules/x': 'description: x',
  });
  // The link leads back to a folder whose real path has been seen, which ends the loop.
  symlinkSync(join(root, 'b'), join(root, 'b/loop'));
  // Sorted by the path of the folder, not by name.
  expect(loadSkills(root)).toEqual([
    { name: 'a', description: 'a', filePath: join(root, 'a/SKILL.md'), baseDir: join(root, 'a') },
    {
      name: 'deep one',
      description: 'd',
      filePath: join(root, 'b/deep/SKILL.md'),
      baseDir: join(root, 'b/deep'),
    },
  ]);
  expect(loadSkills(join(root, 'missing'))).toEqual([]);
});

test('a link to a large folder takes no time and hides no skill', () => {
  const root = makeSkills({ z: 'description: z', 'work/y': 'description: y' });
  const files = mkdtempSync(join(tmpdir(), 'files-'));
  // More than the 1000 entries read from one folder, so "files" uses up a third of the 3000 at
  // most and "work" still gets its turn.
  for (let index = 0; index < 4000; index++) writeFileSync(join(files, `${index}.txt`), '');
  symlinkSync(files, join(root, 'files'));
  const large = mkdtempSync(join(tmpdir(), 'large-'));
  // 40 folders with 100 each. About 1950 entries are left when they are reached, so the limit runs
  // out in the twentieth, and the folders after it are reported unread.
  for (let index = 0; index < 4000; index++)
    mkdirSync(join(large, `${index % 40}/${index}/deeper`), { recursive: true });
  symlinkSync(large, join(root, 'a'));
  const skipped: string[] = [];
  const start = cpuTime();
  expect(loadSkills(root, (folder) => skipped.push(folder)).map(({ name }) => name)).toEqual(['y', 'z']);
  expect(cpuTime() - start).toBeLessThan(1000);
  expect(skipped[0]).toBe(join(root, 'files'));
  expect(skipped.at(-1)).toContain(join(root, 'a'));
});

// Colons and hashes in an unquoted line are literal, a nested description is ignored, a broken
// neighbour does no harm, and 010 does not become a number.
test.each([
  [
    'description: Use when: notes grow, tags like #work pile up',
    'Use when: notes grow, tags like #work pile up',
  ],
  ['description: "Use when: \\"quoted\\"" # why', 'Use when: "quoted"'],
  ['description: >-\n  Folded,\n  two lines.\nlicense: MIT', 'Folded, two lines.'],
  ['description:\n  on the\n  next lines', 'on the next lines'],
  ['tags:\n  - description: no\nbroken: [a\ndescription: fine', 'fine'],
  ['description: "half" quoted', '"half" quoted'],
  ['description: 010', '010'],
])('%j is read', (head, description) => {
  expect(loadSkills(makeSkills({ a: head })).map((skill) => skill.description)).toEqual([description]);
});

test.runIf(process.platform !== 'win32')('a named pipe, which may never answer, is no skill', () => {
  const folder = makeSkills({ a: 'description: A' });
  mkdirSync(join(folder, 'b'));
  // A pipe passes the check for existence, so its folder is treated as a skill. Opening it in the
  // plain way would block until somebody writes to it.
  execFileSync('mkfifo', [join(folder, 'b', 'SKILL.md')]);
  expect(loadSkills(folder)).toHaveLength(1);
});

test('the catalogue names every skill on a line of its own', () => {
  const text = formatSkillsForPrompt([
    { name: 'tidy', description: 'Sort\n\nnotes' },
    { name: 'plan', description: 'Plan' },
  ]);
  expect(text.split('\n').slice(-2)).toEqual(['- `tidy`: Sort notes', '- `plan`: Plan']);
  expect(formatSkillsForPrompt([])).toBe('');
  const long = { name: 'a', description: 'x'.repeat(9000) };
  expect(formatSkillsForPrompt([long]).length).toBeLessThan(1500);
  // A thousand skills share 60,000 characters, so each description is cut to 60 instead of 1000.
  expect(formatSkillsForPrompt(Array(1000).fill(long)).length).toBeLessThan(80_000);
});
