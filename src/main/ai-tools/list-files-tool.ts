/*
 * Lists one vault folder for an agent, with an optional glob and a fixed limit on entries. The run
 * checks the path first, then the folder, then the glob, and returns an error object at the first
 * that fails, so the folder is read only with valid input. The entries are then cut down to names,
 * kinds, sizes and days, and hints tell the agent when the list is not the whole answer.
 */
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';

import { Type } from 'typebox';

import { FAILURES, textOf } from '../../shared/failures';
import { localDay } from '../local-day';
import { getVaultPath } from '../vault/current-vault';
import { resolvePathToRead } from '../vault/files/path-validator';
import { defineTool } from './define-tool';
import type { FoundEntry } from './list-entries';
import { otherCaseHint, withHints } from './search-hints';
import { listEntries } from './search-threads';
import { searchPlaceOf, tryExpression, vaultGlobToRegex } from './search-walk';

/**
 * The total goes on counting past this limit: 200 entries are a full list, while 201 give 200
 * entries, truncated set to true and a hint with both numbers.
 */
const MAX_ENTRIES = 200;

const DESCRIPTION = `List files and directories in a vault folder.
Returns file names, sizes, and modification times.
Supports glob patterns for filtering (e.g. "**/*.md", "folder/**/*.png"). Folders below this one are listed only with recursive.
Use this to explore vault structure before reading or editing files.`;

export const listFilesTool = defineTool({
  name: 'list_files',
  label: 'List Files',
  description: DESCRIPTION,
  parameters: Type.Object({
    path: Type.String({ default: '.', description: 'Directory path relative to vault root (default ".")' }),
    recursive: Type.Optional(
      Type.Boolean({ default: false, description: 'List recursively (default false)' }),
    ),
    glob: Type.Optional(Type.String({ description: 'Glob filter for file names (e.g. "**/*.md", "*.png")' })),
  }),
  parallel: true,
  isHarmless: () => true,
  failure: FAILURES.listFailed,
  async run({ path, recursive = false, glob }, signal) {
    // A blank path means the vault root, and the answer shows it as "." too.
    const shownPath = path.trim() || '.';
    const { fullPath, error } = await resolvePathToRead(shownPath);
    if (error) return { error };
    if (!(await stat(fullPath)).isDirectory()) return { error: textOf(FAILURES.notAFolder) };
    // A glob that cannot be turned into an expression comes back as an Error value and is not
    // thrown, hence the instanceof check below.
    const filter = glob ? tryExpression(() => vaultGlobToRegex(glob, getVaultPath())) : undefined;
    if (filter instanceof Error) return { error: textOf(FAILURES.invalidGlob, { reason: filter.message }) };
    const place = await searchPlaceOf(getVaultPath(), fullPath);
    const wanted = { glob: filter, isRecursive: recursive, limit: MAX_ENTRIES };
    const { entries, total, otherCase } = await listEntries(place, wanted, signal);
    return {
      path: shownPath,
      entries: entries.map((entry) =>
        recursive ? { path: entry.path, ...describe(entry) } : describe(entry),
      ),
      total,
      truncated: total > MAX_ENTRIES,
      ...withHints(
        total > MAX_ENTRIES &&
          `Only ${MAX_ENTRIES} of ${total} entries are listed, in no order. Use the tool glob, which begins with the newest files, or a narrower path.`,
        !recursive &&
          /[/\\]/.test(glob ?? '') &&
          'Only this folder was listed. Set recursive for the folders below it, or use the tool glob.',
        otherCaseHint(otherCase),
      ),
    };
  },
});

/**
 * Status is missing for a file that the system does not know by its name; it is then still listed,
 * with size and modified undefined.
 */
function describe({ path, isFolder, status }: FoundEntry) {
  const name = basename(path);
  const modified = status && localDay(new Date(status.mtimeMs));
  return isFolder ? { name, type: 'dir', modified } : { name, type: 'file', size: status?.size, modified };
}
