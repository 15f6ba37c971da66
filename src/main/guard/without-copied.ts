import { readFileSync, statSync } from 'node:fs';

import { tryTo } from '../../shared/values';
import type { LostText } from '../vault/files/back-up';
import { hashOf } from './read-files';

const sizeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.size;
const digestOf = (path: string) => tryTo(() => hashOf(readFileSync(path)));

/**
 * What needs a backup of these lost contents. Pictures and other large files are known by inode and time, so one that was only
 * touched, or copied and then deleted, seems lost: its content is compared with that of the new files.
 */
export function withoutCopied<Lost extends LostText>(
  lost: readonly Lost[],
  newFiles: readonly string[],
): Lost[] {
  const places = lost.map(({ read }) => read()).filter((content) => typeof content === 'string');
  const sizes = new Set(places.map(sizeOf));
  const alike = places.length > 0 ? newFiles.filter((path) => sizes.has(sizeOf(path))) : [];
  const digests = new Set(alike.flatMap((path) => digestOf(path) ?? []));
  if (digests.size === 0) return [...lost];
  return lost.filter(({ read }) => {
    const content = read();
    return typeof content !== 'string' || !digests.has(digestOf(content) ?? '');
  });
}
