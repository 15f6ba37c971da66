import { appendFileSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';

import { numberOr, parseRecord, textOr, tryTo } from '../../shared/values';

/** What a person deletes in the program's windows: conversations, and skills with their folders. */
const DELETABLE = /^\.marigrove\/(?:sessions\/[^/]+\.jsonl|skills\/[^/]+)$/;

/**
 * Lasting log of what was deleted in a vault, in a file outside of it. What is still committed comes back with
 * `git checkout .`, `git stash` and the like, and has to go again.
 */
export function logDeletion(log: string, path: string): void {
  if (!DELETABLE.test(path)) return;
  mkdirSync(dirname(log), { recursive: true, mode: 0o700 });
  appendFileSync(log, `${JSON.stringify({ path, deletedAt: Date.now() })}\n`, { mode: 0o600 });
}

/** Tells when a file was deleted, in epoch milliseconds. */
export function readDeletions(log: string): (path: string) => number | undefined {
  const times = new Map<string, number>();
  for (const line of (tryTo(() => readFileSync(log, 'utf8')) ?? '').split('\n')) {
    const { path, deletedAt } = parseRecord(line) ?? {};
    times.set(textOr(path, ''), numberOr(deletedAt, 0));
  }
  return (path) => times.get(path.split('/').slice(0, 3).join('/'));
}
