/*
 * Shows the notes of the inbox folder in a table, has them analysed by the selected model and
 * moves them on request. The state lives outside React in a triage object, which is created once
 * for each inbox path, started by an effect and read through its zustand store. The button and the
 * table call its methods, and their results and failures are turned into toasts here.
 */
import { Sparkles } from 'lucide-react';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { toast } from 'sonner';
import { useStore } from 'zustand';

import { describeFailure } from '../../../shared/describe-failure';
import { FAILURES, isFailure, findFailure } from '../../../shared/failures';
import type { Language } from '../../../shared/types/settings';
import { messageOf } from '../../../shared/values';
import { INBOX_TEXT } from '../components/inbox/inbox-texts';
import { OrganizationalTable } from '../components/inbox/OrganizationalTable';
import { MascotInboxTray } from '../components/mascots/MascotInboxTray';
import { Button } from '../components/ui/Button';
import { LoadFailure } from '../components/ui/LoadFailure';
import { useLanguage } from '../lib/language';
import { offerUndo } from '../lib/offer-undo';
import { createInboxTriage, isAnalysed, type Move } from '../services/inbox-triage';
import { DEFAULT_AI_CONFIG, type PARAConfig, PARAService } from '../services/PARAService';

interface InboxViewProps {
  /** The model that sorts the notes; texts are empty when none is selected. */
  aiConfig?: PARAConfig;
  inboxPath: string;
}

/**
 * The path is the key, so another inbox folder mounts a new InboxOf. Without the key the old
 * triage would stay, because a useState initialiser ignores later props.
 */
export const InboxView = (props: InboxViewProps) => <InboxOf key={props.inboxPath} {...props} />;

function InboxOf({ aiConfig = DEFAULT_AI_CONFIG, inboxPath }: InboxViewProps) {
  const language = useLanguage();
  const text = INBOX_TEXT[language];
  // Created once with the first configuration. The effect below hands later ones to this same
  // instance, so the triage that holds it need not be built again and keeps its rows.
  const [para] = useState(() => new PARAService(aiConfig));
  const [triage] = useState(() => createInboxTriage(inboxPath, para));
  const { rows, folders, progress, hasFailed } = useStore(triage.store);
  const analysed = rows.filter(isAnalysed).length;

  useEffect(() => triage.start(), [triage]);
  useEffect(() => para.updateConfig(aiConfig), [para, aiConfig]);

  const scanAll = async () => {
    const result = await triage.scanAll();
    // A stopped scan says nothing. Past the two texts, the result is an object: no failure means
    // success, a failure with 0 notes analysed is an error, and one with, say, 3 of 10 analysed is
    // a warning that gives both numbers.
    if (result === 'stopped') return;
    if (result === 'nothing-to-do') toast.info(text.allScanned);
    else if (result.failure === undefined) toast.success(text.scanAllDone);
    else if (result.analysed === 0) toast.error(describeFailure(result.failure, language));
    else {
      // If the failure is a known one that carries a `reason`, that inner reason is described.
      // Otherwise the default takes over and the failure itself is described.
      const { reason = result.failure } = findFailure(result.failure)?.values ?? {};
      const description = describeFailure(reason, language);
      toast.warning(text.scanPartlyDone(result.analysed, result.total, description));
    }
  };
  const onAccept = useCallback(
    (path: string, tableRow: HTMLElement | null) => {
      const onMoved = ({ target, unwritten, undo }: Move) => {
        // Needs the row to be still in the table: once a focused button is removed, the document's
        // active element is no longer inside the row, and the focus would not be passed on.
        focusNextRow(tableRow);
        offerUndo(INBOX_TEXT[language].moved(target), undefined, undo);
        // The note has been moved in this case too, so the undo is offered first and the warning
        // comes in addition.
        if (!unwritten) return;
        const description = describeFailure(unwritten, language);
        toast.warning(INBOX_TEXT[language].movedUntagged, { description });
      };
      triage.accept(path, onMoved).catch((error) => reportFailure(error, language));
    },
    [triage, language],
  );
  // Memoised, so that the table gets the same object while a scan renders this view again for its
  // progress.
  const actions = useMemo(() => ({ ...triage, onAccept }), [triage, onAccept]);

  return (
    <div className="flex h-full flex-col">
      <header className="flex min-h-12 shrink-0 items-center gap-4 border-b px-6 py-2 text-sm max-lg:pl-3 text-muted-foreground">
        <span className="tabular-nums">{text.files(rows.length)}</span>
        {analysed > 0 && (
          <span className="tabular-nums">
            {text.analyzed} {analysed}
          </span>
        )}
        {progress && <Progress {...progress} label={text.scanning} />}
        <Button
          size="sm"
          className="ml-auto"
          disabled={progress !== null || rows.length === 0}
          onClick={() => void scanAll().catch(() => {})}
        >
          <Sparkles aria-hidden />
          {progress ? text.scanning : text.scanAllBtn}
        </Button>
      </header>
      {rows.length === 0 ? (
        // Late, because it also stands here until the list has been loaded.
        <div className="ui-empty flex-1 animate-fade-in [animation-delay:200ms]">
          <MascotInboxTray className="mb-3" />
          {hasFailed ? (
            <LoadFailure onRetry={triage.reload} className="justify-center" />
          ) : (
            <p className="text-base font-medium">{text.noFiles}</p>
          )}
        </div>
      ) : (
        <div className="min-h-0 flex-1 overflow-auto pb-20 [scrollbar-gutter:stable]">
          <OrganizationalTable rows={rows} allFolders={folders} actions={actions} />
        </div>
      )}
    </div>
  );
}

/**
 * The bar is scaled by the share that is done: 3 of 12 gives 0.25, a quarter of its width.
 */
function Progress({ total, done, label }: { total: number; done: number; label: string }) {
  return (
    <span className="flex items-center gap-2 tabular-nums">
      <span
        role="progressbar"
        aria-label={label}
        aria-valuemax={total}
        aria-valuenow={done}
        className="h-1 w-32 overflow-hidden rounded-full bg-secondary"
      >
        <span className="inbox-progress" style={{ scale: `${done / total} 1` }} />
      </span>
      {done}/{total}
    </span>
  );
}

/** The focus goes on to the next note when it was in the row that disappears. */
function focusNextRow(tableRow: HTMLElement | null): void {
  // Leaves the focus alone when the user has gone elsewhere in the meantime, or when there is no
  // row.
  if (!tableRow?.contains(document.activeElement)) return;
  // The last row falls back to the one before it. A sole row has neither, and nothing is focused.
  const next = tableRow.nextElementSibling ?? tableRow.previousElementSibling;
  next?.querySelector<HTMLElement>('td:last-child button:enabled')?.focus();
}

function reportFailure(error: unknown, language: Language): void {
  const text = INBOX_TEXT[language];
  // Either false or the parsed failure, whose values hold the path shown below the message. Other
  // failures get the general text, and `||` also replaces an empty description by the text for
  // unknown errors.
  const duplicate = isFailure(error, FAILURES.duplicateFile) && findFailure(messageOf(error));
  if (duplicate) toast.error(text.duplicateFileError, { description: duplicate.values.path });
  else toast.error(`${text.moveFailedError}: ${describeFailure(error, language) || text.unknownError}`);
}
