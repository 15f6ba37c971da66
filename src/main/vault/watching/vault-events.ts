import { posix } from 'node:path';

import type { VaultFileEvent } from '../../../shared/types/notes';
import type { FileChange } from './folder-watch-worker';

/**
 * A file that appears this soon after one of the same name was deleted counts as moved. The file watcher reports a new
 * file 300 to 400 ms after it was written, but a deletion after 100.
 */
const MOVE_TIMEOUT_MS = 600;
const CHANGE_DEBOUNCE_MS = 300;

/**
 * Combines low-level file events: a deletion and a creation of the same name become a move, and repeated changes of a
 * file are debounced to one event.
 */
export function createVaultEvents(broadcast: (event: VaultFileEvent) => void) {
  /** The timers of deleted paths, grouped by kind and name. */
  const removals = new Map<string, Map<string, NodeJS.Timeout>>();
  const changes = new Map<string, NodeJS.Timeout>();

  const takeRemoval = (key: string, path: string) => {
    const group = removals.get(key);
    clearTimeout(group?.get(path));
    group?.delete(path);
    if (group?.size === 0) removals.delete(key);
  };
  const onAdd = (path: string, itemType: VaultFileEvent['itemType']) => {
    const key = `${itemType} ${posix.basename(path)}`;
    const oldPath = findOldPath(path, [...(removals.get(key)?.keys() ?? [])]);
    if (oldPath === undefined) return broadcast({ type: 'create', path, itemType });
    takeRemoval(key, oldPath);
    if (oldPath === path) return broadcast({ type: 'change', path, itemType }); // replaced by a new version
    broadcast({ type: 'move', path, oldPath, itemType });
  };
  const onRemove = (path: string, itemType: VaultFileEvent['itemType']) => {
    const key = `${itemType} ${posix.basename(path)}`;
    takeRemoval(key, path);
    const timer = setTimeout(() => {
      takeRemoval(key, path);
      broadcast({ type: 'delete', path, itemType });
    }, MOVE_TIMEOUT_MS);
    removals.set(key, (removals.get(key) ?? new Map()).set(path, timer));
  };
  const onChange = (path: string) => {
    clearTimeout(changes.get(path));
    const timer = setTimeout(() => {
      changes.delete(path);
      broadcast({ type: 'change', path, itemType: 'file' });
    }, CHANGE_DEBOUNCE_MS);
    changes.set(path, timer);
  };

  return {
    /** Paths are relative to the vault, with "/". */
    handle({ type, path }: FileChange): void {
      if (type === 'change') onChange(path);
      else if (type === 'add' || type === 'addDir') onAdd(path, type === 'add' ? 'file' : 'dir');
      else onRemove(path, type === 'unlink' ? 'file' : 'dir');
    },
    /** Drops all pending events. */
    stop(): void {
      for (const group of removals.values()) for (const timer of group.values()) clearTimeout(timer);
      for (const timer of changes.values()) clearTimeout(timer);
      removals.clear();
      changes.clear();
    },
  };
}

/**
 * The one of these deleted paths, all with the name of the new one, that was moved there. In a renamed folder several
 * files may have the same name, so the path with the fewest other folders counts, and none when that leaves a choice.
 */
function findOldPath(path: string, removed: string[]): string | undefined {
  const found = removed
    .map((from) => ({ from, distance: countOtherFolders(from, path) }))
    .toSorted((a, b) => a.distance - b.distance);
  return found[0]?.distance === found[1]?.distance ? undefined : found[0]?.from;
}

function countOtherFolders(from: string, to: string): number {
  const [old, now] = [from.split('/'), to.split('/')];
  while (old.length > 0 && old.at(-1) === now.at(-1)) {
    old.pop();
    now.pop();
  }
  while (old.length > 0 && old[0] === now[0]) {
    old.shift();
    now.shift();
  }
  return old.length + now.length;
}
