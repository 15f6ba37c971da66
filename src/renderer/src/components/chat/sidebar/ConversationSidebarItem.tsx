/*
 * Shows one conversation as a sortable row that can be opened, selected, renamed, pinned, deleted
 * or dragged. What the rows have in common, such as the selection and the key of the edited row,
 * comes from the SidebarState; the row keeps no state of its own for it. Changes to the
 * conversation go to the functions of useConversationList, and their failures to reportUnsaved.
 */
import { useSortable } from '@dnd-kit/sortable';
import { Pencil, Pin, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';

import { sayTitle } from '../../../../../shared/placeholder-titles';
import type { ConversationSummary } from '../../../../../shared/types/conversations';
import {
  deleteConversation,
  pinConversation,
  renameConversation,
  unpinConversation,
} from '../../../hooks/chat/useConversationList';
import { useNow } from '../../../hooks/useNow';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { Checkbox } from '../../ui/Checkbox';
import { AgentCard } from './AgentCard';
import { confirmDeletion } from './confirm-deletion';
import { type ActivityLevel, getActivityLevel } from './conversation-age';
import { NameField } from './NameField';
import { focusRowOf } from './row-focus';
import type { SidebarState } from './sidebar-state';
import { RowAction, SidebarRow } from './SidebarRow';

/**
 * What a group can set for its rows; the item supplies a fallback where one of these is left out.
 */
export interface ItemOptions {
  /** Unique key of the row: the same conversation can be in several groups. */
  rowKey?: string;
  isNested?: boolean;
  /**
   * Without it, the level is computed from updatedAt and the current time.
   */
  activityLevel?: ActivityLevel;
  /** Replaces the pin button. */
  firstAction?: ReactNode;
}

interface ConversationSidebarItemProps extends ItemOptions {
  conversation: ConversationSummary;
  sidebar: SidebarState;
}

/** Row of a conversation in the list, with its actions. */
export function ConversationSidebarItem({
  conversation,
  sidebar,
  rowKey = conversation.id,
  isNested,
  activityLevel,
  firstAction,
}: ConversationSidebarItemProps) {
  const { id, title, isPinned, lastModelId, updatedAt } = conversation;
  const now = useNow();
  const { text, activeId, selectedIds, toggleSelected, setEditingKey } = sidebar;
  // One selected conversation anywhere puts all rows into selection mode, with checkboxes and a
  // different meaning of a click.
  const isSelecting = selectedIds.size > 0;
  // Compared by row key, not by conversation id, so that a conversation listed in two groups opens
  // only one name field.
  const isEditing = sidebar.editingKey === rowKey;
  // The conversation travels along as data because the row key may differ from its id.
  const { setNodeRef, listeners, transform, transition, isDragging } = useSortable({
    id: rowKey,
    data: { conversation },
    disabled: { draggable: isEditing }, // dragging in the name field selects text
    animateLayoutChanges: () => false, // no animation: the row already is where it was dropped
  });

  // Closes the field in any case. Null after Escape and an empty name both leave the title as it
  // was.
  const endEditing = (name: string | null) => {
    setEditingKey(null);
    if (name) renameConversation(id, name).catch(reportUnsaved);
  };
  /** The button appears under the pointer in place of the date, so a click may not be meant for it. */
  const deleteAfterQuestion = async (button: Element) => {
    focusRowOf(button);
    // Nothing is deleted unless the question is confirmed. The click handler discards this
    // promise, so a failed deletion has to be caught here.
    if (await confirmDeletion(title)) await deleteConversation(id).catch(reportUnsaved);
  };

  // Only the vertical part of the transform is used, so a row does not shift sideways while
  // sorting. The data attributes become undefined instead of false, because React would write
  // false into the page as text and a selector for the mere attribute would match.
  return (
    <SidebarRow
      rowKey={rowKey}
      label={sayTitle(title, sidebar.language)}
      isNested={isNested}
      isCurrent={id === activeId}
      ref={setNodeRef}
      style={{ transform: transform ? `translateY(${transform.y}px)` : undefined, transition }}
      data-activity={activityLevel ?? getActivityLevel(updatedAt, now)}
      data-selected={selectedIds.has(id) || undefined}
      data-dragging={isDragging || undefined}
      {...listeners}
      onClick={(event) => {
        // With nothing selected, a click on a opens it, and a Shift click selects it. From then on
        // a plain click on b selects b as well, until the last row is deselected and clicks open
        // conversations again.
        if (event.shiftKey || isSelecting) toggleSelected(id);
        else sidebar.onSelect(id);
      }}
      onContextMenu={(event) => !isEditing && sidebar.onContextMenu?.(event, conversation)}
      actions={
        isEditing
          ? undefined
          : () => (
              <>
                {firstAction ?? (
                  <RowAction
                    label={isPinned ? text.unpinTooltip : text.pinTooltip}
                    onClick={() =>
                      void (isPinned ? unpinConversation : pinConversation)(id).catch(reportUnsaved)
                    }
                  >
                    <Pin className={isPinned ? 'fill-current' : undefined} />
                  </RowAction>
                )}
                <RowAction label={text.renameTooltip} onClick={() => setEditingKey(rowKey)}>
                  <Pencil />
                </RowAction>
                <RowAction
                  label={text.deleteTooltip}
                  onClick={({ currentTarget }) => void deleteAfterQuestion(currentTarget)}
                >
                  <Trash2 className="text-destructive" />
                </RowAction>
              </>
            )
      }
    >
      {isSelecting && (
        <Checkbox
          className="mt-1.75"
          aria-label={sayTitle(title, sidebar.language)}
          tabIndex={-1}
          checked={selectedIds.has(id)}
          onCheckedChange={() => toggleSelected(id)}
        />
      )}
      <AgentCard
        conversation={conversation}
        providerPresetId={sidebar.modelPresetMap.get(lastModelId ?? '')}
        previewLines={sidebar.conversationPreviewLines}
        nameField={
          isEditing ? (
            <NameField rowKey={rowKey} value={title} label={text.renameTooltip} onEnd={endEditing} />
          ) : undefined
        }
      />
    </SidebarRow>
  );
}
