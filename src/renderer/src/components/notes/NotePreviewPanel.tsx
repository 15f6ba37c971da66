/*
 * Renders the chosen note, or a hint when there is none. The panel does not load the text itself:
 * the parent passes it along with loading and error, and body picks one of three views from them.
 * The header stays the same through these states, so the path and the button that reveals the file
 * remain at hand while the text loads or after it failed.
 */
import { ChevronLeft, CircleAlert, FileText, FolderOpen } from 'lucide-react';

import { describeFailure } from '../../../../shared/describe-failure';
import type { NoteTreeNode } from '../../../../shared/types/notes';
import { useLanguage } from '../../lib/language';
import { showInFolder } from '../../lib/open-outside';
import { NoteMarkdownPreview } from '../reading/preview/NoteMarkdownPreview';
import { Button, IconButton } from '../ui/Button';
import { EmptyState } from '../ui/EmptyState';
import { displayedName } from './list-notes';
import { NOTES_TEXT } from './notes-texts';

interface NotePreviewPanelProps {
  /** The chosen note, if there is one. */
  note: NoteTreeNode | undefined;
  content: string;
  loading: boolean;
  /**
   * The raw failure; describeFailure words it in the current language.
   */
  error: string | undefined;
  onWikiLinkClick: (target: string) => void;
  /** Leads back to the lists; given while a narrow window shows the note in place of them. */
  onClose?: () => void;
}

/** The text of the chosen note. */
export function NotePreviewPanel({
  note,
  content,
  loading,
  error,
  onWikiLinkClick,
  onClose,
}: NotePreviewPanelProps) {
  const language = useLanguage();
  const text = NOTES_TEXT[language];
  // The header and body below read the path and name of the note, so a missing one has to leave
  // here, after the hook has run.
  if (!note) {
    return (
      <EmptyState icon={<FileText />} title={text.noNote} description={text.noNoteHint} className="h-full" />
    );
  }

  const body = () => {
    // Loading comes before the error, and the error before the content, so whatever text or
    // failure is still held from before stays hidden while a note loads.
    if (loading)
      return <p className="animate-fade-in p-6 [animation-delay:200ms] text-muted-foreground">…</p>;
    if (!error) {
      return <NoteMarkdownPreview content={content} filePath={note.path} onWikiLinkClick={onWikiLinkClick} />;
    }
    return (
      <EmptyState
        icon={<CircleAlert />}
        title={text.loadError}
        description={describeFailure(error, language)}
        className="h-full"
      />
    );
  };

  return (
    <section aria-label={displayedName(note)} className="notes-pane flex flex-col">
      <header className="flex h-15 shrink-0 items-center gap-3 border-b px-6">
        {onClose && (
          <IconButton label={text.back} className="-ml-3 sm:hidden" onClick={onClose} autoFocus>
            <ChevronLeft />
          </IconButton>
        )}
        <div className="min-w-0 flex-1">
          <h2 className="truncate text-sm font-semibold">{displayedName(note)}</h2>
          <p className="truncate text-xs text-faint" data-tip={note.path}>
            {note.path}
          </p>
        </div>
        <Button
          variant="ghost"
          size="sm"
          aria-label={text.openFolder}
          data-tip={text.openFolder}
          onClick={() => void showInFolder(note.path)}
        >
          <FolderOpen aria-hidden />
          <span className="max-xl:hidden">{text.openFolder}</span>
        </Button>
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">{body()}</div>
    </section>
  );
}
