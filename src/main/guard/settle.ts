import { randomUUID } from 'node:crypto';
import { constants, copyFileSync, mkdirSync, readFileSync, renameSync, utimesSync } from 'node:fs';
import { dirname } from 'node:path';

import { fileState, lastOwnState, writeFileAtomicSync } from '../../platform/files';
import { joinConversation } from './join-conversation';
import { type Circumstances, type Fate, fateOf, kindOf } from './rules';

/** A file of the program that is gone or was changed while a command ran. */
export interface Taken {
  path: string;
  fullPath: string;
  mode: number;
  /** When it was written before the command, in milliseconds. */
  writtenAt: number;
  /** The content, or the path of a file that holds it. */
  content: Uint8Array | string;
  /** Whether the last look has found it. */
  wasFound: boolean;
  /** Whether it has another time, and that not by the program itself. */
  wasTouched: boolean;
}

export interface Outcome {
  fate: Fate;
  /** What was written into the file, and its `fileState` since then. */
  written?: Uint8Array | string;
  state?: string;
}

/** Does with a file what the rules say. Throws when somebody else changes it at the same time. */
export function settle(taken: Taken, around: Circumstances): Outcome {
  const { path, fullPath, content, wasFound, wasTouched, writtenAt } = taken;
  const state = fileState(fullPath);
  // Perhaps by the program itself, which tells it before the next look.
  if (wasFound !== (state !== undefined)) throw new Error(`Somebody is changing ${path}`);
  const former = typeof content === 'string' ? readFileSync(content) : content;
  const now = state === undefined ? undefined : readFileSync(fullPath);
  const isConversation = kindOf(path) === 'conversation';
  if (isConversation && now?.subarray(0, former.length).equals(former)) {
    if (wasTouched && now.length === former.length) setTime(fullPath, writtenAt);
    return { fate: 'grows' };
  }
  if (now?.equals(former)) return { fate: 'stays' };
  const fate = fateOf({ path, former, now }, around);
  if (fate !== 'back' && fate !== 'grows') return { fate };
  const joined = now && isConversation && joinConversation(former.toString(), now.toString());
  if (now && isConversation && joined === undefined) return { fate };
  const written = joined ? Buffer.from(joined) : content;
  write(taken, written, state);
  return { fate, written, state: lastOwnState(fullPath) };
}

function write(
  { fullPath, mode, writtenAt, content }: Taken,
  written: Uint8Array | string,
  ifStill = '',
): void {
  mkdirSync(dirname(fullPath), { recursive: true });
  if (typeof written === 'string') {
    const temporary = `${fullPath}.${randomUUID()}.tmp`;
    copyFileSync(written, temporary, constants.COPYFILE_FICLONE);
    renameSync(temporary, fullPath);
    return;
  }
  writeFileAtomicSync(fullPath, written, { mode, ifStill });
  if (written.length === content.length) setTime(fullPath, writtenAt);
}

/** The list of conversations is in the order of these times. */
const setTime = (path: string, writtenAt: number): void => utimesSync(path, new Date(), new Date(writtenAt));
