/*
 * Draws one tab per sub-agent run and reports a click through `onSelect`. It holds no state: the
 * active tab follows from `activeSubagentId`, which drives both the `aria-selected` styles and the
 * ref that scrolls the tab into view. The icon and the tone come from the agent type, the mark at
 * the end from the run's status.
 */
import { CircleCheck, CircleX } from 'lucide-react';

import { shorten } from '../../../../../../shared/cut-text';
import type { SubagentRun } from '../../../../hooks/chat/useSubagentStream';
import { classNames } from '../../../../lib/class-names';
import { Spinner } from '../../../ui/EmptyState';
import { getAgentVariant } from '../../cards/subagent/agent-variant';

/** Length of the prompt in the tooltip, which tells apart sub-agents of one type: they have the same name. */
const TIP_CHARS = 120;

/**
 * Stands outside the component to keep its identity: React runs a ref again when the function
 * changes, so a tab scrolls on becoming active but not on each render, which would undo the user's
 * own scrolling. React passes null on detaching.
 */
const bringIntoView = (tab: HTMLElement | null) =>
  tab?.scrollIntoView({ block: 'nearest', inline: 'nearest' });

interface SubagentTabsProps {
  subagents: SubagentRun[];
  activeSubagentId: string;
  onSelect: (id: string) => void;
}

/** Every sub-agent that the chat has seen at work. */
export const SubagentTabs = ({ subagents, activeSubagentId, onSelect }: SubagentTabsProps) => (
  <div
    role="tablist"
    className="flex shrink-0 gap-1 overflow-x-auto border-b px-3 py-1.5 [scrollbar-width:none]"
    onWheel={({ currentTarget, deltaY }) => {
      currentTarget.scrollLeft += deltaY; // most mice have no horizontal wheel
    }}
  >
    {subagents.map(({ id, agentType, agentName, prompt, status }) => {
      const { icon: Icon, tone } = getAgentVariant(agentType);
      return (
        <button
          key={id}
          ref={id === activeSubagentId ? bringIntoView : undefined}
          type="button"
          role="tab"
          aria-selected={id === activeSubagentId}
          data-tip={shorten(prompt, TIP_CHARS)}
          className={classNames(
            tone,
            'flex h-7 shrink-0 items-center gap-1.5 rounded-sm px-2 text-xs text-muted-foreground hover:bg-accent',
            'aria-selected:bg-[color-mix(in_srgb,var(--tone)_12%,transparent)] aria-selected:text-foreground',
          )}
          onClick={() => onSelect(id)}
        >
          <Icon className="size-3.5 text-(--tone)" />
          <span className="max-w-40 truncate">{agentName}</span>
          <StatusMark status={status} />
        </button>
      );
    })}
  </div>
);

function StatusMark({ status }: Pick<SubagentRun, 'status'>) {
  // Whatever is neither running nor completed gets the cross.
  if (status === 'running') return <Spinner className="size-3" />;
  return status === 'completed' ? (
    <CircleCheck className="size-3 text-success" />
  ) : (
    <CircleX className="size-3 text-destructive" />
  );
}
