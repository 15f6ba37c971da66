import { useCallback, useEffect, useEffectEvent, useState } from 'react';

import { findNode } from '../../../shared/note-tree';
import type { NoteTreeNode, VaultFileEvent } from '../../../shared/types/notes';

/** The path of the chosen note or folder, which stays chosen when it is moved or a folder above it is renamed. */
export function useChosenPath(tree: NoteTreeNode[] | null) {
  const [choice, setChoice] = useState<{ path: string | null; movedTo?: string }>({ path: null });
  const choose = useCallback((path: string | null) => setChoice({ path }), []);

  // The events come before the new tree.
  const { path, movedTo } = choice;
  const has = (one: string) => tree && findNode(tree, one);
  const chosen = path && movedTo && !has(path) && has(movedTo) ? movedTo : path;

  const follow = useEffectEvent((event: VaultFileEvent) => {
    const target = chosen && targetOf(chosen, event);
    if (target) setChoice({ path: chosen, movedTo: target });
  });
  useEffect(() => window.api.onVaultFileEvent((event) => follow(event)), []);
  return [chosen, choose] as const;
}

/** Where the move of a note takes this note or folder. A renamed folder has no event of its own: all its notes move. */
function targetOf(chosen: string, { type, path, oldPath = '' }: VaultFileEvent): string | undefined {
  if (type !== 'move' || !`${oldPath}/`.startsWith(`${chosen}/`)) return undefined;
  const inside = oldPath.slice(chosen.length);
  return path.endsWith(inside) ? path.slice(0, path.length - inside.length) : undefined;
}
