import { rmSync } from 'node:fs';

import type { OwnChange } from '../../platform/files';
import { tryTo } from '../../shared/values';
import { isGuarded } from './guarded-files';
import { joinConversation, kindOf } from './rules';
import { isText, type SnapshotStore } from './snapshot-store';

/** A change of the program's own, as far as another thread can know it. */
export type ToldChange = Omit<OwnChange, 'path'>;

export const isDeletion = ({ after, text, added }: ToldChange): boolean =>
  (after ?? text ?? added) === undefined;

/**
 * Takes into the snapshot what the program itself has changed, so that it is not taken for the work of a command. Returns whether
 * a command had changed the file before that, whose former text may be lost now.
 */
export function takeOwnChange(snapshot: SnapshotStore, path: string, change: ToldChange): boolean {
  const { before, after } = change;
  const known = snapshot.files.get(path);
  const isTaken = known !== undefined && before !== undefined && !known.state.startsWith(`${before}:`);
  if (isDeletion(change)) {
    // What a command has taken from the file before is still needed: a note goes to the backups, a damaged list comes back.
    if (!isTaken) forget(snapshot, path);
    return false;
  }
  if (!isGuarded(path)) return false;
  // The very text that was written: a moment later the file may hold that of a command.
  const written = writtenText(snapshot, path, change);
  if (written && isText(path, written.length)) {
    const isIts = after?.split(':')[1] === String(written.length); // a command may be writing it already
    const state = `${isIts ? after : `0:${written.length}:0`}:`;
    snapshot.putText(path, written, { state, mode: known?.mode ?? 0o600, isSettled: false });
  } else if (tryTo(() => snapshot.take(path)) === false) snapshot.forget(path);
  return isTaken && kindOf(path) !== 'conversation';
}

/** Undefined when only the disk tells it. */
function writtenText(snapshot: SnapshotStore, path: string, { text, added }: ToldChange): Buffer | undefined {
  const written = text === undefined ? undefined : Buffer.from(text);
  const known = snapshot.files.get(path);
  const earlier = known && kindOf(path) === 'conversation' ? snapshot.readWhole(path, known) : undefined;
  if (earlier && added !== undefined) return Buffer.concat([earlier, Buffer.from(added)]);
  return (earlier && written && joinConversation(earlier, written)) ?? written;
}

function forget(snapshot: SnapshotStore, path: string): void {
  for (const one of snapshot.files.keys()) {
    if (one !== path && !one.startsWith(`${path}/`)) continue;
    // The last look may have put it back a moment after it was deleted. A list may have been written anew since.
    if (kindOf(one) === 'conversation') rmSync(snapshot.fullPathOf(one), { force: true });
    snapshot.forget(one);
  }
}
