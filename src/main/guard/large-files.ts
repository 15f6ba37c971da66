import {
  closeSync,
  constants,
  copyFileSync,
  linkSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  rmSync,
  statfsSync,
  statSync,
} from 'node:fs';

import { fileState } from '../../platform/files';
import { tryTo } from '../../shared/values';

/** What is larger than this is not kept. */
const MAX_KEPT_BYTES = 50_000_000;
const MAX_COPIES_BYTES = 500_000_000;
/** Of the free room of a disk copies take no more than this part. */
const MAX_PART = 1 / 20;

/**
 * Keeps pictures and other large files beside the snapshot, under the state that they had. A clone needs no room, but few file
 * systems can make one. A copy lasts as well; when there is no room for it, a hard link lasts until somebody writes into the
 * very file.
 */
export function openLargeFiles(folder: string) {
  const { bavail, bsize } = statfsSync(folder);
  let room = Math.min(MAX_COPIES_BYTES, bavail * bsize * MAX_PART);
  const copies = new Map<string, number>();
  /** The newest state that is kept of a file, by inode and size. */
  const newest = new Map<string, string>();

  const placeOf = (state: string) => `${folder}/${state.replaceAll(':', '-')}`;

  function copy(path: string, place: string): boolean {
    const size = statSync(path, { throwIfNoEntry: false })?.size ?? Infinity;
    if (size > room) return false;
    if (!tryTo(() => [copyFileSync(path, place)])) {
      rmSync(place, { force: true }); // half a copy
      return false;
    }
    room -= size;
    copies.set(place, size);
    return true;
  }

  /** The path of what still holds the content; undefined when nothing does. */
  function find(state: string): string | undefined {
    const [inode, size] = state.split(':');
    const found = fileState(placeOf(state));
    const [foundInode, foundSize] = found?.split(':') ?? [];
    const isLink = foundInode === inode;
    return foundSize === size && (!isLink || state.startsWith(`${found}:`)) ? placeOf(state) : undefined;
  }

  return {
    find,
    /**
     * Returns under which state: an earlier one when the file was only renamed or touched since. That of a file which cannot be
     * kept lacks the time of the last change of any kind, so that a moved one has the same.
     */
    keep(path: string, state: string): string {
      if (find(state)) return state; // the file itself may have just been deleted
      const file = state.split(':', 2).join(':');
      const earlier = newest.get(file) ?? '';
      const kept = find(earlier);
      if (kept && beginsWith(path, kept)) return earlier;
      newest.set(file, state);
      const place = placeOf(state);
      rmSync(place, { force: true });
      const clone = () => [copyFileSync(path, place, constants.COPYFILE_FICLONE_FORCE)];
      const link = () => [linkSync(path, place)];
      const mayKeep = Number(state.split(':')[1]) <= MAX_KEPT_BYTES;
      const isKept = mayKeep && (tryTo(clone) ?? (copy(path, place) || tryTo(link)));
      return isKept ? state : state.slice(0, state.lastIndexOf(':'));
    },
    /** Frees the room of all others. */
    keepOnly(states: readonly string[]): void {
      const places = new Set(states.map(placeOf));
      for (const name of readdirSync(folder)) {
        const place = `${folder}/${name}`;
        if (places.has(place)) continue;
        rmSync(place, { force: true });
        room += copies.get(place) ?? 0;
        copies.delete(place);
      }
    },
  };
}

/** Whether a file begins with all that another one held. `content` may be the path of a file that still holds it. */
export function beginsWith(path: string, content: Buffer | string): boolean {
  const text = typeof content === 'string' ? readFileSync(content) : content;
  const file = tryTo(() => openSync(path, 'r'));
  if (file === undefined) return false;
  try {
    const start = Buffer.alloc(text.length);
    return readSync(file, start, 0, text.length, 0) === text.length && start.equals(text);
  } finally {
    closeSync(file);
  }
}
