/*
 * Turns the changes from useMemory into handlers for the cards and tracks which card is being
 * edited. Failures are reported here, so the cards need not catch them.
 */
import { useMemo, useState } from 'react';

import type { MemoryItem } from '../../../../shared/types/memory';
import { reportUnsaved } from '../../lib/report-unsaved';
import type { MemoryActions } from './MemoryCard';
import type { useMemory } from './useMemory';

type Library = Pick<ReturnType<typeof useMemory>, 'update' | 'remove' | 'toggle'>;

/** What the buttons of the cards do. One card at a time can be edited. */
export function useMemoryActions(
  { update, remove, toggle }: Library,
  openConversation: (id: string) => void,
) {
  const [editingId, setEditingId] = useState<string | null>(null);

  // Memoized so that the cards get the same object until one of the functions changes.
  const actions = useMemo<MemoryActions>(() => {
    // Closes only its own card: if B was opened while A was still saving, B stays open.
    const close = ({ id }: MemoryItem) => setEditingId((open) => (open === id ? null : open));
    return {
      edit: ({ id }) => setEditingId(id),
      save: async (memory, text) => {
        // False tells the card that nothing was saved; the editor stays open.
        if (!text.trim()) return false;
        try {
          await update(memory.id, text.trim());
        } catch (error) {
          reportUnsaved(error);
          return false;
        }
        close(memory);
        return true;
      },
      cancel: close,
      remove: (memory) => remove(memory).catch(reportUnsaved),
      toggle: ({ id }) => toggle(id).catch(reportUnsaved),
      openConversation,
    };
  }, [update, remove, toggle, openConversation]);

  return { actions, editingId };
}
