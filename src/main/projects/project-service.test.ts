/*
 * Checks the project service against a temporary vault: what it lists, and that names which are
 * not plain folder names find nothing.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { projectService } from './project-service';

test('each folder in the projects folder is a project, and no name allows path traversal', () => {
  const vault = mkdtempSync(join(tmpdir(), 'projects-'));
  expect(projectService.listProjects(vault)).toEqual([]);
  for (const name of ['beta', 'Alpha', 'alpha/inner']) {
    mkdirSync(join(vault, '1. Project', name), { recursive: true });
  }
  writeFileSync(join(vault, '1. Project', 'notes.md'), '');
  // Index notes also lie where the bad names lead, such as the vault itself for '..', so a name
  // that got through would return text and not undefined.
  for (const folder of ['.', '1. Project', '1. Project/alpha', '1. Project/alpha/inner']) {
    writeFileSync(join(vault, folder, 'MOC.md'), folder);
  }

  // Sorting is by code unit, hence capitals first; the two spellings need a case-sensitive file
  // system.
  expect(projectService.listProjects(vault)).toEqual(['Alpha', 'alpha', 'beta']);
  const found = (name: string) => [
    projectService.projectExists(vault, name),
    projectService.readProjectMoc(vault, name),
  ];
  expect(found('alpha')).toEqual([true, '1. Project/alpha']);
  expect(found('beta')).toEqual([true, undefined]);
  for (const name of ['', '.', '..', '../1. Project', 'alpha/inner', 'alpha\\inner', 'alpha\0', 'gamma']) {
    expect([name, ...found(name)]).toEqual([name, false, undefined]);
  }
});
