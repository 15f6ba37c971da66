/*
 * Searches the texts of the vault by regular expression and tells the model how far it may rely on
 * the result. The pattern is first searched as written, then, if that was neither loose nor cut
 * off, once more loosely, to learn whether case, accents or Markdown hid something. The files
 * found are checked against the vault's path rules before their lines are shown. Hints then
 * explain cut, empty or loosely matched results and documents that were not searched.
 */
import { Type } from 'typebox';

import { FAILURES, textOf } from '../../shared/failures';
import { quoteForShell } from '../bash/shell-syntax';
import { getVaultPath } from '../vault/current-vault';
import { resolvePathToRead, validateVaultPath } from '../vault/files/path-validator';
import { defineTool } from './define-tool';
import { NOTHING_FOUND, withHints } from './search-hints';
import { findLines } from './search-threads';
import { hintForGlob, searchPlaceOf, tryExpression, vaultGlobToRegex } from './search-walk';
import type { NamedFiles } from './search-worker';

const DEFAULT_MAX_RESULTS = 100;
const MAX_RESULTS = 500;

const DESCRIPTION = `Search file contents across the vault by regular expression.
Returns matching lines as "relative/path:line: content", grouped by file, the newest files first.
The pattern uses JavaScript (ECMAScript) regular expression syntax; set caseInsensitive for case-insensitive matching, also without accents, marks and Markdown.
Use glob to restrict the search to some files (e.g. "**/*.md" for all notes; "*.md" means the top folder only).
Use this to find where a keyword/symbol/pattern appears before reading or editing. Read-only.
What was said about the roof in March 2026: path \`.marigrove/sessions\`, pattern \`"2026-03.{9,40}"role":"(user|assistant)".*roof\`
Large result sets are truncated and persisted; narrow with a tighter pattern or file glob.`;

/** Otherwise a model would report that no note holds the words. */
const NO_FILES = 'No file was searched: none matches this glob, which heeds upper and lower case.';

/**
 * Completes two different hints in run, so it has to fit after "These lines" and after "More
 * lines".
 */
const DIFFER = 'match but for upper and lower case, accents, marks or Markdown';
const SECOND_LOOK_MS = 5000;

/**
 * Marks belong to a word, too, so that a letter followed by a separate combining accent is not
 * split. The \p classes work only with the flag "u".
 */
const WORD = '[\\p{L}\\p{M}\\p{N}_]';
/** "\b", which in JavaScript sees no letter in "Ä". */
const WORD_EDGE = `(?:(?<=${WORD})(?!${WORD})|(?<!${WORD})(?=${WORD}))`;

function toExpression(pattern: string): RegExp {
  // It would be taken for single characters, and find nothing.
  if (/\[:\w+:\]/.test(pattern)) throw new Error('JavaScript has no classes such as [:alpha:], but \\p{L}');
  const isBeyondAscii = /[^\0-\x7f]/.test(pattern);
  // Taking each backslash together with the next character keeps an escaped backslash before a "b"
  // from being read as a word edge. With "\bÄpfel\b" both edges are replaced; "\bfoo\b" stays as
  // it is, since the built-in edge suffices for ASCII words.
  const source = pattern.replace(/\\[^]/g, (pair) => (isBeyondAscii && pair === '\\b' ? WORD_EDGE : pair));
  // The test reads the changed source, so an inserted WORD_EDGE switches the flag on as well. It
  // is not set for every pattern, because with it JavaScript rejects needless escapes such as "\-"
  // outside a class.
  return new RegExp(source, /\\[pP]\{/.test(source) ? 'u' : ''); // "\p{L}" needs the latter
}

/**
 * Plain paths such as "Notes/2026" stay readable without quotes; a space or an empty text leads to
 * quoting.
 */
const inShell = (text: string) => (/^[\w./]+$/.test(text) ? text : quoteForShell(text));

/** Otherwise a model would report that the vault does not hold what stands in a PDF. */
function unreadHint({ total, examples }: NamedFiles['unread'], path: string, pattern: string) {
  if (total === 0) return undefined;
  const files = `${total} ${total === 1 ? 'document was' : 'documents were'} not searched: ${examples.join(', ')}`;
  const hasPdf = examples.some((name) => /\.pdf$/i.test(name));
  if (!hasPdf) return `${files}. Convert them to text with bash.`;
  // grep -E does not share all of JavaScript's syntax, so a pattern with a backslash or "(?" is
  // replaced by a placeholder for the model to fill in.
  const words = /\\|\(\?/.test(pattern) ? 'WORDS' : inShell(pattern);
  // The file and the words reach sh as $0 and $1 and are not pasted into its script, so quotes or
  // spaces in a file name cannot break it. The label makes grep print the PDF's name, as it reads
  // from a pipe.
  return `${files}. With bash, this searches all PDFs: find ${inShell(path)} -iname '*.pdf' -exec sh -c 'pdftotext -layout "$0" - | grep -iEH --label="$0" -e "$1"' {} ${words} \\;`;
}

export const grepTool = defineTool({
  name: 'grep',
  label: 'Grep',
  description: DESCRIPTION,
  parameters: Type.Object({
    pattern: Type.String({ description: 'Regular expression to search for (e.g. "TODO|FIXME", "^# ")' }),
    path: Type.Optional(
      Type.String({
        description: 'Restrict search to a folder or file relative to vault root (default: whole vault)',
      }),
    ),
    glob: Type.Optional(
      Type.String({
        description:
          'Glob filter for paths from the vault root (e.g. "**/*.md", "folder/**/*.md"; default: all files)',
      }),
    ),
    caseInsensitive: Type.Optional(
      Type.Boolean({ default: false, description: 'Case-insensitive match (default false)' }),
    ),
    maxResults: Type.Optional(
      Type.Number({
        default: DEFAULT_MAX_RESULTS,
        description: `Maximum number of matching lines to return (default ${DEFAULT_MAX_RESULTS})`,
      }),
    ),
  }),
  parallel: true,
  isHarmless: () => true,
  failure: FAILURES.grepFailed,
  async run(
    { pattern, path: sentPath = '.', glob, caseInsensitive, maxResults = DEFAULT_MAX_RESULTS },
    signal,
  ) {
    // Unlike the path, the pattern is not trimmed, because spaces are part of a regular
    // expression.
    if (!pattern) return { error: FAILURES.noPattern.text };
    const expression = tryExpression(() => toExpression(pattern));
    if (expression instanceof Error)
      return { error: textOf(FAILURES.invalidRegex, { reason: expression.message }) };
    const path = sentPath.trim();
    const { fullPath, error } = await resolvePathToRead(path);
    if (error) return { error };
    const filter = glob ? tryExpression(() => vaultGlobToRegex(glob, getVaultPath())) : undefined;
    // Whole and from 1 to 500: 0 becomes 1, 12.9 becomes 12 and 9999 becomes 500.
    const limit = Math.min(Math.max(Math.trunc(maxResults), 1), MAX_RESULTS);
    const place = await searchPlaceOf(getVaultPath(), fullPath, glob);
    const wanted = { pattern: expression, glob: filter instanceof RegExp ? filter : undefined, limit };
    const asWritten = await findLines(place, { ...wanted, isLoose: caseInsensitive }, signal);
    // Ends the second search when the caller cancels or after five seconds, whichever comes first.
    const secondLook = AbortSignal.any([signal, AbortSignal.timeout(SECOND_LOOK_MS)]);
    // The second search only adds to the answer, so its failure or timeout falls back to the first
    // result. Then both are the same object and neither hint about loose matches appears.
    const all =
      caseInsensitive || asWritten.isCut
        ? asWritten
        : await findLines(place, { ...wanted, isLoose: true }, secondLook).catch(() => asWritten);
    // Loose lines are shown only if nothing matched as written. With 3 exact and 8 loose lines the
    // 3 are shown and a hint mentions more; with 0 and 5 the 5 are shown and a hint says how they
    // differ.
    const { lines, isCut, named } = asWritten.lines.length > 0 ? asWritten : all;
    const files = [...new Set([...lines.map(({ file }) => file), ...named.paths])];
    const checks = await Promise.all(files.map(validateVaultPath));
    // Promise.all keeps the order of the files, so a check belongs to the file of the same index.
    const allowed = new Set(files.filter((_, index) => checks[index]?.valid)); // not the program's own keys
    const shown = lines.filter(({ file }) => allowed.has(file));
    const withMatches = new Set(shown.map(({ file }) => file));
    // A file whose lines are shown is not listed again for its name.
    const filesWithMatchingName = named.paths.filter((file) => allowed.has(file) && !withMatches.has(file));
    const isNothing = shown.length + filesWithMatchingName.length === 0;
    const { searched, unread } = named;
    // False when documents were left unread and no file was searched. Then no hint claims that
    // nothing was found, and the one about unread documents stands alone.
    const isAnyText = searched > 0 || unread.total === 0;
    return {
      pattern,
      path,
      glob: glob || null,
      filesWithMatches: withMatches.size,
      matchCount: shown.length,
      truncated: isCut,
      ...withHints(
        hintForGlob(glob || '**'),
        lines.length > asWritten.lines.length && `Nothing matches as written. These lines ${DIFFER}.`,
        all.lines.length > lines.length && `More lines ${DIFFER}: set caseInsensitive.`,
        isCut && `Only the first ${limit} lines, of the newest files.`,
        named.total > named.paths.length &&
          `${named.total} files have a matching name, of which the newest are listed; the tool glob finds all.`,
        isNothing && isAnyText && (searched > 0 || !glob ? NOTHING_FOUND : NO_FILES),
        shown.length === 0 && unreadHint(unread, path, pattern),
      ),
      ...(filesWithMatchingName.length > 0 && { filesWithMatchingName }),
      result: shown.map(({ file, line, content }) => `${file}:${line}: ${content.trim()}`).join('\n'),
    };
  },
});
