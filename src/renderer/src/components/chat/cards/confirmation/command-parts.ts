/** A piece of a command: text as it stands, or a note about what the text alone would hide. */
export interface CommandPart {
  type: 'text' | 'character' | 'empty lines' | 'blanks';
  /** The text, the code of the character, or how many there are. */
  value: string;
}

/** Invisible characters, and those that change the direction of the text after them (bidi overrides). */
const HIDDEN = String.raw`(?:(?![\n\t])[\p{Cc}\p{Cf}\p{Zl}\p{Zp}\u115f\u1160\u2800\u3164\uffa0]|(?! )\p{Zs})`;
const EMPTY_LINES = String.raw`\n(?:[ \t]*\n){3,}`;
const BLANKS = String.raw`[ \t]{20,}`;
const NOTABLE = new RegExp(`(${HIDDEN})|(${EMPTY_LINES})|(${BLANKS})`, 'gu');

/** Splits a command so that a person sees all of it before they approve it. */
export function splitCommand(command: string): CommandPart[] {
  const parts: CommandPart[] = [];
  let end = 0;
  for (const { index, 0: found, 1: hidden, 2: lines } of command.matchAll(NOTABLE)) {
    if (index > end) parts.push({ type: 'text', value: command.slice(end, index) });
    end = index + found.length;
    if (hidden) parts.push({ type: 'character', value: codeOf(hidden) });
    else if (lines) parts.push({ type: 'empty lines', value: String(lines.split('\n').length - 2) });
    else parts.push({ type: 'blanks', value: String(found.length) });
  }
  if (end < command.length) parts.push({ type: 'text', value: command.slice(end) });
  return parts;
}

const codeOf = (character: string): string =>
  `U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`;
