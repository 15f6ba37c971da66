/*
 * Lets a person pick one folder by searching, with the keyboard or the pointer, and hands the
 * choice to the parent. The open state, the search text and the highlighted index are kept here,
 * and the rows are worked out from them on each render. Keys and the pointer move the same
 * highlight, while the focus stays in the search field. A choice closes the list, empties the
 * search and then reports the folder; the parent must pass it back as `value` for the button to
 * show it.
 */
import { ChevronDown, Folder, Plus, X } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react';

import { useRevealed } from '../../hooks/useRevealed';
import { classNames } from '../../lib/class-names';
import { isComposing } from '../../lib/composing';
import { spellAsExisting } from '../../lib/folder-spelling';
import { useText } from '../../lib/language';
import { IconButton } from './Button';
import { findFolders } from './folder-search';
import { Input } from './Input';
import { Popover } from './Popover';

const TEXT = {
  en: { select: 'Select folder...', search: 'Search folders...', none: 'No folders found' },
  zh: { select: '选择文件夹...', search: '搜索文件夹...', none: '未找到文件夹' },
};

interface FolderComboboxProps {
  /** The chosen folder; empty for none. */
  value: string;
  /**
   * Gets the chosen or typed folder, or an empty string when the choice is cleared.
   */
  onChange: (folder: string) => void;
  /** Relative to the vault. */
  folders: string[];
  placeholder?: string;
  searchPlaceholder?: string;
  hintText?: ReactNode;
  /** Name of the control for assistive technology. */
  label?: string;
  /**
   * Lists a typed folder that does not exist as a row of its own, beginning with this word. Enter then takes the first
   * row, and Tab completes the text from it. Otherwise Enter takes the typed text, and Tab leaves the field.
   */
  createLabel?: string;
  /** With it, a chosen folder can be cleared again. */
  clearLabel?: string;
  className?: string;
}

/** A button that opens a searchable list of folders. */
export function FolderCombobox({
  value,
  onChange,
  folders,
  placeholder: ownPlaceholder,
  searchPlaceholder: ownSearchPlaceholder,
  hintText,
  label,
  createLabel,
  clearLabel,
  className,
}: FolderComboboxProps) {
  const text = useText(TEXT);
  const placeholder = ownPlaceholder ?? text.select;
  const searchPlaceholder = ownSearchPlaceholder ?? text.search;
  // Only a missing label turns this off; an empty string would still offer the row.
  const offersNew = createLabel !== undefined;
  const canClear = clearLabel !== undefined && value !== '';
  const listId = useId();
  const frame = useRef<HTMLDivElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [search, setSearch] = useState('');
  // An index into `rows`, or -1 for none. It means nothing once the rows change, so typing,
  // opening and closing reset it.
  const [highlight, setHighlight] = useState(-1);
  const rows = isOpen ? findFolders(folders, search, offersNew) : [];
  const highlighted = rows[highlight];

  // Keeps the search text. That is emptied by a choice, by a press outside the control, and by
  // Escape if no new folder can be offered; with `createLabel`, a half-typed name survives Escape.
  const open = (next: boolean) => {
    setIsOpen(next);
    setHighlight(-1);
  };
  const choose = (folder: string) => {
    open(false);
    setSearch('');
    onChange(folder);
  };
  // Puts a folder into the field without choosing it, so that more can be typed after it. The
  // search is run again here because `rows` still belongs to the old text: after "proj",
  // "Archive/Projects" may stand at another index, and Enter must find it highlighted.
  const complete = (folder: string) => {
    setSearch(folder);
    setHighlight(findFolders(folders, folder, offersNew).findIndex((row) => row.folder === folder));
  };
  /** Enter without a highlighted row. */
  const chooseTyped = () => {
    // With the test's folders, "projects" becomes the existing "Projects" and is taken, although
    // "Archive/Projects" is the first row. For "pro", which does not exist, the typed text is
    // taken without `createLabel`, and the first row with it. An empty result chooses nothing.
    const typed = spellAsExisting(search, folders);
    const folder = folders.includes(typed) || !offersNew ? typed : rows[0]?.folder;
    if (folder) choose(folder);
  };
  const takeKey = (event: KeyboardEvent) => {
    if (isComposing(event)) return;
    const act = {
      // The highlight stops at both ends instead of wrapping. From -1 either arrow goes to row 0;
      // with no rows the upper bound is -1, so nothing gets highlighted.
      ArrowDown: () => setHighlight(Math.min(highlight + 1, rows.length - 1)),
      ArrowUp: () => setHighlight(Math.min(Math.max(highlight - 1, 0), rows.length - 1)),
      Enter: () => (highlighted ? choose(highlighted.folder) : chooseTyped()),
      Tab: () => {
        // Without a highlight, the row for a new folder is passed over, since completing to it
        // would only repeat the typed text.
        const row = highlighted ?? rows.find(({ isNew }) => !isNew);
        if (row) complete(row.folder);
      },
    }[event.key];
    // Shift+Tab is left to its default at all times, and plain Tab when it has nothing to complete
    // from. This is checked before `preventDefault`, or the keyboard could not move on from the
    // field.
    const leavesField = event.key === 'Tab' && (event.shiftKey || !(offersNew || highlighted));
    if (!act || leavesField) return;
    // Stops the arrows from moving the caret and Tab from moving the focus. Keys without an action
    // never get here, so ordinary typing still works.
    event.preventDefault();
    act();
  };

  return (
    <div ref={frame} className={classNames('relative min-w-0', className)}>
      <Popover
        open={isOpen}
        onOpenChange={open}
        className="w-(--radix-popper-anchor-width) min-w-56 p-1"
        onEscapeKeyDown={() => !offersNew && setSearch('')}
        onInteractOutside={({ target }) => frame.current?.contains(target as Node) || setSearch('')}
        trigger={
          <button
            type="button"
            aria-label={label && `${label}: ${value || placeholder}`}
            data-tip={value || undefined}
            data-chosen={value !== '' || undefined}
            className={classNames('ui-input folder-trigger', canClear && 'pr-8')}
          >
            <Folder aria-hidden />
            <span className={classNames('min-w-0 flex-1 truncate', !value && 'text-faint')}>
              {value || placeholder}
            </span>
            {!canClear && <ChevronDown aria-hidden />}
          </button>
        }
      >
        <Input
          role="combobox"
          aria-label={searchPlaceholder}
          aria-expanded
          aria-controls={listId}
          aria-activedescendant={highlighted && `${listId}-${highlight}`}
          placeholder={searchPlaceholder}
          spellCheck={false}
          autoComplete="off"
          value={search}
          onChange={({ target }) => {
            setSearch(target.value);
            setHighlight(-1);
          }}
          onKeyDown={takeKey}
        />
        <div id={listId} role="listbox" aria-label={searchPlaceholder} className="folder-rows">
          {rows.map(({ folder, isNew }, place) => (
            <FolderOption
              key={isNew ? 'new' : folder}
              id={`${listId}-${place}`}
              isHighlighted={place === highlight}
              onPoint={() => setHighlight(place)}
              onChoose={() => choose(folder)}
            >
              {isNew ? <Plus aria-hidden /> : <Folder aria-hidden />}
              <span className="min-w-0 truncate">{isNew ? `${createLabel} "${folder}"` : folder}</span>
            </FolderOption>
          ))}
          {rows.length === 0 && <p className="px-2 py-3 text-center text-xs text-faint">{text.none}</p>}
        </div>
      </Popover>
      {canClear && (
        <IconButton
          label={clearLabel}
          className="absolute top-1 right-1 size-6"
          onClick={() => {
            onChange('');
            // The clear button goes away once `value` is empty, and the focus would be lost with
            // it. The first button in the frame is the trigger, as the pop-over's content is
            // rendered in a portal elsewhere.
            frame.current?.querySelector('button')?.focus();
          }}
        >
          <X className="size-3.5" />
        </IconButton>
      )}
      {hintText && <p className="mt-1.5 text-xs text-muted-foreground">{hintText}</p>}
    </div>
  );
}

interface FolderOptionProps {
  id: string;
  isHighlighted: boolean;
  onPoint: () => void;
  onChoose: () => void;
  children: ReactNode;
}

/**
 * One row of the list. It does not take the focus: the search field points to it by `id` through
 * `aria-activedescendant`. `aria-selected` therefore follows the highlight, not the folder that is
 * currently chosen.
 */
function FolderOption({ id, isHighlighted, onPoint, onChoose, children }: FolderOptionProps) {
  const row = useRevealed(isHighlighted);
  return (
    <div
      ref={row}
      id={id}
      role="option"
      aria-selected={isHighlighted}
      data-highlighted={isHighlighted || undefined}
      className="ui-menu-item"
      // Not "enter": a list that opens or scrolls under a resting pointer must not move the highlight.
      onPointerMove={onPoint}
      onPointerDown={(event) => event.preventDefault()} // keeps the focus in the search field
      onClick={onChoose}
    >
      {children}
    </div>
  );
}
