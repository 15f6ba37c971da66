/*
 * Shows the notes in three resizable panes: the folders, the notes of the chosen folder, and a
 * preview of the chosen note. The tree feeds all three, and the only choices kept are a folder
 * path and a note path; the list, the note and its text are derived from these. The list and the
 * wiki links open a note by the same openNote, while choosing a folder clears the note. Until
 * there is a tree with content, a failure, a spinner or an empty state stands in place of the
 * panes.
 */
import { NotebookText } from 'lucide-react';
import { useCallback, useMemo, useState } from 'react';
import { flushSync } from 'react-dom';
import { Group, Panel } from 'react-resizable-panels';
import { toast } from 'sonner';

import { findNode, nameOf } from '../../../shared/note-tree';
import { createTitleSorter, notesOf, SORT_MODES, sortByTime } from '../components/notes/list-notes';
import { NoteFolderTree } from '../components/notes/NoteFolderTree';
import { NoteListPanel } from '../components/notes/NoteListPanel';
import { NotePreviewPanel } from '../components/notes/NotePreviewPanel';
import { NOTES_TEXT } from '../components/notes/notes-texts';
import { followWikiLink } from '../components/reading/follow-wiki-link';
import { useFileText } from '../components/reading/preview/use-file-text';
import { EmptyState, Spinner } from '../components/ui/EmptyState';
import { LoadFailure } from '../components/ui/LoadFailure';
import { SplitEdge } from '../components/ui/SplitEdge';
import { useChosenPath } from '../hooks/useChosenPath';
import { useNoteTree } from '../hooks/useNoteTree';
import { useStoredSetting } from '../hooks/useStoredSetting';
import { useLanguage } from '../lib/language';

/**
 * A stored value that is not one of SORT_MODES, null included, falls back to 'mtime-desc'.
 */
const readSortMode = (stored: string | null) => SORT_MODES.find((mode) => mode === stored) ?? 'mtime-desc';
/**
 * Only the exact string 'false' turns this off, so a missing setting counts as true.
 */
const readRecursive = (stored: string | null) => stored !== 'false';

export function NotesView() {
  const [tries, setTries] = useState(1);
  // The new key unmounts the old NotesOf and mounts a fresh one. That is the way out of a failed
  // load, since nothing in NotesOf sets hasFailed back to false.
  return <NotesOf key={tries} onRetry={() => setTries(tries + 1)} />;
}

function NotesOf({ onRetry }: { onRetry: () => void }) {
  const language = useLanguage();
  const text = NOTES_TEXT[language];
  const [hasFailed, setHasFailed] = useState(false);
  const tree = useNoteTree(() => setHasFailed(true));
  const [folderPath, setFolderPath] = useChosenPath(tree);
  const [notePath, setNotePath, notePlaces] = useChosenPath(tree);
  /** A narrow window shows the note in place of the lists until the person goes back to them. */
  const [isReading, setIsReading] = useState(false);
  const [isRecursive, setIsRecursive] = useStoredSetting('notes_recursive', readRecursive);
  const [sortMode, setSortMode] = useStoredSetting('notes_sort', readSortMode);

  const sortByTitle = useMemo(() => createTitleSorter(language), [language]);
  const notes = useMemo(() => {
    const found = notesOf(tree ?? [], folderPath, isRecursive);
    if (sortMode === 'title') return sortByTitle(found);
    // toReversed gives a copy, so the array that sortByTime returned keeps its order.
    return sortMode === 'mtime-asc' ? sortByTime(found).toReversed() : sortByTime(found);
  }, [tree, folderPath, isRecursive, sortMode, sortByTitle]);

  // Looked up again in each new tree, so the note carries its latest mtime into useFileText.
  const note = notePath === null ? undefined : findNode(tree ?? [], notePath);
  const file = useFileText(note?.path, note?.mtime);

  const selectFolder = useCallback(
    (path: string) => {
      setFolderPath(path);
      // Otherwise the preview could keep a note that the new folder's list does not contain.
      setNotePath(null);
    },
    [setFolderPath, setNotePath],
  );
  const openNote = useCallback(
    (path: string) => {
      setNotePath(path);
      setIsReading(true);
    },
    [setNotePath],
  );
  const backToLists = () => {
    flushSync(() => setIsReading(false)); // a hidden list cannot take the focus
    // Relies on the panel id below and on a listbox inside NoteListPanel; if either is missing,
    // the focus is silently left where it is.
    document.querySelector<HTMLElement>('#notes-list [role=listbox]')?.focus();
  };
  const toggleRecursive = useCallback(() => setIsRecursive((value) => !value), [setIsRecursive]);
  const cycleSort = useCallback(
    () => setSortMode((mode) => SORT_MODES[(SORT_MODES.indexOf(mode) + 1) % SORT_MODES.length] ?? mode),
    [setSortMode],
  );
  const openWikiLink = useCallback(
    (target: string, heading?: string) => {
      const { noteNotFound, noteNotFoundHint } = NOTES_TEXT[language];
      followWikiLink(target, heading, {
        from: notePath ?? '',
        openNote,
        // The two strings are joined as they are, so a space before the target has to be part of
        // noteNotFound.
        onMissing: () => toast.error(noteNotFound + target, { description: noteNotFoundHint }),
      });
    },
    [language, notePath, openNote],
  );

  // Tested before the spinner, because the tree is missing in both cases. Once there is a tree, a
  // reported failure leaves it on the screen.
  if (!tree && hasFailed) {
    return <LoadFailure onRetry={onRetry} className="h-full content-center justify-center" />;
  }
  if (!tree) {
    return (
      <div className="flex h-full items-center justify-center gap-2 text-sm text-muted-foreground">
        <Spinner />
        {text.loading}
      </div>
    );
  }
  // An empty array is truthy, so a loaded tree without notes gets past the two checks above.
  if (tree.length === 0)
    return <EmptyState icon={<NotebookText />} title={text.noNotes} className="h-full" />;
  // isReading alone does not hide the lists: choosing a folder leaves it true but clears the note,
  // and that brings the lists back.
  return (
    <Group id="notes-group" className={note && isReading ? 'notes-read' : 'notes-choose'}>
      <Panel id="notes-folders" defaultSize="22%" minSize="15%" maxSize="32%">
        <NoteFolderTree
          tree={tree}
          selectedFolder={folderPath}
          onSelectFolder={selectFolder}
          label={text.folders}
        />
      </Panel>
      <SplitEdge />
      <Panel id="notes-list" defaultSize="25%" minSize="15%" maxSize="35%">
        <NoteListPanel
          key={folderPath} // another folder begins at its top
          notes={notes}
          selectedNote={notePath}
          onSelectNote={openNote}
          folderName={folderPath && nameOf(folderPath)}
          recursive={isRecursive}
          onToggleRecursive={toggleRecursive}
          sortMode={sortMode}
          onCycleSort={cycleSort}
        />
      </Panel>
      <SplitEdge />
      <Panel id="notes-preview" minSize="30%">
        <NotePreviewPanel
          key={notePlaces[0]} // resets the scroll position for another note, but not for one that was moved
          note={note}
          content={file.text}
          loading={![note?.path, ...notePlaces].includes(file.path)}
          error={file.error}
          onWikiLinkClick={openWikiLink}
          onClose={isReading ? backToLists : undefined}
        />
      </Panel>
    </Group>
  );
}
