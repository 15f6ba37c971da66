import { useMemo, useState } from 'react';

import type { MemoryItem } from '../../../../shared/types/memory';
import { reportUnsaved } from '../../lib/report-unsaved';
import type { MemoryActions } from './MemoryCard';
import type { useMemory } from './useMemory';

type Library = Pick<ReturnType<typeof useMemory>, 'update' | 'remove' | 'toggle'>;

/** Edited texts by memory id. Kept outside React: the view is unmounted when the person looks something up elsewhere. */
const drafts = new Map<string, string>();

/**
 * What the buttons of the cards do. One card at a time can be edited; a text that is neither saved nor cancelled is
 * there again when its card is opened again.
 */
export function useMemoryActions(
  { update, remove, toggle }: Library,
  openConversation: (id: string) => void,
) {
  const [editingId, setEditingId] = useState<string | null>(null);

  const actions = useMemo<MemoryActions>(() => {
    const close = (id: string) => {
      drafts.delete(id);
      setEditingId((open) => (open === id ? null : open));
    };
    return {
      edit: ({ id }) => setEditingId(id),
      keepDraft: ({ id }, text) => void drafts.set(id, text),
      save: async ({ id }, text) => {
        if (text.trim()) await update(id, text.trim()).then(() => close(id), reportUnsaved);
      },
      cancel: ({ id }) => close(id),
      remove: ({ id }) => remove(id).catch(reportUnsaved),
      toggle: ({ id }) => toggle(id).catch(reportUnsaved),
      openConversation,
    };
  }, [update, remove, toggle, openConversation]);

  const draftOf = ({ id, content }: MemoryItem) =>
    id === editingId ? (drafts.get(id) ?? content) : undefined;
  return { actions, editingId, draftOf };
}
