/*
 * Checks how a raw manifest becomes a pet: which key supplies a value, how the spritesheet's path
 * is joined and how overrides add up on the standard animations. The last two tests cover the
 * arithmetic for frames and for the window's position.
 */
import { expect, test } from 'vitest';

import {
  calculatePetWindowPosition,
  CODEX_PET_ANIMATIONS,
  CODEX_PET_FRAME,
  normalizeCodexPetManifest,
  readManifestAnimations,
  resolvePlayableFrameCount,
} from './pet-package';

const ROOT = 'C:/Users/u/.codex/pets/moss';

test('a minimal manifest makes a whole pet', () => {
  const raw = { id: 'moss', displayName: 'Moss', description: ' Soft ', spritesheetPath: 'spritesheet.webp' };
  expect(normalizeCodexPetManifest(raw, ROOT)).toEqual({
    id: 'moss',
    name: 'Moss',
    description: 'Soft',
    rootPath: ROOT,
    spritesheetPath: `${ROOT}/spritesheet.webp`,
    frame: CODEX_PET_FRAME,
    animations: CODEX_PET_ANIMATIONS,
  });
});

// The first key that is neither null nor undefined decides. A null `id` yields to `slug`, but an
// empty `displayName` or the number 5 ends the search, so the name falls back to the id and `Moss`
// in the last row is not reached.
test.each([
  [{ id: null, slug: 'moss', displayName: '' }, 'moss', 'moss'],
  [{ slug: 'moss', name: 'Moss' }, 'moss', 'Moss'],
  [{ id: 'moss', displayName: 5, name: 'Moss' }, 'moss', 'moss'],
])('%j is called %s, shown as %s', (raw, id, name) => {
  expect(normalizeCodexPetManifest({ ...raw, spritesheet: 'a.png' }, ROOT)).toMatchObject({ id, name });
});

test.each([
  [[], 'pet.json must be an object.'],
  [{ id: '  ', slug: 'moss' }, 'pet.json is missing id.'],
  [{ id: 'moss', spritesheetPath: '', spritesheet: 'a.png' }, 'pet.json is missing spritesheetPath.'],
])('%j is no pet: %s', (raw, message) => {
  expect(() => normalizeCodexPetManifest(raw, ROOT)).toThrow(message);
});

// A leading slash makes a path absolute, a single leading backslash does not: `/\a.png` is kept as
// it is, while `\a.png` is joined to the root.
test.each([
  [ROOT, 'a.png', `${ROOT}/a.png`],
  ['C:\\pets\\moss\\/', '/\\a.png', '/\\a.png'],
  ['C:\\pets\\moss\\/', '\\a.png', 'C:\\pets\\moss\\a.png'],
  [ROOT, 'D:\\sprites\\moss.webp', 'D:\\sprites\\moss.webp'],
  [ROOT, '\\\\nas\\moss.webp', '\\\\nas\\moss.webp'],
])('in %j the spritesheet %j is %j', (root, spritesheet, path) => {
  expect(normalizeCodexPetManifest({ id: 'moss', spritesheet }, root).spritesheetPath).toBe(path);
});

test('overrides change what they name, one on top of the other', () => {
  const states = [
    { name: 'Wave', duration: 700 },
    { id: 'RUNNING_RIGHT', row: 4 },
    { id: 'running-right', frames: 3, row: '9' },
    { id: 'dance', row: 1 },
    { id: 5, name: 'idle', row: 8 },
    'idle',
  ];
  // `animations` is no array here, so `states` is read instead.
  const changed = readManifestAnimations({ animations: {}, states }).filter(
    (animation, index) => JSON.stringify(animation) !== JSON.stringify(CODEX_PET_ANIMATIONS[index]),
  );
  // The result keeps the standard order, not that of the overrides. Row 4 survives because the
  // later `'9'` is text; `dance` is unknown, and the numeric `id` hides the name `idle`.
  expect(changed).toEqual([
    { id: 'running-right', row: 4, frames: 3, durationMs: 900 },
    { id: 'waving', row: 3, frames: 8, durationMs: 700 },
  ]);
});

// Gaps count, since the last visible cell decides: of `1011000011` only the first 8 cells are
// looked at, the last visible one has index 3, and 4 frames play. An empty row still plays one.
test.each([
  ['11111100', 6],
  ['00000000', 1],
  ['1111', 4],
  ['1011000011', 4],
])('of the cells %s it plays %i', (cells, frames) => {
  const isVisible = cells.split('').map((cell) => cell === '1');
  expect(resolvePlayableFrameCount(isVisible, 8)).toBe(frames);
});

test('the pet stands in the bottom right corner of its own screen', () => {
  const workArea = { x: 1920, y: 80, width: 2560, height: 1360 };
  const window = { width: 180, height: 180 };
  // x is 1920 + 2560 - 180 - 40 = 4260, and y is 80 + 1360 - 180 - 40 = 1220.
  expect(calculatePetWindowPosition({ workArea, window, margin: 40 })).toEqual({ x: 4260, y: 1220 });
});
