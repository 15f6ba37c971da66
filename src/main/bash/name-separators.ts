import { scanQuoteStates } from './shell-syntax';

/** Longer commands are taken as they are. */
const MAX_LENGTH = 5000;

/** A substitution by `sed`. */
const SED_PROGRAM =
  /(?<=(?:^|[|;&('"\n]|\b(?:exec|xargs|do|then))\s?sed\s(?:-[nEr]+\s)?)(["'])s(?:\/(?:[^/\\"'`$\n]|\\[^/"'`$\n])*){2}\/[gIip\d]*\1/g;
/** A calculation by the shell. */
const ARITHMETIC = /\$\(\((?:[^()`]|\([^()`/]*\))*\)\)/g;
/** What methods of a text look for, which is not in their result. `shlex.split('/')` is a list with the top folder. */
const LOOKED_FOR =
  /(?<=(?<!shlex)\.(?:r?split|count|replace(?:All)?|(?:last)?indexOf|includes|(?:starts|ends)with|[lr]?strip)\()(\\?["'])\/\1/gi;

/** A script of Python or Node in quotes or in a here-document, in which the shell substitutes nothing. */
const SCRIPT =
  /\b(?:python[\d.]*|node)\b[^"'`$\n;&|<]{0,40}(?:"(?:[^"\\`$]|\\[^]|\$(?!\())*"|'[^']*'|<<\s?(["'])(\w+)\1\n[^]*?\n\2(?!\S))/g;
/** With these, a text in a script may be a command. */
const RUNS_COMMANDS =
  /\b(?:system|popen|subprocess|child_process|get\w*output|shell|spawn\w*|exec\w*|eval|xargs|(?:ba|da|k|z)?sh)\b/;
/** In a script these divide, begin a comment or are looked for, as in `'/' in name`. */
const OPERATORS =
  /(?<=[\w)\]"']\s)\/(?=\s[\w("'])|(?<=[\n;]\s{0,40})\/\/(?=\s)|(?<=["'])\/(?=\\?["']\s(?:not\s)?in\s)/g;
const BETWEEN_NAMES = /(?<=[\w)\]]\s?\+\s?)(\\?["'])\/\1/g;
/** A script lists `x + '/' + x` here, which is the top folder when `x` is empty. */
const LISTED = /\b(?:walk|listdir|scandir|readdir(?:Sync)?|chdir|r?glob)\((?:[\w\s+]|''|"")*$/;
const MAKES_EMPTY_TEXT = /(["'])\\?\1|\*=/;

/**
 * The command without slashes that separate names or divide, as in `f.split('/')`, `folder + '/' + f`, `folder / 'a'` and
 * `sed "s/a/ /"`: a lone one is taken for the top folder.
 */
export function withoutNameSeparators(command: string): string {
  if (command.length > MAX_LENGTH) return command;
  const text = command
    .replace(SED_PROGRAM, '_')
    .replace(ARITHMETIC, (calculation) => calculation.replaceAll('/', '+'))
    .replace(LOOKED_FOR, '$1_$1');
  if (RUNS_COMMANDS.test(text)) return text;
  const states = scanQuoteStates(text);
  return text.replace(SCRIPT, (script, ...[, , at]: [string, string, number]) =>
    states[at] === 'outside' ? withoutOperators(script) : script,
  );
}

function withoutOperators(script: string): string {
  const mayBeEmpty = MAKES_EMPTY_TEXT.test(script);
  const isFolder = (at: number) => mayBeEmpty && LISTED.test(script.slice(Math.max(0, at - 100), at));
  return script
    .replace(BETWEEN_NAMES, (all, quote: string, at: number) => (isFolder(at) ? all : `${quote}_${quote}`))
    .replace(OPERATORS, '+');
}
