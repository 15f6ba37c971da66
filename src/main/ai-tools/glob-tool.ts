/*
 * Finds files of the vault by a glob pattern, without reading their texts. A call cleans its
 * input, has the path resolved and the glob turned into an expression, and only then starts the
 * search; each of these steps can end the call with an error for the model. The answer joins the
 * found paths with hints that explain a poor or empty result.
 */
import { Type } from 'typebox';

import { FAILURES, textOf } from '../../shared/failures';
import { getVaultPath } from '../vault/current-vault';
import { resolvePathToRead } from '../vault/files/path-validator';
import { defineTool } from './define-tool';
import { NOTHING_FOUND, otherCaseHint, withHints } from './search-hints';
import { findFiles } from './search-threads';
import { hintForGlob, searchPlaceOf, tryExpression, vaultGlobToRegex } from './search-walk';

const MAX_RESULTS = 200;

const DESCRIPTION = `Fast file-path search across the vault by glob pattern.
Returns file paths (relative to vault root) matching the pattern, sorted by most-recently-modified first.
Supports: ** (any depth), * (within one dir level), ? (single char), {a,b} (alternation). Case-sensitive: **/*.{jpg,JPG}
Common patterns: "**/*.md" (all notes), "1. Project/**/*.md", "**/*.{ts,tsx}", "**/*.png"; "*.png" means the top folder only.
Hidden folders are searched only when the pattern names them, e.g. ".marigrove/backups/**/*essay*" for earlier texts of a note. Their names tell until when the note read so, in UTC, and what it was called, but often not its folder: compare the texts. \`cp\` brings one back.
Use this to find files by name/extension before reading or editing. Read-only.`;

export const globTool = defineTool({
  name: 'glob',
  label: 'Glob',
  description: DESCRIPTION,
  parameters: Type.Object({
    pattern: Type.String({
      description: 'Glob pattern (e.g. "**/*.md", "folder/**/*.png", "**/*.{ts,tsx}")',
    }),
    path: Type.Optional(
      Type.String({
        description: 'Restrict search to a subdirectory relative to vault root (default: whole vault)',
      }),
    ),
  }),
  parallel: true,
  isHarmless: () => true,
  failure: FAILURES.globFailed,
  async run({ pattern: sentPattern, path: sentPath = '.' }, signal) {
    // A pattern of spaces alone becomes empty here and is refused in the next line.
    const pattern = sentPattern.trim();
    if (!pattern) return { error: FAILURES.noPattern.text };
    const path = sentPath.trim();
    const { fullPath, error } = await resolvePathToRead(path);
    if (error) return { error };
    // A malformed glob comes back as an Error value instead of being thrown, so the model learns
    // the reason and can correct its pattern.
    const glob = tryExpression(() => vaultGlobToRegex(pattern, getVaultPath()));
    if (glob instanceof Error) return { error: textOf(FAILURES.invalidGlob, { reason: glob.message }) };
    const { paths, total, otherCase } = await findFiles(
      await searchPlaceOf(getVaultPath(), fullPath, pattern),
      glob,
      MAX_RESULTS,
      signal,
    );
    // The total may exceed the listed paths: with 200 matches truncated is false, with 201 it is
    // true. Paths in otherCase also count as a find, so NOTHING_FOUND is given only if both are
    // empty.
    return {
      pattern,
      path,
      ...withHints(
        hintForGlob(pattern),
        otherCaseHint(otherCase),
        total + otherCase.length === 0 && NOTHING_FOUND,
      ),
      matches: paths,
      total,
      truncated: total > MAX_RESULTS,
    };
  },
});
