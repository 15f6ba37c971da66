import { existsSync, readdirSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

import { readPlainFileSync } from '../../platform/files';
import { normalizeCodexPetManifest } from '../../shared/pet-package';
import type { PetPackage } from '../../shared/types/pet';
import type { PetConfig } from '../../shared/types/settings';
import { tryTo } from '../../shared/values';

type Source = PetPackage['source'];

export const getCodexPetsRoot = (): string => join(homedir(), '.codex', 'pets');

/** The pet packages in the home folder and those that the person imported, which replace one of the same id. */
export function listPetLibrary({ importedPetPaths }: PetConfig): PetPackage[] {
  const imported = importedPetPaths.map((path) => readPetPackage(path, 'imported'));
  const pets = [...listPetFolders(getCodexPetsRoot(), 'codex-home'), ...imported].filter(
    (pet) => pet !== null,
  );
  return [...new Map(pets.map((pet) => [pet.id, pet])).values()].sort((a, b) => a.name.localeCompare(b.name));
}

export function listPetFolders(parentPath: string, source: Source): PetPackage[] {
  if (!existsSync(parentPath)) return [];
  return readdirSync(parentPath, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => readPetPackage(join(parentPath, name), source))
    .filter((pet) => pet !== null);
}

/** Null for a folder without a usable package. Of the package only its `pet.json` is read. */
export function readPetPackage(rootPath: string, source: Source): PetPackage | null {
  const read = () => {
    const json = new TextDecoder().decode(readPlainFileSync(join(rootPath, 'pet.json'))); // also drops a BOM
    const manifest = normalizeCodexPetManifest(JSON.parse(json), rootPath);
    return statSync(manifest.spritesheetPath).isFile() ? { ...manifest, source } : null;
  };
  return tryTo(read) ?? null;
}

/** The settings with that package chosen. The caller stores them. */
export function importPetDirectory(config: PetConfig, rootPath: string): PetConfig {
  const pet = readPetPackage(rootPath, 'imported');
  if (!pet) throw new Error('Selected folder is not a Codex pet package with pet.json and spritesheet.');
  const importedPetPaths = [...new Set([...config.importedPetPaths, rootPath])];
  return { ...config, petType: 'codex', selectedPetId: pet.id, importedPetPaths };
}
