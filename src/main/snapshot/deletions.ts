import { appendFileSync, mkdirSync, readFileSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { listFolder, rememberOwnChange } from '../../platform/files';
import { numberOr, parseRecord, textOr, tryTo } from '../../shared/values';

/** What a person deletes in the program's windows: conversations, and skills with their folders. */
const DELETABLE = /^\.marigrove\/(?:sessions\/[^/]+\.jsonl|skills\/[^/]+)$/;

/**
 * Lasting log of what was deleted in a vault. One is in a file outside of it: what is still committed comes back with
 * `git checkout .`, `git stash` and the like, and has to go again. Another one, in the vault, tells other computers that not a
 * command of theirs has deleted it.
 */
export function logDeletion(logs: readonly string[], path: string): void {
  if (!DELETABLE.test(path)) return;
  const line = `${JSON.stringify({ path, deletedAt: Date.now() })}\n`;
  for (const log of logs) {
    mkdirSync(dirname(log), { recursive: true, mode: 0o700 });
    appendFileSync(log, line, { mode: 0o600 });
    rememberOwnChange(log, { added: line });
  }
}

/** The logs of other computers in the vault that have changed since then: later than that, they have deleted something. */
export const newLogsOfOthers = (ownLog: string, since: number): string[] =>
  listFolder(dirname(ownLog))
    .map(({ name }) => join(dirname(ownLog), name))
    .filter((log) => log !== ownLog && (tryTo(() => statSync(log).ctimeMs) ?? 0) > since);

/** Tells when a file was deleted, in epoch milliseconds. */
export function readDeletions(...logs: string[]): (path: string) => number | undefined {
  const times = new Map<string, number>();
  for (const line of logs.flatMap((log) => (tryTo(() => readFileSync(log, 'utf8')) ?? '').split('\n'))) {
    const { path, deletedAt } = parseRecord(line) ?? {};
    times.set(textOr(path, ''), numberOr(deletedAt, 0));
  }
  return (path) => times.get(path.split('/').slice(0, 3).join('/'));
}
