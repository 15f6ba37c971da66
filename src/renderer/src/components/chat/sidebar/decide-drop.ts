import { arrayMove } from '@dnd-kit/sortable';

import type { ConversationSummary } from '../../../../../shared/types/conversations';

/** Prefix that marks a folder as a drop target. */
export const FOLDER_DROP = 'folder:';

/** Result of a drop: another folder for the conversation, or another order of the pinned ones. */
export type Drop = { folderId: string } | { pinnedIds: string[] };

/** Undefined when it changes nothing: only folders take conversations, and only pinned ones can be put in order. */
export function decideDrop(
  draggedKey: string,
  targetKey: string | undefined,
  pinnedIds: string[],
): Drop | undefined {
  if (targetKey?.startsWith(FOLDER_DROP)) return { folderId: targetKey.slice(FOLDER_DROP.length) };
  const [from, to] = [pinnedIds.indexOf(draggedKey), pinnedIds.indexOf(targetKey ?? '')];
  if (from < 0 || to < 0 || from === to) return undefined;
  return { pinnedIds: arrayMove(pinnedIds, from, to) };
}

/** Applies a drop to the list, for the optimistic update. */
export const applyDrop = (
  conversations: ConversationSummary[],
  { drop, id }: { drop: Drop; id: string },
): ConversationSummary[] =>
  conversations.map((row) => {
    if ('folderId' in drop) return row.id === id ? { ...row, folderId: drop.folderId } : row;
    const place = drop.pinnedIds.indexOf(row.id);
    return place < 0 ? row : { ...row, pinnedOrder: place + 1 };
  });
