import { parseRecord } from '../../shared/values';

/**
 * A conversation with the lines that somebody else has taken from its file or rewritten there, followed by those that are new.
 * Undefined when nothing is missing.
 */
export function joinConversation(former: Buffer, now: Buffer): Buffer | undefined {
  if (now.subarray(0, former.length).equals(former)) return undefined;
  const known = former.toString().split('\n').filter(Boolean);
  const found = now.toString().split('\n');
  const present = new Set(found);
  if (known.every((line) => present.has(line))) return undefined; // in another order
  const idOf = (line: string) => parseRecord(line)?.id;
  const ids = new Set(known.map(idOf));
  const added = found.filter((line) => {
    const id = idOf(line);
    return typeof id === 'string' && !ids.has(id);
  });
  return Buffer.from([...known, ...added].map((line) => `${line}\n`).join(''));
}
