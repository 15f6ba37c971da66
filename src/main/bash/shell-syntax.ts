/** "quoted" stands for escaped and literal characters, and for the quotes and backslashes themselves. */
type QuoteState = 'outside' | 'double quotes' | 'quoted';

/**
 * Parses the quotes, escapes and comments of a shell command; returns the state of each character. An apostrophe in a
 * comment opens no quote, which would hide the commands on the next lines.
 */
export function scanQuoteStates(command: string): QuoteState[] {
  const states: QuoteState[] = [];
  let quote = '';
  let isComment = false;
  for (let at = 0; at < command.length; at++) {
    const character = command.charAt(at);
    if (isComment || (character === '#' && !quote && startsWord(command, states, at))) {
      isComment = character !== '\n';
      states.push('outside');
    } else if (character === '\\' && quote !== "'") {
      states.push('quoted', 'quoted');
      at++;
    } else if (!quote && character === '$' && /['$]/.test(command.charAt(at + 1))) {
      // Between $' and ' a backslash escapes. "$$" is a variable.
      const opensQuote = command.charAt(++at) === "'";
      if (opensQuote) quote = "$'";
      states.push(...(opensQuote ? (['quoted', 'quoted'] as const) : (['outside', 'outside'] as const)));
    } else if (character === quote.slice(-1) || (!quote && (character === '"' || character === "'"))) {
      quote = quote ? '' : character;
      states.push('quoted');
    } else {
      states.push(quote.endsWith("'") ? 'quoted' : quote ? 'double quotes' : 'outside');
    }
  }
  return states.slice(0, command.length); // a backslash at the end escapes nothing
}

export function hasOutsideQuotes(command: string, character: RegExp): boolean {
  const states = scanQuoteStates(command);
  return states.some((state, at) => state === 'outside' && character.test(command.charAt(at)));
}

const startsWord = (command: string, states: QuoteState[], at: number): boolean =>
  at === 0 || (states[at - 1] === 'outside' && /[\s;&|()]/.test(command.charAt(at - 1)));

/** The command as the shell reads it: `r\m "-rf" x`, `rm$IFS-rf x` and `{rm,-rf,x}` all mean "rm -rf x". */
export function withoutQuoting(command: string): string {
  if (!/["'\\{},$]/.test(command)) return command; // spares time with thousands of words
  const joined = command.replace(/\\\r?\n/g, ''); // a line that goes on
  const states = scanQuoteStates(joined);
  const characters = Array.from({ length: joined.length }, (_, at) => {
    const character = joined.charAt(at);
    // In a quoted name such as "Q&A" these separate no commands.
    if (states[at] !== 'outside') return /[;&|\n]/.test(character) ? '_' : character;
    return character === ',' ? ' ' : character;
  });
  return characters
    .join('')
    .replace(/\$(?=["'])|["'\\]/g, '')
    .replace(/\$(?:\{IFS\}|IFS\b)/g, ' ')
    .replace(/[{}]/g, '');
}

/** A text as one word of a command, whatever it holds. */
export const quoteForShell = (text: string): string => `'${text.replaceAll("'", `'\\''`)}'`;

/** Splits a command at its unquoted operators. The parts are trimmed, and empty ones are left out. */
export function splitOutsideQuotes(command: string, operators: readonly string[]): string[] {
  const states = scanQuoteStates(command);
  const pieces: string[] = [];
  let start = 0;
  for (let at = 0; at < command.length; at++) {
    const operator =
      states[at] === 'outside' ? operators.find((one) => command.startsWith(one, at)) : undefined;
    if (!operator) continue;
    pieces.push(command.slice(start, at));
    start = at + operator.length;
    at = start - 1;
  }
  return [...pieces, command.slice(start)].map((piece) => piece.trim()).filter(Boolean);
}

/** Redirections that write to no file, at any place in a command. */
export const WITHOUT_EFFECT = /(?<![&>])(?:[12]?>[ \t]*\/dev\/null|2>&1)(?=[\s;&|)]|$)/g;

const HERE_DOCUMENT = /(?<!<)<<-?\s*(?:(["'])(.+?)\1|\\?([\w.-]+))/;

/** The command without the texts of its here-documents, which the shell does not run. */
export function withoutHereDocuments(command: string): string {
  const lines = command.split('\n');
  const lastPlaces = new Map(lines.map((line, index) => [line.trim(), index]));
  const kept: string[] = [];
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at] ?? '';
    kept.push(line);
    const [, , quoted, plain] = HERE_DOCUMENT.exec(line) ?? [];
    const endWord = quoted ?? plain ?? '';
    if (!endWord || (lastPlaces.get(endWord) ?? 0) <= at) continue;
    do at++;
    while (lines[at]?.trim() !== endWord);
  }
  return kept.join('\n');
}

/** The command without what stands in parentheses, which runs in a shell of its own. */
export function withoutSubshells(command: string): string {
  const states = scanQuoteStates(command);
  let depth = 0;
  let kept = '';
  for (let at = 0; at < command.length; at++) {
    const character = command.charAt(at);
    const isOutside = states[at] === 'outside';
    if (isOutside && character === '(') depth++;
    if (depth === 0) kept += character;
    if (isOutside && character === ')' && depth > 0) depth--; // "case" has closing ones alone
  }
  return kept;
}

/** The single commands of a command line, each without the operators around it. */
export const splitCommands = (command: string): string[] =>
  splitOutsideQuotes(command, [';', '|', '&', '\n']);
