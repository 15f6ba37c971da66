/*
 * Shows a row that turns into a name field when clicked and creates a folder from the name
 * entered.
 */
import { Plus } from 'lucide-react';

import { createFolder } from '../../../hooks/chat/useConversationList';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { NameField } from './NameField';
import type { SidebarState } from './sidebar-state';
import { SidebarRow } from './SidebarRow';

/**
 * Both the key of the row and the value of editingKey that opens its field, so it must differ from
 * the other row keys.
 */
export const NEW_FOLDER = 'new-folder';

export function NewFolderControl({ sidebar }: { sidebar: SidebarState }) {
  const { text, editingKey, setEditingKey } = sidebar;
  // Leaving the field empty or pressing Escape brings the label back and creates nothing.
  const endEditing = (name: string | null) => {
    setEditingKey(null);
    if (name) createFolder(name).catch(reportUnsaved);
  };
  return (
    <SidebarRow rowKey={NEW_FOLDER} label={text.newFolder} onClick={() => setEditingKey(NEW_FOLDER)}>
      <div className="list-group text-faint">
        <Plus aria-hidden />
        {editingKey === NEW_FOLDER ? (
          <NameField
            isNew
            rowKey={NEW_FOLDER}
            label={text.newFolder}
            placeholder={text.newFolder}
            onEnd={endEditing}
          />
        ) : (
          <span className="truncate">{text.newFolder}</span>
        )}
      </div>
    </SidebarRow>
  );
}
