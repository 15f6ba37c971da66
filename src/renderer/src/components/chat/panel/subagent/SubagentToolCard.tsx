/*
 * Renders a tool call as one line with its name, a summary of the arguments and the outcome;
 * unfolding it shows the raw texts. The values build on each other: `reason` explains a failed
 * result, and `outcome` takes that reason or, without an error, the summary of the result. The
 * outcome stays hidden while the status is `calling`.
 */
import { ChevronRight, CircleCheck, CircleX } from 'lucide-react';
import { Collapsible } from 'radix-ui';
import { memo, useMemo } from 'react';

import { shorten } from '../../../../../../shared/cut-text';
import { useText, useLanguage } from '../../../../lib/language';
import { Spinner } from '../../../ui/EmptyState';
import { SUBAGENT_TEXT } from '../../cards/subagent/subagent-texts';
import { RawText } from '../../tools/ResultLines';
import { getToolLook } from '../../tools/tool-config';
import { getErrorCode, sayFailedCall, type ToolCardStatus } from '../../tools/tool-status';
import { summarizeArgs, summarizeResult } from './tool-summaries';

/**
 * Limits for the unfolded texts only; the summaries are made from the full strings.
 */
const ARGS_CHARS = 300;
const RESULT_CHARS = 500;

interface SubagentToolCardProps {
  name: string;
  /** JSON text. */
  args: string;
  result?: string;
  status: ToolCardStatus;
}

/** One tool call of a sub-agent, as a collapsible line. */
export const SubagentToolCard = memo(function SubagentToolCard({
  name,
  args,
  result,
  status,
}: SubagentToolCardProps) {
  const language = useLanguage();
  const isError = status === 'error';
  const about = useMemo(() => summarizeArgs(name, args), [name, args]);
  // Stays empty unless the call failed and left a result. The `||` fallbacks rely on that: the
  // line then shows the general failure text, and the unfolded part the raw result.
  const reason = useMemo(
    () => (isError && result ? sayFailedCall(result, language) : ''),
    [result, isError, language],
  );
  const outcome = useMemo(
    () => (isError ? reason || SUBAGENT_TEXT[language].hasFailed : summarizeResult(result, language)),
    [result, isError, reason, language],
  );
  // A result can carry an error code although the status is not `error`. The tool's own icon then
  // replaces the status icon, so that no green tick stands beside such a result.
  const hasErrorCode = useMemo(() => !isError && getErrorCode(result) !== undefined, [result, isError]);
  const { icon: Icon } = getToolLook(name, language);
  return (
    <Collapsible.Root className="rounded-md border text-xs">
      <Collapsible.Trigger className="group flex w-full items-center gap-2 rounded-md px-2.5 py-1.5 text-left hover:bg-accent">
        {hasErrorCode ? <Icon className="size-3.5 shrink-0" /> : <StatusIcon status={status} />}
        <code className="shrink-0 font-mono">{name}</code>
        <span className="min-w-0 flex-1 truncate text-muted-foreground">{about}</span>
        {status !== 'calling' && <span className="max-w-[40%] truncate text-faint">{outcome}</span>}
        <ChevronRight className="size-3.5 shrink-0 text-faint transition-transform duration-base group-data-[state=open]:rotate-90" />
      </Collapsible.Trigger>
      <Collapsible.Content className="overflow-hidden data-[state=closed]:animate-fold data-[state=open]:animate-unfold">
        <div className="space-y-2 border-t p-2.5">
          <RawText className="max-h-30">{shorten(args, ARGS_CHARS)}</RawText>
          {result && <RawText className="max-h-40">{shorten(reason || result, RESULT_CHARS)}</RawText>}
        </div>
      </Collapsible.Content>
    </Collapsible.Root>
  );
});

function StatusIcon({ status }: { status: ToolCardStatus }) {
  const text = useText(SUBAGENT_TEXT);
  if (status === 'calling') return <Spinner className="size-3.5" />;
  const [Icon, colour, label] =
    status === 'error'
      ? ([CircleX, 'text-destructive', text.hasFailed] as const)
      : ([CircleCheck, 'text-success', text.done] as const);
  // Shape and colour alone would tell a screen reader nothing, so the icon is exposed as an image
  // with a label.
  return <Icon className={`size-3.5 shrink-0 ${colour}`} aria-label={label} aria-hidden={false} role="img" />;
}
