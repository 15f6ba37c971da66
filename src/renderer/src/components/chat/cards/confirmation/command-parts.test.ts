/*
 * Checks how splitCommand divides a command into text and notes, by joining the parts into one
 * string with each note in angle brackets.
 */
import { expect, test } from 'vitest';

import { splitCommand } from './command-parts';

const shown = (command: string) =>
  splitCommand(command)
    .map(({ type, value }) => (type === 'text' ? value : `<${type} ${value}>`))
    .join('');

// 81 line breaks count as 80 empty lines, because the first one ends the line of ls. A single
// empty line or two blanks stay plain text.
test.each([
  ['ls -la\n\ncat "a  b.md" 笔记.md\n', 'ls -la\n\ncat "a  b.md" 笔记.md\n'],
  [`ls${'\n'.repeat(81)}rm -rf .`, 'ls<empty lines 80>rm -rf .'],
  [`ls \n \n\t\n \n \nrm a`, 'ls <empty lines 4>rm a'],
  [`ls${' '.repeat(500)}; rm a`, 'ls<blanks 500>; rm a'],
  ['rm a\u202Egpj.b\u202C', 'rm a<character U+202E>gpj.b<character U+202C>'],
  [
    'rm\r\u200Bx\u00A0y\u3164\u{E0041}',
    'rm<character U+000D><character U+200B>x<character U+00A0>y<character U+3164><character U+E0041>',
  ],
])('%j is shown with everything that it hides', (command, text) => expect(shown(command)).toBe(text));
