/*
 * Shows whether the note index is open and lets the user sync it or query it with SQL. The status
 * is read on mounting, on request and after a sync; it decides which buttons can be used. A query
 * takes a number from `latestRun`, and its answer is shown only if that number is still the
 * latest. Answers and failures, those of a sync included, end up in the one `result` that
 * `ResultArea` draws.
 */
import { Database, HardDrive, Play, RefreshCw, Trash2 } from 'lucide-react';
import { type ReactNode, useCallback, useEffect, useId, useRef, useState } from 'react';

import { describeFailure } from '../../../../../shared/describe-failure';
import { startStopwatch } from '../../../../../shared/stopwatch';
import type { DbQueryResult, IndexStatusAnswer } from '../../../../../shared/types/notes';
import { messageOf } from '../../../../../shared/values';
import { useDraft } from '../../../hooks/useDraft';
import { classNames } from '../../../lib/class-names';
import { localeOf, useLanguage } from '../../../lib/language';
import { showInFull } from '../../../lib/show-in-full';
import { Button } from '../../ui/Button';
import { Textarea } from '../../ui/Input';
import { Section } from '../../ui/Section';
import { EmptyBox } from '../EmptyBox';
import { DB_TEXT, PRESET_QUERIES } from './db-texts';
import { ResultTable } from './ResultTable';

/**
 * Either a failure or an answer, told apart by `error`: the second form declares it as undefined,
 * so that one check separates the two. A failed sync has neither `elapsed` nor `run`, because it
 * belongs to no query.
 */
type Result =
  | { error: string; elapsed?: number; run?: number }
  | (DbQueryResult & { error?: undefined; elapsed: number; run: number });

/** Shows the state of the note index, and answers SQL that only reads it. */
export function DbDebugPanel() {
  const language = useLanguage();
  const text = DB_TEXT[language];
  const editorId = useId();
  // Null until the first reading ends, and again after one that failed. The boxes then show a
  // dash, and the index counts as not ready.
  const [status, setStatus] = useState<IndexStatusAnswer | null>(null);
  // Begins as true since the first reading starts with the panel.
  const [isLoadingStatus, setIsLoadingStatus] = useState(true);
  const [isSyncing, setIsSyncing] = useState(false);
  // The first preset is what the editor holds when there is no draft.
  const { value: sql, change: setSql } = useDraft('database-query', PRESET_QUERIES[0]!.sql);
  const [result, setResult] = useState<Result | null>(null);
  // A ref and not a state: a query that has been waiting must see the number of now, not that of
  // the render in which it began. Raising it also needs no new render.
  const latestRun = useRef(0);
  const isReady = status?.ready === true;

  // Handles its own failure, so the promise does not reject when the status cannot be read. `sync`
  // therefore does not report such a failure as one of the sync. The empty dependencies keep the
  // function the same, or the effect below would read again after each render.
  const readStatus = useCallback(
    () =>
      window.api
        .dbGetStatus()
        .then(setStatus, () => setStatus(null))
        .finally(() => setIsLoadingStatus(false)),
    [],
  );
  // `void` drops the promise, as an effect may return only a function that cleans up.
  useEffect(() => void readStatus(), [readStatus]);

  const refreshStatus = () => {
    setIsLoadingStatus(true);
    return readStatus();
  };
  const sync = async () => {
    setIsSyncing(true);
    try {
      await window.api.dbFullSync();
      // The number of notes and the time of the last sync have changed, so they are read again
      // while the button still shows the sync as running.
      await refreshStatus();
    } catch (error) {
      setResult({ error: messageOf(error) });
    }
    // Reached after a failure too, because the `catch` above does not throw again.
    setIsSyncing(false);
  };
  // Raising the number makes each query still under way outdated. If run 4 is out, the number
  // becomes 5, and the answer to run 4 is dropped instead of filling the cleared area.
  const clear = () => {
    latestRun.current += 1;
    setResult(null);
  };
  // Sends the trimmed statement and shows its answer or its failure with the time it took. The
  // previous result stays on screen until then.
  const run = async () => {
    const statement = sql.trim();
    if (!statement) return;
    // Taken before the first `await`, so the numbers follow the order of the clicks: the first run
    // is 1, the next 2. If 2 is answered first, the later answer to 1 finds the number at 2 and is
    // ignored.
    const own = ++latestRun.current;
    const show = (answer: Result) => own === latestRun.current && setResult(answer); // a slow one must not replace a newer one
    const elapsed = startStopwatch();
    try {
      const answer = await window.api.dbQuery(statement);
      show({ ...answer, elapsed: elapsed(), run: own });
    } catch (error) {
      // A failure passes the same check, so an old query cannot replace a newer answer with its
      // error either.
      show({ error: messageOf(error), elapsed: elapsed(), run: own });
    }
  };

  return (
    <Section title={text.sqliteAnalytics} icon={<Database />}>
      <dl className="grid grid-cols-2 gap-3">
        <StatusBox caption={text.status}>
          <span
            className={classNames('size-2 shrink-0 rounded-full', isReady ? 'bg-success' : 'bg-destructive')}
          />
          {isReady ? text.ready : text.notInitialized}
        </StatusBox>
        <StatusBox caption={text.notesIndexed}>
          {status ? status.noteCount.toLocaleString(localeOf(language)) : '—'}
        </StatusBox>
        <StatusBox caption={text.lastFullSync} whole={status?.lastFullSync}>
          {status?.lastFullSync ? new Date(status.lastFullSync).toLocaleString(localeOf(language)) : '—'}
        </StatusBox>
        <StatusBox caption={text.dbPath} whole={status?.dbPath}>
          <span className={classNames('truncate', status?.dbPath && 'font-mono text-xs')}>
            {status?.dbPath || '—'}
          </span>
        </StatusBox>
      </dl>
      {status?.initError && !isReady && (
        <p
          role="alert"
          className="rounded-md border border-destructive/30 bg-destructive/6 px-3 py-2 text-sm wrap-anywhere text-destructive"
        >
          {text.initError}: {describeFailure(status.initError, language)}
        </p>
      )}
      <div className="flex flex-wrap gap-2">
        <Button variant="outline" size="sm" disabled={isSyncing || !isReady} onClick={() => void sync()}>
          <RefreshCw className={classNames(isSyncing && 'animate-spin')} />
          {isSyncing ? text.syncing : text.fullSync}
        </Button>
        <Button variant="outline" size="sm" disabled={isLoadingStatus} onClick={() => void refreshStatus()}>
          <HardDrive />
          {text.refreshStatus}
        </Button>
      </div>

      <div className="flex flex-col gap-2">
        <h4 className="text-sm font-medium">{text.quickQueries}</h4>
        <div className="flex flex-wrap gap-1.5">
          {PRESET_QUERIES.map((preset) => (
            <Button
              key={preset.en}
              variant="secondary"
              size="sm"
              onClick={() => {
                setSql(preset.sql);
                // The answer on screen belongs to another statement. One still on its way is
                // dropped as well.
                clear();
              }}
            >
              {preset[language]}
            </Button>
          ))}
        </div>
      </div>

      <div className="flex flex-col gap-2">
        <label htmlFor={editorId} className="text-sm font-medium">
          {text.sqlQuery}
        </label>
        <Textarea
          id={editorId}
          rows={3}
          spellCheck={false}
          className="font-mono text-xs"
          placeholder="SELECT * FROM notes LIMIT 10"
          value={sql}
          onChange={(event) => setSql(event.target.value)}
          onFinish={() => void run()}
        />
        <div className="flex gap-2">
          <Button size="sm" disabled={!isReady} onClick={() => void run()}>
            <Play />
            {text.run}
          </Button>
          <Button variant="ghost" size="sm" onClick={clear}>
            <Trash2 />
            {text.clear}
          </Button>
        </div>
      </div>
      {/* A new area for each answer: it is scrolled into view, and its table begins at the first row. */}
      {result && <ResultArea key={result.run} result={result} />}
    </Section>
  );
}

/**
 * One box of the status list. `children` is the short form for reading, `whole` what it was made
 * from, such as the time as it was stored or the path before it is cut off.
 */
interface StatusBoxProps {
  caption: string;
  /** The whole value, on hover. */
  whole?: string | null;
  children: ReactNode;
}

/**
 * `title` accepts undefined but not null, hence the conversion. `min-w-0` lets the content shrink,
 * so that a long path can be truncated.
 */
const StatusBox = ({ caption, whole, children }: StatusBoxProps) => (
  <div className="min-w-0 rounded-md border bg-background px-3 py-2" title={whole ?? undefined}>
    <dt className="text-xs text-muted-foreground">{caption}</dt>
    <dd className="mt-0.5 flex min-w-0 items-center gap-1.5 text-sm font-medium">{children}</dd>
  </div>
);

/**
 * Draws one result: a summary line, then the error, a box for no rows, or the table. Exactly one
 * of these three follows the summary.
 */
function ResultArea({ result }: { result: Result }) {
  const language = useLanguage();
  const text = DB_TEXT[language];
  // Compared with undefined and not tested for being truthy, so a failure with an empty message
  // still counts as one.
  const failed = result.error !== undefined;
  // Also names the table for screen readers.
  const summary = failed ? `❌ ${text.error}` : `✅ ${text.rows(result.rowCount)}`;
  return (
    <div ref={showInFull} className="flex flex-col gap-2">
      <div className="flex items-center justify-between text-sm" role="status">
        <span className="font-medium">{summary}</span>
        {result.elapsed !== undefined && (
          <span className="text-xs text-muted-foreground tabular-nums">{result.elapsed}ms</span>
        )}
      </div>
      {failed && (
        <pre className="rounded-md border border-destructive/30 bg-destructive/6 p-3 font-mono text-xs break-all whitespace-pre-wrap text-destructive">
          {describeFailure(result.error, language)}
        </pre>
      )}
      {!failed && result.rows.length === 0 && <EmptyBox>{text.emptyResult}</EmptyBox>}
      {!failed && result.rows.length > 0 && (
        <ResultTable columns={result.columns} rows={result.rows} label={summary} />
      )}
    </div>
  );
}
