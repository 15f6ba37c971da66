/*
 * Pins down the ranking of the note search, first by raw fuzzy scores, then by whole result lists.
 * The sample notes count as sorted by date, newest first, so their order decides between equal
 * scores, and moving an entry can change the expected result.
 */
import { expect, test } from 'vitest';

import { findNotes, fuzzyScore, toCandidate } from './find-notes';

// For 'mp' in 'MyProject', the M at the start gives 1.6 and the P, a capital after a small letter,
// 1.3. The matched span of 3 takes off 0.03 and the 9 letters from the first match on add 0.045,
// which makes 2.915.
test.each([
  ['', 'anything', 0],
  ['abc', 'ab', -Infinity],
  ['xyz', 'abc', -Infinity],
  ['mp', 'MyProject', 2.915],
  ['mp', 'sample', 2.6],
  ['b', 'a/b', 1.545],
  ['B', 'a-b', 1.295],
])('%j in %j scores %d', (needle, haystack, score) => {
  const found = fuzzyScore(needle, haystack);
  if (Number.isFinite(score)) expect(found).toBeCloseTo(score, 9);
  else expect(found).toBe(score);
});

const NEWEST_FIRST = [
  'Garden/plan.md',
  'sample.md',
  'MyProject.md',
  'Plans/garden.md',
  'b/twin.md',
  'a/twin.md',
];

test.each([
  ['mp', 20, ['MyProject', 'sample']],
  ['garden', 20, ['garden', 'plan']], // the second one matches only by its folder, which has less weight
  ['twin', 20, ['twin', 'twin']],
  [' ', 2, ['plan', 'sample']],
  ['%_*"; DROP', 20, []],
])('%j, at most %i, finds %j', (query, count, names) => {
  const found = findNotes(query, NEWEST_FIRST.map(toCandidate), count);
  expect(found.map(({ name }) => name)).toEqual(names);
  if (query === 'twin') expect(found.map(({ path }) => path)).toEqual(['b/twin.md', 'a/twin.md']);
});

// 'pla' only begins words, so 'My plans' and 'Plan' tie and the newer comes first; 'plan' is the
// whole name of 'Old/Plan', which lifts it to the top.
test.each([
  ['budget kitchen', ['Kitchen/Budget 2026']],
  ['kitchen bud', ['Kitchen/Budget 2026']],
  ['creme', ['Recipes/Crème brûlée']],
  ['Zürich', ['Travel/Zürich', 'Travel/Trains to Zurich']],
  ['pla', ['New/My plans', 'Old/Plan', 'Plants/Fern', 'Old/Explaining']], // words, then letters; the newest first
  ['plan', ['Old/Plan', 'New/My plans', 'Plants/Fern', 'Old/Explaining']],
  ['预算', ['旅行/京都预算']],
  ['mueller', ['People/Müller', 'People/Müller Jürgen']],
  ['muller jue', ['People/Müller Jürgen']],
  ['strassenfest', ['Straßenfest']],
  ["bob's tea", ['Bob’s tea']],
])('the words of %j find %j', (query, paths) => {
  const notes = [
    'New/My plans',
    'Old/Explaining',
    'Plants/Fern',
    'Old/Plan',
    'Kitchen/Budget 2026',
    'Recipes/Crème brûlée'.normalize('NFD'),
    'Travel/Trains to Zurich',
    'Travel/Zürich',
    '旅行/京都预算',
    'People/Müller',
    'People/Müller Jürgen'.normalize('NFD'),
    'Straßenfest',
    'Bob’s tea',
  ].map((path) => toCandidate(`${path}.md`));
  expect(findNotes(query, notes, 20).map(({ path }) => path.normalize().replace('.md', ''))).toEqual(paths);
});

test('among all notes a name typed in full comes first, however it is written, and the notes of the memory last', () => {
  const many = Array.from({ length: 300 }, (_, number) => `Plans/Übersicht of the year ${number}.md`);
  // The memory note stands first, as if newest, and matches by its whole name, yet 3000 - 6000
  // puts it below the others at 2000 and 3000.
  const notes = ['Memory/Übersicht.md', ...many, 'Old/Übersicht.md'.normalize('NFD')].map(toCandidate);
  const find = (query: string) => findNotes(query, notes, 302, 'Memory').map(({ path }) => path.normalize());
  const paths = find('übersicht');
  expect([paths[0], paths.at(-1), paths.length]).toEqual(['Old/Übersicht.md', 'Memory/Übersicht.md', 302]);
  expect(find('').at(-1)).toBe('Memory/Übersicht.md');
});
