/*
 * Turns the JSON arguments and result of a sub-agent call into a card whose form depends on the
 * call's status. While it runs, the arguments and the latest progress are shown; a failed call
 * shows the reason, and a finished one its parsed result, or the raw text when that cannot be
 * read. A batch goes to `BatchSummary`, a single result to `SingleResult`. `Frame` sets the
 * `--tone` colour that the icons and the progress bar inside it use.
 */
import { CircleCheck, CircleX } from 'lucide-react';
import { memo, type ReactNode, useMemo, useState } from 'react';

import { shorten } from '../../../../../../shared/cut-text';
import { describeFailure } from '../../../../../../shared/describe-failure';
import type { SubagentProgressPayload } from '../../../../../../shared/types/stream-events';
import { classNames } from '../../../../lib/class-names';
import { useText, useLanguage } from '../../../../lib/language';
import { Spinner } from '../../../ui/EmptyState';
import { RawText } from '../../tools/ResultLines';
import type { ToolCardStatus } from '../../tools/tool-status';
import { DEFAULT_AGENT_TYPE, getAgentTypeLabel, getAgentVariant } from './agent-variant';
import { BatchSummary } from './BatchSummary';
import { parseSubagentArgs, parseSubagentResult, sayOutput, type SubagentResult } from './read-subagent';
import { SUBAGENT_TEXT } from './subagent-texts';
import { TextButton } from './TextButton';

/**
 * An output of exactly 150 characters still counts as short and gets no button.
 */
const PREVIEW_CHARS = 150;

interface SubagentResultBlockProps {
  /** JSON text. */
  args: string;
  result?: string;
  status: ToolCardStatus;
  /** Latest progress event of any sub-agent, shown while the call is running. */
  progress?: SubagentProgressPayload | null;
  /** Opens the sub-agent's sidebar; without it there is no link. */
  onOpenSidebar?: () => void;
}

/** Progress of a running sub-agent, then its result or the results of a whole batch. */
export const SubagentResultBlock = memo(function SubagentResultBlock({
  args,
  result,
  status,
  progress,
  onOpenSidebar,
}: SubagentResultBlockProps) {
  const language = useLanguage();
  const text = SUBAGENT_TEXT[language];
  // Parsed again only when the text changes, not for each progress event that renders the running
  // card.
  const { agentType, name, description } = useMemo(() => parseSubagentArgs(args), [args]);
  // Read before the status is checked, because hooks must run in the same order on every render.
  // It is undefined for a result that is no record with a `results` list or an `agentType`.
  const answer = useMemo(() => parseSubagentResult(result), [result]);
  // Missing fields arrive as empty strings, hence `||` rather than `??`: the arguments `{}` give
  // `general-purpose` as both type and name.
  const type = agentType || DEFAULT_AGENT_TYPE;
  const agentName = name || type;

  if (status === 'calling') {
    return (
      <Frame type={type}>
        <Head type={type} name={agentName} end={<Spinner />} />
        <p className="mt-1.5 text-muted-foreground">{description || text.working}</p>
        {progress && <Progress {...progress} onOpenSidebar={onOpenSidebar} />}
      </Frame>
    );
  }
  if (status === 'error') {
    return (
      <div className="tone-frame [--tone:var(--color-destructive)]">
        <p className="flex items-center gap-2 font-medium text-destructive">
          <CircleX />
          {text.failed(getAgentTypeLabel(type, language), agentName)}
        </p>
        <FailureText result={result} />
      </div>
    );
  }
  // Reached by any status other than `calling` and `error`: the head then rests on the arguments
  // alone, and the text is shown unparsed.
  if (!answer) {
    return (
      <Frame type={type}>
        <Head type={type} name={agentName} />
        {result && <RawText className="mt-2">{result}</RawText>}
      </Frame>
    );
  }
  // `batch` tells the two forms apart for the compiler, too, since a single result declares it as
  // undefined.
  if (answer.batch) return <BatchSummary batch={answer} onOpenSidebar={onOpenSidebar} />;
  return <SingleResult type={type} result={answer} onOpenSidebar={onOpenSidebar} />;
});

/** The reason in words, and what the sub-agent had written by then; a result of another form is shown as it is. */
function FailureText({ result }: { result: string | undefined }) {
  const answer = parseSubagentResult(result);
  const language = useLanguage();
  // A single result without an error text does not count as readable here, so its whole JSON is
  // shown rather than a card that gives no reason.
  const isReadable = answer && !answer.batch && answer.error !== '';
  const text = isReadable ? sayOutput(answer.output, language) : result;
  return (
    <>
      {isReadable && <p className="mt-1.5 break-words">{describeFailure(answer.error, language)}</p>}
      {text && <RawText className="mt-2 max-h-25">{text}</RawText>}
    </>
  );
}

const Frame = ({ type, children }: { type: string; children: ReactNode }) => (
  <div className={classNames('tone-frame', getAgentVariant(type).tone)}>{children}</div>
);

interface HeadProps {
  type: string;
  name: string;
  /** Agent type for the label, if it differs from `type`. */
  labelledAs?: string;
  mark?: ReactNode;
  end?: ReactNode;
}

/**
 * The icon follows `type` and only the label follows `labelledAs`, so a finished card keeps the
 * icon of its arguments but names the type that its result reports.
 */
function Head({ type, name, labelledAs = type, mark, end }: HeadProps) {
  const Icon = getAgentVariant(type).icon;
  return (
    <p className="flex flex-wrap items-center gap-x-2 gap-y-1">
      {mark}
      <Icon className="text-(--tone)" />
      <strong className="font-medium">{getAgentTypeLabel(labelledAs, useLanguage())}</strong>
      <code className="min-w-0 truncate text-xs text-muted-foreground">{name}</code>
      {end && <span className="ml-auto text-xs text-faint tabular-nums">{end}</span>}
    </p>
  );
}

function Progress({
  turns,
  maxTurns,
  toolCalls,
  currentTool,
  onOpenSidebar,
}: SubagentProgressPayload & Pick<SubagentResultBlockProps, 'onOpenSidebar'>) {
  const text = useText(SUBAGENT_TEXT);
  // Kept within 100 and off a zero divisor: 3 of 12 turns give 25, 15 of 12 give 100, and a limit
  // of 0 is taken as 1.
  const percent = Math.min(100, (turns / Math.max(1, maxTurns)) * 100);
  return (
    <>
      <div className="mt-2.5 h-1 overflow-hidden rounded-full bg-muted">
        <div
          className="h-full rounded-full bg-(--tone) transition-[width] duration-slow"
          style={{ width: `${percent}%` }}
        />
      </div>
      <p className="mt-1.5 flex justify-between text-xs text-muted-foreground tabular-nums">
        <span>{text.turnsOf(turns, maxTurns)}</span>
        <span>{text.toolCalls(toolCalls)}</span>
      </p>
      {currentTool && (
        <p className="mt-1 text-xs text-muted-foreground">
          {text.running} <code className="text-foreground">{currentTool}</code>
        </p>
      )}
      {onOpenSidebar && <TextButton onClick={onOpenSidebar}>{text.details}</TextButton>}
    </>
  );
}

interface SingleResultProps extends Pick<SubagentResultBlockProps, 'onOpenSidebar'> {
  type: string;
  result: SubagentResult;
}

/**
 * Shows an error text above the output, not in place of it as a batch row does, so what was
 * written before a failure stays readable.
 */
function SingleResult({ type, result, onOpenSidebar }: SingleResultProps) {
  const language = useLanguage();
  const text = SUBAGENT_TEXT[language];
  const [isExpanded, setIsExpanded] = useState(false);
  const { error, success, turns, toolCalls } = result;
  const output = sayOutput(result.output, language);
  // Measured after `sayOutput`, so the length is that of the text on screen, not of the stored
  // one.
  const isLong = output.length > PREVIEW_CHARS;
  return (
    <Frame type={type}>
      <Head
        type={type}
        labelledAs={result.agentType}
        name={result.agentName}
        mark={success ? <CircleCheck className="text-(--tone)" /> : <CircleX className="text-destructive" />}
        end={text.work(turns, toolCalls)}
      />
      {error && <p className="mt-1.5 text-destructive">{describeFailure(error, language)}</p>}
      {isExpanded ? (
        <RawText className="mt-2 max-h-75 font-sans text-sm">{output}</RawText>
      ) : (
        <p className="mt-1.5 line-clamp-3 text-muted-foreground">{shorten(output, PREVIEW_CHARS)}</p>
      )}
      <div className="flex gap-4">
        {isLong && (
          <TextButton onClick={() => setIsExpanded(!isExpanded)}>
            {isExpanded ? text.showLess : text.showAll}
          </TextButton>
        )}
        {onOpenSidebar && <TextButton onClick={onOpenSidebar}>{text.everyStep}</TextButton>}
      </div>
    </Frame>
  );
}
