/** A run of code and the classes for its highlighting. */
export type CodeRun = [text: string, look: string];

/** A group of lines. Long code is split into groups, so that the browser skips the layout of those out of view. */
export interface CodeLines {
  text: string;
  runs: CodeRun[];
}

const LINES_PER_GROUP = 50;
const GROUP = new RegExp(`(?:[^\\n]*\\n){${LINES_PER_GROUP}}|[^]+`, 'g');

export const groupLines = (code: string): string[] => code.match(GROUP) ?? [];

/** The same groups, made from highlighted code. */
export function groupRuns(runs: CodeRun[]): CodeLines[] {
  const groups: CodeRun[][] = [[]];
  let lines = 0;
  for (const [text, look] of runs) {
    let start = 0;
    for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', end + 1)) {
      if (++lines % LINES_PER_GROUP !== 0) continue;
      groups.at(-1)!.push([text.slice(start, end + 1), look]);
      groups.push([]);
      start = end + 1;
    }
    if (start < text.length) groups.at(-1)!.push([text.slice(start), look]);
  }
  return groups.map((group) => ({ text: group.map(([text]) => text).join(''), runs: group }));
}
