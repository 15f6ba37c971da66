/*
 * Takes one temporary vault through the move from single Markdown files to skill folders: first
 * with nothing to move, then with three old files that each fare differently in `migrateSkills`,
 * and last through `cleanUpLegacySkills`. The steps share the vault on disk, so their order
 * matters.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { expect, test } from 'vitest';

import { cleanUpLegacySkills, listLegacySkills, migrateSkills } from './skill-migration';
import { getMarigroveSkillsDir } from './skill-paths';
import { listSkills } from './skill-service';

test('skills of the older layout get folders of their own, and no text is lost with the old files', async () => {
  const vault = mkdtempSync(join(tmpdir(), 'migration-'));
  const root = getMarigroveSkillsDir(vault);
  const nothing = { success: true, migratedCount: 0, errors: [] };
  expect([await migrateSkills(vault), await cleanUpLegacySkills(vault)]).toEqual([
    nothing,
    { deletedCount: 0 },
  ]);
  // Without old files neither call makes a backup, so the vault stays empty.
  expect(readdirSync(vault)).toEqual([]);

  mkdirSync(join(root, 'taken'), { recursive: true });
  writeFileSync(join(root, 'taken/SKILL.md'), '---\ndescription: there\n---\n');
  const old = '---\nname: "Daily: Review"\nstage: distill\ntags:\n  - evening\n---\n\n\nLook back.\n\n';
  // `review.md` moves to `daily-review`, after its name and not its file; `taken.md` is skipped
  // without an error, because its folder exists; `写作.md` leaves an empty slug and fails without
  // stopping the others.
  const files = { 'review.md': old, 'taken.md': 'Mine.', '写作.md': 'Write.' };
  for (const [name, text] of Object.entries(files)) writeFileSync(join(root, name), text);

  const error = '写作: Could not generate valid skill name';
  expect(await migrateSkills(vault)).toEqual({ success: false, migratedCount: 1, errors: [error] });
  expect(readFileSync(join(root, 'daily-review/SKILL.md'), 'utf8')).toBe(
    '---\nname: "Daily: Review"\nstage: distill\ntags:\n  - evening\ndescription: "Daily: Review"\ndisable-model-invocation: false\n---\n\nLook back.\n',
  );
  expect(listSkills(vault).map(({ id, tags }) => [id, tags])).toEqual([
    ['Daily: Review', ['evening']],
    ['taken', undefined],
  ]);

  expect(await cleanUpLegacySkills(vault)).toEqual({ deletedCount: 3 });
  expect([listLegacySkills(vault), readdirSync(root)]).toEqual([[], ['daily-review', 'taken']]);
  // Both calls back up, and within the same second they share one folder. Either way the first
  // match holds the file that could not be migrated.
  const [backup = ''] = readdirSync(dirname(root)).filter((name) => /^skills\.backup-[\dT-]{19}$/.test(name));
  expect(readFileSync(join(dirname(root), backup, '写作.md'), 'utf8')).toBe('Write.');
});
