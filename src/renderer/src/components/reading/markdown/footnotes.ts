import { CODE } from '../../../../../shared/code-in-text';

/**
 * The text of a note up to its closing bracket; links in it have brackets of their own. The length limit prevents slow
 * backtracking.
 */
const NOTE = String.raw`(?:[^[\]\n]|\[{1,2}[^[\]\n]*\]{1,2}){1,999}(?=\])|[^\]\n]+(?=\])`;
/** Matches "^[a note]". An unclosed one is matched as well, to avoid slow backtracking. */
const INLINE_NOTE_OR_CODE = new RegExp(String.raw`${CODE}|\^\[(?:(${NOTE})\]|[^\]\n]*)`, 'g');

/** Turns "^[a note]" into an ordinary footnote, which the Markdown parser knows how to number and collect. */
export function preprocessObsidianFootnotes(text: string): string {
  const notes: string[] = [];
  const body = text.replace(INLINE_NOTE_OR_CODE, (found, _fence, _code, note?: string) => {
    if (note === undefined) return found;
    const mark = `[^inline-${notes.length + 1}]`;
    notes.push(`${mark}: ${note.trim()}`);
    return mark;
  });
  return notes.length > 0 ? `${body.trimEnd()}\n\n${notes.join('\n')}` : text;
}
