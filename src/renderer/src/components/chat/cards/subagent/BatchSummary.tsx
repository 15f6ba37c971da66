/*
 * Draws the outcome of several sub-agents as one card: a head with counts and duration, then a row
 * for each result, which can be folded away. The head derives its counts from the results, while
 * each row takes its icon and colour from its own agent type. Failures are worded in the current
 * language.
 */
import { CircleCheck, CircleX, Sparkles } from 'lucide-react';
import { useState } from 'react';

import { describeFailure } from '../../../../../../shared/describe-failure';
import { classNames } from '../../../../lib/class-names';
import { useLanguage, useText } from '../../../../lib/language';
import { getAgentVariant } from './agent-variant';
import { sayOutput, type SubagentBatch, type SubagentResult } from './read-subagent';
import { SUBAGENT_TEXT } from './subagent-texts';
import { TextButton } from './TextButton';

interface BatchSummaryProps {
  batch: SubagentBatch;
  /** Opens the sub-agent's sidebar; without it there is no link. */
  onOpenSidebar?: () => void;
}

/** Results of a batch of parallel sub-agents. */
export function BatchSummary({ batch: { results, totalDurationSeconds }, onOpenSidebar }: BatchSummaryProps) {
  const text = useText(SUBAGENT_TEXT);
  // Starts open, so the rows can be seen without a click; the choice is lost when the card
  // unmounts.
  const [isOpen, setIsOpen] = useState(true);
  const completed = results.filter(({ success }) => success).length;
  // Whatever did not succeed counts as failed: three results with two successes give 1 and the
  // warning icon. An empty batch gives 0, hence the success icon and no list.
  const failed = results.length - completed;
  return (
    <div className="tone-frame [--tone:var(--color-success)]">
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        {failed === 0 ? <CircleCheck className="text-success" /> : <CircleX className="text-warning" />}
        <Sparkles className="text-(--tone)" />
        <strong className="font-medium">{text.batch}</strong>
        <span className="text-xs text-muted-foreground tabular-nums">
          {`${text.doneOf(completed, failed)} · ${totalDurationSeconds.toFixed(1)}s`}
        </span>
        <button
          type="button"
          className="ml-auto rounded-xs text-xs text-muted-foreground hover:text-foreground"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {isOpen ? text.showLessOf(results.length) : text.showAllOf(results.length)}
        </button>
      </div>
      {isOpen && results.length > 0 && (
        <ul className="mt-2 divide-y">
          {results.map((result, index) => (
            <BatchRow key={index} {...result} />
          ))}
        </ul>
      )}
      {onOpenSidebar && <TextButton onClick={onOpenSidebar}>{text.everyStep}</TextButton>}
    </div>
  );
}

/**
 * The first icon follows `success` and the second line follows `error`, independently: a result
 * with an error text shows that in place of its output, whatever `success` says.
 */
function BatchRow(result: SubagentResult) {
  const { agentType, agentName, description, success, turns, toolCalls, error, output } = result;
  const language = useLanguage();
  // Renamed with a capital, because JSX takes a lower-case tag for an HTML element. The tone sets
  // `--tone` for this row, over the success colour of the frame.
  const { icon: Icon, tone } = getAgentVariant(agentType);
  return (
    <li className={classNames('py-2', tone)}>
      <div className="flex items-center gap-2">
        {success ? <CircleCheck className="text-(--tone)" /> : <CircleX className="text-destructive" />}
        <Icon className="text-(--tone)" />
        <code className="shrink-0 text-xs">{agentName}</code>
        <span className="min-w-0 flex-1 truncate">{description}</span>
        <span className="shrink-0 text-xs text-faint tabular-nums">
          {SUBAGENT_TEXT[language].workInRow(turns, toolCalls)}
        </span>
      </div>
      <p
        className={classNames('truncate pl-6 text-xs', error ? 'text-destructive' : 'text-muted-foreground')}
      >
        {error ? describeFailure(error, language) : sayOutput(output, language)}
      </p>
    </li>
  );
}
