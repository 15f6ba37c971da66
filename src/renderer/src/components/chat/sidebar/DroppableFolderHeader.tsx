/*
 * Shows a folder as a group header that conversations can be dropped on, with actions to start a
 * conversation in it, rename it or delete it. Folding and name editing live in the shared
 * SidebarState, while a drop is only highlighted here and handled by the surrounding drag area.
 */
import { useDroppable } from '@dnd-kit/core';
import { Folder, FolderOpen, Pencil, Plus, Trash2 } from 'lucide-react';

import type { ConversationFolder } from '../../../../../shared/types/conversations';
import { deleteFolder, renameFolder } from '../../../hooks/chat/useConversationList';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { FOLDER_DROP } from './decide-drop';
import { GroupHeader } from './GroupHeader';
import { NameField } from './NameField';
import type { SidebarState } from './sidebar-state';
import { RowAction } from './SidebarRow';

interface DroppableFolderHeaderProps {
  folder: ConversationFolder;
  sidebar: SidebarState;
}

export function DroppableFolderHeader({ folder: { id, name }, sidebar }: DroppableFolderHeaderProps) {
  const { text, editingKey, setEditingKey, expandedGroups, toggleGroup } = sidebar;
  // One key serves as drop target, list row and edited row. The prefix marks it as a folder;
  // expandedGroups and the folder functions take the bare id.
  const rowKey = FOLDER_DROP + id;
  const isOpen = expandedGroups.has(id);
  const isEditing = editingKey === rowKey;
  const { setNodeRef, isOver } = useDroppable({ id: rowKey });

  // A null, empty or unchanged name closes the field without a request, so leaving the field
  // untouched stores nothing.
  const endEditing = (newName: string | null) => {
    setEditingKey(null);
    if (newName && newName !== name) renameFolder(id, newName).catch(reportUnsaved);
  };
  // Clicks do not fold the folder while its name is being edited, since the field lies inside the
  // clickable row.
  return (
    <GroupHeader
      rowKey={rowKey}
      label={name}
      icon={isOpen ? <FolderOpen aria-hidden /> : <Folder aria-hidden />}
      isOpen={isOpen}
      ref={setNodeRef}
      data-drop-target={isOver || undefined}
      onClick={() => isEditing || toggleGroup(id)}
      nameField={
        isEditing ? (
          <NameField rowKey={rowKey} value={name} label={text.renameFolder} onEnd={endEditing} />
        ) : undefined
      }
      actions={
        isEditing
          ? undefined
          : () => (
              <>
                <RowAction label={text.newTooltip} onClick={() => sidebar.onNewInFolder(id)}>
                  <Plus />
                </RowAction>
                <RowAction label={text.renameFolder} onClick={() => setEditingKey(rowKey)}>
                  <Pencil />
                </RowAction>
                <RowAction
                  label={text.deleteFolder}
                  onClick={() => void deleteFolder(id).catch(reportUnsaved)}
                >
                  <Trash2 className="text-destructive" />
                </RowAction>
              </>
            )
      }
    />
  );
}
