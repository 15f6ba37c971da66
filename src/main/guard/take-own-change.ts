import { rmSync } from 'node:fs';

import type { OwnChange } from '../../platform/files';
import { tryTo } from '../../shared/values';
import { backUpLost, type Backup } from './back-up-lost';
import { fullPathOf, isGuarded, keptAs } from './guarded-files';
import { joinConversation } from './join-conversation';
import { hashOf, type ReadFile, readFile } from './read-files';
import { kindOf } from './rules';
import { type KnownFile, type SnapshotStore, toKnown } from './snapshot-store';

/** A change of the program's own, as far as another thread can know it. */
export type ToldChange = Omit<OwnChange, 'path'>;

interface Place {
  vault: string;
  /** The folder for copies and hard links. */
  links: string;
  snapshot: SnapshotStore;
  files: Map<string, KnownFile>;
}

/**
 * Takes into the snapshot what the program itself has changed, so that it is not taken for the work of a command. Returns the
 * backup of what a command had taken from the file before that.
 */
export async function takeOwnChange(
  place: Place,
  path: string,
  { before, after, text, added }: ToldChange,
): Promise<Backup[]> {
  const { vault, snapshot, files } = place;
  const known = files.get(path);
  const isTaken = known && before !== undefined && !isInState(known, before);
  if ((after ?? text ?? added) === undefined) {
    if (isTaken) return []; // a damaged file that was set aside
    for (const one of files.keys()) {
      if (one !== path && !one.startsWith(`${path}/`)) continue;
      // The last update may have put it back a moment after it was deleted.
      if (kindOf(one) === 'conversation') rmSync(fullPathOf(vault, one), { force: true });
      files.delete(one);
      snapshot.dropFile(one);
    }
    return [];
  }
  if (!isGuarded(path)) return [];
  if (known && added !== undefined) {
    files.set(path, { ...known, added: (known.added ?? '') + added, state: after, isUnsettled: true });
    return [];
  }
  const file = ownFileOf(place, path, known, text);
  if (!file) return [];
  const isLost = isTaken && known.hash !== file.hash && kindOf(path) !== 'conversation';
  const backups = isLost ? await backUpFormer(place, path, known) : [];
  snapshot.put(file, known);
  files.set(path, { ...toKnown(file), isUnsettled: true, state: after });
  return backups;
}

async function backUpFormer(
  { vault, snapshot, files }: Place,
  path: string,
  known: KnownFile,
): Promise<Backup[]> {
  files.delete(path); // it does not hold that text any more
  const taken = { files: new Map([[path, known]]), current: files, changed: new Map(), isNextRunning: true };
  return (await backUpLost({ vault, snapshot, ...taken }, [path])).backups;
}

/** What the program has written, also when a command has written over it a moment later. */
function ownFileOf(
  { vault, links, snapshot }: Place,
  path: string,
  known: KnownFile | undefined,
  text: string | Uint8Array | undefined,
): ReadFile | undefined {
  const content = text === undefined ? undefined : Buffer.from(text);
  if (!content || keptAs(path, content.length) !== 'text') return tryTo(() => readFile(vault, links, path));
  const earlier = known && kindOf(path) === 'conversation' ? snapshot.read(known) : undefined;
  const joined = earlier && joinConversation(earlier.toString(), content.toString());
  const whole = joined === undefined ? content : Buffer.from(joined);
  const times = [Date.now(), 0, whole.length, 0];
  return { path, mode: known?.mode ?? 0o600, hash: hashOf(whole), text: whole, times };
}

/** Whether nobody has written the file since the snapshot knows it, by its `fileState`. */
function isInState({ state, times }: KnownFile, asked: string): boolean {
  if (state !== undefined) return state === asked;
  const [inode, size, nanoseconds] = asked.split(':').map(Number);
  const [modifiedAt = 0, , knownSize, knownInode] = times;
  return inode === knownInode && size === knownSize && Math.abs((nanoseconds ?? 0) / 1e6 - modifiedAt) < 0.01;
}
