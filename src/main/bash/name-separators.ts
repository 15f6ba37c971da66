import { scanQuoteStates } from './shell-syntax';

/** Longer scripts, and those with more loops, are taken as they are. */
const MAX_LENGTH = 5000;
const MAX_LOOPS = 5;

/** A substitution by `sed`. */
const SED_PROGRAM =
  /(?<=(?:^|[|;&('"\n]|\b(?:exec|xargs|do|then))\s?sed\s(?:-[nEr]+\s)?)(["'])s(?:\/(?:[^/\\"'`$\n]|\\[^/"'`$\n])*){2}\/[gIip\d]*\1/g;

/** A loop of Python over the names in folders, none of which is empty. */
const LOOP =
  /\bfor\s(\w+)(?:,[\s\w,]+)?\sin\s(?:(?:sorted|list|set)\()?(?:os\.(?:walk|listdir)|(?:glob\.)?i?glob)\((?:[^()]|\([^()]*\))*\)+\s*(?=[:\])]|if\b)/g;
/** With these, a text in the script may be a command, or the loop another one. */
const IS_UNCLEAR =
  /\b(?:system|popen|get\w*output|shell|spawn\w*|exec\w*|eval|xargs|(?:ba|da|k|z)?sh)\b|\b(?:os|glob|walk|listdir|sorted|list|set)['"\]]*\s*=(?!=)|\b(?:as|class|def)\s+(?:os|glob)\b/;

/**
 * The command without slashes that separate names, as in `f.split('/')`, `folder + '/' + f` and `sed "s/a/ /"`: a lone one is
 * taken for the top folder. Only variables of a loop over files count that nothing else sets, because `x + '/' + x` is the top
 * folder when `x` is empty.
 */
export function withoutNameSeparators(command: string): string {
  if (command.length > MAX_LENGTH) return command;
  const text = command.replace(SED_PROGRAM, '_');
  const loops = Array.from(text.matchAll(LOOP), ([, name = '']) => name);
  if (loops.length > MAX_LOOPS || IS_UNCLEAR.test(text)) return text;
  const names = loops.filter((name) => isSetOnce(text, name)).join('|');
  if (!names) return text;
  const states = scanQuoteStates(text);
  const separators = new RegExp(`\\b((?:${names})(?:\\.r?split\\(|\\s?\\+\\s?))(\\\\?["'])/\\2`, 'g');
  return text.replace(separators, (all, start: string, _, at: number) =>
    states[at] === 'outside' ? all : start,
  );
}

function isSetOnce(script: string, name: string): boolean {
  const set = `\\b${name}\\b[\\w ,:)\\]'"*%]*(?:=(?!=)|\\bin\\b)`;
  const declared = `\\b(?:def|lambda|as|import|class)\\b[^:;\\n]*\\b${name}\\b`;
  return script.match(new RegExp(`${set}|${declared}`, 'g'))?.length === 1;
}
