/*
 * Shows the active sub-agent of the stream store in a sheet: its prompt, its growing transcript,
 * pending confirmations and its figures. The sidebar picks the run from the store and spreads it
 * into the transcript and the footer, while the tabs subscribe to the whole map themselves.
 * Selecting a tab or closing the sheet goes through the store, and the new state comes back from
 * there as a render. Without an active run nothing is rendered at all.
 */
import { Clock, Coins, Cpu, RotateCw, Wrench, X } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import { flushSync } from 'react-dom';

import { describeFailure } from '../../../../../../shared/describe-failure';
import type { MessagePart } from '../../../../../../shared/types/messages';
import {
  closeSubagent,
  openSubagent,
  type SubagentRun,
  useSubagentStream,
} from '../../../../hooks/chat/useSubagentStream';
import { classNames } from '../../../../lib/class-names';
import { useText, useLanguage } from '../../../../lib/language';
import { MarkdownRenderer } from '../../../reading/markdown/MarkdownRenderer';
import { IconButton } from '../../../ui/Button';
import { Spinner } from '../../../ui/EmptyState';
import { PartErrorBoundary } from '../../../ui/PartErrorBoundary';
import { Sheet } from '../../../ui/Sheet';
import { getAgentTypeLabel, getAgentVariant } from '../../cards/subagent/agent-variant';
import { SUBAGENT_TEXT } from '../../cards/subagent/subagent-texts';
import { StopButton } from '../../input/StopButton';
import { getToolCardStatus } from '../../tools/tool-status';
import { useElapsedTime } from './elapsed-time';
import { SubagentReasoningBlock } from './SubagentReasoningBlock';
import { SubagentTabs } from './SubagentTabs';
import { SubagentToolCard } from './SubagentToolCard';

/**
 * Distance from the end within which the transcript still counts as scrolled to the end.
 */
const NEAR_END_PX = 40;

/**
 * The sheet is rendered as open for as long as a run is active, so closing it means changing the
 * store.
 */
const closeUnlessOpen = (open: boolean) => {
  if (!open) closeSubagent();
};

interface SubagentSidebarProps {
  /** Pending confirmations of the agents. */
  confirmations: ReactNode;
  /** Focuses the composer: the sheet may have opened by itself when somebody was about to write. */
  onFocusComposer: () => void;
  /** Stops the answer of the conversation on screen, whose own button lies under the sheet; absent when there is none. */
  onStop?: () => void;
}

/** Live transcript of one sub-agent. Subscribes to the stream itself, so that nothing else re-renders. */
export function SubagentSidebar({ confirmations, onFocusComposer, onStop }: SubagentSidebarProps) {
  const language = useLanguage();
  // Selects one run instead of the map, so an update that leaves this run's object in place does
  // not re-render the sidebar.
  const subagent = useSubagentStream(({ subagents, activeSubagentId }) =>
    subagents.get(activeSubagentId ?? ''),
  );
  const hasOpenedItself = useSubagentStream((state) => state.hasOpenedItself);
  // The hooks stand above this return because React needs them in the same order on every render,
  // also while no sub-agent is open.
  if (!subagent) return null;
  // The turns fill the progress bar: 5 of 20 give 25%, and more than the maximum stays at 100%.
  // With a maximum of 0 there is no bar, which also avoids a division by zero.
  const { agentType, agentName, status, prompt, turns, maxTurns } = subagent;
  const { icon: Icon, tone } = getAgentVariant(agentType);
  const title = `${getAgentTypeLabel(agentType, language)} · ${agentName}`;
  const closeOnTyping = ({ target, key, ctrlKey, metaKey, altKey }: KeyboardEvent) => {
    // Names of special keys, such as Enter or Escape, are longer than one character and keep their
    // usual effect. Space is left out because it presses the focused button, and shortcuts such as
    // Ctrl+C must not close the sheet. Shift is not checked, so capital letters count as typing.
    if (key.length > 1 || key === ' ' || ctrlKey || metaKey || altKey) return;
    if (target instanceof Element && target.matches('input, textarea')) return; // an answer to a question
    flushSync(closeSubagent); // synchronously, so that the composer still receives this key press
    onFocusComposer();
  };
  return (
    <Sheet
      open
      onOpenChange={closeUnlessOpen}
      width={420}
      label={title}
      className={tone}
      isUnexpected={hasOpenedItself}
    >
      <div className="contents" onKeyDown={closeOnTyping}>
        <header className="flex shrink-0 items-center gap-2 border-b py-2 pr-2 pl-4">
          <h2 className="min-w-0 flex-1 truncate text-sm font-semibold">{title}</h2>
          {status === 'running' && <Spinner />}
          <Icon className="size-4 text-(--tone)" />
          {/* First in the page, because the sheet opens by itself and focuses its first button: Enter must not stop. */}
          <IconButton label={SUBAGENT_TEXT[language].close} className="order-last" onClick={closeSubagent}>
            <X />
          </IconButton>
          {onStop && <StopButton onStop={onStop} />}
        </header>
        <OtherSubagents activeSubagentId={subagent.id} />
        <div className="shrink-0 border-b bg-muted/50 px-4 py-2 text-xs text-muted-foreground">
          <p className="line-clamp-2">{prompt}</p>
        </div>
        <Transcript key={subagent.id} {...subagent} />
        {/* The oldest stands at the bottom, where no other card slides under the pointer when it comes. */}
        <div className="oldest-below max-h-[60%] shrink-0 overflow-y-auto pr-1.5 pl-4 [--reading-inset:0px] [scrollbar-gutter:stable]">
          {confirmations}
        </div>
        {status === 'running' && maxTurns > 0 && (
          <div className="h-0.5 shrink-0 bg-muted">
            <div
              className="h-full bg-(--tone) transition-[width] duration-slow"
              style={{ width: `${Math.min(100, (turns / maxTurns) * 100)}%` }}
            />
          </div>
        )}
        <Footer {...subagent} />
      </div>
    </Sheet>
  );
}

/**
 * Has its own subscription to the map, so that news of the other runs re-renders the tabs and not
 * the whole sidebar. A single run needs no tabs.
 */
function OtherSubagents({ activeSubagentId }: { activeSubagentId: string }) {
  const subagents = useSubagentStream((state) => state.subagents);
  if (subagents.size < 2) return null;
  return (
    <SubagentTabs
      subagents={[...subagents.values()]}
      activeSubagentId={activeSubagentId}
      onSelect={openSubagent}
    />
  );
}

function Transcript({ parts, status }: SubagentRun) {
  const language = useLanguage();
  const isRunning = status === 'running';
  const body = useRef<HTMLDivElement>(null);
  // A ref, because scrolling should not cause a render. The sidebar keys the transcript by
  // sub-agent id, so switching to another one mounts it anew and starts with true again.
  const isAtEnd = useRef(true);
  // A layout effect runs before the browser paints, so new parts never appear unscrolled first. It
  // follows the text only while the run goes on and the reader is at the end; a run that has
  // already finished opens at its top.
  useLayoutEffect(() => {
    if (isRunning && isAtEnd.current) body.current?.scrollTo({ top: body.current.scrollHeight });
  }, [parts, isRunning]);

  return (
    <div
      ref={body}
      className="min-h-0 flex-1 space-y-2 overflow-y-auto py-3 pr-1.5 pl-4 [scrollbar-gutter:stable]"
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        // With a content height of 1000 and a visible height of 400, a scroll position of 570
        // leaves 30 pixels and keeps following; at 500 there are 100 left and the text stays where
        // the reader put it.
        isAtEnd.current = scrollHeight - scrollTop - clientHeight < NEAR_END_PX;
      }}
    >
      {isRunning && parts.length === 0 && (
        <p className="flex items-center gap-2 text-sm text-muted-foreground">
          <Spinner />
          {SUBAGENT_TEXT[language].waiting}
        </p>
      )}
      {parts.map((part, index) => (
        // The index is a stable key, because parts are only appended.
        <PartErrorBoundary key={index} resetOn={part}>
          <Part part={part} isRunning={isRunning} />
        </PartErrorBoundary>
      ))}
    </div>
  );
}

function Part({ part, isRunning }: { part: MessagePart; isRunning: boolean }): ReactNode {
  // Empty reasoning or text renders nothing, so no bare block appears before the first characters
  // arrive. While the run goes on, earlier text parts are passed on as streaming, too.
  switch (part.type) {
    case 'reasoning':
      return part.text && <SubagentReasoningBlock text={part.text} streaming={isRunning} />;
    case 'text':
      return (
        part.text && (
          <MarkdownRenderer content={part.text} isStreaming={isRunning} density="compact" noPadding />
        )
      );
    case 'tool_call':
      return (
        <SubagentToolCard
          name={part.name}
          args={part.args}
          result={part.result}
          status={getToolCardStatus(part)}
        />
      );
    case 'error':
      return (
        <p className="flex items-start gap-2 text-sm text-destructive">
          <X className="mt-0.5 size-4 shrink-0" />
          <FailureText text={part.text} />
        </p>
      );
    // Other kinds of parts are skipped without a hint in the transcript.
    default:
      return null;
  }
}

/**
 * A component rather than a call inside the switch, where the hook for the language would run for
 * some parts only.
 */
const FailureText = ({ text }: { text: string }) => describeFailure(text, useLanguage());

/**
 * State held by the elapsed time hook belongs to the footer, so its updates do not re-render the
 * transcript. Token usage and model may be absent and then take no space.
 */
function Footer({ startTime, endTime, turns, toolCalls, tokenUsage, model, status }: SubagentRun) {
  const text = useText(SUBAGENT_TEXT);
  const elapsed = useElapsedTime(startTime, endTime);
  return (
    <footer className="flex shrink-0 flex-wrap items-center gap-x-3 gap-y-1 border-t bg-[color-mix(in_srgb,var(--tone)_6%,transparent)] px-4 py-2 text-xs text-muted-foreground tabular-nums">
      <Figure icon={<Clock />}>{elapsed}</Figure>
      <Figure icon={<RotateCw />}>{text.turns(turns)}</Figure>
      <Figure icon={<Wrench />}>{text.tools(toolCalls)}</Figure>
      {tokenUsage && (
        <Figure icon={<Coins />} tip={text.tokens(tokenUsage.input, tokenUsage.output)}>
          {tokenUsage.total}
        </Figure>
      )}
      {model && (
        <Figure icon={<Cpu />} tip={text.model(model)}>
          <code className="max-w-32 truncate font-mono">{model}</code>
        </Figure>
      )}
      <span
        className={classNames(
          'ml-auto font-medium',
          status === 'completed' && 'text-success',
          status === 'error' && 'text-destructive',
        )}
      >
        {text.status[status]}
      </span>
    </footer>
  );
}

/**
 * Without a tip React leaves the data-tip attribute out.
 */
const Figure = ({ icon, tip, children }: { icon: ReactNode; tip?: string; children: ReactNode }) => (
  <span className="flex items-center gap-1 [&>svg]:size-3.5" data-tip={tip} data-tip-side="top">
    {icon}
    {children}
  </span>
);
