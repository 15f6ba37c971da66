import { ChevronDown, SquareTerminal } from 'lucide-react';
import { Fragment, memo, useState } from 'react';

import type { ToolCallPart } from '../../../../../shared/types/messages';
import type { Language } from '../../../../../shared/types/settings';
import { classNames } from '../../../lib/class-names';
import { areSameProps } from '../../../lib/same-props';
import { PartErrorBoundary } from '../PartErrorBoundary';
import { getToolCardStatus } from '../tools/tool-status';
import { ToolCall } from '../tools/ToolCall';
import { FoldingBody } from './FoldingBody';

const TEXT = {
  en: { running: 'Running', success: 'Success', failed: 'Failed' },
  zh: { running: '执行中', success: '成功', failed: '失败' },
};

interface ToolCallGroupAccordionProps {
  parts: ToolCallPart[];
  language: Language;
  onOpenSubagentSidebar?: (subagentId: string) => void;
  /** What stands around it has the inset of the message column already. */
  noPadding?: boolean;
}

/** Tool calls in a row: open while they run, and afterwards one line that names them. */
export const ToolCallGroupAccordion = memo(function ToolCallGroupAccordion({
  parts,
  language,
  onOpenSubagentSidebar,
  noPadding = false,
}: ToolCallGroupAccordionProps) {
  const status = getGroupStatus(parts);
  const [isOpen, setIsOpen] = useState(status === 'running');
  const [shownStatus, setShownStatus] = useState(status);
  if (status !== shownStatus) {
    setShownStatus(status);
    if (status === 'running') setIsOpen(true);
    else if (status === 'success' && shownStatus === 'running') setIsOpen(false);
  }

  return (
    <div className={classNames('my-2', !noPadding && 'reading-inset')}>
      <section className="tool-group" data-open={isOpen || undefined} data-status={status}>
        <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          <SquareTerminal />
          <strong>{`Tool Call x ${parts.length}`}</strong>
          <i>|</i>
          <span className="tool-group-names">
            {parts.map((part, index) => (
              <Fragment key={index}>
                {index > 0 && <i>→</i>}
                <code data-status={hasFailed(part) ? 'failed' : part.status}>{part.name}</code>
              </Fragment>
            ))}
          </span>
          <em>{TEXT[language][status]}</em>
          <ChevronDown />
        </button>
        <FoldingBody isOpen={isOpen}>
          <div className="tool-group-calls">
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

function getGroupStatus(parts: ToolCallPart[]): GroupStatus {
  if (parts.some(hasFailed)) return 'failed';
  return parts.some(({ result, status }) => !result && status !== 'done') ? 'running' : 'success';
}

const hasFailed = (part: ToolCallPart): boolean => getToolCardStatus(part) === 'error';
