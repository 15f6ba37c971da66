/*
 * Draws one tool call as a card with a header that stays visible and a body that folds. The header
 * takes its icon and label from the name, its summary from the arguments and result, and its marks
 * from the status. ToolCallBody fills the fold with the same call, plus isHeld and the query tab.
 */
import { ChevronRight, CircleCheck, CircleX, Hourglass } from 'lucide-react';
import { Collapsible } from 'radix-ui';
import { memo, useMemo, useState } from 'react';

import type { ToolCallPart } from '../../../../../shared/types/messages';
import type { SubagentProgressPayload } from '../../../../../shared/types/stream-events';
import { classNames } from '../../../lib/class-names';
import { useLanguage } from '../../../lib/language';
import { Spinner } from '../../ui/EmptyState';
import { PartErrorBoundary } from '../../ui/PartErrorBoundary';
import { useAwaitsConsent } from '../cards/confirmation/pending-confirmations';
import type { QueryTab } from './results/QueryResult';
import { getToolLook } from './tool-config';
import { getErrorCode, type ToolCardStatus } from './tool-status';
import { getSummary } from './tool-summary';
import { TOOL_TEXT } from './tool-texts';
import { ToolCallBody } from './ToolCallBody';

/**
 * The card is wrapped in memo, which compares these props shallowly: a parent that passes a new
 * onOpenSubagentSidebar function each time makes the card render each time.
 */
export interface ToolCallCardProps extends Pick<
  ToolCallPart,
  'name' | 'args' | 'result' | 'liveOutput' | 'liveError' | 'startedAt'
> {
  /** Of a call that may have to wait until the person allows it. */
  callId?: string;
  status: ToolCardStatus;
  /** Latest progress event of a sub-agent, for a running call. */
  subagentProgress?: SubagentProgressPayload | null;
  /** The parent already has the inset of the message column. */
  noPadding?: boolean;
  /** Opens the sidebar with the transcript of a sub-agent. */
  onOpenSubagentSidebar?: (subagentId: string) => void;
}

/** Collapsible card of a tool call: a summary line, and below it the details and the result. */
export const ToolCallCard = memo(function ToolCallCard({ noPadding = false, ...call }: ToolCallCardProps) {
  const { name, args, result, status } = call;
  const language = useLanguage();
  const text = TOOL_TEXT[language];
  // Live output changes the props while a command runs, but not these inputs, so the summary is
  // not worked out again for each piece.
  const summary = useMemo(() => getSummary(name, args, result, language), [name, args, result, language]);
  // Matters only once the status is 'done': undefined gives the check mark, a number such as 2
  // gives "exit 2", and any other value gives neither.
  const errorCode = useMemo(() => getErrorCode(result), [result]);
  // The hook stands left of && so that it runs in each render. With the operands swapped it would
  // be skipped for a finished call and break React's order of hooks.
  const isHeld = useAwaitsConsent(call.callId) && status === 'calling';
  const [isOpen, setIsOpen] = useState(status === 'error');
  // Kept here and not in the body, because Radix unmounts the content of a closed card and the
  // chosen tab would be lost with it.
  const [queryTab, setQueryTab] = useState<QueryTab>('result');
  const [shownStatus, setShownStatus] = useState(status);
  // Setting state during render makes React repeat the render at once, and the comparison ends the
  // loop. A change from 'calling' to 'error' opens the card once; the person can then close it,
  // and it stays closed while the status remains 'error'.
  if (status !== shownStatus) {
    setShownStatus(status);
    if (status === 'error') setIsOpen(true);
  }

  const { icon: Icon, label } = getToolLook(name, language);
  return (
    <Collapsible.Root
      open={isOpen}
      onOpenChange={setIsOpen}
      className={classNames('tool-card', !noPadding && 'reading-inset')}
      data-status={status}
    >
      <Collapsible.Trigger className="tool-card-head">
        {status === 'error' ? <CircleX aria-label={text.failed} aria-hidden={false} role="img" /> : <Icon />}
        <span className={classNames('font-medium', summary ? 'shrink-0' : 'truncate')}>{label}</span>
        {summary && <span className="tool-card-summary">{summary}</span>}
        <span className="ml-auto flex shrink-0 items-center gap-1.5">
          {isHeld && <Hourglass aria-label={text.notAllowedYet} aria-hidden={false} role="img" />}
          {status === 'calling' && !isHeld && <Spinner label={text.running} />}
          {status === 'done' && errorCode === undefined && (
            <CircleCheck className="text-success" aria-label={text.done} aria-hidden={false} role="img" />
          )}
          {status === 'done' && typeof errorCode === 'number' && (
            <code className="text-xs text-destructive">{`exit ${errorCode}`}</code>
          )}
          <ChevronRight className="tool-card-chevron" />
        </span>
      </Collapsible.Trigger>
      <Collapsible.Content className="overflow-hidden data-[state=closed]:animate-fold data-[state=open]:animate-unfold">
        <PartErrorBoundary resetOn={result}>
          <ToolCallBody {...call} isHeld={isHeld} queryTab={queryTab} onQueryTabChange={setQueryTab} />
        </PartErrorBoundary>
      </Collapsible.Content>
    </Collapsible.Root>
  );
});
