/*
 * Lists the past runs of a job, latest first, each as a button that opens its conversation. All
 * runs are sorted, but only the first part is rendered; a ScrollSentinel below the list raises
 * that limit by one page whenever its end comes near. The sentinel is mounted anew for each page,
 * and its refs and observer rely on that.
 */
import { MessageSquare } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';

import { sayTitle } from '../../../../shared/placeholder-titles';
import type { ConversationSummary } from '../../../../shared/types/conversations';
import { useLanguage } from '../../lib/language';
import { useModelLists } from '../../services/model-lists';
import { Spinner } from '../ui/EmptyState';
import { formatTime, nameModel } from './format-schedule';
import { SCHEDULE_TEXT } from './schedule-texts';

/** Rows that are rendered at once; a job that runs every hour has thousands. */
const PAGE = 50;

/** Each run has a conversation of its own, which a person may have gone on with since. */
const ranAt = ({ createdAt, updatedAt }: ConversationSummary) => createdAt ?? updatedAt;

interface RunHistoryProps {
  /**
   * May come in any order, since the list is sorted below.
   */
  runs: ConversationSummary[];
  isLoading: boolean;
  onOpen: (conversationId: string) => void;
}

export function RunHistory({ runs, isLoading, onOpen }: RunHistoryProps) {
  const language = useLanguage();
  const text = SCHEDULE_TEXT[language];
  // Grows by PAGE at a time. With 120 runs it goes 50, 100, 150, and then the sentinel disappears
  // because 120 is not above 150.
  const [shown, setShown] = useState(PAGE);
  const { models, providers } = useModelLists();
  const describe = (run: ConversationSummary) => {
    // The model may have been deleted since the run, or none may be recorded; the row then shows
    // the time alone.
    const asked = models.find(({ id }) => id === run.lastModelId);
    const time = formatTime(ranAt(run), language, text.never);
    return asked ? `${time} · ${nameModel(asked, providers)}` : time;
  };
  // toSorted returns a new array, so the prop is not reordered. The memo spares sorting again when
  // only the number of shown rows changes.
  const latestFirst = useMemo(() => runs.toSorted((a, b) => ranAt(b) - ranAt(a)), [runs]);
  return (
    <section className="flex flex-col gap-3">
      <h3 className="flex items-center gap-2 text-sm font-semibold">
        <MessageSquare className="size-4 text-muted-foreground" aria-hidden />
        {text.history}
        {!isLoading && ` · ${runs.length}`}
      </h3>
      {isLoading && <Spinner label={text.loading} />}
      {runs.length === 0 && !isLoading && <p className="text-sm text-faint">{text.noHistory}</p>}
      {runs.length > 0 && (
        <ul className="flex flex-col gap-1.5">
          {latestFirst.slice(0, shown).map((run) => (
            <li key={run.id}>
              <button
                type="button"
                onClick={() => onOpen(run.id)}
                className="group flex w-full flex-col gap-0.5 rounded-md border bg-panel px-3 py-2 text-left transition-colors select-none hover:bg-accent"
              >
                <span className="flex items-baseline gap-3">
                  <span className="min-w-0 flex-1 truncate text-sm font-medium">
                    {sayTitle(run.title, language)}
                  </span>
                  <span className="shrink-0 text-xs text-faint transition-colors group-hover:text-primary">
                    {text.openChat}
                  </span>
                </span>
                <span className="text-xs text-muted-foreground">{describe(run)}</span>
              </button>
            </li>
          ))}
        </ul>
      )}
      {runs.length > shown && <ScrollSentinel key={shown} onReach={() => setShown(shown + PAGE)} />}
    </section>
  );
}

/** Lazy rendering: reports when the person has scrolled near the end of the list. */
function ScrollSentinel({ onReach }: { onReach: () => void }) {
  const end = useRef<HTMLDivElement>(null);
  // Keeps the onReach of the first render, which is bound to the shown count of that moment. This
  // works because the key changes with shown: without a new mount, a second report would set the
  // same limit again.
  const report = useRef(onReach);
  // A new observer reports the current state once it starts to observe. So after each new page the
  // check runs again, and pages follow one another until the end lies more than 600px away or no
  // runs are left.
  useEffect(() => {
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && report.current(), {
      rootMargin: '600px',
    });
    if (end.current) observer.observe(end.current);
    return () => observer.disconnect();
  }, []);
  return <div ref={end} className="h-px" />;
}
