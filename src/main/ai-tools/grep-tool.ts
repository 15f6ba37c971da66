import { Type } from 'typebox';

import { patternOfSign } from '../../shared/alike-marks';
import { escapeForRegExp } from '../../shared/escape-for-reg-exp';
import { FAILURES, textOf } from '../../shared/failures';
import { IS_MARKUP, MARKUP } from '../../shared/match-words';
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
Returns matching lines as "relative/path:line: content", grouped by file.
The pattern uses JavaScript (ECMAScript) regular expression syntax; set caseInsensitive for case-insensitive matching.
Use glob to restrict the search to some files (e.g. "**/*.md" for all notes; "*.md" means the top folder only).
Use this to find where a keyword/symbol/pattern appears before reading or editing. Read-only.
Large result sets are truncated and persisted; narrow with a tighter pattern or file glob.`;

/** Otherwise a model would report that no note holds the words. */
const NO_FILES = 'No file was searched: none matches this glob, which heeds upper and lower case.';

/** Character classes of other tools, which JavaScript would take for single characters and find nothing. */
const POSIX_CLASSES: Record<string, string> = {
  alpha: '\\p{L}',
  alnum: '\\p{L}\\p{N}',
  digit: '\\d',
  lower: '\\p{Ll}',
  upper: '\\p{Lu}',
  punct: '\\p{P}\\p{S}',
  space: '\\s',
};
const WORD = '[\\p{L}\\p{M}\\p{N}_]';
/** "\b", which in JavaScript sees no letter in "Ä". */
const WORD_EDGE = `(?:(?<=${WORD})(?!${WORD})|(?<!${WORD})(?=${WORD}))`;

/** The syntax of an expression, such as classes, "\d", the beginning of a group, and counts; or a plain sign. */
const PIECES =
  /(\\s\+|\[(?:\\[^]|[^\]\\])*\]|\\(?:[pP]\{[^}]*\}|k<\w+>|\w|$)|\(\?(?:<?[=!]|<\w+>|:)|\{[\d,]*\}|[\^$.*+?()[\]{}|])|\\?([^])/gu;

/** Two signs between which a part of a text may begin or end that is bold or a link: "**Budget**: 5", "去**清水寺**看". */
const EDGE = /^(?=[^]?[\s,:;!?\u2e80-\u{3ffff}])[^]{2}$/u;

/**
 * Plain signs stand for all that are alike, beside words: whoever looks for "—" alone means that dash. Words are found
 * however Markdown marks them.
 */
function toExpression(pattern: string, flags: string): RegExp {
  const known = pattern
    .normalize()
    .replace(/\[:(\w+):\]/g, (all, name: string) => POSIX_CLASSES[name] ?? all);
  const isBeyondAscii = /[^\0-\x7f]/.test(known);
  const hasWords = /[\p{L}\p{N}]/u.test(known.replace(/\\\w/g, ''));
  const pieces = [...known.matchAll(PIECES)];
  const signs = pieces.map(([, syntax = '', sign]) => sign ?? (/^\\s\+?$/.test(syntax) ? ' ' : ''));
  const sources = pieces.map(([, syntax, sign = ''], index) => {
    if (syntax === '\\b' && isBeyondAscii) return WORD_EDGE;
    if (!hasWords) return syntax ?? escapeForRegExp(sign);
    const pair = signs.slice(index, index + 2).join('');
    return (syntax ?? patternOfSign(sign)) + (EDGE.test(pair) && !IS_MARKUP.test(pair) ? MARKUP : '');
  });
  const source = sources.join('');
  return new RegExp(source, /\\[pP]\{/.test(source) ? `${flags}u` : flags); // "\p{L}" needs the latter
}

const inShell = (text: string) => (/^[\w./]+$/.test(text) ? text : quoteForShell(text));

/** Otherwise a model would report that the vault does not hold what stands in a PDF. */
function unreadHint({ total, examples }: NamedFiles['unread'], path: string, pattern: string) {
  if (total === 0) return undefined;
  const files = `${total} ${total === 1 ? 'document was' : 'documents were'} not searched: ${examples.join(', ')}`;
  const hasPdf = examples.some((name) => /\.pdf$/i.test(name));
  if (!hasPdf) return `${files}. Convert them to text with bash.`;
  const words = /\\|\(\?/.test(pattern) ? 'WORDS' : inShell(pattern);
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
    if (!pattern) return { error: FAILURES.noPattern.text };
    const expression = tryExpression(() => toExpression(pattern, caseInsensitive ? 'i' : ''));
    if (expression instanceof Error)
      return { error: textOf(FAILURES.invalidRegex, { reason: expression.message }) };
    const path = sentPath.trim();
    const { fullPath, error } = await resolvePathToRead(path);
    if (error) return { error };
    const filter = glob ? tryExpression(() => vaultGlobToRegex(glob, getVaultPath())) : undefined;
    const limit = Math.min(Math.max(Math.trunc(maxResults), 1), MAX_RESULTS);
    const { lines, isCut, isNewestFirst, isMoreInOtherCase, named } = await findLines(
      await searchPlaceOf(getVaultPath(), fullPath, glob),
      { pattern: expression, glob: filter instanceof RegExp ? filter : undefined, limit },
      signal,
    );
    const files = [...new Set([...lines.map(({ file }) => file), ...named.paths])];
    const checks = await Promise.all(files.map(validateVaultPath));
    const allowed = new Set(files.filter((_, index) => checks[index]?.valid)); // not the program's own keys
    const shown = lines.filter(({ file }) => allowed.has(file));
    const withMatches = new Set(shown.map(({ file }) => file));
    const filesWithMatchingName = named.paths.filter((file) => allowed.has(file) && !withMatches.has(file));
    const isNothing = shown.length + filesWithMatchingName.length === 0;
    const { searched, unread } = named;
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
        isCut && `Only the first ${limit} lines.`,
        isNewestFirst && 'The newest files come first.',
        named.total > named.paths.length &&
          `${named.total} files have a matching name, of which the newest are listed; the tool glob finds all.`,
        isNothing && isAnyText && (searched > 0 || !glob ? NOTHING_FOUND : NO_FILES),
        shown.length === 0 && !isMoreInOtherCase && unreadHint(unread, path, pattern),
        isMoreInOtherCase && 'More lines match in other upper and lower case: set caseInsensitive.',
      ),
      ...(filesWithMatchingName.length > 0 && { filesWithMatchingName }),
      result: shown.map(({ file, line, content }) => `${file}:${line}: ${content.trim()}`).join('\n'),
    };
  },
});
