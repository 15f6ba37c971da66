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
  const ids = new Set(known.map((line) => parseRecord(line)?.id));
  const added = found.filter((line) => {
    const id = parseRecord(line)?.id; // a line with a known id was rewritten, for example by a replacement in all files
    return typeof id === 'string' && !ids.has(id);
  });
  return [...known, ...added]
    .filter(Boolean)
    .map((line) => `${line}\n`)
    .join('');
}
