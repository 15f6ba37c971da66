import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';

import { tryTo } from '../../shared/values';
import type { LostText } from '../vault/files/back-up';
import { askGit } from './ask-git';

/** What needs a backup of these contents: none that git has only put there from its repository, which holds it still. */
export function withoutCommitted<Content extends LostText>(
  contents: readonly Content[],
  vault: string,
): Content[] {
  if (contents.length === 0) return [];
  const ids = contents.map(blobIdOf).join('\n');
  const found = tryTo(() => askGit(vault, ['cat-file', '--batch-check'], ids).split('\n')) ?? [];
  return contents.filter((_, index) => !found[index]?.includes(' blob '));
}

function blobIdOf({ read }: LostText): string {
  const content = read();
  const bytes = typeof content === 'string' ? readFileSync(content) : content;
  return createHash('sha1').update(`blob ${bytes.length}\0`).update(bytes).digest('hex');
}
