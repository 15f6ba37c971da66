import { createHash } from 'node:crypto';
import { appendFileSync, mkdirSync, readFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { dirname, join } from 'node:path';

import { listFolder, rememberOwnChange } from '../../platform/files';
import { parseRecord, tryTo } from '../../shared/values';
import { appFolders } from '../app-folders';

const CONVERSATION = /^\.marigrove\/sessions\/[^/]+\.jsonl$/;

const folderOf = (vault: string): string => join(vault, '.marigrove', 'deletions');

/**
 * Lasting log of the conversations that a person deletes on this computer. It lies in the vault, where it tells the guard of
 * other computers that not a command of theirs has deleted them. Each computer has one of its own.
 */
export function logDeletion(vault: string, path: string): void {
  if (!CONVERSATION.test(path)) return;
  const computer = createHash('sha256')
    .update(`${hostname()} ${appFolders().data}`)
    .digest('hex')
    .slice(0, 16);
  const log = join(folderOf(vault), `${computer}.jsonl`);
  const line = `${JSON.stringify({ path, deletedAt: Date.now() })}\n`;
  mkdirSync(dirname(log), { recursive: true });
  appendFileSync(log, line);
  rememberOwnChange(log, { added: line });
}

/** The paths that a person has deleted, on any computer. */
export const readDeletions = (vault: string): ReadonlySet<unknown> =>
  new Set(
    listFolder(folderOf(vault)).flatMap(({ name }) =>
      (tryTo(() => readFileSync(join(folderOf(vault), name), 'utf8')) ?? '')
        .split('\n')
        .map((line) => parseRecord(line)?.path),
    ),
  );
