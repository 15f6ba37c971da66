/*
 * Checks the pet library against real folders: packages are written into the home folder and into
 * a temporary one that stands for the places a person imports from. The home folder is emptied
 * before each test, while the temporary one keeps its packages.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import { DEFAULT_PET_CONFIG } from '../../shared/default-settings';
import { getCodexPetsRoot, importPetDirectory, listPetLibrary } from './pet-library';

const home = getCodexPetsRoot();
const elsewhere = mkdtempSync(join(tmpdir(), 'pets-'));

function write(root: string, folder: string, manifest: object | string): string {
  const path = join(root, folder);
  mkdirSync(path, { recursive: true });
  writeFileSync(join(path, 'pet.json'), typeof manifest === 'string' ? manifest : JSON.stringify(manifest));
  writeFileSync(join(path, 'sheet.webp'), '');
  return path;
}

const shown = (importedPetPaths: string[]) =>
  listPetLibrary({ ...DEFAULT_PET_CONFIG, importedPetPaths }).map(
    ({ name, source, rootPath }) => `${name} from ${source === 'imported' ? 'the import ' : ''}${rootPath}`,
  );

beforeEach(() => rmSync(home, { recursive: true, force: true }));

test('the library holds every whole package, an imported one in place of that of the same id', () => {
  // The root itself is gone here, which must give an empty list and no error.
  expect(shown([])).toEqual([]);
  // JSON.parse refuses a leading byte order mark, so this package is listed only if decoding drops
  // it.
  const fern = write(home, 'fern', `\uFEFF${JSON.stringify({ id: 'fern', spritesheet: 'sheet.webp' })}`);
  write(home, 'moss', { id: 'moss', spritesheet: 'sheet.webp' });
  write(home, 'no-sheet', { id: 'a', spritesheet: 'gone.webp' });
  // The path exists but is a folder, so a check for existence alone would let it through.
  write(home, 'sheet-is-folder', { id: 'b', spritesheet: '.' });
  write(home, 'no-json', '{');
  mkdirSync(join(home, 'pipe'));
  execFileSync('mkfifo', [join(home, 'pipe', 'pet.json')]); // reading it would never end
  const moss = write(elsewhere, 'moss', { id: 'moss', name: 'Álder', spritesheet: 'sheet.webp' });
  symlinkSync(moss, join(home, 'link'));

  // The folder that does not exist is left out without an error, and the imported package takes
  // the place of the one with the id moss in the home folder.
  expect(shown([join(elsewhere, 'moved'), moss])).toEqual([
    `Álder from the import ${moss}`,
    `fern from ${fern}`,
  ]);
});

test('an import chooses the pet, and remembers a folder once', () => {
  const moss = write(elsewhere, 'moss', { id: 'moss', spritesheet: 'sheet.webp' });
  // The folder is already in the list, so the import must leave the paths as they are, including
  // one that holds no package.
  const config = { ...DEFAULT_PET_CONFIG, importedPetPaths: [moss, '/other'] };
  expect(importPetDirectory(config, moss)).toEqual({ ...config, petType: 'codex', selectedPetId: 'moss' });
  expect(() => importPetDirectory(config, elsewhere)).toThrow(
    'Selected folder is not a Codex pet package with pet.json and spritesheet.',
  );
});
