import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';

import { tryTo } from '../../shared/values';
import type { LostText } from '../vault/files/back-up';

/** What needs a backup of these contents: none that git has only put there from its repository, which holds it still. */
export function withoutCommitted<Content extends LostText>(
  contents: readonly Content[],
  vault: string,
): Content[] {
  if (contents.length === 0) return [];
  const check = () =>
    execFileSync('git', ['cat-file', '--batch-check'], {
      cwd: vault,
      input: contents.map(blobIdOf).join('\n'),
      stdio: ['pipe', 'pipe', 'ignore'],
      env: { ...process.env, GIT_NO_LAZY_FETCH: '1' },
    });
  const found = tryTo(() => check().toString().split('\n')) ?? [];
  return contents.filter((_, index) => !found[index]?.includes(' blob '));
}

function blobIdOf({ read }: LostText): string {
  const content = read();
  const bytes = typeof content === 'string' ? readFileSync(content) : content;
  return createHash('sha1').update(`blob ${bytes.length}\0`).update(bytes).digest('hex');
}
