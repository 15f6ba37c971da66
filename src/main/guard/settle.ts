import { randomUUID } from 'node:crypto';
import { constants, copyFileSync, mkdirSync, readFileSync, renameSync, utimesSync } from 'node:fs';
import { dirname } from 'node:path';

import { fileState, lastOwnState, writeFileAtomicSync } from '../../platform/files';
import { joinConversation } from './join-conversation';
import { type Circumstances, type Fate, fateOf, kindOf } from './rules';
import type { KnownFile } from './snapshot-store';

/** A file of the program that is gone or was changed while a command ran. */
export interface Taken extends Pick<KnownFile, 'mode' | 'times' | 'state'> {
  path: string;
  fullPath: string;
  /** The content, or the path of a file that holds it. */
  content: Uint8Array | string;
  /** Its times at the last look; undefined when that has not found it. */
  found?: readonly number[];
}

export interface Outcome {
  fate: Fate;
  /** What was written into the file. */
  written?: Uint8Array | string;
  /** Its `fileState` since then. */
  state?: string;
}

/** Does with a file what the rules say. Throws when somebody else changes it at the same time. */
export function settle(taken: Taken, around: Circumstances): Outcome {
  const { path, fullPath, content, found } = taken;
  const state = fileState(fullPath);
  // Perhaps by the program itself, which tells it before the next look.
  if (!found !== (state === undefined)) throw new Error(`Somebody is changing ${path}`);
  const former = typeof content === 'string' ? readFileSync(content) : content;
  const now = state === undefined ? undefined : readFileSync(fullPath);
  const isConversation = kindOf(path) === 'conversation';
  if (isConversation && now?.subarray(0, former.length).equals(former)) {
    const isOwn = taken.state !== undefined;
    const isTouched = now.length === former.length && !isOwn && found?.[0] !== taken.times[0];
    if (isTouched) setTime(taken);
    return { fate: 'grows', state: isTouched ? fileState(fullPath) : state };
  }
  if (now?.equals(former)) return { fate: 'stays', state };
  const fate = fateOf({ path, former, now }, around);
  if (fate !== 'back' && fate !== 'grows') return { fate, state };
  const joined = now && isConversation && joinConversation(former.toString(), now.toString());
  if (now && isConversation && joined === undefined) return { fate, state };
  const written = joined ? Buffer.from(joined) : content;
  write(taken, written, state);
  return { fate, written, state: lastOwnState(fullPath) };
}

function write(taken: Taken, written: Uint8Array | string, ifStill = ''): void {
  const { fullPath, mode, content } = taken;
  mkdirSync(dirname(fullPath), { recursive: true });
  if (typeof written === 'string') {
    const temporary = `${fullPath}.${randomUUID()}.tmp`;
    copyFileSync(written, temporary, constants.COPYFILE_FICLONE);
    renameSync(temporary, fullPath);
    return;
  }
  writeFileAtomicSync(fullPath, written, { mode, ifStill });
  if (written.length === content.length) setTime(taken);
}

/** The list of conversations is in the order of these times. */
const setTime = ({ fullPath, times: [writtenAt = 0] }: Taken): void =>
  utimesSync(fullPath, new Date(), new Date(writtenAt));
