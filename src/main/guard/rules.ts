import { extname } from 'node:path';

import { tryTo } from '../../shared/values';

/**
 * The rules of the guard. Before a command that may write, a snapshot outside the vault knows every file. What happens
 * afterwards depends on whose the file is:
 *
 * - person: notes and all other files of the vault, skills, and the pictures and recordings that the agent has made. Whatever
 *   is done to them stays done. What no file holds any more goes to the backups.
 * - record, conversation: what the program itself writes down in `.marigrove`. What is gone or damaged comes back. What was
 *   changed stays changed, with its former text in the backups; but conversations only grow, so missing lines are added again.
 * - backup: never changes. What is gone comes back.
 *
 * What a command names there, it may delete, and all but backups it may change. To name `.marigrove` is not enough to change
 * something, or to delete backups. What a person has deleted stays deleted, on all computers.
 */
type Kind = 'person' | 'record' | 'conversation' | 'backup';

export const OWN_FOLDER = '.marigrove';

/** Below `.marigrove`. `git-files.ts` keeps them out of git. */
const RECORDS =
  /^(?:\.git(?:ignore|attributes)$|(?:canvas|channels|deletions|tts-providers)\/|(?:folders|system-prompt-custom|memories\/store)\.json$)/;

export function kindOf(path: string): Kind {
  if (!path.startsWith(`${OWN_FOLDER}/`)) return 'person';
  const name = path.slice(OWN_FOLDER.length + 1);
  if (name.startsWith('backups/')) return 'backup';
  if (/^sessions\/.*\.jsonl$/.test(name)) return 'conversation';
  return RECORDS.test(name) ? 'record' : 'person';
}

/** A file that is not what it was before the command. */
export interface Change {
  path: string;
  former: Uint8Array;
  /** Undefined when the file is gone. */
  now?: Uint8Array;
}

/** What a command names below `.marigrove`, as the beginnings of paths; "" for the folder itself. */
export interface Named {
  toChange: readonly string[];
  toDelete: readonly string[];
}

export interface Circumstances {
  named: readonly Named[];
  /** Whether a person has deleted it on another computer. */
  isDeletedElsewhere: (path: string) => boolean;
  /** Whether the guard itself has taken it out of the way of git. */
  hasSteppedAside: (path: string) => boolean;
  /** What git says of it, where it has conversations in its commits. */
  fateInGit?: (change: Change) => Fate | undefined;
}

/**
 * - stays: as the command has left it. What no file holds any more needs a backup.
 * - in git: the same, but git holds the former text and gives it back.
 * - back: the file gets its former text again.
 * - grows: the conversation gets the lines again that it lacks.
 * - waits: for the end of what git is doing.
 */
export type Fate = 'stays' | 'in git' | 'back' | 'grows' | 'waits';

export function fateOf(change: Change, around: Circumstances): Fate {
  const { path, now, former } = change;
  const { named, isDeletedElsewhere, hasSteppedAside, fateInGit } = around;
  const kind = kindOf(path);
  if (kind === 'person') return 'stays';
  const isBackup = kind === 'backup';
  const isFolderEnough = !now && !isBackup;
  const isNamed = named
    .flatMap(({ toChange, toDelete }) => (now ? toChange : toDelete))
    .some((name) => (name || isFolderEnough) && path.startsWith(`${OWN_FOLDER}/${name}`));
  if (now ? isNamed && !isBackup : isNamed || isDeletedElsewhere(path)) return 'stays';
  const inGit = fateInGit?.(change);
  if (inGit && (inGit !== 'waits' || !hasSteppedAside(path))) return inGit;
  if (kind === 'conversation') return now ? 'grows' : 'back';
  const mayChange = !isBackup && !hasSteppedAside(path);
  return mayChange && now && !isDamaged(path, former, now) ? 'stays' : 'back';
}

function isDamaged(path: string, former: Uint8Array, now: Uint8Array): boolean {
  const isJson = (text: Uint8Array) => tryTo(() => [JSON.parse(Buffer.from(text).toString())]) !== undefined;
  if (now.length === 0) return former.length > 0;
  return extname(path) === '.json' && isJson(former) && !isJson(now);
}
