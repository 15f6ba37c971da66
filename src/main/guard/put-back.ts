import { randomUUID } from 'node:crypto';
import { mkdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

import { replaceFileSync } from '../../platform/files';
import { kindOf, type Rights, textToPutBack } from './rules';
import { type SnapshotStore, stateOf } from './snapshot-store';

/**
 * Gives a file of the program its text back if the rules say so; returns whether that was necessary. Throws when somebody else is
 * changing it.
 */
export function putBack(snapshot: SnapshotStore, path: string, rights: Rights): boolean {
  const known = kindOf(path) === 'person' ? undefined : snapshot.former.get(path);
  const former = known && snapshot.readWhole(path, known);
  if (!former) return false;
  const file = snapshot.files.get(path);
  const text = textToPutBack(path, former, file && snapshot.readWhole(path, file), rights);
  const fullPath = snapshot.fullPathOf(path);
  // The list of conversations is in the order of these times. A file with another text needs a new one, by which caches notice it.
  const setTime = (place: string) => utimesSync(place, new Date(), Number(known.state.split(':')[2]) / 1e9);
  if (!text) {
    if (file?.hash === known.hash && kindOf(path) === 'conversation') setTime(fullPath);
    return false;
  }
  mkdirSync(dirname(fullPath), { recursive: true });
  const temporary = `${fullPath}.${randomUUID()}.tmp`;
  try {
    writeFileSync(temporary, text, { mode: known.mode });
    if (text === former) setTime(temporary);
    const state = stateOf(temporary) ?? ''; // a change of the program's own that follows begins with it
    replaceFileSync(temporary, fullPath, { ifStill: file?.state.split(':', 3).join(':') ?? '' });
    if (text === former) snapshot.putSame(path, path, { ...known, state });
    else snapshot.putText(path, text, { ...known, state, isSettled: false });
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
  return true;
}
