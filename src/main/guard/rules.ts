import { extname } from 'node:path';

import { parseRecord, tryTo } from '../../shared/values';

/**
 * The rules of the guard. Before a command that may write, a snapshot outside the vault knows every file. Afterwards a text that
 * no file holds any more, apart from earlier backups, goes to the backups. What else happens depends on whose the file is:
 *
 * - person: notes, memories, skills, pictures and all other files. They stay as the command has left them.
 * - record: lists, canvases and settings of the program in `.marigrove`. They come back when they are gone or damaged.
 * - conversation: only grows, so missing lines come back.
 * - backup: never changes, so it comes back as it was. Only a command that does nothing else may delete backups.
 *
 * With records and conversations a command may do what it wants if it names them by their path.
 */
type Kind = 'person' | 'record' | 'conversation' | 'backup';

export const OWN_FOLDER = '.marigrove';

const RECORDS =
  /^(?:\.gitignore$|(?:canvas|channels|tts-providers)\/|(?:folders|system-prompt-custom|memories\/store)\.json$)/;

export function kindOf(path: string): Kind {
  if (!path.startsWith(`${OWN_FOLDER}/`)) return 'person';
  const name = path.slice(OWN_FOLDER.length + 1);
  if (name.startsWith('backups/')) return 'backup';
  if (/^sessions\/.*\.jsonl$/.test(name)) return 'conversation';
  return RECORDS.test(name) ? 'record' : 'person';
}

export interface Rights {
  /** What the command names below `.marigrove`, as the beginnings of paths. */
  named: readonly string[];
  mayDeleteBackups: boolean;
}

/** The text that a file has to get back after a command; undefined when it stays as it is. `now` is undefined when it is gone. */
export function textToPutBack(
  path: string,
  former: Buffer,
  now: Buffer | undefined,
  { named, mayDeleteBackups }: Rights,
): Buffer | undefined {
  const kind = kindOf(path);
  if (kind === 'person' || now?.equals(former)) return undefined;
  if (kind === 'backup') return !now && mayDeleteBackups ? undefined : former;
  if (named.some((name) => path.startsWith(`${OWN_FOLDER}/${name}`))) return undefined;
  if (!now) return former;
  if (kind === 'conversation') return joinConversation(former, now);
  return isDamaged(path, former, now) ? former : undefined;
}

function isDamaged(path: string, former: Buffer, now: Buffer): boolean {
  const isJson = (text: Buffer) => tryTo(() => [JSON.parse(text.toString())]) !== undefined;
  return now.length === 0 || (extname(path) === '.json' && isJson(former) && !isJson(now));
}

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
  const ids = new Set(known.map((line) => parseRecord(line)?.id));
  const added = found.filter((line) => {
    const { type, id } = parseRecord(line) ?? {};
    return type !== 'session' && typeof id === 'string' && !ids.has(id); // a second header would give it another id
  });
  return Buffer.from([...known, ...added].map((line) => `${line}\n`).join(''));
}
