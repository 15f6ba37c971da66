/*
 * Shows a shell command while it runs and hands over to the result block once the call has left
 * the calling state with a result. Until then a single waiting line stands in; the first output or
 * error text replaces it with a spinner, the timeout and the live text. The start time passes
 * through the elapsed-seconds hook to both views. Output is cut by lines and then by characters,
 * error text by characters alone.
 */
import { Clock } from 'lucide-react';

import { endOf } from '../../../../../../shared/cut-text';
import { classNames } from '../../../../lib/class-names';
import { useText } from '../../../../lib/language';
import { Spinner } from '../../../ui/EmptyState';
import { usePendingConfirmations } from '../../cards/confirmation/pending-confirmations';
import { RunningLine } from '../ResultLines';
import type { ToolCardStatus } from '../tool-status';
import { TOOL_TEXT } from '../tool-texts';
import { formatElapsed, lastLines, parseBashTimeout } from './bash-output';
import { BashResultBlock } from './BashResultBlock';
import { useElapsedSeconds } from './useElapsedSeconds';

interface BashLiveOutputProps {
  callId?: string;
  /** JSON text. */
  args: string;
  result?: string;
  status: ToolCardStatus;
  liveOutput?: string;
  liveError?: string;
  /** Epoch milliseconds; unknown for a call from a stored conversation. */
  startedAt?: number;
}

/** Live output of a running shell command, then its result. */
export function BashLiveOutput({ result, status, ...live }: BashLiveOutputProps) {
  // Both conditions count: a call that is no longer running but has an empty or absent result
  // stays in the view below, which keeps the live text visible.
  if (status !== 'calling' && result) return <BashResultBlock result={result} />;
  return <RunningCommand isRunning={status === 'calling'} {...live} />;
}

interface RunningCommandProps extends Omit<BashLiveOutputProps, 'result' | 'status'> {
  isRunning: boolean;
}

function RunningCommand({
  callId = '',
  args,
  isRunning,
  liveOutput,
  liveError,
  ...call
}: RunningCommandProps) {
  const text = useText(TOOL_TEXT);
  // The moment a confirmation was answered wins over the start of the call, so the time spent
  // waiting for that answer is not counted as running time.
  const startedAt = usePendingConfirmations(({ answeredAt }) => answeredAt.get(callId)) ?? call.startedAt;
  // Passing undefined once the command no longer runs stops the interval; the seconds counted so
  // far stay in the hook's state.
  const elapsed = formatElapsed(useElapsedSeconds(isRunning ? startedAt : undefined));
  if (!liveOutput && !liveError) {
    return (
      <RunningLine>
        {text.executing}
        {startedAt !== undefined && <span className="ml-auto text-xs tabular-nums">{elapsed}</span>}
      </RunningLine>
    );
  }
  return (
    <>
      <p className="flex items-center gap-2 text-success">
        <Spinner className="text-success" />
        {text.runningCommand}
        {startedAt !== undefined && (
          <span className="ml-auto flex items-center gap-1 text-xs text-foreground tabular-nums">
            <Clock className="size-3" />
            {elapsed} <span className="text-faint">{`/ ${parseBashTimeout(args)}s`}</span>
          </span>
        )}
      </p>
      {liveOutput && <LastLines output={liveOutput} />}
      {liveError && <LiveText className="terminal-error">{liveError}</LiveText>}
    </>
  );
}

function LastLines({ output }: { output: string }) {
  const say = useText(TOOL_TEXT);
  // Of 35 lines the first 5 are hidden and the last 30 shown. The number covers whole lines, not
  // characters that LiveText cuts off afterwards.
  const { text, hidden } = lastLines(output);
  return (
    <>
      {hidden > 0 && <p className="mt-2 text-2xs text-faint">{say.hiddenLines(hidden)}</p>}
      <LiveText>{text}</LiveText>
    </>
  );
}

/** Limit for performance: a progress bar can write one endless line, whose layout is recomputed with every update. */
const MAX_LIVE_CHARS = 5000;

const LiveText = ({ className, children }: { className?: string; children: string }) => (
  <pre className={classNames('terminal terminal-live', className)}>
    <span>{endOf(children, MAX_LIVE_CHARS)}</span>
  </pre>
);
