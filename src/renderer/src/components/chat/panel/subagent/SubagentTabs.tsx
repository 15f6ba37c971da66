import { CircleCheck, CircleX } from 'lucide-react';

import type { SubagentRun } from '../../../../hooks/chat/useSubagentStream';
import { classNames } from '../../../../lib/class-names';
import { Spinner } from '../../../ui/EmptyState';
import { getAgentVariant } from '../../cards/subagent/agent-variant';

interface SubagentTabsProps {
  subagents: SubagentRun[];
  activeSubagentId: string;
  onSelect: (id: string) => void;
}

/** Every sub-agent that the chat has seen at work. */
export const SubagentTabs = ({ subagents, activeSubagentId, onSelect }: SubagentTabsProps) => (
  <div
    role="tablist"
    className="flex shrink-0 gap-1 overflow-x-auto border-b px-3 py-1.5 [scrollbar-width:thin]"
  >
    {subagents.map(({ id, agentType, agentName, status }) => {
      const { icon: Icon, tone } = getAgentVariant(agentType);
      return (
        <button
          key={id}
          type="button"
          role="tab"
          aria-selected={id === activeSubagentId}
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
  if (status === 'running') return <Spinner className="size-3" />;
  return status === 'completed' ? (
    <CircleCheck className="size-3 text-success" />
  ) : (
    <CircleX className="size-3 text-destructive" />
  );
}
