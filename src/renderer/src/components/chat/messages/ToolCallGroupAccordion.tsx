/*
 * Draws a run of tool calls as one section: a header button with the names and the overall status
 * above a folding body of cards, or just the card when there is one call. The status is derived
 * from the parts at every render; only the open state and the last seen phase are stored. A change
 * of phase can move the open state, and between changes a click on the header decides.
 */
import { ChevronDown, SquareTerminal } from 'lucide-react';
import { Fragment, memo, useState } from 'react';

import type { ToolCallPart } from '../../../../../shared/types/messages';
import { classNames } from '../../../lib/class-names';
import { useText } from '../../../lib/language';
import { PartErrorBoundary } from '../../ui/PartErrorBoundary';
import { useAwaitsConsent } from '../cards/confirmation/pending-confirmations';
import { getToolCardStatus } from '../tools/tool-status';
import { ToolCall } from '../tools/ToolCall';
import { FoldingBody } from './FoldingBody';
import { areSameProps } from './same-props';

const TEXT = {
  en: {
    running: 'Running',
    held: 'Waiting for you',
    success: 'Success',
    failed: 'Failed',
    calls: (count: number) => `Tool Call x ${count}`,
  },
  zh: {
    running: '执行中',
    held: '等待你允许',
    success: '成功',
    failed: '失败',
    calls: (count: number) => `工具调用 × ${count}`,
  },
};

interface ToolCallGroupAccordionProps {
  /**
   * A changed call must arrive as a new object: the memo compares the items by identity, so one
   * mutated in place would not redraw the group.
   */
  parts: ToolCallPart[];
  /** Another call may follow at any moment. */
  isGrowing: boolean;
  onOpenSubagentSidebar?: (subagentId: string) => void;
  /** The parent already has the inset of the message column. */
  noPadding?: boolean;
}

/**
 * Consecutive tool calls: expanded while they run, then collapsed to a line with their names. A single call is only a
 * card.
 */
export const ToolCallGroupAccordion = memo(function ToolCallGroupAccordion({
  parts,
  isGrowing,
  onOpenSubagentSidebar,
  noPadding = false,
}: ToolCallGroupAccordionProps) {
  const text = useText(TEXT);
  const status = getGroupStatus(parts);
  const isHeld = useAwaitsConsent(...parts.map(({ callId }) => callId));
  // Stays expanded between two calls: it would otherwise collapse and expand with each of them.
  const phase = status === 'success' && isGrowing ? 'running' : status;
  const [isOpen, setIsOpen] = useState(phase === 'running');
  // Kept in state so that only a change of phase moves the group, and a click on the header
  // survives the renders in between.
  const [shownPhase, setShownPhase] = useState(phase);
  // Setting state during a render makes React render again before the children. Without storing
  // the new phase, this condition would stay true and the renders would loop.
  if (phase !== shownPhase) {
    setShownPhase(phase);
    // From running to failed, the group stays as it is, so an open one keeps its error in sight.
    if (phase === 'running') setIsOpen(true);
    else if (phase === 'success' && shownPhase === 'running') setIsOpen(false);
  }

  const isAlone = parts.length === 1;
  // A failure outweighs the wait for consent, as it does running calls.
  const shownStatus = isHeld && status === 'running' ? 'held' : status;
  return (
    <div className={classNames(!isAlone && 'my-2', !noPadding && 'reading-inset')}>
      <section
        className={isAlone ? 'lone-tool' : 'tool-group'}
        data-open={isOpen || undefined}
        data-status={shownStatus}
      >
        {!isAlone && (
          <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
            <SquareTerminal />
            <strong>{text.calls(parts.length)}</strong>
            <i>|</i>
            <span className="tool-group-names">
              {parts.map((part, index) => (
                <Fragment key={index}>
                  {index > 0 && <i>→</i>}
                  <code data-status={hasFailed(part) ? 'failed' : isHeld ? undefined : part.status}>
                    {part.name}
                  </code>
                </Fragment>
              ))}
            </span>
            <em>{text[shownStatus]}</em>
            <ChevronDown />
          </button>
        )}
        <FoldingBody isOpen={isOpen || isAlone}>
          <div className={isAlone ? undefined : 'tool-group-calls'}>
            {parts.map((part, index) => (
              <PartErrorBoundary key={index} resetOn={part}>
                <ToolCall part={part} onOpenSubagentSidebar={onOpenSubagentSidebar} noPadding />
              </PartErrorBoundary>
            ))}
          </div>
        </FoldingBody>
      </section>
    </div>
  );
}, areSameProps);

type GroupStatus = 'running' | 'success' | 'failed';

/**
 * One finished call and one still 'calling' without a result give 'running'; if another has
 * failed, the group is 'failed' at once. An empty list counts as 'success'.
 */
function getGroupStatus(parts: ToolCallPart[]): GroupStatus {
  if (parts.some(hasFailed)) return 'failed';
  // Either a result or the status 'done' ends a call, so one that is done without a result does
  // not keep the group running.
  return parts.some(({ result, status }) => !result && status !== 'done') ? 'running' : 'success';
}

const hasFailed = (part: ToolCallPart): boolean => getToolCardStatus(part) === 'error';
