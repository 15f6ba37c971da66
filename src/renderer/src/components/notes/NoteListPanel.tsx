/*
 * Shows the notes it is given under a header with the folder name, the depth switch and the sort
 * button. It neither filters nor sorts: the buttons report to the parent, which hands down the
 * list. An empty list gets a hint; otherwise Rows renders it virtualized, finds the selected note
 * by its path and answers the arrow keys, Home and End. Rows out of view may not exist in the
 * page, so a move by key needs a scroll request as well as the new selection.
 */
import { ArrowDownAZ, ArrowUpNarrowWide, Clock, FileText, Folder, Layers } from 'lucide-react';
import { type KeyboardEvent, memo, useId, useRef } from 'react';
import { Virtualizer, type VirtualizerHandle } from 'virtua';

import { bareTag } from '../../../../shared/tags';
import type { NoteTreeNode } from '../../../../shared/types/notes';
import { useNow } from '../../hooks/useNow';
import { useText, useLanguage } from '../../lib/language';
import { Button } from '../ui/Button';
import { EmptyState } from '../ui/EmptyState';
import { displayedPreview, displayedTitle, type SortMode } from './list-notes';
import { NOTES_TEXT } from './notes-texts';
import { NoteThumb } from './NoteThumb';
import { formatTimeAgo } from './relative-time';

const MOST_TAGS = 3;
/**
 * Pixels assumed for a row until it has been measured. Real rows differ, as a title may take two
 * lines and the preview may be missing.
 */
const USUAL_HEIGHT = 76;

interface NoteListPanelProps {
  /** Filtered and sorted. */
  notes: NoteTreeNode[];
  selectedNote: string | null;
  onSelectNote: (path: string) => void;
  /** Null at the top of the vault. */
  folderName: string | null;
  /**
   * Has no switch while folderName is null, because notesOf then returns the whole vault whatever
   * this says.
   */
  recursive: boolean;
  onToggleRecursive: () => void;
  sortMode: SortMode;
  onCycleSort: () => void;
}

/** The notes of a folder. */
export const NoteListPanel = memo(function NoteListPanel({
  notes,
  selectedNote,
  onSelectNote,
  folderName,
  recursive,
  onToggleRecursive,
  sortMode,
  onCycleSort,
}: NoteListPanelProps) {
  const text = useText(NOTES_TEXT);
  // Looked up by the current mode, so icon and label tell the order in force, not the one that a
  // click leads to.
  const sort = {
    'mtime-desc': { Icon: Clock, label: text.sortRecent, hint: text.sortRecentHint },
    'mtime-asc': { Icon: ArrowUpNarrowWide, label: text.sortOldest, hint: text.sortOldestHint },
    title: { Icon: ArrowDownAZ, label: text.sortTitle, hint: text.sortTitleHint },
  }[sortMode];
  const levels = recursive ? text.recursive : text.flat;

  return (
    <section aria-label={text.notes} className="notes-pane flex flex-col">
      <header className="flex h-15 shrink-0 flex-col justify-center border-b px-4.5">
        <div className="flex items-center gap-1">
          <h2 className="min-w-0 flex-1 truncate text-sm font-semibold" data-tip={folderName ?? undefined}>
            {folderName ?? text.root}
          </h2>
          {folderName !== null && (
            <Button
              variant="ghost"
              size="sm"
              className="notes-switch"
              aria-pressed={recursive}
              data-tip={levels}
              onClick={onToggleRecursive}
            >
              {recursive ? <Layers aria-hidden /> : <Folder aria-hidden />}
              <span>{levels}</span>
            </Button>
          )}
          <Button
            variant="ghost"
            size="sm"
            className="notes-switch"
            data-tip={sort.hint}
            onClick={onCycleSort}
          >
            <sort.Icon aria-hidden />
            <span>{sort.label}</span>
          </Button>
        </div>
        {notes.length > 0 && <p className="text-xs text-faint tabular-nums">{text.count(notes.length)}</p>}
      </header>
      {notes.length === 0 ? (
        <EmptyState icon={<FileText />} title={text.empty} description={text.emptyHint} className="flex-1" />
      ) : (
        <Rows notes={notes} selectedNote={selectedNote} onSelectNote={onSelectNote} />
      )}
    </section>
  );
});

/**
 * Mounted with at least one note, so Home and End have a target.
 */
function Rows({
  notes,
  selectedNote,
  onSelectNote,
}: Pick<NoteListPanelProps, 'notes' | 'selectedNote' | 'onSelectNote'>) {
  const language = useLanguage();
  const now = useNow();
  const id = useId();
  const list = useRef<VirtualizerHandle>(null);
  // -1 when the selected note is not in this list. ArrowDown then gives 0, the first note, and
  // ArrowUp gives -2, which is no note.
  const place = notes.findIndex(({ path }) => path === selectedNote);

  const takeKey = (event: KeyboardEvent) => {
    const last = notes.length - 1;
    const next = { ArrowDown: place + 1, ArrowUp: place - 1, Home: 0, End: last }[event.key];
    // Compared with undefined because 0 is a valid target. Other keys keep their usual effect.
    if (next === undefined) return;
    event.preventDefault();
    // Past either end there is no note: with 5 notes, ArrowDown on the last one asks for index 5
    // and stops below. The default is already prevented by then, so the pane does not scroll
    // instead.
    const note = notes[next];
    if (!note) return;
    onSelectNote(note.path);
    // With 'nearest' a row in full view stays put, and one outside is brought in by the shortest
    // way.
    list.current?.scrollToIndex(next, { align: 'nearest' });
  };

  return (
    <div
      role="listbox"
      aria-label={NOTES_TEXT[language].notes}
      aria-activedescendant={place === -1 ? undefined : `${id}${place}`}
      tabIndex={0}
      className="min-h-0 flex-1 overflow-y-auto p-1.5 outline-offset-[-2px]"
      onKeyDown={takeKey}
    >
      <Virtualizer
        ref={list}
        data={notes}
        itemSize={USUAL_HEIGHT}
        keepMounted={place === -1 ? undefined : [place]} // the active row for screen readers
      >
        {(note, index) => (
          <Row
            key={note.path}
            id={`${id}${index}`}
            note={note}
            time={formatTimeAgo(note.mtime, language, now)}
            isSelected={index === place}
            onSelect={onSelectNote}
          />
        )}
      </Virtualizer>
    </div>
  );
}

interface RowProps {
  id: string;
  note: NoteTreeNode;
  /**
   * Text instead of a timestamp: the memoized Row can skip a clock tick that leaves "5m ago" as it
   * is.
   */
  time: string;
  isSelected: boolean;
  /**
   * Takes the path, so one function serves all rows; a new closure per row would defeat memo.
   */
  onSelect: (path: string) => void;
}

const Row = memo(function Row({ id, note, time, isSelected, onSelect }: RowProps) {
  const { path, tags = [], coverRef } = note;
  const preview = displayedPreview(note);
  return (
    <div
      id={id}
      role="option"
      aria-selected={isSelected}
      className="notes-row flex gap-2.5 px-3 py-2.5"
      onClick={() => onSelect(path)}
    >
      <div className="min-w-0 flex-1">
        <p className="line-clamp-2 text-sm font-medium wrap-anywhere">{displayedTitle(note)}</p>
        {preview && <p className="truncate text-xs text-muted-foreground">{preview}</p>}
        <p className="mt-0.5 flex gap-1.5 text-2xs text-faint">
          {time && <span className="shrink-0">{time}</span>}
          <span className="truncate text-primary">
            {tags
              .slice(0, MOST_TAGS)
              .map((tag) => `#${bareTag(tag)}`)
              .join(' ')}
          </span>
        </p>
      </div>
      <NoteThumb coverRef={coverRef} notePath={path} active={isSelected} />
    </div>
  );
});
