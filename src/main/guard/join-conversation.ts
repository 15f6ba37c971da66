import { parseRecord } from '../../shared/values';

/**
 * The lines of a conversation after somebody else has written to its file. Conversations only grow: all lines from before are
 * there again as they were, followed by those that only the new file has, which come from another computer. Undefined when
 * nothing is missing in the new file.
 */
export function joinConversation(before: string, now: string): string | undefined {
  if (now.startsWith(before)) return undefined;
  const known = [...new Set(before.split('\n'))]; // what was added meanwhile may have been read before
  const found = now.split('\n');
  const present = new Set(found);
  if (known.every((line) => present.has(line))) return undefined; // git or a sync service has brought lines together
  const idOf = (line: string) => parseRecord(line)?.id;
  const ids = new Set(known.map(idOf));
  const added = found.filter((line) => {
    const id = idOf(line); // a line with a known id was rewritten, for example by a replacement in all files
    return typeof id === 'string' && !ids.has(id);
  });
  // A rewritten line may have been read before the program told what it had written itself: the later one is right.
  const lines = new Map([...known, ...added].filter(Boolean).map((line) => [idOf(line) ?? line, line]));
  return [...lines.values()].map((line) => `${line}\n`).join('');
}
