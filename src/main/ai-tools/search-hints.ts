/** Added to an answer, because a model would otherwise report that there is nothing. */
export const NOTHING_FOUND =
  'Nothing found. Try synonyms, beginnings of words, and other languages that the notes may use.';

/** For files that a glob does not match because of upper and lower case alone. */
export const otherCaseHint = ([first, ...others]: string[]): string | undefined =>
  first === undefined ? undefined : `${others.length + 1} more match in another case, such as "${first}".`;

/** The field of an answer that holds its hints; none without any. */
export const withHints = (...hints: (string | false | undefined)[]): { hint?: string } => {
  const hint = hints.filter(Boolean).join(' ');
  return hint ? { hint } : {};
};
