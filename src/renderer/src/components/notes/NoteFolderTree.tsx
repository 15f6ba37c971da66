/*
 * Flattens the folder tree and its fold state into a list of visible rows, and lets mouse and
 * keyboard act on that list. The fold state lives here, while the selection belongs to the parent:
 * a choice goes out through onSelectFolder and comes back as selectedFolder. Focus stays on the
 * tree element, which names the active row by id, so the arrow keys work with positions in rows.
 */
import { ChevronRight, Folder, FolderOpen } from 'lucide-react';
import { type KeyboardEvent, memo, useId, useState } from 'react';

import type { NoteTreeNode } from '../../../../shared/types/notes';
import { useRevealed } from '../../hooks/useRevealed';
import { classNames } from '../../lib/class-names';
import { type FoldedPaths, type FolderRow, folderRows, toggleFolder } from './folder-rows';

/**
 * Added per level to a base of 4 pixels: a folder at level 2 starts at 4 + 2 * 12 = 28.
 */
const INDENT_PX = 12;
/** Longer names may be cut off, so they get a tooltip. */
const SHORT_NAME = 14;

interface NoteFolderTreeProps {
  tree: NoteTreeNode[];
  selectedFolder: string | null;
  onSelectFolder: (path: string) => void;
  label: string;
}

/** The folders of the vault. */
export const NoteFolderTree = memo(function NoteFolderTree({
  tree,
  selectedFolder,
  onSelectFolder,
  label,
}: NoteFolderTreeProps) {
  const id = useId();
  const [folded, setFolded] = useState<FoldedPaths>({ opened: new Set(), closed: new Set() });
  const rows = folderRows(tree, folded);
  // -1 when no folder is chosen or the chosen one lies in a folded parent. rows[-1] is undefined,
  // so no row is marked, ArrowDown starts at the first row and ArrowUp does nothing.
  const place = rows.findIndex(({ folder }) => folder.path === selectedFolder);
  const selected = rows[place];

  const toggle = (row: FolderRow) => setFolded(toggleFolder(folded, row));
  const select = (row: FolderRow | undefined) => row && onSelectFolder(row.folder.path);
  const takeKey = (event: KeyboardEvent) => {
    const act = {
      ArrowDown: () => select(rows[place + 1]),
      ArrowUp: () => select(rows[place - 1]),
      Home: () => select(rows[0]),
      End: () => select(rows.at(-1)),
      ArrowRight: () => {
        if (selected?.isOpen) select(rows[place + 1]);
        else if (selected) toggle(selected);
      },
      // Folds an open folder that has subfolders. Otherwise the nearest row above with a smaller
      // level is the parent; at level 0 there is none, and nothing happens.
      ArrowLeft: () => {
        if (selected?.isOpen && selected.hasFolders) toggle(selected);
        else select(rows.slice(0, place).findLast(({ level }) => level < (selected?.level ?? 0)));
      },
    }[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  };

  return (
    <div
      role="tree"
      aria-label={label}
      aria-activedescendant={selected && `${id}${place}`}
      tabIndex={0}
      className="notes-pane overflow-auto bg-rail p-2"
      onKeyDown={takeKey}
    >
      {rows.map((row, index) => (
        <Row
          key={row.folder.path}
          id={`${id}${index}`}
          row={row}
          isSelected={row === selected}
          onToggle={() => toggle(row)}
          onChoose={() => {
            // A click on the row opens a closed folder but does not fold an open one; that takes
            // the arrow or a key.
            select(row);
            if (!row.isOpen) toggle(row);
          }}
        />
      ))}
    </div>
  );
});

interface RowProps {
  id: string;
  row: FolderRow;
  isSelected: boolean;
  onToggle: () => void;
  onChoose: () => void;
}

function Row({ id, row: { folder, level, isOpen, hasFolders }, isSelected, onToggle, onChoose }: RowProps) {
  const element = useRevealed(isSelected);
  const Icon = isOpen ? FolderOpen : Folder;
  return (
    <div
      ref={element}
      id={id}
      role="treeitem"
      aria-level={level + 1}
      aria-selected={isSelected}
      aria-expanded={hasFolders ? isOpen : undefined}
      className="notes-row flex h-7 items-center gap-1.5 pr-2 text-sm"
      style={{ paddingLeft: 4 + level * INDENT_PX }}
      onClick={onChoose}
    >
      <span
        className={classNames(
          'grid size-5 shrink-0 place-items-center rounded-xs text-muted-foreground',
          hasFolders ? 'hover:bg-secondary' : 'invisible',
        )}
        onClick={(event) => {
          // Otherwise the click would reach the row too, and folding a folder would also select
          // it.
          event.stopPropagation();
          onToggle();
        }}
      >
        <ChevronRight
          className={classNames('size-3.5 transition-transform', isOpen && 'rotate-90')}
          aria-hidden
        />
      </span>
      <Icon className={isSelected ? 'text-primary' : 'text-muted-foreground'} aria-hidden />
      <span className="truncate" data-tip={folder.name.length > SHORT_NAME ? folder.name : undefined}>
        {folder.name}
      </span>
    </div>
  );
}
