/*
 * Shows the menu for one conversation at the pointer and carries out the chosen action. Simple
 * actions call the conversation list functions directly, while tags, renaming and deletion first
 * ask in a dialog and write only after a usable answer. The menu works on the conversation as
 * passed in and keeps no copy of the changes it makes. It is open for as long as it is mounted, so
 * closing means that the parent removes it.
 */
import { Archive, ArchiveRestore, Download, Folder, Pencil, Pin, PinOff, Tag, Trash2 } from 'lucide-react';
import { useState } from 'react';

import type { ConversationFolder, ConversationSummary } from '../../../../../shared/types/conversations';
import {
  batchAddTags,
  batchArchive,
  deleteConversation,
  moveToFolder,
  pinConversation,
  removeTag,
  renameConversation,
  unarchiveConversation,
  unpinConversation,
} from '../../../hooks/chat/useConversationList';
import { useText } from '../../../lib/language';
import { reportUnsaved } from '../../../lib/report-unsaved';
import { returnFocus } from '../../../lib/return-focus';
import { toStylePixels } from '../../../lib/style-pixels';
import { askText } from '../../ui/ask';
import { DropdownMenu, MenuItem, MenuSeparator, MenuSub } from '../../ui/Menu';
import { confirmDeletion } from '../sidebar/confirm-deletion';
import { splitTags } from '../sidebar/split-tags';
import { exportConversation } from './export-conversation';
import { quietly } from './quietly';

/**
 * Both languages need the same keys, because the component reads them without a fallback.
 */
const TEXT = {
  en: {
    pin: 'Pin',
    unpin: 'Unpin',
    moveToFolder: 'Move to folder',
    noFolder: 'No folder',
    addTag: 'Add tag',
    removeTag: 'Remove tag',
    tagPlaceholder: 'Tag name (comma-separated)...',
    rename: 'Rename',
    renameTitle: 'Rename conversation:',
    export: 'Export Markdown',
    archive: 'Archive',
    unarchive: 'Unarchive',
    delete: 'Delete',
  },
  zh: {
    pin: '置顶',
    unpin: '取消置顶',
    moveToFolder: '移到文件夹',
    noFolder: '无文件夹',
    addTag: '添加标签',
    removeTag: '移除标签',
    tagPlaceholder: '标签名（逗号分隔）...',
    rename: '重命名',
    renameTitle: '重命名对话：',
    export: '导出 Markdown',
    archive: '归档',
    unarchive: '取消归档',
    delete: '删除',
  },
};

/** Size that is reserved for the menu, so that it stays inside the window. */
const WIDTH = 200;
const HEIGHT = 300;

interface ConversationContextMenuProps {
  /**
   * Window coordinates as a mouse event gives them; they are converted before being used as style
   * values.
   */
  x: number;
  y: number;
  /** Snapshot from when the menu was opened. */
  conversation: ConversationSummary;
  folders: ConversationFolder[];
  /**
   * Has to unmount the menu: `open` is fixed to true below, so nothing else makes it disappear.
   */
  onClose: () => void;
}

/** Context menu of a conversation in the list. */
export function ConversationContextMenu({
  x,
  y,
  conversation: { id, title, isPinned, isArchived, tags = [] },
  folders,
  onClose,
}: ConversationContextMenuProps) {
  const text = useText(TEXT);
  // The initializer runs in the first render, before the menu takes the focus, and the element is
  // kept from then on. Read at closing time, `document.activeElement` could be an item of the menu
  // itself.
  const [opener] = useState(() => document.activeElement);
  // Offers the present tags as editable text, so `['tea', 'work']` appears as "tea, work". The
  // answer is split again by `splitTags`.
  const askForTags = async () => {
    const answer = await askText(`sidebar-name:tags-of-${id}`, {
      title: text.addTag,
      description: text.tagPlaceholder,
      value: tags.join(', '),
    });
    // A dialog without an answer is treated like an empty text, and a list without tags writes
    // nothing.
    const wanted = splitTags(answer ?? '');
    if (wanted.length > 0) await batchAddTags([id], wanted);
  };
  // Surrounding spaces are cut, so "  Tea " becomes "Tea". A dismissed dialog and a title of
  // nothing but spaces both leave the old title.
  const rename = async () => {
    const answer = await askText(`sidebar-name:${id}`, { title: text.renameTitle, value: title });
    if (answer?.trim()) await renameConversation(id, answer.trim());
  };
  // The deletion waits for the confirmation, which shows the title from when the menu was opened.
  const askBeforeDeleting = async () => {
    if (await confirmDeletion(title)) await deleteConversation(id);
  };

  // Window size and pointer are converted first, because the reserved size is in style pixels. In
  // a window 1000 wide and 800 high, a click at 900, 100 gives left = min(900, 800) = 800 and top
  // = min(100, 500) = 100: the menu moves left but keeps its height.
  const place = {
    left: Math.min(toStylePixels(x), toStylePixels(window.innerWidth) - WIDTH),
    top: Math.min(toStylePixels(y), toStylePixels(window.innerHeight) - HEIGHT),
  };
  // `onOpenChange` calls `onClose` only for a change to closed. The batch functions take lists,
  // hence the `[id]`. Failures of the export go to `reportUnsaved`, while the other actions run
  // through `quietly`.
  return (
    <DropdownMenu
      open
      onOpenChange={(open) => open || onClose()}
      trigger={<span className="pointer-events-none fixed" style={place} />}
      sideOffset={0}
      onCloseAutoFocus={(event) => {
        // Without this the menu would move the focus to its trigger; it goes back to the element
        // that had it before the menu opened.
        event.preventDefault(); // the trigger is only an invisible anchor
        returnFocus(opener);
      }}
    >
      <MenuItem
        icon={isPinned ? <PinOff /> : <Pin />}
        onSelect={() => quietly(isPinned ? unpinConversation : pinConversation)(id)}
      >
        {isPinned ? text.unpin : text.pin}
      </MenuItem>
      <MenuSub icon={<Folder />} label={text.moveToFolder}>
        <MenuItem onSelect={() => quietly(moveToFolder)(id, null)}>{text.noFolder}</MenuItem>
        {folders.map((folder) => (
          <MenuItem key={folder.id} onSelect={() => quietly(moveToFolder)(id, folder.id)}>
            {folder.name}
          </MenuItem>
        ))}
      </MenuSub>
      <MenuSeparator />
      <MenuItem icon={<Tag />} onSelect={quietly(askForTags)}>
        {text.addTag}
      </MenuItem>
      {tags.length > 0 && (
        <MenuSub icon={<Tag />} label={text.removeTag}>
          {tags.map((tag) => (
            <MenuItem key={tag} onSelect={() => quietly(removeTag)(id, tag)}>
              {tag}
            </MenuItem>
          ))}
        </MenuSub>
      )}
      <MenuItem icon={<Pencil />} onSelect={quietly(rename)}>
        {text.rename}
      </MenuItem>
      <MenuItem icon={<Download />} onSelect={() => void exportConversation(id).catch(reportUnsaved)}>
        {text.export}
      </MenuItem>
      {isArchived ? (
        <MenuItem icon={<ArchiveRestore />} onSelect={() => quietly(unarchiveConversation)(id)}>
          {text.unarchive}
        </MenuItem>
      ) : (
        <MenuItem icon={<Archive />} onSelect={() => quietly(batchArchive)([id])}>
          {text.archive}
        </MenuItem>
      )}
      <MenuSeparator />
      <MenuItem icon={<Trash2 />} destructive onSelect={quietly(askBeforeDeleting)}>
        {text.delete}
      </MenuItem>
    </DropdownMenu>
  );
}
