import { useCallback, useEffect, useEffectEvent, useState } from 'react';

import { findNode } from '../../../shared/note-tree';
import type { NoteTreeNode, VaultFileEvent } from '../../../shared/types/notes';

interface Choice {
  /** Where it has been since it was chosen, the last place last; empty when nothing is chosen. */
  places: string[];
  movedTo?: string;
}

/**
 * The path of the chosen note or folder, which stays chosen when it is moved or renamed, or a folder above it is. Also
 * returns the paths that it had before.
 */
export function useChosenPath(tree: NoteTreeNode[] | null) {
  const [{ places, movedTo }, setChoice] = useState<Choice>({ places: [] });
  const choose = useCallback((path: string | null) => setChoice({ places: path === null ? [] : [path] }), []);

  // The events come before the new tree. Once it has come, the new place counts, also when it is deleted after that.
  const path = places.at(-1) ?? null;
  const has = (one: string) => tree && findNode(tree, one);
  const isThere = path && movedTo && !has(path) && has(movedTo);
  if (isThere) setChoice({ places: [...places, movedTo] });
  const chosen = isThere ? movedTo : path;

  const follow = useEffectEvent((event: VaultFileEvent) => {
    if (!chosen) return;
    const moveTo = (target: string | null | undefined) => {
      // Unless another has been chosen meanwhile.
      if (target) setChoice((now) => (now.places === places ? { places, movedTo: target } : now));
    };
    moveTo(targetOf(chosen, event));
    const isGone = event.type === 'delete' && event.path === chosen;
    if (isGone) window.internal.findMovedNote(chosen).then(moveTo, () => {}); // it may only have another name
  });
  useEffect(() => window.api.onVaultFileEvent((event) => follow(event)), []);
  return [chosen, choose, places] as const;
}

/** Where the move of a note takes this note or folder. A renamed folder has no event of its own: all its notes move. */
function targetOf(chosen: string, { type, path, oldPath = '' }: VaultFileEvent): string | undefined {
  if (type !== 'move' || !`${oldPath}/`.startsWith(`${chosen}/`)) return undefined;
  const inside = oldPath.slice(chosen.length);
  return path.endsWith(inside) ? path.slice(0, path.length - inside.length) : undefined;
}
