import { posix } from 'node:path';

import type { VaultFileEvent } from '../../shared/types/notes';
import type { FileChange } from './folder-watch-worker';

/** What appears under the same name this soon after something has gone was moved. */
const MOVE_MS = 150;
const SETTLE_MS = 300;

/**
 * Turns what happens to single files into what a person did: a removal and a new file into a move, and many changes
 * in a row into one.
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
    }, MOVE_MS);
    removals.set(key, { path, timer });
  };
  const onChange = (path: string) => {
    clearTimeout(changes.get(path));
    const timer = setTimeout(() => {
      changes.delete(path);
      broadcast({ type: 'change', path, itemType: 'file' });
    }, SETTLE_MS);
    changes.set(path, timer);
  };

  return {
    /** Paths are relative to the vault, with "/". */
    take({ type, path }: FileChange): void {
      if (type === 'change') onChange(path);
      else if (type === 'add' || type === 'addDir') onAdd(path, type === 'add' ? 'file' : 'dir');
      else onRemove(path, type === 'unlink' ? 'file' : 'dir');
    },
    /** What is still held back is never told. */
    stop(): void {
      for (const { timer } of removals.values()) clearTimeout(timer);
      for (const timer of changes.values()) clearTimeout(timer);
      removals.clear();
      changes.clear();
    },
  };
}
