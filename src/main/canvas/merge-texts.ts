/**
 * Three-way merge: the text with what two sides have changed since `base`. Undefined when both have changed the same lines, or
 * have added some at the same place.
 */
export function mergeTexts(base: string, one: string, other: string): string | undefined {
  const lines = base.split('\n');
  const [first, second] = [one, other]
    .map((text) => findChange(lines, text.split('\n')))
    .toSorted((a, b) => a.start - b.start || a.end - b.end);
  if (!first || !second || first.end > second.start || first.start === second.start) return undefined;
  return [
    ...lines.slice(0, first.start),
    ...first.lines,
    ...lines.slice(first.end, second.start),
    ...second.lines,
    ...lines.slice(second.end),
  ].join('\n');
}

/** The lines from the first to the last change: those of `before` from `start` to `end` have become `lines`. */
function findChange(before: string[], after: string[]) {
  const shortest = Math.min(before.length, after.length);
  let start = 0;
  while (start < shortest && before[start] === after[start]) start++;
  let same = 0; // at the end
  while (same < shortest - start && before.at(-1 - same) === after.at(-1 - same)) same++;
  return { start, end: before.length - same, lines: after.slice(start, after.length - same) };
}
