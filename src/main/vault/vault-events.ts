import { posix } from 'node:path';

import type { VaultFileEvent } from '../../shared/types/notes';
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
  const removals = new Map<string, { path: string; timer: NodeJS.Timeout }>();
  const changes = new Map<string, NodeJS.Timeout>();

  const onAdd = (path: string, itemType: VaultFileEvent['itemType']) => {
    const key = `${itemType} ${posix.basename(path)}`;
    const removal = removals.get(key);
    if (!removal) return broadcast({ type: 'create', path, itemType });
    clearTimeout(removal.timer);
    removals.delete(key);
    broadcast({ type: 'move', path, oldPath: removal.path, itemType });
  };
  const onRemove = (path: string, itemType: VaultFileEvent['itemType']) => {
    const key = `${itemType} ${posix.basename(path)}`;
    const timer = setTimeout(() => {
      if (removals.get(key)?.timer === timer) removals.delete(key);
      broadcast({ type: 'delete', path, itemType });
    }, MOVE_TIMEOUT_MS);
    removals.set(key, { path, timer });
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
      for (const { timer } of removals.values()) clearTimeout(timer);
      for (const timer of changes.values()) clearTimeout(timer);
      removals.clear();
      changes.clear();
    },
  };
}
