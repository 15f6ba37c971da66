import type { Language } from '../../../../../shared/types/settings';
import type { ConversationActions } from './sidebar-props';
import type { SidebarText } from './sidebar-texts';

/** State and actions that the rows of the sidebar share. */
export interface SidebarState extends ConversationActions {
  language: Language;
  text: SidebarText;
  activeId: string | null;
  conversationPreviewLines: number;
  modelPresetMap: ReadonlyMap<string, string>;
  /** In the order in which they were chosen. */
  selectedIds: ReadonlySet<string>;
  toggleSelected: (id: string) => void;
  expandedGroups: ReadonlySet<string>;
  toggleGroup: (key: string) => void;
  /** The key of the row whose name is being edited. */
  editingKey: string | null;
  setEditingKey: (key: string | null) => void;
  onOpenProjectSettings: (project: string) => void;
}
